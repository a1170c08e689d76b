import { useTexts } from '#ui/texts.ts'

/** How often somebody wins (0 to 1), and by how many percentage points that has changed. */
export function WinRateLabel({ rate, change }: { rate?: number; change?: number }) {
  const texts = useTexts()
  if (rate === undefined) return '—'
  const label = texts.winRateX((rate * 100).toFixed(0))
  return change === undefined ? label : `${label} (${change > 0 ? '+' : ''}${change.toFixed(1)})`
}
