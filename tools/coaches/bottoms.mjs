// @ts-nocheck Drawings: nearly every value is a coordinate.
// Everything worn below the waist, and the shoes.

import { free, leg, legs, sexOf } from './body.mjs'
import { edge, fold, lean } from './cut.mjs'
import { cloth, curve, dark, f, light, lines, mix, pale, shape, spot, uid, union } from './kit.mjs'

export const band = (sex, y, h, ease = 1.5) => {
  const [a, b] = edge(sex, y),
    [c, d] = edge(sex, y + h)
  return f`M${a - ease} ${y + lean}Q${(a + b) / 2} ${y + 7} ${b + ease} ${y - lean}L${d + ease} ${y + h - lean}Q${(c + d) / 2} ${y + h + 8} ${c - ease} ${y + h + lean}Z`
}
export const belt = (sex, y, color, buckle) => {
  const [a, b] = edge(sex, y + 5),
    x = (a + b) / 2
  return (
    cloth(band(sex, y, 9), color) +
    (buckle
      ? f`<rect x="${x - 6}" y="${y + 2.6}" width="12" height="9.600" rx="1.500" fill="none" stroke="${buckle}" stroke-width="2"/>`
      : '')
  )
}

/** Trousers: they follow the legs. width = half width at knee and hem; hem = height above the ground. */
export function trousers(
  coach,
  {
    color,
    hem = 26,
    width = [20, 17],
    waist,
    jeans = false,
    crease = false,
    cuffs = false,
    stitch = '#d9a766',
    loops = true,
  },
) {
  const sex = sexOf[coach],
    male = sex === 'male',
    line = dark(color, pale(color) ? 0.4 : 0.5),
    top = waist ?? (male ? 374 : 356),
    [l, r] = edge(sex, top),
    cr = male ? 456 : 464,
    x = 289,
    end = 790 - hem,
    ky = male ? 612 : 604
  const mid = (i, y) => {
    const a = legs[sex][i],
      k = Math.max(
        1,
        a.findIndex((p) => p[1] >= Math.min(y, 756)),
      ),
      [p, q] = [a[k - 1], a[k]]
    return p[0] + ((q[0] - p[0]) * (y - p[1])) / (q[1] - p[1])
  }
  const half = (y) =>
    y < ky
      ? 33 + (width[0] - 33) * Math.max(0, (y - 440) / (ky - 440))
      : width[0] + ((width[1] - width[0]) * (y - ky)) / (end - ky)
  const side = (i, k) => [480, 545, ky, 655, 710].map((y) => [mid(i, y) + k * half(y), y])
  const K = [mid(0, ky), mid(1, ky)],
    H = [mid(0, end), mid(1, end)],
    w = half(end),
    [hl, hr] = edge(sex, 418)
  const L = [
    [l - 1.5, top + lean, 1],
    [hl - 4, 418],
    ...side(0, -1),
    [H[0] - w, end, 1],
    [H[0], end + 3.5],
    [H[0] + w, end + 1, 1],
    ...side(0, 1).reverse().slice(0, -1),
    [x - 1, cr + 14],
    [x, cr, 1],
    [x + 2, top, 1],
  ]
  const R = [
    [r + 1.5, top - lean, 1],
    [hr + 4, 418],
    ...side(1, 1),
    [H[1] + w, end, 1],
    [H[1], end + 3.5],
    [H[1] - w, end + 1, 1],
    ...side(1, -1).reverse().slice(0, -1),
    [x + 1, cr + 14],
    [x, cr, 1],
    [x - 2, top, 1],
  ]
  const kw = half(ky),
    F = (a, b, c, t) => fold([a, b, c], t * 1.7)
  const shadow = spot(
    f`M${x + 2} ${cr - 26}C${x - 8} ${cr + 40} ${K[0] + 12} ${ky - 60} ${K[0] + 7} ${ky}C${K[0] + 7} 670 ${H[0] + 7} 720 ${H[0] + 5} ${end + 6}H${H[0] + 40}L${x + 2} ${cr + 40}ZM${r - 8} ${top}C${hr - 8} 480 ${K[1] + 10} 550 ${K[1] + 8} ${ky}C${K[1] + 10} 670 ${H[1] + 6} 720 ${H[1] + 6} ${end + 6}H${r + 40}V${top}Z`,
    line,
    pale(color) ? 0.18 : 0.28,
  )
  const folds = spot(
    [
      F([hl + 2, 432], [hl + 26, 450], [x - 2, cr - 10], 6),
      F([hl, 452], [hl + 20, 464], [x - 8, cr + 6], 4),
      F([hr, 440], [hr - 26, 454], [x + 3, cr - 8], 6),
      F([hr - 2, 462], [hr - 20, 470], [x + 9, cr + 8], 4),
      F([K[0] - kw, ky - 12], [K[0] - 2, ky + 6], [K[0] + kw - 8, ky - 6], 5),
      F([K[0] - kw, ky + 12], [K[0] - 4, ky + 22], [K[0] + kw - 12, ky + 8], 4),
      F([K[0] + kw, ky + 26], [K[0] + 2, ky + 30], [K[0] - kw + 12, ky + 40], 3.5),
      F([K[1] + kw, ky + 2], [K[1] + 4, ky + 14], [K[1] - 8, ky + 7], 4),
      F([K[1] - kw, ky + 20], [K[1] - 4, ky + 25], [K[1] + 5, ky + 20], 3),
      F([H[0] - w, end - 30], [H[0], end - 16], [H[0] + w - 3, end - 27], 5),
      F([H[0] + w, end - 14], [H[0], end - 3], [H[0] - w + 5, end - 12], 4.5),
      F([H[1] + w, end - 27], [H[1], end - 14], [H[1] - w + 4, end - 24], 5),
      F([H[1] - w, end - 11], [H[1], end - 2], [H[1] + w - 6, end - 9], 4),
    ].join(''),
    line,
    pale(color) ? 0.3 : 0.42,
  )
  const glow = uid('j'),
    pale1 = light(color, 0.85),
    patch = (cx, cy, rx, ry) => f`<ellipse cx="${cx}" cy="${cy}" rx="${rx}" ry="${ry}" fill="url(#${glow})"/>`
  const worn = jeans
    ? `<radialGradient id="${glow}"><stop stop-color="${pale1}" stop-opacity="${pale(light(color, 0.35)) ? 0.34 : 0.2}"/><stop offset="1" stop-color="${pale1}" stop-opacity="0"/></radialGradient>` +
      [0, 1].map((i) => patch(mid(i, 530) - 6, 528, 17, 92) + patch(mid(i, 690) - 5, 692, 11, 62)).join('')
    : ''
  const py = top + 12
  let over = lines(
    f`M${x} ${py}V${cr + 2}M${x} ${cr}C${x - 1} ${cr + 14} ${x - 2} ${cr + 22} ${x - 3} ${cr + 34}`,
    line,
    1.2,
    0.95,
  )
  if (jeans)
    over +=
      lines(
        f`M${l + 9} ${py + 2}C${l + 11} ${py + 18} ${l + 4} ${py + 26} ${hl - 3} ${py + 29}M${r - 9} ${py + 2}C${r - 11} ${py + 18} ${r - 4} ${py + 26} ${hr + 3} ${py + 29}`,
        line,
        1.3,
        0.95,
      ) +
      `<path d="${f`M${l + 11.5} ${py + 3}C${l + 14} ${py + 20} ${l + 6} ${py + 29} ${hl - 2} ${py + 32}M${r - 11.5} ${py + 3}C${r - 14} ${py + 20} ${r - 6} ${py + 29} ${hr + 2} ${py + 32}M${x + 8} ${py + 3}V${cr - 36}Q${x + 8} ${cr - 20} ${x + 1} ${cr - 16}`}${cuffs ? '' : f`M${H[0] - w + 2} ${end - 6}H${H[0] + w - 2}M${H[1] - w + 2} ${end - 6}H${H[1] + w - 2}`}" fill="none" stroke="${stitch}" stroke-width="1" stroke-dasharray="3.4 1.8" opacity=".85"/>`
  else
    over += lines(f`M${l + 9} ${py + 3}L${hl - 1} ${py + 44}M${r - 9} ${py + 3}L${hr + 1} ${py + 44}`, line, 1.3, 0.9)
  if (crease)
    over +=
      lines(
        f`M${l + 24} ${py + 6}C${hl + 26} 480 ${K[0] - 1} 560 ${K[0] - 1} ${ky}C${K[0] - 4} 670 ${H[0]} 720 ${H[0] - 2} ${end - 4}M${r - 24} ${py + 6}C${hr - 30} 480 ${K[1] - 1} 560 ${K[1] - 1} ${ky}C${K[1] + 1} 670 ${H[1]} 720 ${H[1] - 1} ${end - 4}`,
        light(color, 0.7),
        1.3,
        0.55,
      ) +
      lines(
        f`M${l + 25.4} ${py + 6}C${hl + 27.4} 480 ${K[0] + 0.4} 560 ${K[0] + 0.4} ${ky}C${K[0] - 2.6} 670 ${H[0] + 1.4} 720 ${H[0] - 0.6} ${end - 4}M${r - 22.6} ${py + 6}C${hr - 28.6} 480 ${K[1] + 0.4} 560 ${K[1] + 0.4} ${ky}C${K[1] + 2.4} 670 ${H[1] + 1.4} 720 ${H[1] + 0.4} ${end - 4}`,
        line,
        1,
        0.4,
      )
  if (cuffs)
    for (const i of [0, 1])
      over += cloth(
        f`M${H[i] - w - 2} ${end - 13}Q${H[i]} ${end - 9} ${H[i] + w + 2} ${end - 12}V${end + 2}Q${H[i]} ${end + 6} ${H[i] - w - 2} ${end + 1}Z`,
        light(color, 0.36),
        { line, box: [H[i] - w, 0, H[i] + w, 0] },
      )
  if (free[coach].does === 'pocket')
    over += lines(
      f`M${r - 6} ${py + 12}C${r - 16} ${py + 30} ${r - 18} ${py + 46} ${r - 8} ${py + 60}M${r + 1} ${py + 66}Q${r - 12} ${py + 68} ${r - 20} ${py + 58}`,
      line,
      1.2,
      0.6,
    )
  const loop = loops
    ? [l + 17, x - 20, x + 20, r - 17]
        .map(
          (v, i) =>
            f`<rect x="${v - 2}" y="${top + [5, 4.5, 2.6, 0.4][i]}" width="4" height="14" rx="1" fill="${color}" stroke="${line}" stroke-width=".9"/>`,
        )
        .join('')
    : ''
  const gap = spot(f`M${x - 8} ${cr - 10}H${x + 8}L${x + 1} ${cr + (male ? 22 : 96)}Z`, line, 1)
  return (
    gap +
    union([shape(L), shape(R)], color, dark(color, pale(color) ? 0.1 : 0.24), line, {
      box: [225, 0, 360, 0],
      inside: worn + shadow + folds,
    }) +
    over +
    cloth(band(sex, top, 12), color, { line }) +
    loop
  )
}
/** Cloth that falls from a waist at y = top down to a hem, with pleats. tight: straight sides instead of a bell. */
export function drape({ top, hem, flare, pleats = 7, tight = 0, sex = 'female', x = 291, scallop = 1 }) {
  const [l, r] = edge(sex, top),
    [hl, hr] = edge(sex, top + 44),
    a = x - flare,
    b = x + flare,
    wave = [],
    n = pleats * 2
  for (let i = 0; i <= n; i++) {
    const t = i / n
    wave.push([b + (a - b) * t, hem + 11 * Math.sin(t * Math.PI) + (i % 2 ? 3.5 : -1.5) * scallop])
  }
  const mid = (p, q) => p + (q - p) * (0.56 - tight * 0.2)
  const d =
    curve([
      [l - 1, top + lean, 1],
      [hl - 5, top + 46],
      [mid(hl, a) - tight * 3, (top + hem) / 2 + 20],
      [a, hem, 1],
    ]) +
    curve([...wave].reverse(), { move: false }) +
    curve(
      [
        [b, hem, 1],
        [mid(hr, b) + tight * 3, (top + hem) / 2 + 20],
        [hr + 5, top + 46],
        [r + 1, top - lean, 1],
      ],
      { move: false },
    ) +
    'Z'
  let shade = '',
    edges = ''
  for (let i = 1; i < pleats; i++) {
    const t = i / pleats,
      tx = l + (r - l) * t,
      bx = a + (b - a) * t,
      by = hem + 11 * Math.sin(t * Math.PI),
      c = (tx + bx) / 2 + (t - 0.5) * 18,
      m = (top + hem) / 2 - 16,
      w = flare * 0.19
    shade += f`M${tx} ${top + 10}Q${c} ${m} ${bx} ${by + 4}L${bx + w} ${by + 4}Q${c + w / 2} ${m + 10} ${tx} ${top + 10}Z`
    edges += f`M${tx} ${top + 12}Q${c} ${m} ${bx} ${by + 2}`
  }
  return { d, shade, edges, wave, hem: (k) => curve(wave.map(([p, y]) => [p, y - k])), fall: under(sex, a, b, hem) }
}
/** The shadow of a hem on the legs below it. */
function under(sex, a, b, hem) {
  const id = uid('g')
  return `<clipPath id="${id}">${[0, 1].map((i) => `<path d="${shape(leg(sex, i))}"/>`).join('')}</clipPath><g clip-path="url(#${id})">${spot(f`M${a} ${hem - 20}H${b}V${hem + 16}Q${(a + b) / 2} ${hem + 30} ${a} ${hem + 20}Z`, '#2a1420', 0.24)}</g>`
}
export function skirt(_coach, { color, hem = 628, flare = 80, pleats = 7, trim }) {
  const line = dark(color, 0.5),
    s = drape({ top: 358, hem, flare, pleats })
  return (
    s.fall +
    union([s.d], color, dark(color, 0.24), line, {
      box: [220, 0, 368, 0],
      inside: spot(s.shade, line, 0.32) + lines(s.edges, line, 1, 0.6) + (trim ? lines(s.hem(10), trim, 2, 0.7) : ''),
    }) +
    cloth(band('female', 354, 13, 1), color, { line })
  )
}

