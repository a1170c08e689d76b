// @ts-nocheck Drawings: nearly every value is a coordinate.
// Seven thresholds, each where one place ends and the next begins. They lie over a soft change of colour and
// leave a gate where the way comes through. Whatever matters stands in the middle half: wide screens cut the rest.
import * as l from './land.mjs'

const { t, mix, light } = l
export const W = 390
export const H = 480
/** below and above: colours of the two places; a haze in them hides what of their pictures would show through. */
const svg = (d, below, above) => {
  const [haze, def] = below
    ? l.fade(0, H, [
        [0.12, above, 0],
        [0.26, above, 0.16],
        [0.34, above, 0.86],
        [0.38, above],
        [0.62, below],
        [0.66, below, 0.86],
        [0.74, below, 0.16],
        [0.88, below, 0],
      ])
    : ['', '']
  return t`<svg xmlns="http://www.w3.org/2000/svg" width="${W}" height="${H}" viewBox="0 0 ${W} ${H}">${def}${haze && t`<rect width="${W}" height="${H}" fill="url(#${haze})"/>`}${d}</svg>`
}
/** A strip of ground between two wavy lines. */
const strip = (rnd, x1, x2, y, h, c, wave = 6) => {
  const [a, b] = [rnd(0, 6), rnd(0, 6)]
  const top = []
  const foot = []
  for (let x = x1; x <= x2 + 1; x += (x2 - x1) / Math.max(3, Math.round((x2 - x1) / 26))) {
    top.push([x, y + wave * Math.sin(x / 44 + a)])
    foot.unshift([x, y + h + wave * Math.sin(x / 33 + b)])
  }
  return t`<path d="${l.curve(top)}L${foot[0].join(' ')}${l
    .curve(foot)
    .slice(1)
    .replace(
      /^[^C]*/,
      '',
    )}Z" fill="${c}"/><path d="${l.curve(top)}" fill="none" stroke="${light(c, 0.7)}" stroke-width="2" opacity=".6"/>`
}
const wall = (rnd, x1, x2, y, c) => {
  let d = t`<path d="M${x1} ${y + 3}H${x2 + 8}v5H${x1 + 6}z" fill="#2b2440" opacity=".14"/>`
  for (const [row, h] of [
    [0, 9],
    [1, 8],
    [2, 7],
  ]) {
    let x = x1 + (row % 2 ? -4 : 0)
    while (x < x2 - 4) {
      const w = Math.min(rnd(13, 22), x2 - x)
      const k = mix(c, rnd() < 0.5 ? '#fff3da' : '#6f6a78', rnd(0.05, 0.28))
      d += t`<rect x="${Math.max(x1, x)}" y="${y - (row + 1) * 8}" width="${Math.max(4, w - 1.2)}" height="${h}" rx="3" fill="${k}"/>`
      x += w
    }
  }
  return (
    d +
    t`<path d="M${x1 + 2} ${y - 24}H${x2 - 3}" stroke="#fff6e0" stroke-width="1.8" stroke-linecap="round" opacity=".8"/>`
  )
}

