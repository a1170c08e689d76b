import { type IObservableValue, observable } from 'mobx'
import { provider } from '#core/container.ts'
import { luminance } from './board/painting/color.ts'

/** A colour as "#rrggbb". */
export type HexColor = `#${string}`

/** The colour that the page in front lends to the frame around it; none means the theme's own. */
export const shellTintProvider = provider<IObservableValue<HexColor | undefined>>(() => observable.box())

/** Whether dark content reads well on it. */
export function isLightColor(color: HexColor): boolean {
  return (luminance(color) + 0.05) ** 2 > 0.15
}

const tintBack = (tint: HexColor) => `color-mix(in srgb, ${tint}, #000 12%)`

/** Style values for bars that stand over a tint. */
export function tintStyle(tint: HexColor): Readonly<Record<`--${string}`, string>> {
  const isLight = isLightColor(tint)
  const foreground = isLight ? '28 25 23' : '255 250 240'
  return {
    '--tint': tint,
    '--tint-bar': tintBack(tint),
    '--tint-foreground': `rgb(${foreground})`,
    '--tint-selected': isLight ? 'rgb(180 83 9)' : 'rgb(255 213 79)',
    '--tint-selected-back': `rgb(${foreground} / ${isLight ? 0.14 : 0.22})`,
    '--tint-unselected': `rgb(${foreground} / ${isLight ? 0.55 : 0.72})`,
  }
}

/** Gives something that stands another colour. */
export function wearTint(bar: HTMLElement, tint: HexColor): void {
  bar.style.backgroundColor = tintBack(tint)
}

/** What is written on it is drawn anew only between light and dark. */
export function wearInk(frame: HTMLElement, tint: HexColor): void {
  const tone = isLightColor(tint) ? 'light' : 'dark'
  if (frame.dataset.tint === tone) return
  frame.dataset.tint = tone
  const { '--tint': _, '--tint-bar': _back, ...inks } = tintStyle(tint)
  for (const [name, value] of Object.entries(inks)) frame.style.setProperty(name, value)
}

export function shedTint(frame: HTMLElement): void {
  frame.removeAttribute('style')
  delete frame.dataset.tint
}
