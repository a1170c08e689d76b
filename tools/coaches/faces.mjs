// @ts-nocheck Drawings: nearly every value is a coordinate.
// Faces: four moods, blinking eyes, a mouth that rests, smiles or speaks.

import { skins } from './body.mjs'
import { dark, f, lines, mix, spot, tone, uid } from './kit.mjs'

const C = 285
// What each mood does: brows up, inner brows down, lids lowered, cheeks raised, head turned (degrees), where the eyes look.
export const moods = [
  { brow: 0, knit: 0, lid: 0, cheek: 0, turn: 0 },
  { brow: 1.3, knit: 0, lid: 0.04, cheek: 0.16, turn: 0 },
  { brow: -1.5, knit: 1.1, lid: 0.15, cheek: 0, turn: 0, gaze: [1.5, 1.1] },
  { brow: 2.2, knit: -0.6, lid: 0, cheek: 0.07, turn: 2 },
]
export const looks = {
  mia: {
    face: 'M245.500 112C244.500 127 246 140 251.500 150.500C258 163 272.500 175.400 285 175.800C297.500 175.400 312 163 318.500 150.500C324 140 325.500 127 324.500 112C323.500 88 308 76 285 76C262 76 246.500 88 245.500 112Z',
    eye: {
      dx: 20,
      y: 131,
      w: 20.5,
      h: 14.2,
      iris: '#a06b48',
      deep: '#4f3229',
      lash: '#30242a',
      flick: 2,
      tilt: 0.9,
      fold: 0.5,
    },
    brow: { dx: 20.5, y: 115, w: 18.5, rise: 1.7, drop: 1, thick: 1.5, color: '#6b5350', lift: -0.4 },
    nose: 147.4,
    mouth: { y: 157.8, half: 10.2, up: 1.9, low: 3.2, cu: '#e37c6f', cl: '#f09a8c', line: '#a65a4f' },
    blush: ['#f2846f', 0.3, 146.5, 26],
    jaw: 150,
  },
  ethan: {
    face: 'M247 82C246.500 97 247 108 250.500 117.500C254.500 128.500 266 141 275 144C281 145.800 289 145.800 295 144C304 141 315.500 128.500 319.500 117.500C323 108 323.500 97 323 82C322 60 306 46 285 46C264 46 248 60 247 82Z',
    eye: {
      dx: 18.8,
      y: 93,
      w: 18.4,
      h: 10.6,
      r: 6,
      iris: '#6b5a52',
      deep: '#332a2c',
      lash: '#23222c',
      flick: 1.2,
      tilt: 0.9,
      fold: 0.5,
      male: true,
    },
    brow: { dx: 19.2, y: 81, w: 19.5, rise: 1.1, drop: -0.6, thick: 2.4, lift: 0.6 },
    nose: 108.3,
    mouth: { y: 121.4, half: 11, up: 1.3, low: 1.9, cu: '#C1826B', cl: '#D79C84', line: '#8a4f3e' },
    blush: ['#e8775a', 0.18, 110, 26],
    ears: [37.5, 90],
    jaw: 118,
  },
  spark: {
    face: 'M245 112C244 127 245.500 139 251 149.500C257.500 162 272.500 173.400 285 173.800C297.500 173.400 312.500 162 319 149.500C324.500 139 326 127 325 112C324 88 308 76 285 76C262 76 246 88 245 112Z',
    eye: {
      dx: 20.4,
      y: 129,
      w: 21,
      h: 15,
      iris: '#b9813f',
      deep: '#5d3a1e',
      lash: '#3c1d18',
      flick: 2.4,
      tilt: 1.3,
      fold: 0.5,
    },
    brow: { dx: 21, y: 113, w: 18, rise: 2.4, drop: 0.2, thick: 2, color: '#4a2723', lift: 0.4 },
    nose: 144.8,
    mouth: { y: 153.7, half: 13, up: 1.7, low: 2.7, cu: '#b8544e', cl: '#c8645d', line: '#8f3c36', laugh: true },
    blush: ['#ea5b3c', 0.28, 144, 26.5],
    jaw: 148,
  },
  atlas: {
    face: 'M244 78C243 94 244 106 247.500 116C250.500 126 260 137 271 141.500C279 144 291 144 299 141.500C310 137 319.500 126 322.500 116C326 106 327 94 326 78C325 54 308 42 285 42C262 42 245 54 244 78Z',
    eye: {
      dx: 19.6,
      y: 89,
      w: 18.6,
      h: 11.2,
      r: 6.1,
      iris: '#5f8ea0',
      deep: '#2c4a58',
      lash: '#2b1d1a',
      flick: 1,
      tilt: 0.3,
      fold: 0.5,
      male: true,
    },
    brow: { dx: 20, y: 76, w: 20.5, rise: 1.3, drop: 0.8, thick: 3, lift: 0.4 },
    nose: 105.6,
    mouth: { y: 119.9, half: 11.4, up: 1.3, low: 2.2, cu: '#C27C62', cl: '#D89377', line: '#7a3f2f' },
    blush: ['#e0673f', 0.2, 106, 28],
    ears: [40, 86],
    jaw: 114,
    beard:
      'M244 90C247 99 250 107 258 112C264 115.500 268 116 271 113C276 109.500 294 109.500 299 113C302 116 306 115.500 312 112C320 107 323 99 326 90L328 118L300 148H270L242 118Z',
  },
}

