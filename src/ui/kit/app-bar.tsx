import { ChevronLeft } from 'lucide-react'
import type { ReactNode } from 'react'
import { useNavigation } from '#ui/navigation.ts'
import { useTexts } from '#ui/texts.ts'
import { IconButton } from './button.tsx'
import { classNames } from './class-names.ts'
import { wholeLine } from './letter-size.ts'

export interface AppBarProps {
  title: ReactNode
  /** Where "back" leads when no page lies below; `false` for pages without a way back. */
  back?: string | false
  /** Replaces going back, for pages that ask first. */
  onBack?: () => void
  backKey?: string | undefined
  /** Icon buttons at the end. */
  actions?: ReactNode
  className?: string
}

export function AppBar({ title, back = '/home', onBack, backKey, actions, className }: AppBarProps) {
  return (
    <header className={classNames('app-bar', className)}>
      {back !== false && <BackButton fallback={back} onBack={onBack} dataKey={backKey} />}
      <div className={classNames('@container min-w-0 flex-1', back === false && 'pl-2')}>
        {title && (
          <h1 className="truncate font-display text-xl font-semibold">
            {typeof title === 'string' ? <span style={{ fontSize: wholeLine(title) }}>{title}</span> : title}
          </h1>
        )}
      </div>
      {actions}
    </header>
  )
}

export function BackButton({
  fallback = '/home',
  onBack,
  dataKey = 'app_bar.back',
}: {
  fallback?: string
  onBack?: () => void
  dataKey?: string | undefined
}) {
  const texts = useTexts()
  const navigation = useNavigation()
  return (
    <IconButton label={texts.back} data-key={dataKey} onClick={onBack ?? (() => navigation.back(fallback))}>
      <ChevronLeft />
    </IconButton>
  )
}
