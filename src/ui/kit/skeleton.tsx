import { clamp } from '#core/clamp.ts'
import { classNames } from './class-names.ts'

/** A grey shape in the place of something that loads. */
export function PlaceholderBlock({ className }: { className?: string }) {
  return <div aria-hidden className={classNames('placeholder', className)} />
}

/** In the place of a line of text: `width` is its share of the room. */
export function PlaceholderBar({ width, height = 16 }: { width: number; height?: number }) {
  return <div aria-hidden className="placeholder rounded-full" style={{ width: `${clamp(width) * 100}%`, height }} />
}

/** In the place of a list: a picture beside two lines, again and again. */
export function SkeletonRows({ rows = 6, className }: { rows?: number; className?: string }) {
  return (
    <div aria-busy className={classNames('flex flex-col', className)}>
      {Array.from({ length: rows }, (_, row) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: all rows are the same.
        <div key={row} className="flex items-center gap-3 px-4 py-3">
          <PlaceholderBlock className="size-10 flex-none" />
          <div className="flex flex-1 flex-col gap-2">
            <PlaceholderBar width={0.62} />
            <PlaceholderBar width={0.36} height={12} />
          </div>
        </div>
      ))}
    </div>
  )
}

/** In the place of a grid of cards. */
export function SkeletonTiles({ tiles = 6, className }: { tiles?: number; className?: string }) {
  return (
    <div aria-busy className={classNames('grid grid-cols-2 gap-3 sm:grid-cols-3', className)}>
      {Array.from({ length: tiles }, (_, tile) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: all tiles are the same.
        <div key={tile} className="flex flex-col gap-2">
          <PlaceholderBlock className="aspect-4/3" />
          <PlaceholderBar width={0.8} />
          <PlaceholderBar width={0.5} height={12} />
        </div>
      ))}
    </div>
  )
}
