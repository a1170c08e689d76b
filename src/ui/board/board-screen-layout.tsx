import { type ReactNode, type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { clamp } from '#core/clamp.ts'
import { useScreenLayout } from '../layout.ts'

export interface BoardScreenHeights {
  readonly board: number
  /** The least and the most that the drawer may take. */
  readonly drawer?: readonly [least: number, most: number]
}

/** Shares the height between the board and the drawer; the drawer grows at the cost of the board. */
export function boardScreenHeights(
  { width, height }: { width: number; height: number },
  bars: number,
  drawer?: number,
): BoardScreenHeights {
  const free = Math.max(0, height - bars)
  if (drawer === undefined) return { board: free }
  const wanted = clamp(free - Math.max(0, width - 24), 56, clamp(0.2 * height, 88, 132))
  const least = Math.min(free, wanted)
  const most = Math.max(least, Math.min(0.5 * height, free - 150))
  return { board: Math.max(0, free - clamp(drawer, least, most)), drawer: [least, most] }
}

export interface BoardScreenLayoutProps {
  /** The page's own bar. */
  readonly bar?: ReactNode
  readonly top?: ReactNode
  readonly board: ReactNode
  readonly bottom?: ReactNode
  /** Scrolls, and may grow at the cost of the board. */
  readonly drawer?: ReactNode
}

/**
 * A page around a board. Upright everything lies below each other: bar, top, board, bottom, drawer. On a device held
 * sideways the board has one side for itself.
 */
export function BoardScreenLayout({ bar, top, board, bottom, drawer }: BoardScreenLayoutProps) {
  const { isTabletLandscape, width, height } = useScreenLayout()
  const isFlat = width > height && height < 500
  if (!isTabletLandscape && !isFlat) {
    const above = (
      <>
        {bar}
        {top}
      </>
    )
    return <Stacked top={above} board={board} bottom={bottom} drawer={drawer} />
  }
  return (
    <div className="grid h-full grid-cols-[minmax(0,1fr)_min(360px,50%)]">
      <div data-key="board_workspace.board" className="min-h-0 p-3">
        {board}
      </div>
      <aside data-key="board_workspace.panel" className="flex min-h-0 flex-col border-line border-s">
        {bar}
        <div className="min-h-0 flex-1 overflow-y-auto">
          {top}
          {drawer}
        </div>
        {bottom}
      </aside>
    </div>
  )
}

/** The largest square that its place has room for, in the middle of it. */
export function SquarePlace({ children }: { children: ReactNode }) {
  return (
    <div className="@container-size grid h-full place-items-center">
      <div className="w-[min(100cqw,100cqh)]">{children}</div>
    </div>
  )
}

function Stacked({ top, board, bottom, drawer }: Omit<BoardScreenLayoutProps, 'bar'>) {
  const frame = useRef<HTMLDivElement>(null)
  const header = useRef<HTMLDivElement>(null)
  const footer = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  const sizes = useSizes(frame, header, footer, content)
  const [area, above, below, inDrawer] = sizes
  const heights = area && boardScreenHeights(area, above!.height + below!.height, drawer ? inDrawer!.height : undefined)
  const [least, most] = heights?.drawer ?? []
  return (
    <div ref={frame} className="relative flex h-full flex-col overflow-clip">
      <div ref={header} className="flex-none">
        {top}
      </div>
      <div className="min-h-0 flex-none" style={{ height: heights?.board }}>
        {heights && board}
      </div>
      <div ref={footer} className="flex-none">
        {bottom}
      </div>
      <div className="flex-none overflow-y-auto" style={{ minHeight: least, maxHeight: most }}>
        <div ref={content} className="flow-root">
          {drawer}
        </div>
      </div>
    </div>
  )
}

/** The sizes of some elements, as they change; nothing before all of them are measured. */
function useSizes(...elements: readonly RefObject<HTMLElement | null>[]) {
  const [sizes, setSizes] = useState<readonly { width: number; height: number }[]>([])
  const watched = useRef(elements)
  useLayoutEffect(() => {
    const found = watched.current.map((element) => element.current!)
    const measure = () =>
      setSizes(found.map(({ offsetWidth, offsetHeight }) => ({ width: offsetWidth, height: offsetHeight })))
    measure()
    const observer = new ResizeObserver(measure)
    for (const element of found) observer.observe(element)
    return () => observer.disconnect()
  }, [])
  return sizes
}
