import { ChevronRight } from 'lucide-react'
import { type ComponentProps, type ReactNode, useId } from 'react'
import { AppCard } from './card.tsx'
import { classNames } from './class-names.ts'
import { Facts } from './facts.tsx'

/** Rows that belong together, on one card under one heading. */
export function ListGroup({
  title,
  note,
  className,
  children,
  ...rest
}: Omit<ComponentProps<'section'>, 'title'> & { title?: ReactNode; note?: ReactNode }) {
  const id = useId()
  return (
    <section aria-labelledby={title ? id : undefined} className={className} {...rest}>
      {title && (
        <h2 id={id} className="pb-2 font-display text-base font-semibold text-muted">
          {title}
        </h2>
      )}
      <AppCard className="list-group">{children}</AppCard>
      {note && <p className="pt-2 text-sm text-muted">{note}</p>}
    </section>
  )
}

export interface RowContent {
  icon?: ReactNode
  title: ReactNode
  subtitle?: ReactNode
  /** What is chosen or counted, in quiet letters. */
  value?: ReactNode
  /** A button, a switch or a mark at the end. */
  end?: ReactNode
}

export interface ListRowProps extends RowContent, Omit<ComponentProps<'button'>, 'title' | 'value' | 'children'> {
  tone?: 'plain' | 'danger'
}

/** One row of a list. With `onClick` it is a button and points onward. */
export function ListRow({ icon, title, subtitle, value, end, tone = 'plain', className, ...rest }: ListRowProps) {
  const content = (
    <RowBody icon={icon} title={title} subtitle={subtitle} value={value} end={end} onward={!!rest.onClick} />
  )
  const look = classNames('list-row', tone === 'danger' && 'text-red [&_.row-icon]:text-red', className)
  if (!rest.onClick) {
    return (
      <div className={look} {...(rest as ComponentProps<'div'>)}>
        {content}
      </div>
    )
  }
  return (
    <button type="button" className={look} {...rest}>
      {content}
    </button>
  )
}

/** The inside of every row: icon, two lines, value, end. */
export function RowBody({ icon, title, subtitle, value, end, onward = false }: RowContent & { onward?: boolean }) {
  return (
    <>
      {icon && (
        <span aria-hidden className="row-icon">
          {icon}
        </span>
      )}
      {/* In large text the value stands below the title. */}
      <span className="flex min-w-0 flex-1 flex-wrap items-center gap-x-3">
        <span className="flex min-w-0 flex-[1_1_6em] flex-col py-0.5">
          <span className="line-clamp-3">{title}</span>
          {subtitle && (
            <span className="line-clamp-10 text-sm text-muted">
              {typeof subtitle === 'string' ? <Facts>{subtitle}</Facts> : subtitle}
            </span>
          )}
        </span>
        {value && <span className="line-clamp-2 max-w-full flex-none text-sm text-muted">{value}</span>}
      </span>
      {end}
      {onward && !end && <ChevronRight aria-hidden className="-mr-1 size-5 flex-none text-muted rtl:rotate-180" />}
    </>
  )
}
