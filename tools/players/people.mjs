// @ts-nocheck Drawings: nearly every value is a coordinate.
// A person's head and bust in a square of 200, centre line x = 100. The light comes from the upper left.
import { dark, f, light, lines, mix, shape, tone, uid } from '../coaches/kit.mjs'

export const C = 100
export const skins = [
  ['#FBE3D1', '#EAC5AF', '#BF9079'],
  ['#F8D2B4', '#E0B193', '#B08064'],
  ['#FAC294', '#E39D6D', '#B3704A'],
  ['#E6A677', '#C78254', '#8F5633'],
  ['#C88B60', '#A46A44', '#6F432A'],
  ['#9F6947', '#7A4A31', '#4C2C1D'],
  ['#7C4E38', '#593527', '#331C14'],
]
// Half widths at temple, cheek, jaw and chin, the chin's height, the height of the eyes.
const faces = {
  oval: [43, 45, 35, 14, 156, 103],
  round: [46, 50, 40, 16, 154, 104],
  long: [41, 42, 34, 14, 163, 103],
  square: [44, 45.5, 42, 22, 158, 102],
  heart: [46, 45, 30, 10, 155, 104],
  wide: [47, 50, 44, 22, 157, 103],
  child: [47, 52, 37, 13, 153, 110],
}
const both = (points) => [
  ...points,
  ...points
    .slice(1, -1)
    .reverse()
    .map(([x, y]) => [2 * C - x, y]),
]
export const outline = (kind, top = 36) => {
  const [t, k, j, h, y, e] = faces[kind]
  return shape(
    both([
      [C, top],
      [C + t * 0.6, top + 6],
      [C + t * 0.93, top + 23],
      [C + t + 1.4, 82],
      [C + k, e + 5],
      [C + j, e + 31],
      [C + h, y - 3],
      [C, y],
    ]),
  )
}

