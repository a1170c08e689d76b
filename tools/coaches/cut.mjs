// @ts-nocheck Drawings: nearly every value is a coordinate.
// How cloth is cut: the trunk, the hanging sleeves, their folds. A top is drawn once, and once more without the sleeve of the waving arm.

import { joints, outline } from './arm.mjs'
import { free, sexOf } from './body.mjs'
import { curve, dark, f, light, lines, list, pale, spot, uid, union } from './kit.mjs'

// Left and right edge of the trunk at some heights; the hips stand a little to the right.
const edges = {
  female: [
    [262, 230, 341],
    [274, 232, 339],
    [300, 242, 331],
    [322, 249, 330],
    [345, 248, 337],
    [372, 242, 347],
    [400, 237, 353],
    [430, 234, 355],
    [470, 233, 354],
    [520, 233, 350],
  ],
  male: [
    [246, 209, 362],
    [258, 212, 359],
    [300, 222, 350],
    [340, 231, 344],
    [372, 232, 349],
    [400, 230, 354],
    [440, 227, 355],
    [480, 226, 353],
    [520, 226, 351],
  ],
}
/** The hips lean: the standing side is higher by twice this. */
export const lean = 3.5
export function edge(sex, y) {
  const e = edges[sex],
    i = Math.max(
      1,
      e.findIndex((r) => r[0] >= y),
    ),
    [a, b] = [e[i - 1], e[i]],
    t = Math.max(0, Math.min(1, (y - a[0]) / (b[0] - a[0])))
  return [a[1] + (b[1] - a[1]) * t, a[2] + (b[2] - a[2]) * t]
}
export const marks = {
  female: {
    neck: [
      [264, 193.5],
      [306, 193.5],
    ],
    T: [
      [238, 200.5],
      [332, 203.5],
    ],
    B: [
      [231, 274],
      [340, 278],
    ],
    waist: 326,
    hip: 398,
    belt: 360,
  },
  male: {
    neck: [
      [256, 163],
      [314, 163],
    ],
    T: [
      [217.5, 168.5],
      [352.5, 172],
    ],
    B: [
      [211.5, 258],
      [359, 262],
    ],
    waist: 340,
    hip: 406,
    belt: 378,
  },
}
/** A fold: a wedge of shadow that starts wide at the edge a and runs out at c. */
export const fold = ([a, b, c], w = 3) =>
  f`M${a[0]} ${a[1]}Q${b[0]} ${b[1]} ${c[0]} ${c[1]}Q${b[0] + w * 0.7} ${b[1] + w * 0.6} ${a[0]} ${a[1] + w * 0.9}Z`