/** Shoes, seen half from the front. Both feet turn out, the loose one more. */
const feet = {
  female: [
    [239, -1.1, 0.1],
    [319.5, 0.96, -0.012],
  ],
  male: [
    [233, -1.22, 0.03],
    [317, 1.06, 0],
  ],
}
const pair = (coach, draw) =>
  feet[sexOf[coach]]
    .map(
      ([x, k, lean]) =>
        `<g transform="matrix(${k} 0 ${-lean} ${sexOf[coach] === 'male' ? 1.16 : 1.06} ${x} 787)">${draw(k < 0)}</g>`,
    )
    .join('')
// In a shoe's own space the ankle is at x = 0, the toe points to +x and towards the eye, the heel stands on y = -4.
const sole = (color, t = 7, d = 0) =>
  cloth(
    f`M-14.500 ${-10 - d}C-4 -6 12 -2.500 30 ${-5 - d}C37 -6 38 -11 37 -12C39 -8 39 ${t - 9} 36 ${t - 7}C28 ${t - 3} 8 ${t - 3} -13 ${t - 11}C-15 ${t - 12} -15.500 -8 -14.500 ${-10 - d}Z`,
    color,
    { line: dark(color, 0.32), box: [-15, 0, 38, 4], deep: 0.1 },
  )