/** shut: 0 open, 1 closed; cheek: how far the lower lid is pushed up. */
function eye(
  k,
  { dx, y, w, h, iris, deep, lash, flick, tilt, r = h * 0.55, male, fold },
  line,
  shut,
  cheek,
  [gx, gy] = [0, 0],
) {
  const x = C + k * dx,
    o = x + (k * w) / 2,
    i = x - (k * w) / 2,
    yo = y - tilt,
    yi = y + 1.8
  const crease = lines(
    f`M${i + k * 2.4} ${y - h * 0.7}Q${x + k * w * 0.08} ${y - h * 1.16} ${o + k * 0.4} ${yo - h * 0.44}`,
    line,
    0.9,
    shut > 0.9 ? 0.75 : fold,
  )
  if (shut > 0.9) {
    const b = y + h * (0.3 - cheek),
      lashes = male ? '' : f`M${o - k * 1.5} ${yo + 2.4}l${k * 3.6} ${1.6}M${o - k * 4.5} ${b + 0.2}l${k * 2.6} ${2.6}`
    return `<path d="${f`M${i + k * 0.6} ${yi + 0.4}Q${x} ${b + h * 0.34} ${o + k * 0.6} ${yo + 1.8}`}" fill="none" stroke="${lash}" stroke-width="${male ? 1.7 : 2}" stroke-linecap="round"/>${lashes ? lines(lashes, lash, 1.2, 0.9) : ''}${crease}`
  }
  const u = 1 - shut,
    lo = h * (0.5 - cheek),
    id = uid('e'),
    sink = shut * h * 0.16
  const almond = f`M${i} ${yi}C${x - k * w * 0.28} ${y - h * 0.6 * u + sink} ${x + k * w * 0.24} ${y - h * 0.72 * u + sink} ${o} ${yo}C${x + k * w * 0.32} ${y + lo} ${x - k * w * 0.2} ${y + lo + h * 0.1} ${i} ${yi}Z`
  const upper = f`M${i - k * 0.8} ${yi + 0.9}C${x - k * w * 0.3} ${y - h * 0.62 * u + sink} ${x + k * w * 0.22} ${y - h * 0.76 * u + sink} ${o - k * 0.4} ${yo + 0.6}L${o + k * flick} ${yo - flick * 0.7 * u}C${x + k * w * 0.3} ${y - h * 0.94 * u - 0.3 + sink} ${x - k * w * 0.28} ${y - h * 0.84 * u - 0.2 + sink} ${i - k * 0.8} ${yi + 0.9}Z`
  const ix = x - k * w * 0.035 + gx,
    iy = y - h * 0.1 + sink * 0.5 + gy
  return (
    f`<clipPath id="${id}"><path d="${almond}"/></clipPath><path d="${almond}" fill="#fffdfa"/><g clip-path="url(#${id})"><ellipse cx="${ix}" cy="${iy}" rx="${r * 0.95}" ry="${r * 1.04}" fill="${deep}"/><ellipse cx="${ix}" cy="${iy + r * 0.42}" rx="${r * 0.72}" ry="${r * 0.6}" fill="${iris}"/><ellipse cx="${ix}" cy="${iy}" rx="${r * 0.42}" ry="${r * 0.48}" fill="#1b1413"/><path d="M${x - w} ${y - h}h${w * 2}v${h * (0.62 + shut * 0.3)}q${-w} ${-h * 0.3} ${-w * 2} 0z" fill="#5b3f4a" opacity=".22"/>` +
    f`<ellipse cx="${ix - r * 0.34}" cy="${iy - r * 0.42 + sink}" rx="${r * 0.23}" ry="${r * 0.27}" fill="#fff"/><circle cx="${ix + r * 0.4}" cy="${iy + r * 0.46}" r="${r * 0.13}" fill="#fff" opacity=".8"/></g><path d="${upper}" fill="${lash}"/>` +
    lines(
      f`M${x - k * w * 0.16} ${y + lo * 0.98}Q${x + k * w * 0.26} ${y + lo * 0.92} ${o - k} ${yo + 1.8}`,
      line,
      0.9,
      0.5,
    ) +
    (cheek > 0.1
      ? lines(
          f`M${x - k * w * 0.3} ${y + h * 0.66}Q${x + k * w * 0.1} ${y + h * 0.74} ${x + k * w * 0.42} ${y + h * 0.42}`,
          line,
          0.9,
          0.4,
        )
      : '') +
    crease
  )
}
function brow(k, { dx, y, w, rise, drop, thick, color, lift }, up, knit, hair) {
  const i = C + k * (dx - w / 2 - Math.max(0, knit) * 0.9),
    o = C + k * (dx + w / 2),
    m = C + k * (dx + w * 0.1),
    a = y - up + knit * 0.9 + lift,
    b = y - up
  return f`<path d="M${i} ${a}Q${m} ${b - rise * 2 - thick * 0.35} ${o} ${b + drop}Q${m} ${b - rise * 2 + thick * 1.5} ${i + k * 0.5} ${a + thick}Q${i - k * 0.8} ${a + thick * 0.6} ${i} ${a}Z" fill="${color ?? hair}"/>`
}
/** Lips that touch. lift raises the corners. */
function closed({ y, half, up, low, cu, cl, line }, lift, wide = 1) {
  const h = half * wide,
    g = y - 1.75 * lift,
    b = g + 1.35 * lift + 0.7,
    l = C - h,
    r = C + h
  return (
    f`<path d="M${l + 1} ${g + 0.3}C${C - h * 0.5} ${b + 0.9} ${C + h * 0.5} ${b + 0.9} ${r - 1} ${g + 0.3}C${C + h * 0.55} ${b + low * 1.25} ${C - h * 0.55} ${b + low * 1.25} ${l + 1} ${g + 0.3}Z" fill="${cl}"/><path d="M${l} ${g}Q${C - h * 0.6} ${b - up * 0.75} ${C - h * 0.2} ${b - up}Q${C} ${b - up * 0.6} ${C + h * 0.2} ${b - up}Q${C + h * 0.6} ${b - up * 0.75} ${r} ${g}C${C + h * 0.5} ${b + 1} ${C - h * 0.5} ${b + 1} ${l} ${g}Z" fill="${cu}"/>` +
    lines(
      f`M${l - 0.9} ${g - 0.7}C${C - h * 0.55} ${b + 1.2} ${C + h * 0.55} ${b + 1.2} ${r + 0.9} ${g - 0.7}`,
      line,
      0.95,
      1,
    ) +
    (low > 2.5
      ? f`<ellipse cx="${C - 1.5}" cy="${b + low * 0.55}" rx="${h * 0.3}" ry="${low * 0.17}" fill="#fff" opacity=".4"/>`
      : '')
  )
}
/** An open smile with the upper teeth. deep: how far it opens. */
function open({ y, half, cu, line }, wide, deep, corner = 1.6) {
  const h = half * wide,
    g = y - corner,
    l = C - h,
    r = C + h,
    m = y + deep,
    id = uid('m')
  const d = f`M${l} ${g}C${C - h * 0.6} ${g + 2.2} ${C + h * 0.6} ${g + 2.2} ${r} ${g}C${r - h * 0.12} ${g + deep * 0.72} ${C + h * 0.5} ${m} ${C} ${m}C${C - h * 0.5} ${m} ${l + h * 0.12} ${g + deep * 0.72} ${l} ${g}Z`
  return (
    f`<clipPath id="${id}"><path d="${d}"/></clipPath><path d="${d}" fill="#6a2a2a"/><g clip-path="url(#${id})"><ellipse cx="${C}" cy="${m + 0.6}" rx="${h * 0.52}" ry="${deep * 0.36}" fill="#e07a73"/><path d="M${l} ${g - 1}H${r}V${g + 1}C${C + h * 0.55} ${g + 1.6 + deep * 0.56} ${C - h * 0.55} ${g + 1.6 + deep * 0.56} ${l} ${g + 1}Z" fill="#fffaf5"/></g>` +
    lines(
      f`M${l - 1.2} ${g - 0.7}C${C - h * 0.6} ${g + 2.2} ${C + h * 0.6} ${g + 2.2} ${r + 1.2} ${g - 0.7}`,
      dark(cu, 0.16),
      1.2,
      1,
    ) +
    lines(f`M${C - h * 0.4} ${m + 2}Q${C} ${m + 3.2} ${C + h * 0.4} ${m + 2}`, line, 1, 0.4)
  )
}
/** Parted lips, small enough to vanish under the moving mouth that the app draws. */
const parted = ({ y, half, up, low, cu, cl }, male) => {
  const t = male ? y + 0.4 : y + 0.2,
    h = half * (male ? 0.98 : 0.94),
    b = t + (male ? 1.9 : 3.4)
  return f`<path d="M${C - h} ${y}C${C - h * 0.5} ${t - up - 0.6} ${C + h * 0.5} ${t - up - 0.6} ${C + h} ${y}C${C + h * 0.5} ${b + low} ${C - h * 0.5} ${b + low} ${C - h} ${y}Z" fill="${cl}"/><path d="M${C - h} ${y}C${C - h * 0.5} ${t - up - 0.6} ${C + h * 0.5} ${t - up - 0.6} ${C + h} ${y}C${C + h * 0.5} ${t + 0.4} ${C - h * 0.5} ${t + 0.4} ${C - h} ${y}Z" fill="${cu}"/><path d="M${C - h * 0.86} ${y + 0.1}C${C - h * 0.45} ${t} ${C + h * 0.45} ${t} ${C + h * 0.86} ${y + 0.1}C${C + h * 0.45} ${b + 0.5} ${C - h * 0.45} ${b + 0.5} ${C - h * 0.86} ${y + 0.1}Z" fill="#6a2a2a"/><path d="M${C - h * 0.6} ${y + 0.25}C${C - h * 0.3} ${t + 0.1} ${C + h * 0.3} ${t + 0.1} ${C + h * 0.6} ${y + 0.25}C${C + h * 0.3} ${t + 1} ${C - h * 0.3} ${t + 1} ${C - h * 0.6} ${y + 0.25}Z" fill="#fffaf5"/>`
}
function mouth(m, mood, speak, male) {
  if (speak === 'small') return parted(m, male)
  if (speak === 'wide') return open(m, [0.74, 0.9, 0.62, 0.8][mood], [6.4, 7.6, 5.6, 7][mood], [0.4, 1.4, 0, 1][mood])
  if (m.laugh) return [open(m, 1.02, 7.4), open(m, 1.08, 9), closed(m, 0.35, 0.78), open(m, 0.92, 6)][mood]
  return [
    closed(m, 0.8),
    male ? open(m, 1.04, 4.8, 2) : open(m, 1.06, 6, 2),
    closed(m, 0.05, 0.86),
    male ? closed(m, 1.35, 1.08) : open(m, 0.9, 4.6, 1.6),
  ][mood]
}