export const necks = {
  female: {
    crew: 'C300 208 270 208 264 193.500',
    shirt: 'L285 226L264 193.500',
    low: list('313,196.5! 303,219 285,238 267,219 257,196.5!'),
    high: 'L264 193.500',
  },
  male: {
    crew: 'C306 181 264 181 256 163',
    shirt: 'L285 198L256 163',
    low: list('322,166! 310,192 285,214 260,192 248,166!'),
    high: 'L256 163',
  },
}
/** Outline of the trunk from the neck to the hem. ease = [at the waist, at the hem] lets the cloth stand off. */
export function trunk(sex, { hem, ease = [4, 4], neck = 'crew', dip = 5 }) {
  const m = marks[sex],
    cut = necks[sex][neck],
    left = [],
    right = [],
    top = m.B[0][1]
  for (let y = top + 18; y < hem - 14; y += 24) {
    const [l, r] = edge(sex, y),
      t = (y - top) / (hem - top),
      e = ease[0] * Math.sin((Math.min(1, t * 1.6) * Math.PI) / 2) * (1 - t) + ease[1] * t
    left.push([l - e, y])
    right.unshift([r + e, y])
  }
  const [l, r] = edge(sex, hem),
    nl = Array.isArray(cut) ? cut.at(-1) : m.neck[0],
    nr = Array.isArray(cut) ? cut[0] : m.neck[1]
  const side = curve([[...m.B[0], 1], ...left, [l - ease[1], hem + lean, 1]], { move: false }),
    back = curve([[r + ease[1], hem - lean, 1], ...right, [...m.B[1], 1]], { move: false })
  const slope = (a, b, k) => f`Q${(a[0] + b[0]) / 2 + k} ${(a[1] + b[1]) / 2 + 1.6} ${b[0]} ${b[1]}`
  return {
    d: f`M${nl[0]} ${nl[1]}${slope(nl, m.T[0], 1)}L${m.B[0][0]} ${m.B[0][1]}${side}Q${(l + r) / 2 - 20} ${hem + dip * 2} ${r + ease[1]} ${hem - lean}${back}L${m.T[1][0]} ${m.T[1][1]}${slope(m.T[1], nr, -1)}${Array.isArray(cut) ? curve(cut, { move: false }) : cut}Z`,
    from: f`M${nl[0]} ${nl[1]}${slope(nl, m.T[0], 1)}L${m.B[0][0]} ${m.B[0][1]}${side}`,
    to: f`${back}L${m.T[1][0]} ${m.T[1][1]}${slope(m.T[1], nr, -1)}`,
    sides: f`M${m.B[0][0]} ${m.B[0][1] + 2}${side}M${r + ease[1]} ${hem - lean}${back}`,
    l: l - ease[1],
    r: r + ease[1],
  }
}
const reach = { short: 0.64, rolled: 1.4, long: 1.93, full: 1.98 }
/** Both sleeves, as they hang. */
export function sleeves(coach, style) {
  const sex = sexOf[coach],
    j = joints(sex),
    m = marks[sex],
    o = { to: reach[style], grow: style === 'short' ? 3 : 2.6, flare: style === 'short' ? 1.6 : 0.4 }
  return {
    near: outline(j, j.m.half, 1, { T: m.T[0], B: m.B[0], ...o }),
    far: outline(free[coach], j.m.half, -1, { T: m.T[1], B: m.B[1], ...o }),
  }
}
/** The band at the end of a sleeve. */
function band({ P, end, A }, color, line, w, knit) {
  const h = end + (knit ? -0.2 : 0.9),
    r = [-h * 0.6, -h * 0.2, h * 0.2, h * 0.6].map((y) => f`M${-w + 1.5} ${y}H${1}`).join('')
  return f`<g transform="translate(${P[0]} ${P[1]}) rotate(${(A * 180) / Math.PI})"><path d="M${-w} ${-h}H1Q3 ${0} 1 ${h}H${-w}Q${-w + 2} 0 ${-w} ${-h}Z" fill="${color}" stroke="${line}" stroke-width="1.100" stroke-linejoin="round"/>${knit ? lines(r, line, 0.8, 0.4) : ''}</g>`
}
/** Upright lines of a ribbed band. */
export const ribs = (x1, x2, y, h, dip, step = 5.2, a = 0, b = 0) => {
  let d = ''
  for (let x = x1 + 3; x < x2 - 1; x += step) {
    const t = (x - x1) / (x2 - x1)
    d += f`M${x} ${y + dip * Math.sin(t * Math.PI) + a * (1 - t) - b * t}v${h}`
  }
  return d
}
/** Shadows that every sleeve has: the armhole, the armpit, the elbow. k = 1 for the arm at the left of the picture. */
function sleeveFolds(coach, style, line, k, arm) {
  const sex = sexOf[coach],
    i = k > 0 ? 0 : 1,
    j = k > 0 ? joints(sex) : free[coach],
    { S, E, W } = j,
    T = marks[sex].T[i],
    B = marks[sex].B[i],
    id = uid('s')
  const on = (p, q, t, side) => {
    const d = [q[0] - p[0], q[1] - p[1]],
      l = Math.hypot(...d)
    return [p[0] + d[0] * t - (d[1] / l) * side * k, p[1] + d[1] * t + (d[0] / l) * side * k]
  }
  let w =
    fold([[B[0] + k, B[1] - 6], on(S, E, 0.42, -2), on(S, E, 0.3, 12)], 6) +
    fold([[B[0] - 2 * k, B[1] + 2], on(S, E, 0.56, -3), on(S, E, 0.5, 8)], 5)
  if (style !== 'short')
    w +=
      fold([on(E, W, -0.06, -14), on(E, W, -0.02, 0), on(E, W, -0.12, 11)], 5) +
      fold([on(E, W, 0.06, -15), on(E, W, 0.12, -2), on(E, W, 0.04, 9)], 5) +
      fold([on(S, E, 0.84, 15), on(S, E, 0.9, 3), on(S, E, 0.82, -8)], 4)
  if (reach[style] > 1.9)
    w +=
      fold([on(E, W, 0.62, 13), on(E, W, 0.72, 2), on(E, W, 0.66, -8)], 4) +
      fold([on(E, W, 0.78, -12), on(E, W, 0.86, -1), on(E, W, 0.8, 8)], 3.6)
  return (
    f`<clipPath id="${id}"><path d="${arm.d}"/></clipPath><g clip-path="url(#${id})">` +
    spot(arm.shade, line, 0.2) +
    spot(arm.lit, '#ffffff', 0.07) +
    spot(w, line, 0.36) +
    '</g>' +
    lines(
      curve([
        [T[0], T[1] + 4],
        [B[0] - k * 1.5, (T[1] + B[1]) / 2 + 4],
        [B[0] + k, B[1] - 2],
      ]),
      line,
      1,
      0.5,
    )
  )
}

