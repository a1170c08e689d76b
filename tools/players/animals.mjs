// @ts-nocheck Drawings: nearly every value is a coordinate.
// Animals (and one pebble) that play. The same square of 200, light from the upper left.
import { dark, f, light, lines, list, shape, spot, taper, tone } from '../coaches/kit.mjs'
import { C } from './people.mjs'

const flip = (p) => list(p).map(([x, y, c]) => [2 * C - x, y, c])
/** A symmetric shape from its right half, top to bottom. */
const whole = (p) => {
  const r = list(p)
  return shape([
    ...r,
    ...r
      .slice(1, -1)
      .reverse()
      .map(([x, y, c]) => [2 * C - x, y, c]),
  ])
}
const fur = (d, c, { box = [44, 36, 156, 170], deep = 0.28, lit = 0.2, w = 1.4 } = {}) => {
  const t = tone(light(c, lit), dark(c, deep), box, [0.45, c])
  return `${t.def}<path d="${d}" fill="${t.fill}" stroke="${dark(c, 0.45)}" stroke-width="${w}" stroke-linejoin="round"/>`
}
const flat = (d, c, o = 1) => `<path d="${d}" fill="${c}" opacity="${o}"/>`
const twice = (p, draw) => draw(list(p), 1) + draw(flip(p), -1)
const blush = (y, dx, c = '#f0735a') =>
  [-1, 1].map((k) => f`<ellipse cx="${C + k * dx}" cy="${y}" rx="12" ry="8" fill="${c}" opacity=".3"/>`).join('')
/** open, glad, calm, sly, wink; iris: a ring of colour round the pupil. */
function eyes(y, dx, r, { kind = 'open', iris, look = [0, 0], lid = '#5a3b2c', slit = false } = {}) {
  return [-1, 1]
    .map((k) => {
      const x = C + k * dx
      if (kind === 'wink' && k < 0)
        return lines(f`M${x - r} ${y - r * 0.1}Q${x} ${y + r * 0.9} ${x + r} ${y - r * 0.1}`, '#2a1b18', r * 0.34, 1)
      if (kind === 'glad')
        return lines(f`M${x - r} ${y + r * 0.3}Q${x} ${y - r * 1.1} ${x + r} ${y + r * 0.3}`, '#2a1b18', r * 0.42, 1)
      const half = kind === 'calm' || kind === 'sly'
      const id = `a${Math.round(x * 10)}${Math.round(y)}${Math.round(r * 10)}${kind}`
      const ball = iris
        ? f`<circle cx="${x}" cy="${y}" r="${r}" fill="${iris}" stroke="#2a1b18" stroke-width="${r * 0.2}"/><ellipse cx="${x + look[0]}" cy="${y + look[1]}" rx="${r * (slit ? 0.26 : 0.56)}" ry="${r * (slit ? 0.72 : 0.58)}" fill="#1b1413"/>`
        : f`<ellipse cx="${x}" cy="${y}" rx="${r * 0.9}" ry="${r * 1.06}" fill="#221815"/>`
      const shine = f`<circle cx="${x - r * 0.3 + look[0] * 0.5}" cy="${y - r * (half ? 0.06 : 0.38)}" r="${r * 0.28}" fill="#fff"/><circle cx="${x + r * 0.34}" cy="${y + r * 0.42}" r="${r * 0.14}" fill="#fff" opacity=".8"/>`
      // Half-closed lids: a soft curve when calm, a slant when sly.
      const [li, lo] =
        kind === 'sly' ? [y - r * 0.34 + k * r * 0.3, y - r * 0.34 - k * r * 0.3] : [y - r * 0.42, y - r * 0.42]
      const bend = (li + lo) / 2 + (kind === 'sly' ? 0 : r * 0.5)
      const cover = half
        ? f`<clipPath id="${id}"><circle cx="${x}" cy="${y}" r="${r * 1.14}"/></clipPath><path clip-path="url(#${id})" d="M${x - r * 1.3} ${y - r * 1.5}H${x + r * 1.3}V${lo}Q${x} ${bend} ${x - r * 1.3} ${li}Z" fill="${lid}"/>` +
          lines(f`M${x - r * 1.12} ${li}Q${x} ${bend} ${x + r * 1.12} ${lo}`, '#2a1b18', r * 0.24, 1)
        : ''
      return ball + shine + cover
    })
    .join('')
}
const snout = (y, w, c = '#3a2422') =>
  f`<path d="M${C - w} ${y - w * 0.5}Q${C} ${y - w} ${C + w} ${y - w * 0.5}Q${C + w * 0.8} ${y + w * 0.5} ${C} ${y + w * 0.8}Q${C - w * 0.8} ${y + w * 0.5} ${C - w} ${y - w * 0.5}Z" fill="${c}"/><ellipse cx="${C - w * 0.3}" cy="${y - w * 0.34}" rx="${w * 0.34}" ry="${w * 0.18}" fill="#fff" opacity=".55"/>`
