// @ts-nocheck Drawings: nearly every value is a coordinate.
// The body under the clothes: neck, shoulders, arms, legs, and what the free hand does.

import { joints, outline } from './arm.mjs'
import { cloth, curve, dark, f, lines, list, mix, shape, spot, union } from './kit.mjs'

export const skins = {
  mia: { light: '#FADFC9', shade: '#E8C0AB', line: '#C49882' },
  ethan: { light: '#F5CAAB', shade: '#DEAE90', line: '#B6886C' },
  spark: { light: '#FDB987', shade: '#E99A6C', line: '#BC764E' },
  atlas: { light: '#F7B47F', shade: '#DC9568', line: '#B2724A' },
}
export const sexOf = { mia: 'female', spark: 'female', ethan: 'male', atlas: 'male' }
/** The arm on the right of the picture: where it hangs and what it does. */
export const free = {
  mia: { S: [339, 229], E: [369, 330], W: [372, 406], does: 'fan' },
  spark: { S: [339, 229], E: [396, 311], W: [349, 373], does: 'hip' },
  ethan: { S: [358, 201], E: [394, 306], W: [370, 386], does: 'pocket' },
  atlas: { S: [358, 201], E: [393, 311], W: [400, 391], does: 'book' },
}
const at = (w, a, k, flip) => {
  const d = [Math.cos(a), Math.sin(a)],
    s = [-d[1] * flip, d[0] * flip]
  return (x, y, c) => [w[0] + d[0] * x * k + s[0] * y * k, w[1] + d[1] * x * k + s[1] * y * k, c]
}
/** A hand that hangs and does nothing. flip 1: the thumb lies on the left of the hand's direction. */
function resting(w, angle, k, flip) {
  const P = at(w, angle, k, flip),
    map = (l) => list(l).map((p) => P(...p))
  return {
    shapes: [
      shape(map('-6,-7.6 8,-9 21,-11 33,-9.6 44,-6.4 51.5,-1 52,3.6 47.6,7 38,8.2 27,10 14,9.6 -6,7.8')),
      shape(map('4,5 13,11.5 24,15 33.6,14.2 36,11.2 32,8.6 22,6 10,1')),
    ],
    marks: ['29,-5.6 38,-4.2 46.6,0', '30,-0.8 40,0.6 49.6,3.4', '30,4 38,4.6 46,5.4', '21,8.2 27,10.6 33,9.4']
      .map((l) => curve(map(l)))
      .join(''),
  }
}
/** A hand closed around a stick. */
function fist(w, angle, k, flip) {
  const P = at(w, angle, k, flip),
    map = (l) => list(l).map((p) => P(...p))
  return {
    shapes: [shape(map('-6,-7.4 7,-9.6 19,-11.6 28,-8.6 31.5,-1 30,7 22,11.4 10,10 -6,7.6'))],
    marks: ['13,3 18,9.6 25,10', '17,-1.5 22,4.6 28.6,5.4', '19,-6 25,-1 30.6,-0.4', '12,3 15,-3 19,-6.4']
      .map((l) => curve(map(l)))
      .join(''),
  }
}
function fan([x, y], turn) {
  const ribs = [0, 1, 2, 3].map((i) => f`M${-2.6 + i * 1.75} 8L${-5.4 + i * 3.6} 74`).join('')
  return f`<g transform="translate(${x} ${y}) rotate(${turn}) scale(1.16)"><path d="M-3 -12L3 -12L7 75Q0 79 -7 75Z" fill="#efe2c6" stroke="#8f6a3d" stroke-width="1.1" stroke-linejoin="round"/><path d="M-3 -12L-7 75Q-5 76.600 -3 77L-1 -12Z" fill="#b98a50"/><path d="M5 -12H3L7 75Q5 76.600 3.600 77Z" fill="#9a6f3c"/><path d="${ribs}" stroke="#a98552" stroke-width=".8" opacity=".7"/><path d="M-6.600 66L6.600 66L7 75Q0 79 -7 75Z" fill="#81B64C" opacity=".85"/><circle cx="0" cy="-8" r="1.700" fill="#6b4a26"/><path d="M0 -9C3 -20 -7 -20 -5 -10" fill="none" stroke="#81B64C" stroke-width="1.300"/></g>`
}
function book([x, y], turn) {
  const grid = [0, 1, 2, 3].map((i) => f`M${-15 + i * 9} 13V46M${-19 + 1} ${15 + i * 9.6}H${17}`).join('')
  return f`<g transform="translate(${x} ${y}) rotate(${turn})"><path d="M-25 2.500Q-25 0 -22.500 0H22Q24.500 0 24.500 2.500V64Q24.500 66.500 22 66.500H-22.500Q-25 66.500 -25 64Z" fill="#f6efe0" stroke="#a99776" stroke-width="1"/><path d="M-27 1.500Q-27 -1 -24.500 -1H18.500Q21 -1 21 1.500V62Q21 64.500 18.500 64.500H-24.500Q-27 64.500 -27 62Z" fill="#24506a" stroke="#173749" stroke-width="1.100"/><path d="M-27 1.500Q-27 -1 -24.500 -1H-22V64.500H-24.500Q-27 64.500 -27 62Z" fill="#173749"/><rect x="-18" y="13" width="35" height="33" rx="1.500" fill="#eec27c"/><path d="${grid}" stroke="#7a5528" stroke-width=".8" opacity=".75"/><circle cx="-6" cy="24.600" r="4.300" fill="#23262c"/><circle cx="3" cy="24.600" r="4.300" fill="#fbf8f0"/><circle cx="3" cy="34.200" r="4.300" fill="#23262c"/><path d="M-13 54H12" stroke="#e9d9b6" stroke-width="2" stroke-linecap="round" opacity=".8"/></g>`
}

