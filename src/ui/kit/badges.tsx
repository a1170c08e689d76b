import { Bot, Repeat } from 'lucide-react'
import { useTexts } from '../texts.ts'
import { Chip } from './chip.tsx'

/** How often something went right in a row, from the second time on. */
export function RepeatCountBadge({ count }: { count: number }) {
  const texts = useTexts()
  return count < 2 ? null : (
    <Chip tone="primary" icon={<Repeat aria-hidden />}>
      {texts.xStreak(count)}
    </Chip>
  )
}

/** The engine has a part in it. */
export function AiBadge() {
  return (
    <Chip tone="primary" icon={<Bot aria-hidden />} className="border border-primary">
      {useTexts().ai}
    </Chip>
  )
}