function field() {
  const r = l.random(3)
  const gate = 246
  return svg(
    l.tree(30, 216, 78, '#6fb06a', r) +
      l.tree(352, 212, 66, '#7ab566', r) +
      l.poplar(72, 214, 66, '#5f9f62') +
      l.bush(322, 222, 22, '#7ab566', r) +
      wall(r, -6, gate - 62, 250, '#b9ab92') +
      wall(r, gate + 58, 396, 246, '#b9ab92') +
      l.cat(116, 227, 27) +
      [gate - 60, gate + 56]
        .map(
          (x) =>
            t`<path d="M${x} ${x < gate ? 254 : 250}v-42" stroke="#7d5a36" stroke-width="6" stroke-linecap="round"/>`,
        )
        .join('') +
      t`<path d="M${gate - 60} 216h-34l-8 7l8 7h34z" fill="#e9cf9a"/><circle cx="${gate - 74}" cy="223" r="3.600" fill="#2d3138"/><circle cx="${gate - 84}" cy="223" r="3.600" fill="#fffdf5"/>` +
      l.bush(14, 262, 26, '#9fb75c', r) +
      l.flowers(60, 262, 52, 7, ['#e4572e', '#e4572e', '#fff6df'], r, 22, 2) +
      l.flowers(352, 260, 34, 7, ['#e4572e', '#fff6df'], r, 14, 2) +
      [24, 52, 92, 140, 334, 372].map((x) => l.tuft(x, 272 + (x % 9), 13, '#c79a3e', r, 6)).join(''),
    '#F5DC8A',
    '#8CCB9A',
  )
}
function bank() {
  const r = l.random(8)
  const gate = 113
  return svg(
    strip(r, -10, gate - 46, 226, 30, '#b9605a') +
      strip(r, gate + 48, 400, 224, 32, '#b9605a') +
      [
        [gate + 70, 236],
        [260, 240],
        [330, 238],
        [20, 240],
      ]
        .map(
          ([x, y]) =>
            t`<path d="M${x} ${y}q14 5 30 1" fill="none" stroke="#8f4749" stroke-width="2" stroke-linecap="round"/>`,
        )
        .join('') +
      l.blossom(26, 232, 74, '#ffd0cf', r) +
      l.blossom(344, 230, 86, '#ffc9ca', r) +
      l.blossom(282, 228, 58, '#ffe0d8', r) +
      [gate - 47, gate + 50]
        .map(
          (x) =>
            t`<path d="M${x} 258v-46h9" fill="none" stroke="#6b4447" stroke-width="3.400" stroke-linecap="round" stroke-linejoin="round"/>` +
            l.lantern(x + 9, 226, 7),
        )
        .join('') +
      l.rock(230, 262, 30, '#a8675f') +
      l.rock(206, 266, 18, '#b9766a') +
      l.bush(372, 270, 24, '#62ad72', r) +
      l.bush(10, 272, 22, '#62ad72', r) +
      l.bush(306, 272, 17, '#74b878', r) +
      l.sheep(266, 282, 24, r) +
      l.flowers(330, 288, 40, 6, ['#ffffff', '#ffe27a'], r, 12, 1.8) +
      Array.from(
        { length: 22 },
        () => t`<circle cx="${r(10, 380)}" cy="${r(150, 300)}" r="${r(1, 2)}" fill="#ffdcd8"/>`,
      ).join(''),
    '#8CCB9A',
    '#D98A72',
  )
}
function shore() {
  const r = l.random(14)
  return svg(
    t`<path d="${l.curve([
      [-10, 214],
      [50, 204],
      [120, 214],
      [200, 206],
      [290, 216],
      [400, 202],
    ])}V262H-10Z" fill="#5fa3ad" opacity=".55"/>` +
      strip(r, -10, 400, 232, 38, '#efcfa0', 7) +
      t`<path d="${l.curve([
        [-10, 226],
        [60, 233],
        [130, 225],
        [200, 231],
        [290, 224],
        [400, 232],
      ])}" fill="none" stroke="#f4fffd" stroke-width="3.600" opacity=".85"/><path d="${l.curve([
        [-10, 215],
        [70, 221],
        [150, 213],
        [240, 220],
        [320, 213],
        [400, 219],
      ])}" fill="none" stroke="#d7f3f1" stroke-width="2" opacity=".7"/>` +
      t`<path d="M318 250V206M340 250V200M362 252V206M384 252V200" stroke="#6f4f38" stroke-width="4"/><path d="M310 214l90 -5v8l-90 6z" fill="#a9784f"/><path d="M310 214l90 -5" stroke="#d9ac78" stroke-width="2.400"/>` +
      l.boat(296, 202, 50) +
      l.person(362, 212, 27, { pose: 'fish', flip: -1 }) +
      l.reeds(24, 238, 40, '#4f8f74', r, 9) +
      l.reeds(62, 232, 28, '#5f9f7c', r, 6) +
      l.crane(98, 240, 42, { flip: -1 }) +
      l.rock(22, 268, 30, '#b0605a') +
      l.rock(128, 264, 18, '#c07a68') +
      l.blossom(366, 276, 52, '#ffd0cf', r) +
      [
        [60, 262],
        [150, 258],
        [246, 262],
        [284, 256],
      ]
        .map(([x, y], i) => t`<ellipse cx="${x}" cy="${y}" rx="4" ry="2.600" fill="${i % 2 ? '#2d3138' : '#fffdf5'}"/>`)
        .join(''),
    '#D98A72',
    '#78B9BD',
  )
}
function landing() {
  const r = l.random(21)
  const gate = 246
  const fence = (x1, x2, y) => {
    let d = ''
    for (let x = x1; x <= x2; x += 13) d += t`M${x} ${y}v-25`
    return t`<path d="${d}" stroke="#a98d4c" stroke-width="4" stroke-linecap="round"/><path d="M${x1 - 4} ${y - 17}H${x2 + 4}M${x1 - 4} ${y - 8}H${x2 + 4}" stroke="#c9ae68" stroke-width="2.600" stroke-linecap="round"/>`
  }
  return svg(
    l.bamboo(30, 232, 92, '#7fa352', r, 6) +
      l.bamboo(360, 228, 80, '#8bad5a', r, 5) +
      l.tree(92, 226, 56, '#86a552', r) +
      strip(r, -10, 400, 232, 26, '#93b25f') +
      strip(r, -10, 400, 254, 12, '#d9c28a', 4) +
      fence(-2, gate - 66, 244) +
      fence(gate + 64, 396, 240) +
      t`<path d="${l.curve([
        [-10, 276],
        [60, 270],
        [130, 277],
        [210, 271],
        [300, 278],
        [400, 270],
      ])}" fill="none" stroke="#f4fffd" stroke-width="3" opacity=".8"/>` +
      [
        [42, 292],
        [66, 300],
        [26, 304],
      ]
        .map(
          ([x, y], i) =>
            t`<path d="M${x - 9} ${y}q2 7 10 6q8 0 9 -8q-6 3 -10 0q-1 -7 -6 -7q-4 1 -3 5z" fill="${i ? '#f6e6a8' : '#fffdf5'}"/><path d="M${x - 9} ${y - 4}l-4 1.500l4 1z" fill="#e08a33"/><path d="M${x - 14} ${y + 7}h28" stroke="#d7f3f1" stroke-width="1.400" opacity=".8"/>`,
        )
        .join('') +
      l.person(146, 250, 28, { cloth: '#4b7aa0' }) +
      l.reeds(344, 282, 30, '#5b946a', r, 7) +
      l.rock(374, 284, 22, '#8fa3a0') +
      l.boat(316, 300, 42, { flip: -1 }),
    '#78B9BD',
    '#B8C987',
  )
}
function edge() {
  const r = l.random(27)
  const gate = 113
  const leaf = ['#3f6f55', '#4a7d5b', '#36634e']
  let d = ''
  ;[
    [-4, 100],
    [20, 82],
    [44, 64],
    [186, 66],
    [210, 88],
    [238, 104],
    [266, 84],
    [292, 108],
    [322, 90],
    [350, 112],
    [380, 92],
  ].forEach(([x, s], i) => {
    d += l.pine(x, 236 + (i % 3) * 5, s, leaf[i % 3])
  })
  const lamp = (x, y) =>
    t`${l.shadow(x, y, 10)}<path d="M${x - 8} ${y}h16l-3 -6h-10zM${x - 3} ${y - 5}h6v-14h-6z" fill="#9c9a96"/><path d="M${x - 7} ${y - 31}h14v12h-14z" fill="#b9b6ae"/><path d="M${x - 4} ${y - 29}h8v8h-8z" fill="#ffd27a"/><path d="M${x - 12} ${y - 30}q12 -3 12 -11q0 8 12 11z" fill="#85837f"/>`
  return svg(
    d +
      l.tree(168, 250, 58, '#d4603f', r) +
      l.tree(306, 258, 50, '#c94a3c', r) +
      lamp(gate - 46, 262) +
      lamp(gate + 46, 262) +
      l.bush(18, 262, 26, '#4f7f58', r) +
      l.bush(238, 262, 22, '#5b8a5c', r) +
      l.bush(366, 262, 26, '#4f7f58', r) +
      l.fox(268, 276, 29) +
      [8, 40, 206, 330, 352].map((x) => l.tuft(x, 276, 13, '#86a552', r, 6)).join('') +
      l.flowers(330, 282, 36, 6, ['#fff', '#f7e28a'], r, 10, 1.7),
    '#B8C987',
    '#6D966E',
  )
}
function veil() {
  const r = l.random(33)
  const row = (y, c, o, min, max) => {
    let p = t`M-30 ${y}`
    let x = -30
    while (x < W + 30) {
      const w = r(min, max)
      p += t`a${w * 0.56} ${w * 0.52} 0 0 1 ${w} ${r(-4, 4)}`
      x += w
    }
    return t`<path d="${p}v${r(34, 40)}q-120 14 -230 2t-230 4z" fill="${c}" opacity="${o}"/>`
  }
  return svg(
    t`<circle cx="300" cy="186" r="44" fill="#fff2c8" opacity=".35"/><circle cx="300" cy="186" r="32" fill="#fff2c8" opacity=".9"/>` +
      row(206, '#ffffff', 0.42, 40, 70) +
      l.crane(92, 168, 46, { fly: true }) +
      l.crane(140, 188, 32, { fly: true }) +
      row(234, '#ffffff', 0.6, 34, 84) +
      l.cloud(330, 300, 84, '#ffffff', 0.6) +
      l.cloud(62, 306, 70, '#ffffff', 0.5) +
      row(262, '#f7fafd', 0.85, 30, 66),
  )
}
function cornice() {
  const r = l.random(39)
  let d =
    l.pine(24, 232, 76, '#4e6f8f', { snow: '#f7fbff' }) +
    l.pine(52, 236, 52, '#5b7c9b', { snow: '#f7fbff' }) +
    l.pine(356, 230, 84, '#4e6f8f', { snow: '#f7fbff' }) +
    l.pine(326, 236, 50, '#5b7c9b', { snow: '#f7fbff' })
  const top = [
    [-10, 232],
    [60, 224],
    [130, 236],
    [200, 226],
    [280, 236],
    [340, 224],
    [400, 230],
  ]
  let foot = ''
  for (let x = 400; x > -10; ) {
    const w = r(20, 44)
    foot += t`q${-w * 0.12} ${r(13, 20)} ${-w / 2} ${r(11, 17)}t${-w / 2} ${-14}`
    x -= w
  }
  d += t`<path d="${l.curve(top)}V262${foot}V232Z" fill="#c3d3ea"/><path d="${l.curve(top)}V250${foot}V232Z" fill="#fbfdff"/>`
  return svg(
    d +
      l.hare(92, 250, 26, { fur: '#c9ab8c' }) +
      l.rock(330, 254, 28, '#8a9cba', { cap: '#ffffff' }) +
      l.cloud(70, 316, 92, '#ffffff', 0.6) +
      l.cloud(318, 322, 110, '#ffffff', 0.55) +
      l.cloud(206, 334, 70, '#ffffff', 0.4) +
      Array.from(
        { length: 26 },
        () => t`<circle cx="${r(8, 382)}" cy="${r(130, 300)}" r="${r(0.9, 2)}" fill="#ffffff" opacity="${r(0.6, 1)}"/>`,
      ).join(''),
  )
}
export const connections = [field, bank, shore, landing, edge, veil, cornice]
