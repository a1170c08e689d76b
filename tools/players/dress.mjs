// @ts-nocheck Drawings: nearly every value is a coordinate.
// What people wear: clothes seen at the shoulders, hats, keepsakes.
import { curve, dark, f, light, lines, mix, shape, tone } from '../coaches/kit.mjs'

import { flip } from './hair.mjs'
import { C } from './people.mjs'

const pair = (points, draw) => draw(points, 1) + draw(flip(points), -1)
const fill = (d, c, line = dark(c, 0.4), w = 1.3) =>
  `<path d="${d}" fill="${c}" stroke="${line}" stroke-width="${w}" stroke-linejoin="round"/>`
const rich = (d, c, box = [40, 160, 165, 205], deep = 0.24) => {
  const t = tone(light(c, 0.14), dark(c, deep), box)
  return t.def + fill(d, t.fill, dark(c, 0.42))
}
const body = (look, wide = 0) => {
  const w = (look.age === 'child' ? 58 : look.female ? 66 : 80) + wide
  const n = look.age === 'child' ? 17 : look.female ? 21 : 29
  const y = look.age === 'child' ? 174 : 170
  return shape([
    [C - n, y, 1],
    [C - w * 0.66, y + 7],
    [C - w, y + 20],
    [C - w - 8, 212, 1],
    [C + w + 8, 212, 1],
    [C + w, y + 20],
    [C + w * 0.66, y + 7],
    [C + n, y, 1],
    [C, y + (look.female ? 22 : 17)],
  ])
}
export const clothes = {
  tee: (k, c) =>
    rich(body(k), c) +
    lines(
      curve([
        [C - (k.female ? 21 : 29), 171],
        [C, k.female ? 193 : 188],
        [C + (k.female ? 21 : 29), 171],
      ]),
      light(c, 0.34),
      5.5,
      1,
    ),
  sweater: (k, c) =>
    rich(body(k), c) +
    fill(
      shape([
        [C - 22, 163],
        [C, 178],
        [C + 22, 163],
        [C + 27, 174],
        [C, 194],
        [C - 27, 174],
      ]),
      light(c, 0.2),
      dark(c, 0.4),
    ) +
    lines('M80 174l-3 7M88 179l-2 8M97 182v8M106 181l1 8M114 177l3 8M121 172l4 6', dark(c, 0.4), 1.2, 0.5),
  roll: (k, c) =>
    rich(body(k), c) +
    rich(
      shape([
        [C - 21, 150],
        [C, 160],
        [C + 21, 150],
        [C + 25, 178],
        [C, 190],
        [C - 25, 178],
      ]),
      c,
      [78, 150, 124, 190],
      0.2,
    ) +
    lines(curve('78,170 100,181 122,170'), dark(c, 0.4), 1.4, 0.6),
  shirt: (k, c, c2 = '#ffffff') =>
    rich(body(k), c) +
    lines('M100 192V204', dark(c, 0.4), 1.4, 0.8) +
    pair('79,162! 68,178! 86,202! 100,190!', (p, s) =>
      fill(shape(p), s > 0 ? light(c2, 0.3) : mix(c2, dark(c2, 0.2), 0.5), dark(c, 0.4)),
    ),
  jacket: (k, c, c2 = '#f7f3e8') =>
    rich(body(k), c) +
    fill(shape('80,166! 120,166! 108,206! 92,206!'), c2, dark(c, 0.4)) +
    pair('78,162! 66,176! 74,184! 68,190! 90,208! 96,208! 82,180!', (p, s) =>
      fill(shape(p), s > 0 ? light(c, 0.12) : dark(c, 0.1), dark(c, 0.46)),
    ),
  suit: (k, c, c2 = '#b8433b') =>
    clothes.jacket(k, c) +
    fill(shape('94,181! 106,181! 103,190! 108,208! 92,208! 97,190!'), c2) +
    pair('82,162! 76,172! 90,188! 100,180!', (p) => fill(shape(p), '#fffdf8', '#a9a396')),
  robe: (k, c, c2 = '#f7f3e8') =>
    rich(body(k), c) +
    fill(shape('74,164! 100,206! 126,164! 118,160! 100,190! 82,160!'), c2, dark(c, 0.4)) +
    fill(shape('128,162! 138,170! 98,212! 82,212!'), light(c, 0.1), dark(c, 0.42)) +
    fill(shape('72,162! 62,170! 96,208! 104,200!'), light(c, 0.2), dark(c, 0.42)),
  hood: (k, c) =>
    rich(shape('54,178 62,158 82,152! 100,172 118,152! 138,158 146,178 100,200'), dark(c, 0.1)) +
    rich(body(k), c) +
    rich(
      shape('80,162! 62,164 58,178 78,194 100,202 122,194 142,178 138,164 120,162! 114,180 100,186 86,180'),
      light(c, 0.1),
    ) +
    lines('M86 190v14M114 190v14', '#fffdf6', 3, 0.95),
  stand: (k, c, c2 = '#e0a832') =>
    rich(body(k), c) +
    rich(shape('78,156! 100,172 122,156! 126,174 102,190! 98,190! 74,174'), light(c, 0.08), [76, 156, 126, 190]) +
    lines('M100 176V206', c2, 2, 0.9) +
    lines('M94 196h12', c2, 3, 1),
  overall: (k, c, c2 = '#f7d6a0') =>
    clothes.tee(k, c2) +
    fill('M76 196H124V212H76Z', c) +
    pair('62,176! 72,174! 84,200! 74,202!', (p) => fill(shape(p), c)) +
    '<circle cx="80" cy="199" r="3" fill="#ffe08a"/><circle cx="120" cy="199" r="3" fill="#ffe08a"/>',
  stripe: (k, c, c2 = '#ffffff') =>
    rich(body(k), c2) +
    lines('M44 187Q100 207 156 187M34 198Q100 222 166 198M64 178Q76 186 84 188M136 178Q124 186 116 188', c, 5, 1) +
    lines(curve('76,171 100,192 124,171'), c, 4, 1),
  coat: (k, c = '#fbfaf6', c2 = '#5aa7b5') =>
    clothes.jacket(k, c, c2) +
    lines('M82 172C80 200 96 204 100 206M118 172C122 188 118 196 114 200', '#3c4a58', 3, 1) +
    '<circle cx="113" cy="201" r="4.4" fill="#aab4c3" stroke="#3c4a58" stroke-width="1.4"/>',
  scarf: (k, c, c2 = '#d9534a') =>
    rich(body(k), c) +
    rich(shape('70,160 100,170 130,160 138,172 130,186 100,192 70,186 62,172'), c2, [64, 160, 138, 190]) +
    rich(shape('112,182! 130,180! 136,212! 114,212!'), dark(c2, 0.08)) +
    lines('M78 168Q100 178 124 170M76 178Q98 186 116 184', dark(c2, 0.4), 1.6, 0.5),
  shawl: (k, c, c2 = '#f4c94f') =>
    rich(body(k), c) +
    rich(shape('76,162! 52,170 30,190 24,212! 96,212! 100,192!'), c2) +
    rich(shape('124,162! 148,170 170,190 176,212! 104,212! 100,192!'), dark(c2, 0.1)) +
    lines('M40 196Q64 190 92 204M160 196Q136 190 108 204', dark(c2, 0.45), 2, 0.6),
}
const cap = (d, c, o = {}) => rich(d, c, o.box ?? [50, 20, 150, 80], o.deep ?? 0.3)
/** Hats. They cover the hair above the forehead; clear: how much of the hair in front is left off. */
export const hats = {
  beanie: (c, c2 = light(c, 0.3)) =>
    cap(shape('48,70! 48,40 68,17 100,11 132,17 152,40 152,70!'), c) +
    lines('M70 62Q68 34 84 14M90 60Q90 32 96 12M110 60Q110 32 104 12M130 62Q132 34 116 14', dark(c, 0.4), 1.6, 0.45) +
    cap(shape('44,62 46,55 100,49 154,55 156,62 155,76 150,82 100,74 50,82 45,76'), c2) +
    lines('M58 58v19M70 56v18M82 54v18M94 53v18M106 53v18M118 54v18M130 56v18M142 58v19', dark(c2, 0.4), 1.6, 0.35),
  bobble: (c, c2 = '#fffaf0') =>
    f`<circle cx="100" cy="10" r="14" fill="${c2}" stroke="${dark(c2, 0.3)}" stroke-width="1.2"/>` + hats.beanie(c, c2),
  cap: (c, c2 = c) =>
    cap(shape('48,72! 47,44 66,22 100,15 134,22 153,44 152,72!'), c) +
    lines('M100 16V60M76 20Q66 42 66 66M124 20Q134 42 134 66', dark(c, 0.4), 1.4, 0.5) +
    cap(shape('44,76! 54,62 78,56 100,55 122,56 146,62 156,76! 132,72 100,70 68,72'), dark(c2, 0.12)) +
    f`<circle cx="100" cy="15" r="4" fill="${dark(c, 0.2)}"/><circle cx="100" cy="42" r="8.500" fill="#fffaf0"/>`,
  back: (c, c2 = light(c, 0.2)) =>
    cap(shape('48,74! 46,46 64,23 100,16 136,23 154,46 152,74! 130,64 100,61 70,64'), c) +
    fill(shape('74,63! 80,46 100,41 120,46 126,63! 100,60'), '#4a3428', dark(c, 0.4)) +
    lines('M73 62Q100 56 127 62', c2, 5, 1) +
    lines('M56 50Q62 30 82 24', '#ffffff', 4, 0.25),
  flat: (c) =>
    cap(shape('42,66! 40,46 56,26 92,16 134,20 156,40 160,62 152,70! 100,58 50,70'), c) +
    cap(shape('46,70! 60,58 100,53 140,58 156,70! 140,78 100,69 60,78'), dark(c, 0.16)) +
    lines('M66 28Q70 44 62 60M100 17Q102 36 100 54M136 22Q134 42 142 58', dark(c, 0.45), 1.4, 0.4),
  straw: (c = '#e9c27a', c2 = '#c8503f') =>
    cap(shape('62,56! 62,28 78,14 100,12 122,14 138,28 138,56!'), c) +
    cap(shape('14,74 30,58 66,48 100,47 134,48 170,58 186,74 160,78 130,66 100,63 70,66 40,78'), c, {
      box: [20, 44, 180, 90],
    }) +
    fill(shape('62,44! 100,38 138,44! 138,56! 100,49 62,56!'), c2) +
    lines('M34 68Q66 56 100 56Q134 56 166 68M70 30Q100 20 130 30', dark(c, 0.4), 1.4, 0.4),
  helmet: (c = '#f2b632') =>
    cap(shape('44,72! 44,40 66,18 100,12 134,18 156,40 156,72! 100,60'), c) +
    cap(shape('36,78 42,68 70,60 100,58 130,60 158,68 164,78 130,74 100,71 70,74'), light(c, 0.12)) +
    fill(shape('90,12! 110,12! 112,56! 88,56!'), light(c, 0.25), dark(c, 0.4)) +
    lines('M58 54Q62 34 78 26', '#ffffff', 5, 0.5),
  officer: (c = '#27375c', c2 = '#e0a832') =>
    cap(shape('50,62! 34,44 44,26 100,14 156,26 166,44 150,62!'), '#f7f5ee') +
    cap(shape('49,72! 50,54 100,48 150,54 151,72! 100,64'), c) +
    cap(shape('52,78! 70,66 100,63 130,66 148,78! 124,84 100,80 76,84'), '#1c2233') +
    f`<circle cx="100" cy="52" r="7.500" fill="${c2}" stroke="${dark(c2, 0.4)}" stroke-width="1.2"/><circle cx="98" cy="50" r="2.400" fill="#fff6d0"/>`,
  rain: (c = '#f3bd2f') =>
    cap(shape('58,52! 58,28 76,14 100,11 124,14 142,28 142,52!'), c) +
    cap(shape('24,94! 34,66 62,52 100,48 138,52 166,66 176,94! 150,80 130,69 100,66 70,69 50,80'), light(c, 0.08), {
      box: [20, 44, 180, 96],
    }) +
    lines('M76 22Q68 36 70 50M124 22Q132 36 130 50M46 70Q72 57 100 57Q128 57 154 70', dark(c, 0.4), 1.5, 0.45),
  chef: (c = '#fffdf8') =>
    cap(shape('54,56! 36,46 34,24 54,14 64,18 74,0 100,-6 126,0 136,18 146,14 166,24 164,46 146,56!'), c, {
      deep: 0.14,
    }) +
    cap(shape('52,74! 50,48 100,42 150,48 148,74! 100,64'), c, { deep: 0.1 }) +
    lines('M70 20Q74 34 72 46M100 4Q98 26 100 42M130 20Q126 34 128 46', '#a9a396', 1.8, 0.6),
  beret: (c) =>
    cap(shape('40,58 38,34 66,14 110,10 156,22 172,44 160,60 100,54'), c) +
    cap(shape('46,66! 50,54 100,48 150,54 154,66! 100,58'), dark(c, 0.14)) +
    lines('M112 11q2 -8 8 -9', dark(c, 0.3), 4, 1) +
    lines('M58 38Q70 24 96 22', '#ffffff', 5, 0.25),
  band: (c) =>
    lines(curve('49,74 70,60 100,55 130,60 151,74'), dark(c, 0.35), 13, 1) +
    lines(curve('49,74 70,60 100,55 130,60 151,74'), c, 10.5, 1) +
    lines(curve('58,66 74,58 92,55'), '#ffffff', 2.4, 0.45),
  hairband: (c) =>
    lines(curve('48,66 64,42 100,32 136,42 152,66'), dark(c, 0.35), 11, 1) +
    lines(curve('48,66 64,42 100,32 136,42 152,66'), c, 8.6, 1) +
    lines(curve('56,52 70,40 92,34'), '#ffffff', 2.2, 0.6),
  kerchief: (c, c2 = '#ffffff') =>
    cap(shape('46,84! 42,54 60,28 100,19 140,28 158,54 154,84! 134,64 100,57 66,64'), c) +
    [
      [64, 44],
      [84, 34],
      [106, 32],
      [128, 38],
      [144, 54],
      [74, 56],
      [96, 47],
      [118, 50],
      [54, 62],
    ]
      .map(([x, y]) => f`<circle cx="${x}" cy="${y}" r="3.200" fill="${c2}"/>`)
      .join('') +
    cap(shape('150,82! 166,80 172,98! 160,96 154,106! 148,92'), dark(c, 0.1)),
  hijab: (c, c2 = light(c, 0.2)) => {
    // A scarf leaves only the face free.
    const hole = 'M100 58C72 58 56 78 55 104C55 130 74 157 100 158C126 157 145 130 145 104C144 78 128 58 100 58Z'
    const t = tone(light(c, 0.2), dark(c, 0.3), [44, 30, 160, 170], [0.5, c])
    return (
      t.def +
      `<path fill-rule="evenodd" d="${shape('100,18 60,26 40,64 38,110 48,150 34,184 32,212! 168,212! 166,184 152,150 162,110 160,64 140,26')}${hole}" fill="${t.fill}" stroke="${dark(c, 0.42)}" stroke-width="1.3"/>` +
      lines('M58 146C80 178 120 186 152 160M52 158C70 188 110 200 158 182M48 62Q64 34 96 28', dark(c, 0.5), 1.8, 0.5) +
      lines(hole, c2, 2.4, 0.85) +
      lines('M50 74Q58 46 82 36', '#ffffff', 5, 0.2)
    )
  },
  turban: (c) =>
    cap(shape('44,84! 34,56 46,22 82,4 122,6 154,24 166,56 156,84! 134,64 112,52! 100,46 88,52! 66,64'), c, {
      box: [40, 6, 164, 84],
    }) +
    lines(
      'M46 74Q72 44 116 34Q146 28 158 44M42 58Q66 28 108 20Q138 16 150 26M50 40Q72 14 104 8M154 76Q132 50 100 46M162 62Q140 40 112 36',
      dark(c, 0.45),
      1.9,
      0.55,
    ) +
    lines('M56 44Q70 24 92 18', '#ffffff', 4.4, 0.28),
  phones: (c) =>
    lines(curve('42,98 40,52 66,20 100,13 134,20 160,52 158,98'), dark(c, 0.45), 10, 1) +
    lines(curve('42,98 40,52 66,20 100,13 134,20 160,52 158,98'), c, 7, 1) +
    [-1, 1]
      .map((k) =>
        rich(
          shape([
            [C + k * 48, 84],
            [C + k * 62, 82],
            [C + k * 68, 104],
            [C + k * 61, 124],
            [C + k * 48, 122],
          ]),
          c,
          [30, 84, 170, 124],
        ),
      )
      .join('') +
    lines('M41 92v20', '#ffffff', 2.6, 0.5),
  goggles: (c = '#7a4a2a') =>
    lines(curve('46,68 70,54 100,50 130,54 154,68'), dark(c, 0.3), 9, 1) +
    [-1, 1]
      .map(
        (k) =>
          f`<circle cx="${C + k * 20}" cy="47" r="17.500" fill="#bfe6ee" stroke="${c}" stroke-width="5"/><path d="M${C + k * 20 - 9} 45a10 10 0 0 1 9 -8" fill="none" stroke="#fff" stroke-width="3.600" stroke-linecap="round"/>`,
      )
      .join(''),
  ushanka: (c = '#8a5a3c', c2 = '#4c6a58') =>
    cap(shape('54,58! 52,30 72,13 100,10 128,13 148,30 146,58!'), c2) +
    cap(shape('40,72 44,50 70,42 100,40 130,42 156,50 160,72 130,68 100,66 70,68'), c) +
    [-1, 1]
      .map((k) =>
        rich(
          shape([
            [C + k * 46, 66],
            [C + k * 62, 64],
            [C + k * 68, 92],
            [C + k * 64, 130],
            [C + k * 52, 138],
            [C + k * 46, 112],
          ]),
          c,
          [30, 60, 170, 140],
        ),
      )
      .join('') +
    lines('M52 54l4 8M66 48l3 9M82 45l1 10M100 44v10M118 45l-1 10M134 48l-3 9M148 54l-4 8', light(c, 0.4), 2.2, 0.5),
  crown: (c = '#f7d0d8') =>
    [
      [54, 64],
      [66, 48],
      [83, 38],
      [102, 35],
      [121, 39],
      [136, 49],
      [147, 65],
    ]
      .map(
        ([x, y], i) =>
          [0, 72, 144, 216, 288]
            .map(
              (a) =>
                f`<circle cx="${x + 6 * Math.cos((a * Math.PI) / 180)}" cy="${y + 6 * Math.sin((a * Math.PI) / 180)}" r="5" fill="${i % 2 ? '#ffffff' : c}" stroke="${dark(c, 0.28)}" stroke-width=".8"/>`,
            )
            .join('') + f`<circle cx="${x}" cy="${y}" r="3.800" fill="#f2b632"/>`,
      )
      .join(''),
}
/** Small things that belong to one person. */
export const keepsakes = {
  flower: (c = '#f05d7a') =>
    `${[0, 72, 144, 216, 288]
      .map(
        (a) =>
          f`<circle cx="${52 + 8.5 * Math.cos((a * Math.PI) / 180)}" cy="${68 + 8.5 * Math.sin((a * Math.PI) / 180)}" r="8" fill="${c}" stroke="${dark(c, 0.3)}" stroke-width="1"/>`,
      )
      .join('')}<circle cx="52" cy="68" r="5.600" fill="#ffd75e"/>`,
  rings: (c = '#f4c84f') =>
    [-1, 1]
      .map(
        (k) =>
          f`<circle cx="${C + k * 52}" cy="128" r="6.600" fill="none" stroke="${dark(c, 0.4)}" stroke-width="4.400"/><circle cx="${C + k * 52}" cy="128" r="6.600" fill="none" stroke="${c}" stroke-width="2.800"/>`,
      )
      .join(''),
  pearls: () =>
    '<circle cx="48.500" cy="123" r="5" fill="#fffdf6" stroke="#a9a396" stroke-width="1"/><circle cx="151.500" cy="123" r="5" fill="#f1ede2" stroke="#a9a396" stroke-width="1"/>',
  clip: (c = '#f4c84f') =>
    f`<path d="M132 66l14 9" stroke="${dark(c, 0.35)}" stroke-width="7.500" stroke-linecap="round"/><path d="M132 66l14 9" stroke="${c}" stroke-width="5" stroke-linecap="round"/>`,
  shell: () =>
    '<circle cx="53" cy="72" r="8.500" fill="#2b2127" opacity=".3"/><circle cx="52" cy="70.500" r="8.400" fill="#f7f4ec" stroke="#a9a399" stroke-width="1.200"/><ellipse cx="49.500" cy="67.500" rx="3" ry="2.400" fill="#fff"/>',
  pencil: (c = '#f2b632') =>
    f`<g transform="translate(17 -4) rotate(-30 152 84)"><rect x="128" y="81" width="50" height="8" rx="1.500" fill="${c}" stroke="${dark(c, 0.4)}" stroke-width="1.200"/><path d="M178 81l10 4l-10 4z" fill="#f6dfbb" stroke="${dark(c, 0.4)}" stroke-width="1"/><rect x="124" y="81" width="6" height="8" fill="#e27a83"/></g>`,
  plaster: () =>
    '<g transform="rotate(-24 128 122)"><rect x="117" y="118" width="22" height="9" rx="4.500" fill="#f3cfa4" stroke="#a9764c" stroke-width="1.200"/><path d="M125 120.500v4M128.500 120.500v4M132 120.500v4" stroke="#a9764c" stroke-width="1.100"/></g>',
  flour: () =>
    '<ellipse cx="70" cy="124" rx="9" ry="5.500" fill="#fff" opacity=".75"/><ellipse cx="78" cy="130" rx="4" ry="2.600" fill="#fff" opacity=".75"/>',
}