const torso = {
  female:
    '272,158 271.5,180 263,194 244,203 234,214 228,232 238,276 253,322 247,372 242,410 242,470 290,462 344,470 348,408 343,372 327,322 334,276 343,234 338,216 326,205 307,194 298.5,180 298,158',
  male: '263,122 264,146 256,162 230,172 212,184 206,204 216,262 232,330 234,400 236,450 286,452 338,450 341,398 340,330 354,262 364,204 358,184 340,173 314,162 306,146 307,122',
}
// Each leg as a middle line with half widths [x, y, half]. The weight rests on the leg at the right of the picture;
// the other knee is loose and its foot turns out.
export const legs = {
  female: [
    [
      [266, 424, 25],
      [265, 480, 25.5],
      [264, 545, 21.5],
      [262, 604, 16],
      [254, 652, 16.5],
      [246, 704, 12],
      [240, 756, 8.6],
    ],
    [
      [319, 424, 26],
      [319, 480, 26],
      [319, 545, 21.5],
      [319, 604, 16],
      [321, 650, 16.5],
      [320, 704, 12],
      [319, 756, 8.6],
    ],
  ],
  male: [
    [
      [262, 424, 27],
      [256, 480, 26],
      [246, 550, 23],
      [239, 612, 18],
      [237, 662, 18.5],
      [236, 714, 14],
      [234, 760, 10.5],
    ],
    [
      [313, 424, 27],
      [316, 480, 26],
      [318, 550, 23],
      [317, 612, 18],
      [318, 662, 18.5],
      [317, 714, 14],
      [316, 760, 10.5],
    ],
  ],
}
/** Outline of a leg between two heights; wide(y, half) gives the half width of the cloth around it. */
export function leg(sex, i, wide = (_y, h) => h, from = 0, to = 999) {
  const pts = legs[sex][i].filter((p) => p[1] >= from && p[1] <= to)
  return [...pts.map(([x, y, h]) => [x - wide(y, h), y]), ...pts.map(([x, y, h]) => [x + wide(y, h), y]).reverse()]
}
const neck = {
  female: [
    'M270 150H300V171C291 184 279 184 270 170Z',
    'M262 201C269 200 275 203 279 207M308 201C301 200 295 203 291 207',
  ],
  male: [
    'M260 118H310V143C298 156 273 156 261 142Z',
    'M250 176C262 174 272 178 279 183M320 176C308 174 298 178 291 183',
  ],
}