/** The face without hair. fringe: the hair in front, whose shadow falls on the forehead. */
export function face(coach, { mood = 0, shut = 0, speak = false, fringe = '', hairColor }) {
  const c = looks[coach],
    s = skins[coach],
    m = moods[mood],
    male = !!c.eye.male,
    id = uid('f'),
    soft = uid('b'),
    warm = mix(s.shade, '#a8502e', 0.34)
  const t = tone(mix(s.light, '#ffffff', 0.06), s.shade, [248, 0, 326, 14], [0.6, mix(s.light, s.shade, 0.22)])
  const ears = c.ears
    ? [-1, 1]
        .map((k) => {
          const [dx, y] = c.ears
          return (
            f`<path d="M${C + k * dx} ${y}C${C + k * (dx + 6)} ${y - 6} ${C + k * (dx + 8.5)} ${y} ${C + k * (dx + 7)} ${y + 8}C${C + k * (dx + 5.5)} ${y + 15} ${C + k * (dx + 2)} ${y + 20} ${C + k * (dx - 2)} ${y + 17}Z" fill="${k < 0 ? mix(s.light, s.shade, 0.12) : s.shade}" stroke="${s.line}" stroke-width="1"/>` +
            lines(f`M${C + k * (dx + 4.2)} ${y + 1.5}q${-k * 3.4} ${1.5} ${-k * 3} ${8}`, s.line, 0.9, 0.8)
          )
        })
        .join('')
    : f`<path d="M247.500 128C241 123.500 237.800 129 239.500 136C241 142 245 146 249.500 143.500Z" fill="${s.light}" stroke="${s.line}" stroke-width="1"/><path d="M322.500 128C329 123.500 332.200 129 330.500 136C329 142 325 146 320.500 143.500Z" fill="${s.shade}" stroke="${s.line}" stroke-width="1"/>`
  const [bc, bo, by, bx] = c.blush,
    top = male ? 40 : 72
  return (
    ears +
    t.def +
    f`<radialGradient id="${soft}"><stop stop-color="${bc}" stop-opacity="${bo * (mood === 1 ? 1.35 : 1)}"/><stop offset="1" stop-color="${bc}" stop-opacity="0"/></radialGradient><path d="${c.face}" fill="${t.fill}" stroke="${s.line}" stroke-width="1"/><clipPath id="${id}"><path d="${c.face}"/></clipPath><g clip-path="url(#${id})">` +
    f`<g transform="translate(1.600 4.600)" fill="${warm}" opacity=".42">${fringe}</g><path d="M332 ${top + 20}C321 ${top + 44} 324 ${top + 68} 311 ${c.jaw + 8}C303 ${c.jaw + 20} 292 ${c.jaw + 26} 285 ${c.jaw + 28}H342V${top + 20}Z" fill="${warm}" opacity=".24"/>` +
    (c.beard ? spot(c.beard, '#8a533b', 0.28) : '') +
    f`<ellipse cx="${C - bx}" cy="${by}" rx="12" ry="7" fill="url(#${soft})"/><ellipse cx="${C + bx}" cy="${by}" rx="12" ry="7" fill="url(#${soft})"/></g>` +
    [-1, 1]
      .map(
        (k) =>
          eye(k, c.eye, dark(s.line, 0.06), Math.min(1, shut + (shut ? 0 : m.lid)), m.cheek, m.gaze) +
          brow(k, c.brow, m.brow, m.knit, hairColor ?? '#33241f'),
      )
      .join('') +
    lines(
      f`M${C - (male ? 4 : 2.4)} ${c.nose}Q${C} ${c.nose + (male ? 2.6 : 1.6)} ${C + (male ? 4.4 : 2.6)} ${c.nose - 0.2}`,
      dark(s.line, 0.16),
      1.2,
      1,
    ) +
    (male
      ? lines(f`M${C + 4.2} ${c.nose - 11}Q${C + 6.6} ${c.nose - 5} ${C + 5.5} ${c.nose - 1.6}`, s.line, 1.1, 0.65)
      : '') +
    f`<ellipse cx="${C - 0.8}" cy="${c.nose - 4.3}" rx="1.300" ry="2.200" fill="#fff" opacity=".5"/>` +
    mouth(c.mouth, mood, speak, male)
  )
}
