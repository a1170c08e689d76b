import { classNames } from './class-names.ts'

/** A small Go stone drawn by the style sheet, sized by its font size. */
export function Stone({ black, className }: { black: boolean; className?: string }) {
  return <span aria-hidden className={classNames('stone', black ? 'stone-black' : 'stone-white', className)} />
}

/** The icon of a button that begins a game. */
export function TwoStones({ className = 'text-xl' }: { className?: string }) {
  return (
    <span aria-hidden className={classNames('-me-1 flex -space-x-1', className)}>
      <Stone black />
      <Stone black={false} />
    </span>
  )
}

/** Something is going on: a black and a white stone change places. */
export function StonesTurning({ className }: { className?: string }) {
  return (
    <span aria-hidden className={classNames('stones-turning', className)}>
      <Stone black />
      <Stone black={false} />
    </span>
  )
}