export function body(coach, { withoutWavingArm = false } = {}) {
  const sex = sexOf[coach],
    { light, shade, line } = skins[coach],
    j = joints(sex),
    r = free[coach],
    k = sex === 'male' ? 1.26 : 1.12
  const box = [190, 0, 385, 0],
    opts = { box, w: 1.1 }
  const own = resting(j.W, j.A - 0.1, k, -1),
    out = []
  const seams =
    sex === 'male'
      ? [
          [
            [226, 172],
            [216, 250],
          ],
          [
            [344, 174],
            [354, 252],
          ],
        ]
      : [
          [
            [244, 203],
            [236, 262],
          ],
          [
            [326, 204],
            [335, 264],
          ],
        ]
  const arms = [
      outline(j, j.m.half, 1, { T: seams[0][0], B: seams[0][1] }),
      outline(r, j.m.half, -1, { T: seams[1][0], B: seams[1][1] }),
    ],
    upper = [arms[1].d],
    round = (arm) => ({ ...opts, inside: spot(arm.shade, line, 0.26) + spot(arm.lit, '#ffffff', 0.13) })
  if (r.does === 'fan') {
    const h = fist(r.W, 1.6, k, -1)
    out.push(
      fan([r.W[0] + 1, r.W[1] + 17], -7),
      union([...upper, ...h.shapes], light, shade, line, round(arms[1])),
      lines(h.marks, line, 1, 0.9),
    )
  }
  if (r.does === 'hip' || r.does === 'pocket') {
    const a = Math.atan2(r.W[1] - r.E[1], r.W[0] - r.E[0]),
      h = resting(r.W, r.does === 'hip' ? a + 0.25 : a + 0.4, k, 1)
    out.push(union([...upper, ...h.shapes], light, shade, line, round(arms[1])))
  }
  if (r.does === 'book') {
    const h = fist(r.W, 1.58, k, 1),
      t = [r.W[0] - 3, r.W[1] + 12]
    out.push(
      union([...upper, ...h.shapes], light, shade, line, round(arms[1])),
      book([r.W[0] + 1, r.W[1] + 19], 3),
      union(
        [
          shape([
            [t[0] - 10, t[1] - 4],
            [t[0] - 12, t[1] + 8],
            [t[0] - 8, t[1] + 20],
            [t[0] - 3, t[1] + 23],
            [t[0] + 1, t[1] + 19],
            [t[0] + 1, t[1] + 8],
            [t[0] + 4, t[1] - 4],
          ]),
        ],
        light,
        shade,
        line,
        opts,
      ),
    )
  }
  if (!withoutWavingArm)
    out.push(union([arms[0].d, ...own.shapes], light, shade, line, round(arms[0])), lines(own.marks, line, 1, 0.8))
  const [chin, bones] = neck[sex]
  out.push(
    union([shape(torso[sex]), shape(leg(sex, 0)), shape(leg(sex, 1))], light, shade, line, {
      box,
      inside:
        spot(chin, dark(mix(shade, line, 0.5), 0.05), 0.55) +
        lines(bones, line, 1.1, 0.55) +
        (sex === 'female'
          ? lines('M254 611C259 616 267 616 271 610M311 611C316 616 324 616 328 610', line, 1.1, 0.6) +
            spot('M276 596C276 650 262 700 247 758H262L290 600ZM333 596C338 660 330 710 325 758H345Z', line, 0.22)
          : ''),
    }),
  )
  // A plain layer under the clothes: never seen while the coach is dressed.
  out.push(
    sex === 'female'
      ? cloth(
          shape(
            '246,262 284,268 328,262 331,322 345,372 350,410 346,460 300,468 290,462 280,468 236,460 233,410 240,372 250,322',
          ),
          '#d9d5cf',
        )
      : cloth(shape('236,376 338,376 340,420 338,490 298,490 288,452 280,490 236,490 234,420'), '#7b8190'),
  )
  return out.join('')
}
