// @ts-nocheck Drawings: nearly every value is a coordinate.
// Close-ups: the coach before a large shell stone that lies on a board of the coach's own colour.

import { body } from './body.mjs'
import { frames, hairBack, head } from './heads.mjs'
import { f, uid } from './kit.mjs'
import { items } from './wardrobe.mjs'

const grounds = {
  mia: ['#bcd795', '#8fb864', '#5c7338'],
  ethan: ['#9aa5df', '#5C6BC0', '#37418c'],
  spark: ['#ffb596', '#f4805a', '#b34c2b'],
  atlas: ['#6fa9c4', '#2F6F8F', '#1f5570'],
}
function backdrop(coach) {
  const [x, y, s] = frames[coach].close,
    [light, deep, line] = grounds[coach],
    a = uid('a'),
    b = uid('b'),
    c = uid('c'),
    step = s / 3.6,
    at = (i) => step * (i + 0.3)
  const grid = [0, 1, 2, 3].map((i) => f`M${x + at(i)} ${y}v${s}M${x} ${y + at(i)}h${s}`).join(''),
    cx = x + s / 2,
    cy = y + s * 0.47,
    r = s * 0.425
  const grain = [-0.62, -0.3, 0.04, 0.4, 0.74]
    .map((k) => f`M${cx - r} ${cy + r * k}Q${cx} ${cy + r * (k - 0.34)} ${cx + r} ${cy + r * k}`)
    .join('')
  return f`<linearGradient id="${a}" x2=".7" y2="1"><stop stop-color="${light}"/><stop offset="1" stop-color="${deep}"/></linearGradient><radialGradient id="${b}" cx=".36" cy=".3" r=".78"><stop stop-color="#fffefa"/><stop offset=".62" stop-color="#f6f1e6"/><stop offset="1" stop-color="#ddd5c6"/></radialGradient><rect x="${x}" y="${y}" width="${s}" height="${s}" fill="url(#${a})"/><path d="${grid}" fill="none" stroke="${line}" stroke-width="${s / 190}" opacity=".32"/><ellipse cx="${cx + s * 0.012}" cy="${cy + s * 0.028}" rx="${r * 1.01}" ry="${r}" fill="${line}" opacity=".3"/><clipPath id="${c}"><circle cx="${cx}" cy="${cy}" r="${r}"/></clipPath><circle cx="${cx}" cy="${cy}" r="${r}" fill="url(#${b})"/><path clip-path="url(#${c})" d="${grain}" fill="none" stroke="#b9ad97" stroke-width="${s / 240}" opacity=".3"/>`
}
export function portrait(coach, state) {
  const style = `${coach}_hair_default`
  return (
    backdrop(coach) +
    hairBack(coach, style) +
    body(coach) +
    items[coach].top[0][4](coach).rest +
    head(coach, style, state)
  )
}
/** Sheet of 4 x 4: columns are open, blinking, speaking, both; rows are calm, glad, thinking, encouraging. */
export function portraitSheet(coach, cell) {
  const [x, y, s] = frames[coach].close
  return (
    f`<svg xmlns="http://www.w3.org/2000/svg" width="${cell * 4}" height="${cell * 4}">` +
    Array.from(
      { length: 16 },
      (_, i) =>
        f`<svg x="${(i % 4) * cell}" y="${Math.floor(i / 4) * cell}" width="${cell}" height="${cell}" viewBox="${x} ${y} ${s} ${s}">` +
        portrait(coach, { mood: Math.floor(i / 4), shut: i % 2, speak: i % 4 > 1 && 'wide' }) +
        '</svg>',
    ).join('') +
    '</svg>'
  )
}