/** Eyes: open, big, calm (lids low), glad (closed arcs), down (closed, resting), sharp, wink. */
function eye(k, s, look, kind, color, lash, line) {
  const wide = look.female || look.age === 'child'
  const big = kind === 'big' || look.age === 'child'
  const dx = look.age === 'child' ? 24 : 21.5
  const w = big ? 23 : wide ? 22.5 : 20.5
  const h = (big ? 19 : wide ? 15.5 : 12.6) * (kind === 'sharp' ? 0.82 : 1)
  const x = C + k * dx
  const y = s[5]
  const o = x + (k * w) / 2
  const i = x - (k * w) / 2
  if (kind === 'glad' || kind === 'down' || (kind === 'wink' && k > 0)) {
    const up = kind !== 'down'
    const d = up
      ? f`M${x - w * 0.46} ${y + 3}Q${x} ${y - 10} ${x + w * 0.46} ${y + 3}`
      : f`M${x - w * 0.46} ${y - 1}Q${x} ${y + 8.5} ${x + w * 0.46} ${y - 1}`
    const lashes = wide
      ? up
        ? f`M${o - k * 1} ${y + 2}l${k * 3.6} ${0.4}`
        : f`M${o - k * 1} ${y}l${k * 4} ${2.2}M${o - k * 5} ${y + 3.4}l${k * 3} ${3.2}`
      : ''
    return lines(d + lashes, lash, 3, 1)
  }
  const shut = kind === 'calm' ? 0.36 : 0
  const u = 1 - shut * 0.9
  const sink = shut * h * 0.24
  const slant = kind === 'sharp' ? 2.6 : wide ? 1.4 : 0.9
  const yo = y - slant
  const yi = y + 1.8
  const r = h * (big ? 0.52 : wide ? 0.56 : 0.6)
  const id = uid('e')
  const almond = f`M${i} ${yi}C${x - k * w * 0.28} ${y - h * 0.62 * u + sink} ${x + k * w * 0.24} ${y - h * 0.74 * u + sink} ${o} ${yo}C${x + k * w * 0.32} ${y + h * 0.5} ${x - k * w * 0.2} ${y + h * 0.6} ${i} ${yi}Z`
  const top = f`M${i - k * 0.8} ${yi + 1}C${x - k * w * 0.3} ${y - h * 0.62 * u + sink} ${x + k * w * 0.22} ${y - h * 0.76 * u + sink} ${o - k * 0.4} ${yo + 0.8}L${o + k * (wide ? 3 : 1.4)} ${yo - (wide ? 2 : 0.8)}C${x + k * w * 0.3} ${y - h * 0.98 * u - 1 + sink} ${x - k * w * 0.28} ${y - h * 0.88 * u - 0.8 + sink} ${i - k * 0.8} ${yi + 1}Z`
  const [gx, gy] = look.gaze ?? [0, 0]
  const ix = x - k * w * 0.04 + gx
  const iy = y - h * 0.08 + sink * 0.6 + gy
  return f`<clipPath id="${id}"><path d="${almond}"/></clipPath><path d="${almond}" fill="#fffdfa"/><g clip-path="url(#${id})"><circle cx="${ix}" cy="${iy}" r="${r}" fill="${dark(color, 0.45)}"/><ellipse cx="${ix}" cy="${iy + r * 0.42}" rx="${r * 0.74}" ry="${r * 0.6}" fill="${color}"/><circle cx="${ix}" cy="${iy}" r="${r * 0.46}" fill="#17110f"/><circle cx="${ix - r * 0.34}" cy="${iy - r * 0.4}" r="${r * 0.27}" fill="#fff"/></g><path d="${top}" fill="${lash}"/>${big ? '' : lines(f`M${i + k * 2.6} ${y - h * 0.74}Q${x + k * w * 0.08} ${y - h * 1.18} ${o + k * 0.4} ${yo - h * 0.5}`, line, 1, 0.45)}`
}
/** Brows: soft, level, bold, raised, knit, bushy. */
function brow(k, s, look, color) {
  const kinds = {
    soft: [3, 0.5, 2.4, 0],
    level: [1.4, 0, 3, 0],
    bold: [2.4, 0.8, 4.4, 0],
    raised: [5, 1, 2.6, -4],
    knit: [1, -4, 3.8, 2],
    worried: [2, 4.4, 2.6, -2],
    bushy: [3, 3, 6, -1],
  }
  const [rise, drop, thick, lift] = kinds[look.brow ?? (look.female ? 'soft' : 'level')]
  const y = s[5] - (look.age === 'child' ? 22 : look.female ? 18.5 : 16) + lift
  const i = C + k * 11.5
  const o = C + k * 33
  const m = C + k * 24
  return f`<path d="M${i} ${y}Q${m} ${y - rise * 2 - thick * 0.3} ${o} ${y + drop}Q${m} ${y - rise * 2 + thick * 1.5} ${i + k * 0.5} ${y + thick}Q${i - k * 1.2} ${y + thick * 0.6} ${i} ${y}Z" fill="${color}"/>`
}
/** Mouths: smile, soft, flat, grin, laugh, gap (a tooth is missing), oh, smirk, shy, firm. */
function mouth(kind, y, s, look) {
  const red = mix(s[1], look.lips ?? '#c2474a', look.female ? 0.52 : 0.3)
  const ink = mix(dark(s[2], 0.25), '#6a2a2a', 0.4)
  const stroke = (d, w = 2.2) => lines(d, ink, w, 1)
  if (kind === 'oh')
    return f`<ellipse cx="${C}" cy="${y + 1}" rx="5" ry="6" fill="#6a2a2a"/><ellipse cx="${C}" cy="${y + 4}" rx="3.4" ry="2.4" fill="#e07a73"/>`
  if (kind === 'flat') return stroke(f`M${C - 11} ${y}Q${C} ${y + 1.6} ${C + 11} ${y}`)
  if (kind === 'firm')
    return (
      stroke(f`M${C - 12} ${y + 1}Q${C} ${y - 2} ${C + 12} ${y + 1}`) +
      lines(f`M${C - 6} ${y + 6.4}Q${C} ${y + 7.8} ${C + 6} ${y + 6.4}`, s[2], 1.3, 0.6)
    )
  if (kind === 'smirk') return stroke(f`M${C - 10} ${y + 1.6}Q${C + 3} ${y + 4} ${C + 13} ${y - 3.4}`)
  if (kind === 'shy') return stroke(f`M${C - 6.5} ${y - 0.6}Q${C} ${y + 3.6} ${C + 6.5} ${y - 0.6}`)
  if (kind === 'grin' || kind === 'laugh' || kind === 'gap') {
    const h = kind === 'laugh' ? 16 : 14.5
    const deep = kind === 'laugh' ? 13.5 : 9.5
    const id = uid('m')
    const d = f`M${C - h} ${y - 3}C${C - h * 0.6} ${y - 0.4} ${C + h * 0.6} ${y - 0.4} ${C + h} ${y - 3}C${C + h * 0.86} ${y + deep * 0.66} ${C + h * 0.46} ${y + deep} ${C} ${y + deep}C${C - h * 0.46} ${y + deep} ${C - h * 0.86} ${y + deep * 0.66} ${C - h} ${y - 3}Z`
    return f`<clipPath id="${id}"><path d="${d}"/></clipPath><path d="${d}" fill="#6a2527"/><g clip-path="url(#${id})"><ellipse cx="${C}" cy="${y + deep + 0.6}" rx="${h * 0.52}" ry="${deep * 0.36}" fill="#e07a73"/><path d="M${C - h} ${y - 4}H${C + h}V${y - 2}Q${C} ${y + deep * 0.72} ${C - h} ${y - 2}Z" fill="#fffaf5"/>${kind === 'gap' ? f`<rect x="${C - 3.4}" y="${y - 4}" width="6" height="9" fill="#6a2527"/>` : ''}</g>${stroke(f`M${C - h - 1} ${y - 3.8}C${C - h * 0.6} ${y - 0.6} ${C + h * 0.6} ${y - 0.6} ${C + h + 1} ${y - 3.8}`, 1.5)}`
  }
  // Closed lips, corners up.
  const h = look.age === 'child' ? 10 : kind === 'soft' ? 11 : 13
  const lift = kind === 'soft' ? 1.6 : 3
  const b = y + lift * 0.7
  const low = look.female ? 4.4 : 2.8
  return (
    f`<path d="M${C - h + 1} ${y - lift}C${C - h * 0.5} ${b + 1.4} ${C + h * 0.5} ${b + 1.4} ${C + h - 1} ${y - lift}C${C + h * 0.5} ${b + low * 1.3} ${C - h * 0.5} ${b + low * 1.3} ${C - h + 1} ${y - lift}Z" fill="${mix(red, '#ffffff', 0.12)}"/>` +
    (look.female && look.age !== 'child'
      ? f`<path d="M${C - h} ${y - lift}Q${C - h * 0.5} ${b - 3} ${C - h * 0.2} ${b - 2.6}Q${C} ${b - 1.4} ${C + h * 0.2} ${b - 2.6}Q${C + h * 0.5} ${b - 3} ${C + h} ${y - lift}C${C + h * 0.5} ${b + 1.6} ${C - h * 0.5} ${b + 1.6} ${C - h} ${y - lift}Z" fill="${red}"/>`
      : '') +
    stroke(
      f`M${C - h - 1} ${y - lift - 0.8}C${C - h * 0.55} ${b + 1.8} ${C + h * 0.55} ${b + 1.8} ${C + h + 1} ${y - lift - 0.8}`,
      1.6,
    )
  )
}
function nose(kind, y, s) {
  const ink = dark(s[2], 0.12)
  const shine = f`<ellipse cx="${C - 1.6}" cy="${y - 5}" rx="1.9" ry="3" fill="#fff" opacity="${s === skins[5] || s === skins[6] ? 0.24 : 0.42}"/>`
  if (kind === 'button')
    return (
      f`<ellipse cx="${C}" cy="${y - 1.4}" rx="4.6" ry="3.4" fill="${mix(s[1], '#e8775a', 0.3)}" opacity=".6"/>` + shine
    )
  if (kind === 'round')
    return (
      f`<path d="M${C - 8} ${y - 2}C${C - 9} ${y - 9} ${C - 4} ${y - 13} ${C} ${y - 13}C${C + 5} ${y - 13} ${C + 9} ${y - 8} ${C + 8} ${y - 2}C${C + 6} ${y + 3} ${C - 6} ${y + 3} ${C - 8} ${y - 2}Z" fill="${mix(s[1], '#e0664a', 0.22)}" opacity=".62"/>` +
      lines(f`M${C - 7} ${y + 0.2}Q${C} ${y + 4} ${C + 7.4} ${y - 0.4}`, ink, 1.6, 0.9) +
      shine
    )
  if (kind === 'long')
    return (
      lines(
        f`M${C + 3} ${y - 20}Q${C + 8.6} ${y - 6} ${C + 7} ${y - 1.4}Q${C + 1} ${y + 4} ${C - 5.4} ${y}`,
        ink,
        1.7,
        0.85,
      ) + shine
    )
  if (kind === 'broad')
    return (
      lines(f`M${C - 8.4} ${y - 3}q-1.600 3.600 2 4Q${C} ${y + 4} ${C + 6.4} ${y + 1}q3.600 -.4 2 -4`, ink, 1.7, 0.8) +
      shine
    )
  if (kind === 'firm')
    return (
      lines(
        f`M${C - 5} ${y}Q${C} ${y + 3.2} ${C + 5.4} ${y - 0.2}M${C + 5} ${y - 14}Q${C + 8} ${y - 6} ${C + 6.8} ${y - 2}`,
        ink,
        1.5,
        0.85,
      ) + shine
    )
  return lines(f`M${C - 3} ${y}Q${C} ${y + 2.2} ${C + 3.4} ${y - 0.2}`, ink, 1.6, 1) + shine
}
const beardTone = (c) => ({ c, deep: dark(c, 0.3), lit: light(c, 0.22) })
/** Beards: stubble, full, long, goatee, moustache, handlebar, ring (round the chin without a moustache). */
function beard(kind, color, s, m) {
  const { c, deep, lit } = beardTone(color)
  const t = tone(lit, deep, [62, 110, 140, 178], [0.45, c])
  const body = (d, o = '') =>
    f`${t.def}<path d="${d}" fill="${t.fill}" stroke="${deep}" stroke-width="1" stroke-linejoin="round"/>` + o
  const tache = (w, drop, thick = 7) =>
    shape([
      [C, m - 11, 1],
      [C + w * 0.5, m - 12],
      [C + w, m - 5 + drop, 1],
      [C + w * 0.55, m - 12 + thick * 1.2],
      [C, m - 5],
      [C - w * 0.55, m - 12 + thick * 1.2],
      [C - w, m - 5 + drop, 1],
      [C - w * 0.5, m - 12],
    ])
  const [, k, j, h, cy, e] = s
  const cheeks = (low, wide) => [
    [C - k + 1, e - 3, 1],
    [C - k + 6, e + 16],
    [C - 22, m - 12],
    [C, m - 15],
    [C + 22, m - 12],
    [C + k - 6, e + 16],
    [C + k - 1, e - 3, 1],
    [C + j + 4 + wide, e + 32],
    [C + h + 8 + wide, cy + 2],
    [C, cy + low],
    [C - h - 8 - wide, cy + 2],
    [C - j - 4 - wide, e + 32],
  ]
  const gap = f`<ellipse cx="${C}" cy="${m + 1}" rx="14" ry="5.6" fill="${mix(s.skin[1], '#c2474a', 0.25)}" opacity=".9"/>`
  if (kind === 'stubble')
    return f`<path d="${shape(cheeks(0, -4))}" fill="${mix(color, s.skin[1], 0.35)}" opacity=".34"/>`
  if (kind === 'full')
    return (
      body(
        shape(cheeks(9, 1)),
        gap +
          lines(
            f`M${C - 24} ${m + 14}q4 8 10 12M${C + 24} ${m + 14}q-4 8 -10 12M${C} ${m + 14}v10M${C - k + 9} ${e + 20}q3 12 8 18M${C + k - 9} ${e + 20}q-3 12 -8 18`,
            deep,
            1.4,
            0.5,
          ),
      ) + body(tache(20, 4))
    )
  if (kind === 'long')
    return (
      body(
        shape([
          [C - k + 2, e + 4, 1],
          [C - k + 8, e + 20],
          [C - 22, m - 11],
          [C, m - 13],
          [C + 22, m - 11],
          [C + k - 8, e + 20],
          [C + k - 2, e + 4, 1],
          [C + j + 3, e + 40],
          [C + 28, cy + 20],
          [C + 12, 204],
          [C, 210],
          [C - 12, 204],
          [C - 28, cy + 20],
          [C - j - 3, e + 40],
        ]),
        gap +
          lines(
            f`M${C - 22} ${m + 14}Q${C - 16} ${m + 40} ${C - 8} 200M${C + 22} ${m + 14}Q${C + 16} ${m + 40} ${C + 8} 200M${C} ${m + 12}V202M${C - 33} ${e + 28}Q${C - 28} ${e + 54} ${C - 20} ${e + 70}M${C + 33} ${e + 28}Q${C + 28} ${e + 54} ${C + 20} ${e + 70}`,
            deep,
            1.4,
            0.45,
          ),
      ) + body(tache(26, 14, 8))
    )
  if (kind === 'goatee')
    return (
      body(
        shape([
          [C - 11, m + 8],
          [C, m + 6.4],
          [C + 11, m + 8],
          [C + 10, cy + 3],
          [C, cy + 12, 1],
          [C - 10, cy + 3],
        ]),
      ) + body(tache(17, 5, 5))
    )
  if (kind === 'moustache') return body(tache(23, 2, 9))
  if (kind === 'handlebar')
    return body(
      shape([
        [C, m - 11, 1],
        [C + 14, m - 12],
        [C + 27, m - 6],
        [C + 34, m - 15, 1],
        [C + 31, m - 2],
        [C + 18, m - 1],
        [C, m - 5],
        [C - 18, m - 1],
        [C - 31, m - 2],
        [C - 34, m - 15, 1],
        [C - 27, m - 6],
        [C - 14, m - 12],
      ]),
    )
  if (kind === 'ring')
    return body(
      shape([
        [C - k + 1, e, 1],
        [C - k + 7, e + 16],
        [C - j + 6, e + 32],
        [C - 14, m + 10],
        [C, m + 8],
        [C + 14, m + 10],
        [C + j - 6, e + 32],
        [C + k - 7, e + 16],
        [C + k - 1, e, 1],
        [C + j + 5, e + 34],
        [C + h + 8, cy + 5],
        [C, cy + 11],
        [C - h - 8, cy + 5],
        [C - j - 5, e + 34],
      ]),
    )
  return ''
}
/** Glasses: round, square, half (low on the nose), dark, tint, cat. */
function glasses(kind, color, y, child) {
  const dx = child ? 24 : 22
  const one = (k) => {
    const x = C + k * dx
    if (kind === 'square') return f`<rect x="${x - 17}" y="${y - 12}" width="34" height="25" rx="6"/>`
    if (kind === 'dark')
      return f`<path d="M${x - k * 18} ${y - 11}H${x + k * 18}Q${x + k * 18} ${y + 14} ${x + k * 2} ${y + 14}Q${x - k * 16} ${y + 13} ${x - k * 18} ${y - 11}Z"/>`
    if (kind === 'cat')
      return f`<path d="M${x - k * 16} ${y - 6}Q${x + k * 4} ${y - 14} ${x + k * 22} ${y - 17}Q${x + k * 21} ${y + 12} ${x + k * 2} ${y + 12}Q${x - k * 15} ${y + 11} ${x - k * 16} ${y - 6}Z"/>`
    if (kind === 'half')
      return f`<path d="M${x - 16} ${y + 7}H${x + 16}Q${x + 15} ${y + 20} ${x} ${y + 20}Q${x - 15} ${y + 20} ${x - 16} ${y + 7}Z"/>`
    return f`<circle cx="${x}" cy="${y}" r="${child ? 20 : 17.5}"/>`
  }
  const by = kind === 'half' ? y + 8 : y - 3
  const lens = kind === 'dark' ? color : kind === 'tint' ? mix(color, '#ffffff', 0.3) : '#ffffff'
  return f`<g fill="${lens}" fill-opacity="${kind === 'dark' ? 0.96 : kind === 'tint' ? 0.55 : 0.16}" stroke="${kind === 'dark' ? dark(color, 0.4) : color}" stroke-width="${kind === 'half' ? 2.4 : 3.4}" stroke-linejoin="round">${one(-1)}${one(1)}</g><path d="M${C - dx + 17} ${by}Q${C} ${by - 5} ${C + dx - 17} ${by}" fill="none" stroke="${color}" stroke-width="3"/>${kind === 'dark' ? lines(f`M${C - dx - 10} ${y - 5}l8 0M${C + dx - 8} ${y - 5}l8 0`, '#ffffff', 2.6, 0.5) : lines(f`M${C - dx - 9} ${y - 3}q2 -6 7 -7M${C + dx - 9} ${y - 3}q2 -6 7 -7`, '#ffffff', 2, 0.8)}`
}
const freckles = (e, s) =>
  [
    [-30, 17],
    [-24, 20],
    [-18, 16],
    [-25, 13],
    [30, 17],
    [24, 20],
    [18, 16],
    [25, 13],
    [-3, 12],
    [4, 14],
  ]
    .map(([x, y]) => f`<circle cx="${C + x}" cy="${e + y}" r="1.5" fill="${mix(s[2], '#b0562e', 0.4)}" opacity=".65"/>`)
    .join('')