export const sneakers = (coach, { color, base = '#ffffff', accent, lace = '#ffffff' }) =>
  pair(coach, () => {
    const line = dark(color, 0.36)
    return (
      cloth(
        'M-11.500 -40C-10 -32 -13.500 -20 -14 -8C-4 -3 14 1 30 -3C37 -5 38 -12 33 -17C28 -21 18 -27 13.500 -40Q2 -34 -11.500 -40Z',
        color,
        {
          box: [-14, -40, 34, 0],
          line,
          deep: 0.12,
          inside: spot(
            'M-15 -40C-8 -30 -8 -14 -4 -4L-18 -4ZM38 -18C30 -14 16 -12 6 -14C12 -8 24 -6 38 -8Z',
            line,
            0.13,
          ),
        },
      ) +
      (accent
        ? `<path d="M-12 -36L-5 -35L-5.500 -24.500L-13.200 -24Z" fill="${accent}"/><circle cx="-1" cy="-14" r="4.300" fill="${accent}"/><circle cx="6.400" cy="-11.600" r="4.300" fill="${mix(color, '#ffffff', 0.5)}" stroke="${accent}" stroke-width="1.300"/>`
        : '') +
      `<path d="M4 -39C7 -28 14 -19 24 -14.500C29 -15 31 -17 30.500 -18.500C22 -23 16 -30 13.500 -40Z" fill="${mix(color, '#ffffff', 0.35)}" stroke="${line}" stroke-width=".9" stroke-linejoin="round"/><path d="M6.500 -33L14.500 -35.500M9.500 -27.500L17.500 -30M13.500 -22.500L21.500 -25M18.500 -18L26 -20.600" stroke="${line}" stroke-width="3" stroke-linecap="round" opacity=".55"/><path d="M6.500 -33.400L14.500 -35.900M9.500 -27.900L17.500 -30.400M13.500 -22.900L21.500 -25.400M18.500 -18.400L26 -21" stroke="${lace}" stroke-width="2" stroke-linecap="round"/>` +
      sole(base) +
      lines('M-14 -6C0 -1 16 2 37 -4.500', dark(base, 0.32), 0.9, 0.5)
    )
  })