/** One top. spec.trunk: outline; spec.under: drawn below it; spec.over: collar, buttons and so on. */
export function top(
  coach,
  {
    color,
    sleeve: style = 'long',
    cuff: end,
    knit,
    under = '',
    over = '',
    inside = '',
    chest = '',
    panels,
    sides = true,
    shadeTo,
    ...cut
  },
) {
  const sex = sexOf[coach],
    line = dark(color, pale(color) ? 0.38 : 0.5),
    t = trunk(sex, cut),
    s = sleeves(coach, style),
    m = marks[sex],
    { l, r } = t,
    h = cut.hem
  const deep = dark(color, pale(color) ? 0.1 : 0.2),
    box = [205, 0, 385, 0],
    body = panels ?? [t.d],
    [wl, wr] = edge(sex, m.waist),
    e = cut.ease[0],
    Y = m.waist
  const shade =
    spot(
      f`M${r + 6} ${m.B[1][1] - 44}C${r - 14} ${m.B[1][1] + 6} ${r - 34} ${Y - 24} ${r - 30} ${Y + 6}C${r - 28} ${h - 30} ${r - 26} ${h - 10} ${r - 22} ${h + 14}${shadeTo ? f`L${r - 8} ${shadeTo}` : ''}H${r + 30}Z`,
      line,
      pale(color) ? 0.13 : 0.2,
    ) +
    spot(
      fold(
        [
          [wl - e + 1, Y - 12],
          [wl + 14, Y + 6],
          [wl + 34, Y - 4],
        ],
        7,
      ) +
        fold(
          [
            [wl - e + 2, Y + 12],
            [wl + 12, Y + 20],
            [wl + 24, Y + 14],
          ],
          5,
        ) +
        fold(
          [
            [wr + e - 1, Y - 8],
            [wr - 18, Y + 10],
            [wr - 42, Y + 2],
          ],
          8,
        ) +
        fold(
          [
            [wr + e - 1, Y + 12],
            [wr - 12, Y + 24],
            [wr - 30, Y + 18],
          ],
          6,
        ) +
        fold(
          [
            [m.B[0][0] + 2, m.B[0][1] - 2],
            [m.B[0][0] + 14, m.B[0][1] + 6],
            [m.B[0][0] + 30, m.B[0][1] - 4],
          ],
          5,
        ) +
        fold(
          [
            [m.B[1][0] - 2, m.B[1][1]],
            [m.B[1][0] - 16, m.B[1][1] + 9],
            [m.B[1][0] - 36, m.B[1][1]],
          ],
          6,
        ),
      line,
      0.26,
    )
  // A pattern stays off the sleeves: the arm that waves is drawn in one colour.
  const id = uid('p'),
    print =
      chest &&
      `<clipPath id="${id}">${body.map((d) => `<path d="${d}"/>`).join('')}</clipPath><g clip-path="url(#${id})">${chest}</g>`
  const ends = (arm) =>
    style === 'rolled' || end
      ? band(
          arm,
          arm === s.far ? dark(end ?? light(color, 0.2), 0.1) : (end ?? light(color, 0.2)),
          line,
          knit ? 10 : style === 'rolled' ? 9 : 4.5,
          knit,
        )
      : ''
  const fall = panels
    ? ''
    : spot(
        f`M${l + 4} ${h - 4}L${r - 4} ${h - 8}L${r - 7} ${h + 2}Q${(l + r) / 2 - 14} ${h + (cut.dip ?? 5) * 2 + 9} ${l + 9} ${h + 11}Z`,
        '#1c1420',
        0.2,
      )
  const draw = (near) =>
    fall +
    under +
    union([s.far.d, ...(near ? [s.near.d] : []), ...body], color, deep, line, { box, inside: print + shade + inside }) +
    (sides ? lines(t.sides, line, 1.1, 0.9) : '') +
    (near ? sleeveFolds(coach, style, line, 1, s.near) : '') +
    sleeveFolds(coach, style, line, -1, s.far) +
    (near ? ends(s.near) : '') +
    ends(s.far) +
    over
  return {
    rest: draw(true),
    wave: draw(false),
    sleeveStyle: style === 'full' ? 'long' : style,
    sleeveColor: color,
    sleeveCuff: end,
  }
}
