import { classNames } from './class-names.ts'

/** A small Go stone drawn by the style sheet, sized by its font size. */
export function Stone({ black, className }: { black: boolean; className?: string }) {
  return <span aria-hidden className={classNames('stone', black ? 'stone-black' : 'stone-white', className)} />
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