export const oxfords = (coach, { color, laces = true }) =>
  pair(coach, () => {
    const line = dark(color, 0.6),
      shine = light(color, 0.7)
    return (
      cloth(
        'M-11.500 -38C-10 -30 -13 -18 -13.500 -8C-4 -3 14 2 31 -2C40 -4 40 -10 34 -15C27 -20 18 -26 13 -38Q2 -32.500 -11.500 -38Z',
        color,
        {
          box: [-14, -40, 38, 0],
          line,
          deep: 0.4,
          inside:
            `<path d="M20 -14C28 -14 34 -11 35.500 -7C30 -8 22 -9 16 -8.500Z" fill="${shine}" opacity=".5"/><path d="M-9 -20C-9 -14 -10 -12 -10 -9L-5 -8C-6 -12 -6 -16 -6 -20Z" fill="${shine}" opacity=".24"/>` +
            lines('M22 -20C16 -15 13 -9 15 -2', shine, 1, 0.5),
        },
      ) +
      (laces ? lines('M7.500 -31L14 -33M10 -26L17 -28.500M14 -21.500L20 -24', shine, 1.5, 0.7) : '') +
      sole(dark(color, 0.45), 6, -3)
    )
  })
export const boots = (coach, { color, high = 60, base = '#40332e', zip, buckle }) =>
  pair(coach, () => {
    const line = dark(color, 0.48),
      h = -high,
      b = high > 110 ? 7.5 : 1.5,
      a = high > 110 ? 14.2 : 12.5
    const shaft = f`M${-15 - b * 0.48} ${h}C${-15.5 - b} ${h * 0.74} ${-a - 1} -56 ${-a} -42C-12 -30 -14 -18 -14.500 -8C-4 -3 14 2 31 -2C39 -4 39 -11 33 -16C26 -20 16 -28 14 -44C14.500 -58 ${15.5 + b} ${h * 0.74} ${15 + b * 0.48} ${h}C6 ${h + 5} -6 ${h + 5} ${-15 - b * 0.48} ${h}Z`
    return (
      cloth(shaft, color, {
        box: [-15, 0, 34, 4],
        line,
        deep: 0.26,
        inside:
          spot(
            fold(
              [
                [-13, -48],
                [-1, -38],
                [12, -45],
              ],
              5,
            ) +
              fold(
                [
                  [14, -38],
                  [4, -30],
                  [-8, -35],
                ],
                4,
              ) +
              f`M9 ${h}C12 ${h * 0.6} 8 -52 10 -34C18 -18 28 -14 40 -10V-30H50V${h}Z`,
            line,
            0.24,
          ) +
          spot(
            f`M-10 ${h + 6}C-12 ${h * 0.7} -9 -62 -8 -50L-4.500 -50C-5 -62 -7 ${h * 0.7} -6 ${h + 7}ZM22 -14C28 -14 33 -11 34 -8C29 -9 22 -9.500 18 -9Z`,
            '#ffffff',
            0.2,
          ),
      }) +
      (zip ? lines(f`M-2 ${h + 8}C-3 ${h * 0.6} -2 -50 -1 -34`, zip, 1.2, 0.7) : '') +
      lines(f`M-15.400 ${h + 7}C-6 ${h + 12} 6 ${h + 12} 15.400 ${h + 7}`, line, 1.1, 0.7) +
      (buckle
        ? f`<path d="M-13 -50C-4 -45 6 -45 14.500 -50V-45C6 -40 -4 -40 -12.600 -45Z" fill="${dark(color, 0.3)}" stroke="${line}" stroke-width=".8"/><rect x="1" y="-48.500" width="7" height="7" rx="1.500" fill="none" stroke="${buckle}" stroke-width="1.500"/>`
        : '') +
      sole(base, 7, -2)
    )
  })