const ages = (e, m, s) =>
  lines(
    f`M${C - 38} ${e + 6}l-5 3.400M${C - 38} ${e + 10}l-4 5M${C + 38} ${e + 6}l5 3.400M${C + 38} ${e + 10}l4 5M${C - 19} ${m - 16}Q${C - 23} ${m - 8} ${C - 20} ${m}M${C + 19} ${m - 16}Q${C + 23} ${m - 8} ${C + 20} ${m}M${C - 32} ${e + 12}q8 5 17 2M${C + 32} ${e + 12}q-8 5 -17 2`,
    s[2],
    1.5,
    0.62,
  )

/** look: face, skin, eyes, iris, brow, nose, mouth, beard, glasses, age, female. fringe: hair whose shadow falls on the face. */
export function head(look, fringe, hairColor) {
  const s = Object.assign([...faces[look.face ?? 'oval']], { skin: skins[look.skin] })
  const skin = skins[look.skin]
  const [light1, shade, line] = skin
  const e = s[5]
  const m = e + (look.age === 'child' ? 26 : s[4] > 160 ? 37 : 34)
  const under = ['moustache', 'handlebar'].includes(look.beard) ? 4 : 0
  const d = outline(look.face ?? 'oval')
  const id = uid('f')
  const blush = uid('b')
  const warm = mix(shade, look.skin > 4 ? '#3d1a12' : '#a8502e', 0.36)
  const t = tone(mix(light1, '#ffffff', 0.06), shade, [54, 40, 150, 60], [0.6, mix(light1, shade, 0.24)])
  const ear = (k) =>
    f`<path d="M${C + k * (s[1] - 3)} ${e - 5}C${C + k * (s[1] + 4)} ${e - 13} ${C + k * (s[1] + 11)} ${e - 7} ${C + k * (s[1] + 9)} ${e + 4}C${C + k * (s[1] + 7)} ${e + 13} ${C + k * (s[1] + 2)} ${e + 18} ${C + k * (s[1] - 5)} ${e + 15}Z" fill="${k < 0 ? mix(light1, shade, 0.15) : shade}" stroke="${line}" stroke-width="1.1"/>` +
    lines(f`M${C + k * (s[1] + 5.4)} ${e - 3}q${-k * 4} 1.600 ${-k * 3.4} 9`, line, 1.2, 0.7)
  const lash = look.skin > 4 ? '#1a100d' : mix(dark(hairColor, 0.5), '#2a1c1c', 0.75)
  const browColor = look.browColor ?? (look.skin > 4 ? '#1f1310' : mix(hairColor, '#3a2a26', 0.3))
  const eyes = look.eyes ?? 'open'
  const iris = look.iris ?? (look.skin > 3 ? '#6b432a' : '#8a5c3c')
  return (
    (look.ears === false ? '' : ear(-1) + ear(1)) +
    t.def +
    f`<radialGradient id="${blush}"><stop stop-color="${look.skin > 4 ? '#c2472f' : '#ec6f55'}" stop-opacity="${look.blush ?? (look.female || look.age === 'child' ? 0.4 : 0.24)}"/><stop offset="1" stop-color="#ec6f55" stop-opacity="0"/></radialGradient><path d="${d}" fill="${t.fill}" stroke="${line}" stroke-width="1.2"/><clipPath id="${id}"><path d="${d}"/></clipPath><g clip-path="url(#${id})">` +
    (fringe ? f`<path d="${fringe}" transform="translate(2 6)" fill="${warm}" opacity=".42"/>` : '') +
    f`<path d="M158 62C143 86 146 116 130 136C121 148 110 156 100 160H170V62Z" fill="${warm}" opacity=".2"/><ellipse cx="${C - 29}" cy="${e + 18}" rx="14" ry="9" fill="url(#${blush})"/><ellipse cx="${C + 29}" cy="${e + 18}" rx="14" ry="9" fill="url(#${blush})"/></g>` +
    (look.freckles ? freckles(e, skin) : '') +
    (look.age === 'old' ? ages(e, m, skin) : '') +
    (look.beard ? beard(look.beard, look.beardColor ?? hairColor, s, m) : '') +
    [-1, 1].map((k) => eye(k, s, look, eyes, iris, lash, line) + brow(k, s, look, browColor)).join('') +
    nose(
      look.nose ?? (look.age === 'child' ? 'button' : look.female ? 'small' : 'firm'),
      e + (look.age === 'child' ? 15 : 20),
      skin,
    ) +
    mouth(look.mouth ?? 'smile', m + under, skin, look) +
    (look.glasses ? glasses(look.glasses[0], look.glasses[1], e, look.age === 'child') : '')
  )
}
export const neck = (look) => {
  const [a, b] = skins[look.skin]
  const w = look.age === 'child' ? 15 : look.female ? 17 : 23
  const t = tone(mix(a, b, 0.5), dark(b, 0.12), [78, 0, 122, 0])
  return (
    t.def +
    f`<path d="M${C - w} 138C${C - w} 160 ${C - w - 1} 168 ${C - w - 8} 176L${C} 206L${C + w + 8} 176C${C + w + 1} 168 ${C + w} 160 ${C + w} 138Z" fill="${t.fill}"/><path d="M${C - w} 146C${C - 8} 170 ${C + 8} 170 ${C + w} 146V164C${C + 8} 176 ${C - 8} 176 ${C - w} 164Z" fill="${mix(b, look.skin > 4 ? '#200d08' : '#8a3f22', 0.5)}" opacity=".4"/>`
  )
}
