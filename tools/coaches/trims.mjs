// @ts-nocheck Drawings: nearly every value is a coordinate.
// Collars, hems and buttons.

import { lean, necks, ribs } from './cut.mjs'
import { cloth, curve, dark, f, light, lines, list, mirror, shape } from './kit.mjs'

/** The same drawing on both sides of the middle, the right one a little darker. */
export const twice = (points, color, line, o = {}) =>
  [points, mirror(points)]
    .map((p, i) => cloth(shape(p), i ? dark(color, 0.08) : color, { line, deep: 0.06, ...o }))
    .join('')
export const flat = (points, o) =>
  shape(
    points.map(([x, y, c]) => [x, y, c ?? 1]),
    o,
  )
export const buttons = (places, color, r = 2.3) =>
  list(places)
    .map(
      ([x, y]) =>
        f`<circle cx="${x}" cy="${y}" r="${r}" fill="${color}" stroke="${dark(color, 0.45)}" stroke-width=".8"/><circle cx="${x - r * 0.3}" cy="${y - r * 0.3}" r="${r * 0.3}" fill="#fff" opacity=".7"/>`,
    )
    .join('')
export const collars = {
  female: {
    crew: 'M263.600 191.400C260 194.500 259 199 262 202C271 213.400 299 213.400 308 202C311 199 310 194.500 306.400 191.400C302 205 268 205 263.600 191.400Z',
    ribs: 'M264.800 198.600l-2.400 4M269 202l-2 4.600M274.500 204.300l-1.400 4.900M280.500 205.500l-.8 5.200M287 205.700l.2 5.300M293.500 205l1.200 5M299 203.200l1.900 4.700M303.600 200.300l2.700 4.100',
    high: 'M269.500 182C264 188 260 194 259 200C268 209 302 209 311 200C310 194 306 188 300.500 182C294 190 276 190 269.500 182Z',
    shirt: '264,189.5 254,201 266.5,219.5 285,213.5',
  },
  male: {
    crew: 'M254 161.200C251 163.500 250.500 166.500 252 168.600C263 184 307 184 318 168.600C319.500 166.500 319 163.500 316 161.200C307 177.500 263 177.500 254 161.200Z',
    ribs: 'M255 168l-2 3M261 172l-1.600 3.600M268 175l-1 4M276 176.800l-.6 4M285 177.300v4M294 176.800l.6 4M302 175l1 4M309 172l1.600 3.600M315 168l2 3',
    high: 'M261 148C255 156 250 162 249 168C262 180 308 180 321 168C320 162 315 156 309 148C299 158 271 158 261 148Z',
    shirt: '257,157.5 244.5,168 262,191 285,181',
  },
}
export const crew = (sex, color, line = dark(color, 0.4)) =>
  `<path d="${collars[sex].crew}" fill="${light(color, 0.22)}" stroke="${line}" stroke-width="1" stroke-linejoin="round"/>` +
  lines(collars[sex].ribs, line, 0.8, 0.4)
export const shirtCollar = (sex, color, line) =>
  twice(
    list(collars[sex].shirt).map((p) => [...p, 1]),
    color,
    line,
  )
/** A ribbed band along the hem. */
export const ribHem = (t, hem, h, color, line, dip = 5, a = lean, b = lean) =>
  f`<path d="M${t.l} ${hem - h + a}Q${(t.l + t.r) / 2 - 20} ${hem - h + dip * 2} ${t.r} ${hem - h - b}L${t.r - 1.5} ${hem - b}Q${(t.l + t.r) / 2 - 20} ${hem + dip * 2} ${t.l + 1.5} ${hem + a}Z" fill="${light(color, 0.14)}" stroke="${line}" stroke-width="1.100" stroke-linejoin="round"/>` +
  lines(ribs(t.l, t.r, hem - h + 1, h - 2, dip * 0.9, 5.2, a, b), line, 0.9, 0.36)

export const standCollar = (sex, color, line, trim) =>
  `<path d="${collars[sex].high}" fill="${light(color, 0.12)}" stroke="${line}" stroke-width="1.1"/>` +
  lines(
    sex === 'male'
      ? 'M285 156V177M250.500 168C262 180 308 180 319.500 168'
      : 'M285 189V206M260.500 199.500C268 208 302 208 309.500 199.500',
    trim ?? line,
    1.4,
    0.9,
  )
export const lowEdge = (sex, color, line) => {
  const p = necks[sex].low,
    d = curve(p)
  return lines(d, line, 7.4, 1) + lines(d, light(color, 0.22), 5.2, 1) + lines(d, line, 0.8, 0.25)
}
