import { clamp } from '#core/clamp.ts'

/** The curve that CSS calls `cubic-bezier`, at the share `x` of its time. */
export function cubicBezier(x1: number, y1: number, x2: number, y2: number): (x: number) => number {
  const along = (a: number, b: number, t: number) => 3 * a * t * (1 - t) ** 2 + 3 * b * t * t * (1 - t) + t ** 3
  return (x) => {
    if (x <= 0 || x >= 1) return Math.min(1, Math.max(0, x))
    let [low, high] = [0, 1]
    for (let step = 0; step < 20; step++) {
      const middle = (low + high) / 2
      if (along(x1, x2, middle) < x) low = middle
      else high = middle
    }
    return along(y1, y2, (low + high) / 2)
  }
}

export const lerp = (from: number, to: number, share: number) => from + (to - from) * share

/** Where the waving arm and the head are. */
export interface WavePose {
  readonly active: boolean
  /** From 0, the arm hangs, to 1. */
  readonly raise: number
  readonly forearmSwing: number
  readonly wristSwing: number
  readonly fingerSway: number
  readonly headLift: number
  readonly headTilt: number
  /** High enough to smile. */
  readonly raisedHigh: boolean
}

export const waveSeconds = 2.8
const wavesPerSecond = 1.62

export const raising = cubicBezier(0.215, 0.61, 0.355, 1)
export const lowering = cubicBezier(0.645, 0.045, 0.355, 1)

const swell = (share: number) => Math.sin((clamp(share) * Math.PI) / 2) ** 2

export function waveGesture(seconds: number): WavePose {
  const active = seconds > 0 && seconds < waveSeconds
  const raise = !active
    ? 0
    : seconds < 0.45
      ? raising(seconds / 0.45)
      : seconds <= 2.28
        ? 1
        : 1 - lowering((seconds - 2.28) / 0.52)
  const swing = active ? swell((seconds - 0.34) / 0.22) * swell((2.4 - seconds) / 0.24) : 0
  const phase = (seconds - 0.38) * 2 * Math.PI * wavesPerSecond
  return {
    active,
    raise,
    forearmSwing: 0.205 * Math.sin(phase) * swing,
    wristSwing: 0.14 * Math.sin(phase - 0.58) * swing,
    fingerSway: 0.022 * Math.sin(phase - 0.9) * swing,
    headLift: -1.4 * raise,
    headTilt: -0.046 * raise,
    raisedHigh: raise > 0.38,
  }
}
