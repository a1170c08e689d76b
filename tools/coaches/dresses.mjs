// @ts-nocheck Drawings: nearly every value is a coordinate.
// Outfits in one piece: dresses, a robe, an evening suit. They take the place of top and bottom.

import { band, drape, trousers } from './bottoms.mjs'
import { top, trunk } from './cut.mjs'
import { cloth, curve, dark, f, light, lines, list, pale, spot } from './kit.mjs'
import { inner, jacket } from './tops.mjs'
import { buttons, crew, lowEdge, shirtCollar, standCollar } from './trims.mjs'

/** collar: shirt, crew, low or stand; girdle: colour of the belt; dots: colour of the buttons. */
export function dress(
  coach,
  {
    color,
    hem = 636,
    flare = 84,
    pleats = 6,
    style = 'long',
    cuff,
    collar = 'shirt',
    collarColor = '#ffffff',
    girdle,
    dots,
    trim,
    print = '',
    waist = 342,
  },
) {
  const line = dark(color, pale(color) ? 0.38 : 0.5),
    neck = { shirt: 'shirt', crew: 'crew', low: 'low', stand: 'high' }[collar],
    t = trunk('female', { hem: waist + 6, ease: [4, 0], neck }),
    s = drape({ top: waist, hem, flare, pleats, scallop: 0.7 })
  const front = dots
    ? lines(f`M281 214V${waist}M291 214V${waist}`, line, 1, 0.6) +
      buttons('286,232 286,256 286,280 286,304 286,328', dots)
    : ''
  const at = {
    shirt: () => shirtCollar('female', collarColor, dark(collarColor, 0.36)),
    crew: () => crew('female', color, line),
    low: () => lowEdge('female', color, line),
    stand: () => standCollar('female', color, line, trim),
  }[collar]()
  return top(coach, {
    color,
    sleeve: style,
    cuff,
    neck,
    hem: waist,
    ease: [4, 0],
    sides: false,
    shadeTo: hem + 20,
    panels: [t.d, s.d],
    under: s.fall,
    inside:
      spot(s.shade, line, 0.32) +
      lines(s.edges, line, 1, 0.55) +
      (trim ? lines(s.hem(9), trim, 2.2, 0.85) + lines(s.hem(15), trim, 0.9, 0.7) : ''),
    chest: print,
    over:
      front +
      cloth(band('female', waist - 2, 9, 0.5), girdle ?? dark(color, 0.16), { line }) +
      (girdle
        ? f`<rect x="284" y="${waist + 1}" width="11" height="9.500" rx="1.500" fill="none" stroke="#e3bd62" stroke-width="2"/>`
        : '') +
      at,
  })
}
/** A long robe with a slanted front, tied with knots; ink bamboo grows from its hem. */
export function robe(coach, { color, ink, trim }) {
  const line = dark(color, 0.5),
    t = trunk('male', { hem: 384, ease: [8, 0], neck: 'high' }),
    s = drape({ top: 378, hem: 716, flare: 76, x: 286, pleats: 4, sex: 'male', tight: 1, scallop: 0.3 })
  const cane = (x, y, h, k) => {
    let d = ''
    for (let i = 0; i < 5; i++) d += f`M${x + k * i * 3} ${y - i * h}L${x + k * (i + 0.86) * 3} ${y - (i + 0.9) * h}`
    return lines(d, ink, 4, 0.55)
  }
  const leaf = (x, y, a, l) =>
    f`<path transform="translate(${x} ${y}) rotate(${a})" d="M0 0Q${l * 0.4} -4.500 ${l} 0Q${l * 0.4} 3 0 0Z" fill="${ink}" opacity=".6"/>`
  const bamboo =
    cane(246, 738, 34, 1) +
    cane(262, 742, 27, -1) +
    [
      [258, 610, 24, 26],
      [258, 610, 68, 24],
      [258, 610, -20, 20],
      [254, 640, 150, 22],
      [254, 640, 118, 24],
      [250, 628, 190, 18],
      [252, 666, 30, 24],
      [253, 668, 64, 20],
      [250, 690, 160, 20],
    ]
      .map((a) => leaf(...a))
      .join('')
  const knots = list('300,196 326,212 345,256 347,300')
    .map(
      ([x, y], i) =>
        f`<g transform="rotate(${[20, 40, 86, 90][i]} ${x} ${y})"><path d="M${x - 7} ${y}H${x + 7}" stroke="${trim}" stroke-width="3.200" stroke-linecap="round"/><circle cx="${x}" cy="${y}" r="2.800" fill="${light(trim, 0.4)}" stroke="${dark(trim, 0.4)}" stroke-width=".8"/></g>`,
    )
    .join('')
  const flap = curve('288,176 302,196 328,212 344,250 346,300 344,380')
  return top(coach, {
    color,
    sleeve: 'full',
    cuff: light(color, 0.5),
    neck: 'high',
    hem: 384,
    ease: [8, 2],
    sides: false,
    shadeTo: 740,
    panels: [t.d, s.d],
    under: trousers(coach, { color: '#3b4356', width: [20, 18], hem: 24 }),
    inside: spot(s.shade, line, 0.2) + lines(s.edges, line, 1, 0.3) + bamboo + lines(s.hem(5), trim, 1.6, 0.7),
    over:
      lines(flap, dark(trim, 0.3), 3.4, 0.9) + lines(flap, trim, 2, 1) + knots + standCollar('male', color, line, trim),
  })
}
/** Dinner jacket over dark trousers. */
export function evening(coach, { color, facing, legs, bow }) {
  const made = jacket(coach, {
      color,
      facing,
      lapel: 'shawl',
      inner: inner(coach, { color: '#ffffff', neck: 'shirt', bow }),
      shut: 322,
      dots: facing,
      seams: true,
    }),
    low = trousers(coach, { color: legs, crease: true, width: [22, 19] })
  return { ...made, rest: low + made.rest, wave: low + made.wave }
}