const lips = (y, w, c = '#4a2c24') =>
  lines(
    f`M${C} ${y - 5}V${y}Q${C - w * 0.4} ${y + w * 0.55} ${C - w} ${y}M${C} ${y}Q${C + w * 0.4} ${y + w * 0.55} ${C + w} ${y}`,
    c,
    2.4,
    1,
  )
const scarf = (c) =>
  fur(shape('52,158 100,170 148,158 156,172 146,190 100,198 54,190 44,172'), c, { box: [50, 160, 150, 198] }) +
  fur(shape('118,184! 142,180! 148,214! 122,214!'), dark(c, 0.08)) +
  lines('M56 168Q100 182 146 168M58 180Q100 192 142 180', dark(c, 0.4), 1.8, 0.45)
const trunk = (c, w = 64) =>
  fur(
    whole([
      [C, 146],
      [C + w * 0.6, 156],
      [C + w, 186],
      [C + w + 4, 214, 1],
      [C, 214, 1],
    ]),
    c,
  )

export const animals = {
  pebble: () => {
    const c = '#a3a9ad'
    const wood = tone('#f6d9a4', '#dfac63', [0, 158, 0, 200])
    return (
      fur(shape('94,50 126,54 152,82 160,122 148,160 100,172 52,162 40,126 48,84 68,58'), c, { deep: 0.34, lit: 0.3 }) +
      flat(shape('70,60 92,50 118,52 136,64 126,70 114,66 104,76 92,68 80,74'), '#7fa35c') +
      lines('M78 62l4 5M96 57l2 6M112 58l-2 6', '#a9c987', 2.4, 0.9) +
      lines('M116 40l-5 -9M126 42l3 -9', '#2a1b18', 2.4, 1) +
      '<ellipse cx="120" cy="49" rx="15" ry="12.500" fill="#d8402f" stroke="#6a1d14" stroke-width="1.400"/><path d="M107 45a14 10 0 0 1 26 0q-13 -6 -26 0z" fill="#2a1b18"/><path d="M120 42V61" stroke="#2a1b18" stroke-width="1.800"/><circle cx="112" cy="51" r="2.400" fill="#2a1b18"/><circle cx="128" cy="51" r="2.400" fill="#2a1b18"/><circle cx="115.500" cy="57" r="1.900" fill="#2a1b18"/><circle cx="124.500" cy="57" r="1.900" fill="#2a1b18"/><ellipse cx="113" cy="47" rx="2.600" ry="1.500" fill="#fff" opacity=".5"/>' +
      [
        [60, 134],
        [68, 148],
        [142, 96],
        [136, 84],
        [146, 128],
        [58, 96],
      ]
        .map(([x, y], i) => f`<circle cx="${x}" cy="${y}" r="${2 + (i % 3)}" fill="#7d858b" opacity=".55"/>`)
        .join('') +
      eyes(110, 23, 11.5, { look: [0, 0] }) +
      blush(130, 37) +
      lines('M94 131q6 5 12 0', '#3c3a3f', 3, 1) +
      lines('M66 92q7 -6 14 -3M134 92q-7 -6 -14 -3', '#6b7076', 3, 0.9) +
      wood.def +
      `<rect x="-20" y="160" width="240" height="60" fill="${wood.fill}"/><path d="M-20 160.800H220" stroke="#fff3d6" stroke-width="2.600"/><path d="M30 161V220M100 161V220M170 161V220M-20 184H220" stroke="#5a3c1a" stroke-width="2" opacity=".6"/>`
    )
  },
  duckling: () =>
    trunk('#f6cf4c', 56) +
    fur(shape('92,30! 90,12 100,4! 100,18 112,8! 108,30!'), '#f6cf4c') +
    fur(whole('100,26 138,36 158,74 156,116 134,150 100,160'), '#f9d556') +
    eyes(88, 30, 11.5) +
    blush(112, 42) +
    fur(shape('70,112 84,102 100,98 116,102 130,112 122,126 100,132 78,126'), '#f2913a', { box: [70, 98, 130, 132] }) +
    lines('M72 113Q100 122 128 113', '#a9531c', 2.4, 0.9) +
    lines('M94 106v3M106 106v3', '#a9531c', 2.4, 0.9) +
    scarf('#4f9ac0'),
  rabbit: () => {
    const c = '#d9c7b6'
    return (
      fur(shape('62,70 48,30 52,-4 68,-8 82,14 88,58'), c) +
      flat(shape('66,60 58,28 60,6 68,4 76,22 80,56'), '#eba6a0') +
      fur(shape('112,58 118,20 134,2 150,12 164,40 168,60! 152,56 144,38 138,64'), c) +
      flat(shape('120,54 126,24 136,14 144,24 138,36 130,58'), '#eba6a0') +
      trunk(c, 52) +
      fur(whole('100,48 136,58 154,92 152,126 130,152 100,158'), c) +
      flat(whole('100,112 122,116 132,134 118,152 100,156'), '#fbf4ea') +
      eyes(100, 28, 12.5, { look: [0, 0] }) +
      blush(122, 40) +
      snout(118, 7, '#d9737a') +
      lips(131, 10) +
      f`<path d="M95 135h4.600v8h-4.600zM100.400 135h4.600v8h-4.600z" fill="#fff" stroke="#a58d7a" stroke-width="1"/>` +
      lines('M62 124l-20 -4M62 131l-20 3M138 124l20 -4M138 131l20 3', '#8c7666', 1.6, 0.7)
    )
  },
  hamster: () => {
    const c = '#e6a25a'
    return (
      twice('60,52 44,40 46,24 62,22 78,38', (p) => fur(shape(p), c)) +
      twice('60,44 52,36 54,30 62,30 70,38', (p) => flat(shape(p), '#f0a9a0')) +
      trunk('#f7ead8', 70) +
      fur(whole('100,34 134,42 152,72 168,106 162,142 134,160 100,162'), c) +
      flat(whole('100,92 116,84 136,100 160,112 156,142 130,156 100,158'), '#fdf5e8') +
      flat(shape('94,36 106,36 104,80 100,92 96,80'), '#fdf5e8') +
      eyes(90, 30, 10.5) +
      blush(122, 48) +
      snout(108, 6, '#d8686a') +
      lips(120, 9) +
      f`<radialGradient id="nut" cx=".34" cy=".28" r=".8"><stop stop-color="#727a86"/><stop offset=".4" stop-color="#2d3138"/><stop offset="1" stop-color="#0f1114"/></radialGradient><circle cx="100" cy="172" r="21" fill="url(#nut)"/>` +
      twice('88,166 74,160 66,172 74,184 86,180', (p) => fur(shape(p), '#f2c69a'))
    )
  },
  cat: () => {
    const c = '#e08a3e'
    return (
      twice('52,84! 40,22 50,20! 94,50!', (p) => fur(shape(p), c)) +
      twice('56,70! 50,36! 78,54!', (p) => flat(shape(p), '#f0b09a')) +
      trunk(c, 62) +
      fur(whole('100,42 136,50 160,88 164,118 138,148 100,156'), c) +
      flat(whole('100,100 112,108 130,118 128,142 100,154'), '#fdf3e4') +
      spot(
        [
          taper(
            [
              [100, 42],
              [100, 54],
              [100, 72],
            ],
            4,
          ),
          taper(
            [
              [84, 44],
              [85, 56],
              [88, 70],
            ],
            3.4,
          ),
          taper(
            [
              [116, 44],
              [115, 56],
              [112, 70],
            ],
            3.4,
          ),
          taper(
            [
              [40, 108],
              [54, 110],
              [66, 114],
            ],
            3,
          ),
          taper(
            [
              [40, 122],
              [54, 121],
              [64, 122],
            ],
            3,
          ),
          taper(
            [
              [160, 108],
              [146, 110],
              [134, 114],
            ],
            3,
          ),
          taper(
            [
              [160, 122],
              [146, 121],
              [136, 122],
            ],
            3,
          ),
        ].join(''),
        '#9c4f18',
        0.85,
      ) +
      eyes(96, 29, 14, { kind: 'wink', iris: '#a9cf5a', slit: true }) +
      snout(118, 6.4, '#d8686a') +
      lips(131, 12) +
      lines('M60 128l-26 -4M60 134l-25 5M140 128l26 -4M140 134l25 5', '#fff6e6', 1.9, 0.95) +
      fur(shape('56,158 100,170 144,158 146,168 100,181 54,168'), '#3f83a6') +
      '<circle cx="100" cy="182" r="10" fill="#f2c542" stroke="#93620f" stroke-width="1.500"/><path d="M93 182h14M100 184v6" stroke="#93620f" stroke-width="2"/>'
    )
  },
  fox: () => {
    const c = '#d9622b'
    return (
      twice('46,88! 34,14 44,14! 92,54!', (p) => fur(shape(p), c)) +
      twice('42,44! 36,14 44,14! 66,34!', (p) => flat(shape(p), '#3a2422')) +
      twice('54,74! 47,42! 78,56!', (p) => flat(shape(p), '#f6dcc6')) +
      trunk('#f7ead8', 56) +
      fur(whole('100,44 132,50 158,82 180,116! 150,128 118,152 100,164'), c) +
      flat(shape('20,116! 50,128 82,152 100,164 100,140 88,122 66,112 44,108'), '#fdf5ea') +
      flat(shape('180,116! 150,128 118,152 100,164 100,140 112,122 134,112 156,108'), '#f3e4d4') +
      eyes(99, 28, 12, { kind: 'sly', iris: '#f0b93c', slit: true, lid: '#c9541f' }) +
      snout(144, 9.6) +
      lines('M100 152q10 7 20 -2', '#4a2c24', 2.6, 1) +
      spot(
        [
          taper(
            [
              [66, 78],
              [76, 74],
              [86, 80],
            ],
            2.4,
          ),
          taper(
            [
              [134, 78],
              [124, 74],
              [114, 80],
            ],
            2.4,
          ),
        ].join(''),
        '#8f3a14',
        0.9,
      )
    )
  },
  bear: () => {
    const c = '#8a5a3c'
    return (
      [-1, 1]
        .map(
          (k) =>
            f`<circle cx="${C + k * 46}" cy="50" r="20" fill="${c}" stroke="${dark(c, 0.45)}" stroke-width="1.400"/><circle cx="${C + k * 46}" cy="51" r="11" fill="#d9a27c"/>`,
        )
        .join('') +
      trunk(c, 78) +
      fur(whole('100,36 140,46 162,84 160,122 136,150 100,158'), c) +
      fur(whole('100,104 122,108 134,126 124,146 100,152'), '#e9c6a2', { deep: 0.14, w: 0.8 }) +
      eyes(94, 27, 8.6, { kind: 'open' }) +
      snout(116, 11) +
      lips(133, 11) +
      lines('M64 80q8 -5 16 -2M136 80q-8 -5 -16 -2', '#4c2d1c', 4, 0.9) +
      scarf('#b9443c')
    )
  },
  crane: () => {
    const white = '#f4f2ec'
    return (
      fur(shape('22,214! 30,176 62,154 100,150 132,162 152,186 158,214!'), white, { deep: 0.16 }) +
      lines('M48 176q20 -10 44 -6M40 194q26 -12 62 -6', '#b9b6ac', 2.6, 0.8) +
      fur(shape('66,176 74,140 70,108 62,80 72,54 98,48 116,66 110,92 106,122 114,150 116,182! 88,192'), '#2b2f38', {
        lit: 0.24,
      }) +
      fur(shape('64,72 66,46 88,30 114,34 128,54 124,72 108,84 98,80 86,92 80,116 70,96'), white, { deep: 0.14 }) +
      fur(shape('72,40 92,22 114,28 124,46 104,42 88,44'), '#d23c35') +
      fur(shape('124,54! 150,62 192,78! 150,76 121,72!'), '#cdb878', { box: [120, 50, 190, 90] }) +
      lines('M124 64Q150 70 188 78', '#7d6428', 1.8, 0.9) +
      '<circle cx="108" cy="57" r="7" fill="#1b1413"/><circle cx="105.800" cy="54.600" r="2.200" fill="#fff"/>' +
      lines('M99 52Q108 47 117 53', '#2b2f38', 3, 1)
    )
  },
  owl: () => {
    const c = '#8d6f58'
    const disc = (k) =>
      fur(
        shape([
          [C + k * 4, 78],
          [C + k * 24, 58],
          [C + k * 50, 66],
          [C + k * 60, 94],
          [C + k * 46, 122],
          [C + k * 18, 124],
          [C + k * 4, 108],
        ]),
        '#f0dfc6',
        { deep: 0.14, w: 0.9 },
      )
    return (
      twice('46,76! 34,18 58,36 88,46!', (p) => fur(shape(p), c)) +
      trunk(c, 76) +
      fur(whole('100,42 138,50 164,88 162,128 136,154 100,160'), c) +
      [
        [64, 172],
        [82, 180],
        [100, 174],
        [118, 180],
        [136, 172],
        [73, 192],
        [91, 194],
        [109, 194],
        [127, 192],
      ]
        .map(([x, y]) => lines(f`M${x - 6} ${y}q6 8 12 0`, '#f0dfc6', 2.8, 0.8))
        .join('') +
      disc(-1) +
      disc(1) +
      eyes(94, 28, 16.5, { iris: '#f2b632' }) +
      fur(shape('90,108! 100,100 110,108! 100,132!'), '#e0a13a') +
      flat(shape('44,62! 70,62 96,88! 80,70 62,68'), '#5c4333') +
      flat(shape(flip('44,62! 70,62 96,88! 80,70 62,68')), '#5c4333') +
      [-1, 1]
        .map(
          (k) =>
            f`<circle cx="${C + k * 28}" cy="95" r="23" fill="#fff" fill-opacity=".12" stroke="#c9972e" stroke-width="3.200"/>`,
        )
        .join('') +
      lines('M95 92q5 -4 10 0', '#c9972e', 3, 1)
    )
  },
  tiger: () => {
    const c = '#eb9238'
    return (
      [-1, 1]
        .map(
          (k) =>
            f`<circle cx="${C + k * 47}" cy="50" r="19" fill="${c}" stroke="${dark(c, 0.45)}" stroke-width="1.400"/><circle cx="${C + k * 47}" cy="51" r="10" fill="#fbe3cc"/>`,
        )
        .join('') +
      trunk(c, 72) +
      fur(whole('100,36 138,46 160,82 172,118! 158,126 150,140! 128,150 100,156'), c) +
      flat(shape('52,122 66,112 100,108 134,112 148,122 136,146 100,155 64,146'), '#fdf5ea') +
      flat(shape('60,80 74,70 88,78 84,86 70,84'), '#fdf5ea') +
      flat(shape('140,80 126,70 112,78 116,86 130,84'), '#fdf5ea') +
      spot(
        [
          taper(
            [
              [100, 40],
              [100, 52],
              [100, 68],
            ],
            4.6,
          ),
          taper(
            [
              [78, 48],
              [100, 56],
              [122, 48],
            ],
            3.6,
          ),
          taper(
            [
              [84, 62],
              [100, 68],
              [116, 62],
            ],
            3,
          ),
          ...[
            [42, 92, 62, 98],
            [36, 106, 58, 110],
            [40, 122, 56, 122],
          ].flatMap(([a, b, x, y]) => [
            taper(
              [
                [a, b],
                [(a + x) / 2, (b + y) / 2 + 2],
                [x, y],
              ],
              4,
            ),
            taper(
              [
                [200 - a, b],
                [200 - (a + x) / 2, (b + y) / 2 + 2],
                [200 - x, y],
              ],
              4,
            ),
          ]),
        ].join(''),
        '#33211c',
        0.95,
      ) +
      eyes(96, 27, 11, { iris: '#e9c84a' }) +
      snout(118, 9.6, '#c95a55') +
      lips(133, 13) +
      lines('M66 128l-4 1M72 134l-4 2M134 128l4 1M128 134l4 2', '#7a6252', 3, 0.8)
    )
  },
  monkey: () => {
    const c = '#7a4e36'
    const skin = '#f2c79e'
    return (
      [-1, 1]
        .map(
          (k) =>
            f`<circle cx="${C + k * 62}" cy="96" r="20" fill="${skin}" stroke="${dark(skin, 0.4)}" stroke-width="1.400"/><circle cx="${C + k * 61}" cy="97" r="11" fill="#e29a7c"/>`,
        )
        .join('') +
      trunk(c, 60) +
      fur(shape('92,38! 94,20 108,14! 106,26 120,22! 112,40'), c) +
      fur(whole('100,34 136,42 156,76 156,116 134,148 100,156'), c) +
      fur(
        shape('100,76 112,62 132,64 142,86 134,108 144,126 130,148 100,154 70,148 56,126 66,108 58,86 68,64 88,62'),
        skin,
        { w: 1, deep: 0.16 },
      ) +
      eyes(92, 20, 10) +
      lines('M92 113q3 3 5 0M103 113q2 3 5 0', '#8a5236', 2.8, 1) +
      f`<path d="M76 126Q100 134 124 126Q120 146 100 146Q80 146 76 126Z" fill="#6a2527"/><path d="M78 127Q100 134 122 127L120 132Q100 139 80 132Z" fill="#fffaf5"/>` +
      blush(122, 40) +
      lines('M70 76q9 -7 18 -3M130 76q-9 -7 -18 -3', '#54301f', 4, 1)
    )
  },
  turtle: () => {
    const c = '#8cc25a'
    const shell = '#4f7f4a'
    const plates = [
      '74,44! 100,36 126,44! 140,76! 100,92! 60,76!',
      '134,48! 158,66 174,96! 150,104! 146,78!',
      '176,102! 184,126! 160,126! 153,110!',
    ]
    return (
      '<ellipse cx="100" cy="184" rx="84" ry="11" fill="#2a1604" opacity=".22"/>' +
      twice('26,140 16,164 24,182 54,184 64,166 56,142', (p) => fur(shape(p), dark(c, 0.08))) +
      fur(whole('100,26 150,42 180,88 190,134! 100,150!'), shell, { box: [16, 20, 190, 150] }) +
      plates
        .flatMap((plate, i) => (i ? [list(plate), flip(plate)] : [list(plate)]))
        .map((plate) => flat(shape(plate, { pull: 0.16 }), '#8fbf6a', 0.9))
        .join('') +
      fur(whole('100,128 150,126 190,122 196,134 188,146 150,152 100,154'), '#ecd596', { deep: 0.2 }) +
      fur(whole('100,88 134,95 152,122 146,152 124,170 100,174'), c) +
      flat(whole('100,148 122,150 130,158 116,168 100,171'), '#dcedb0', 0.8) +
      eyes(122, 26, 11) +
      blush(142, 38) +
      lines('M76 150Q100 167 124 150', '#3c5a2a', 3.2, 1) +
      lines('M95 137v2M105 137v2', '#3c5a2a', 3, 1) +
      lines('M66 106q7 -6 14 -3M134 106q-7 -6 -14 -3', '#5b8038', 3.4, 0.9)
    )
  },
  dragon: () => {
    const c = '#3fa187'
    const mane = '#f08a3c'
    return (
      fur(
        shape(
          '100,30 124,18! 128,36 152,34! 148,54 174,62! 160,78 184,96! 164,104 180,128! 158,130 164,154! 100,160 36,154! 42,130 20,128! 36,104 16,96! 40,78 26,62! 52,54 48,34! 72,36 76,18!',
        ),
        mane,
        { box: [20, 20, 180, 160] },
      ) +
      twice('72,56! 58,30 62,4 74,-2! 74,18 88,48!', (p) => fur(shape(p), '#f3dfae')) +
      trunk(c, 50) +
      flat(whole('100,150 118,158 124,214! 100,214!'), '#f7e3b0') +
      fur(whole('100,46 130,52 148,80 142,104 148,126 132,148 100,154'), c) +
      fur(whole('100,106 126,108 140,124 126,142 100,148'), '#7fcab0', { w: 1, deep: 0.16 }) +
      eyes(90, 24, 12.5, { iris: '#ffd75e' }) +
      lines('M89 118q3 -4 6 0M105 118q3 -4 6 0', '#1f5a4a', 3.4, 1) +
      lines('M76 130Q100 142 124 130', '#1f5a4a', 3, 1) +
      '<path d="M84 134l3 6l3 -4.500zM116 134l-3 6l-3 -4.500z" fill="#fff"/>' +
      lines('M70 124Q48 126 40 146M130 124Q152 126 160 146', '#ffe2a8', 3.6, 1) +
      lines('M66 72q10 -7 20 -1M134 72q-10 -7 -20 -1', '#22634f', 4.4, 1) +
      flat(shape('100,54 107,64 100,76 93,64'), '#ffd75e')
    )
  },
}
