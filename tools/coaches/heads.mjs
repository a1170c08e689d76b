// @ts-nocheck Drawings: nearly every value is a coordinate.
// A head of one coach with one hair style, and the sheets that hold all its expressions.

import { face, moods } from './faces.mjs'
import { hair } from './hair.mjs'
import { f } from './kit.mjs'

export const frames = {
  mia: { large: true, rect: [191, 58, 188, 188], close: [200, 60, 170, 170], pivot: [285, 174] },
  ethan: { large: false, rect: [237, 28, 96, 120], close: [198, 20, 174, 174], pivot: [285, 144] },
  spark: { large: true, rect: [174, 59, 222, 222], close: [191, 56, 188, 188], pivot: [285, 174] },
  atlas: { large: true, rect: [190, 22, 190, 190], close: [197, 22, 176, 176], pivot: [285, 139] },
}
// Spark tilts her head a little. She turns about her mouth, which the app draws while she speaks.
const tilt = { spark: [-5, 285, 153.7] }
const tilted = (coach, inner) => (tilt[coach] ? `<g transform="rotate(${tilt[coach].join(' ')})">${inner}</g>` : inner)
export const hairBack = (coach, style) => {
  const b = hair(style).back
  return b && tilted(coach, b)
}
/** state: mood 0-3, shut 0-1 (lids), speak: false, 'small' or 'wide'. */
export function head(coach, style, state = {}) {
  const h = hair(style),
    turn = moods[state.mood ?? 0].turn * (frames[coach].large ? 1 : 0.6),
    [x, y] = frames[coach].pivot
  const all = tilted(
    coach,
    h.behind +
      face(coach, { ...state, fringe: h.fringe.map((d) => `<path d="${d}"/>`).join(''), hairColor: h.browColor }) +
      h.front,
  )
  return turn ? `${f`<g transform="rotate(${-turn} ${x} ${y})">` + all}</g>` : all
}
/** The head sheet: which state stands in which cell, and where the cell lies on the picture. */
export function cells(coach) {
  if (frames[coach].large)
    return {
      width: 1200,
      height: 1200,
      cells: Array.from({ length: 16 }, (_, i) => ({
        x: (i % 4) * 300,
        y: Math.floor(i / 4) * 300,
        w: 300,
        h: 300,
        state: { mood: Math.floor(i / 4), shut: i % 2 ? 1 : 0, speak: i % 4 > 1 && 'small' },
      })),
    }
  // Twelve cells a mood: three stages of the lids, in each four mouths of which the last one speaks.
  return {
    width: 1504,
    height: 1404,
    cells: Array.from({ length: 48 }, (_, i) => ({
      x: (i % 8) * 188 + 2,
      y: Math.floor(i / 8) * 234 + 2,
      w: 184,
      h: 230,
      state: { mood: Math.floor(i / 12), shut: [0, 0.5, 1][Math.floor((i % 12) / 4)], speak: i % 4 === 3 && 'small' },
    })),
  }
}
