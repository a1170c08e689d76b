type Channels = [red: number, green: number, blue: number, alpha: number]

/** Painters know colours as "#rrggbb" or "#rrggbbaa". */
function channels(color: string): Channels {
  const at = (start: number) => Number.parseInt(color.slice(start, start + 2), 16)
  return [at(1), at(3), at(5), color.length > 7 ? at(7) : 255]
}

function css(values: readonly number[]): string {
  return `#${values.map((value) => Math.round(value).toString(16).padStart(2, '0')).join('')}`
}

export function withAlpha(color: string, alpha: number): string {
  const [red, green, blue] = channels(color)
  return css([red, green, blue, alpha * 255])
}

export function mix(from: string, to: string, share: number): string {
  const end = channels(to)
  return css(channels(from).map((start, channel) => start + (end[channel]! - start) * share))
}

/** The colour that a translucent one becomes over a ground. */
export function opaqueOn(ground: string, color: string): string {
  const [red, green, blue, alpha] = channels(color)
  return mix(ground, css([red, green, blue]), alpha / 255)
}

/** From 0 for black to 1 for white, as the eye sees it. */
export function luminance(color: string): number {
  const [red, green, blue] = channels(color).map((value) => {
    const share = value / 255
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
  }) as Channels
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}
