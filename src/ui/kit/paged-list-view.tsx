import { type ReactNode, useEffect, useRef, useState } from 'react'
import { useTexts } from '#ui/texts.ts'
import { Button } from './button.tsx'
import { classNames } from './class-names.ts'
import { ErrorState } from './message.tsx'
import type { PagedListState } from './paged-list.ts'
import { SkeletonRows } from './skeleton.tsx'
import { StonesTurning } from './stones.tsx'

export interface PagedListProps<T> {
  list: PagedListState<T>
  keyOf: (item: T) => string | number
  row: (item: T, index: number) => ReactNode
  /** Shown when there is nothing. */
  empty: ReactNode
  placeholder?: ReactNode
  failure?: ReactNode
  /** How many pixels before the end the next part is fetched. */
  nearEnd?: number
  className?: string
}

/** Shows a list that comes in parts, and asks for the next one before its end comes into sight. */
export function PagedList<T>({
  list,
  keyOf,
  row,
  empty,
  placeholder = <SkeletonRows />,
  failure,
  nearEnd = 600,
  className,
}: PagedListProps<T>) {
  const texts = useTexts()
  const end = useRef<HTMLDivElement>(null)
  const [isNear, setNear] = useState(false)
  const shown = list.state === 'ready' && list.items.length > 0

  useEffect(() => {
    if (!shown || !end.current) return
    const observer = new IntersectionObserver(([entry]) => setNear(entry?.isIntersecting ?? false))
    observer.observe(end.current)
    return () => observer.disconnect()
  }, [shown])

  const wanted = isNear && list.hasMore && list.more === 'idle'
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new part asks again, as long as the end stays near.
  useEffect(() => {
    if (wanted) list.loadMore()
  }, [wanted, list.items.length])

  if (list.state === 'loading') return placeholder
  if (list.state === 'failed') return <ErrorState text={failure} onRetry={() => void list.refresh()} />
  if (!shown && !list.hasMore) return empty
  return (
    <div className={classNames('relative flex flex-col', className)}>
      {list.items.map((item, index) => (
        <div key={keyOf(item)}>{row(item, index)}</div>
      ))}
      <div ref={end} className="pointer-events-none absolute bottom-0 w-px" style={{ height: nearEnd }} />
      {list.more === 'loading' && <StonesTurning className="my-4 self-center text-[28px]" />}
      {list.more === 'failed' && (
        <Button kind="quiet" className="my-2 self-center" onClick={list.loadMore}>
          {texts.retry}
        </Button>
      )}
    </div>
  )
}
