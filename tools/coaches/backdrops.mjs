// @ts-nocheck Drawings: nearly every value is a coordinate.
// Rooms and places behind the coach. The middle stays calm; the floor begins at four fifths of the height.
import { f, mix } from './kit.mjs'

const W = 450,
  H = 800,
  floor = 632
const svg = (inner) =>
  `${f`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${W} ${H}" width="${W}" height="${H}">` + inner}</svg>`
const down = (id, ...stops) =>
  `<linearGradient id="${id}" x2="0" y2="1">${stops.map(([o, c, a = 1]) => `<stop offset="${o}" stop-color="${c}" stop-opacity="${a}"/>`).join('')}</linearGradient>`
const halo = (id, c, o) =>
  `<radialGradient id="${id}"><stop stop-color="${c}" stop-opacity="${o}"/><stop offset="1" stop-color="${c}" stop-opacity="0"/></radialGradient>`
const soft = (id, n) =>
  `<filter id="${id}" x="-40%" y="-40%" width="180%" height="180%"><feGaussianBlur stdDeviation="${n}"/></filter>`
const planks = (y, color, o = 0.3) => {
  let d = ''
  for (let i = -6; i <= 14; i++) d += f`M${225 + (i - 4) * 34} ${y}L${225 + (i - 4) * 92} ${H}`
  return `<path d="${d}M0 ${y + 26}H${W}M0 ${y + 70}H${W}" fill="none" stroke="${color}" stroke-width="1.2" opacity="${o}"/>`
}
/** A thick board on feet with a game on it, and its two bowls. */
function goTable(x, y, k, [top, side, line]) {
  const P = (u, v) => [x + k * (u * 52 - v * 20), y + k * (v * 22)],
    at = (u, v) => f`${P(u, v)[0]} ${P(u, v)[1]}`,
    grid = Array.from({ length: 9 }, (_, i) => {
      const t = -0.88 + i * 0.22
      return `M${at(t, -0.88)}L${at(t, 0.88)}M${at(-0.88, t)}L${at(0.88, t)}`
    }).join('')
  const stone = (i, j, black) => {
    const [a, b] = P(-0.88 + i * 0.22, -0.88 + j * 0.22)
    return f`<ellipse cx="${a + k}" cy="${b}" rx="${5 * k}" ry="${2.9 * k}" fill="#000" opacity=".2"/><ellipse cx="${a}" cy="${b - 1.6 * k}" rx="${5 * k}" ry="${2.9 * k}" fill="${black ? '#2b2e35' : '#fbf8f0'}"/>`
  }
  const bowl = (a, b, black) =>
    f`<path d="M${a - 13 * k} ${b - 6 * k}C${a - 15 * k} ${b + 8 * k} ${a - 8 * k} ${b + 10 * k} ${a} ${b + 10 * k}C${a + 8 * k} ${b + 10 * k} ${a + 15 * k} ${b + 8 * k} ${a + 13 * k} ${b - 6 * k}Z" fill="#7a4a2a"/><ellipse cx="${a}" cy="${b - 6 * k}" rx="${13 * k}" ry="${4.5 * k}" fill="#5a3419"/><ellipse cx="${a}" cy="${b - 6.5 * k}" rx="${10.5 * k}" ry="${3.2 * k}" fill="${black ? '#24272d' : '#f3eee2'}"/>`
  const [a, b, c, d] = [P(-1, -1), P(1, -1), P(1, 1), P(-1, 1)],
    t = 20 * k
  return (
    f`<ellipse cx="${x}" cy="${y + 42 * k}" rx="${88 * k}" ry="${15 * k}" fill="#3a2410" opacity=".22"/><path d="M${d[0] + 8 * k} ${d[1] + t - 2}v${15 * k}h${9 * k}v${-15 * k}zM${c[0] - 17 * k} ${c[1] + t - 2}v${15 * k}h${9 * k}v${-15 * k}z" fill="${line}"/><path d="M${d[0]} ${d[1]}L${c[0]} ${c[1]}V${c[1] + t}H${d[0]}Z" fill="${side}"/><path d="M${c[0]} ${c[1]}L${b[0]} ${b[1]}V${b[1] + t}L${c[0]} ${c[1] + t}Z" fill="${mix(side, '#000000', 0.16)}"/><path d="M${a[0]} ${a[1]}L${b[0]} ${b[1]}L${c[0]} ${c[1]}L${d[0]} ${d[1]}Z" fill="${top}"/><path d="${grid}" stroke="${line}" stroke-width="${0.8 * k}" opacity=".8"/>` +
    [
      [2, 2, 1],
      [6, 2, 0],
      [2, 6, 0],
      [6, 5, 1],
      [5, 6, 1],
      [6, 6, 0],
      [3, 2, 0],
    ]
      .map((s) => stone(...s))
      .join('') +
    bowl(x + 86 * k, y + 18 * k, true) +
    bowl(x - 92 * k, y + 26 * k, false)
  )
}
const leaves = (x, y, color, list) =>
  list
    .map(
      ([a, l, w]) =>
        f`<path transform="translate(${x} ${y}) rotate(${a})" d="M0 0C${l * 0.3} ${-w} ${l * 0.75} ${-w * 0.9} ${l} 0C${l * 0.75} ${w * 0.5} ${l * 0.3} ${w * 0.6} 0 0Z" fill="${mix(color, a % 2 ? '#ffffff' : '#12301c', 0.13)}"/><path transform="translate(${x} ${y}) rotate(${a})" d="M0 0Q${l * 0.5} ${-w * 0.2} ${l * 0.94} 0" stroke="#fff" stroke-width=".8" opacity=".25" fill="none"/>`,
    )
    .join('')
const pot = (x, y, color) =>
  f`<path d="M${x - 24} ${y - 44}H${x + 24}L${x + 18} ${y}H${x - 18}Z" fill="${color}"/><path d="M${x + 6} ${y - 44}H${x + 24}L${x + 18} ${y}H${x + 3}Z" fill="#000" opacity=".12"/><path d="M${x - 27} ${y - 52}H${x + 27}V${y - 42}H${x - 27}Z" fill="${mix(color, '#ffffff', 0.15)}"/>`

export const backdrops = {
  'backdrop-sunlit-room': () =>
    svg(
      `<defs>${down('a', [0, '#f8e8c9'], [0.6, '#f3dcb4'], [1, '#e9c994'])}${down('b', [0, '#d9aa6c'], [1, '#c08a4c'])}${down('c', [0, '#fdf6de'], [0.6, '#e9f0d8'], [1, '#cfe0b8'])}${halo('h', '#fff6d8', 0.85)}${soft('s', 5)}</defs><rect width="${W}" height="${H}" fill="url(#a)"/>` +
        `<g filter="url(#s)" opacity=".55"><path d="M150 150L330 96L330 470L150 560Z" fill="#fffbe8"/></g><path d="M232 118v412M286 104v396M150 290L330 220" stroke="#eed3a2" stroke-width="9" opacity=".6"/>` +
        `<rect x="-30" y="70" width="136" height="400" rx="6" fill="#b98550"/><rect x="-30" y="80" width="126" height="380" rx="3" fill="url(#c)"/><g filter="url(#s)" opacity=".8"><circle cx="10" cy="330" r="52" fill="#a9c98a"/><circle cx="62" cy="372" r="46" fill="#93b876"/><circle cx="20" cy="420" r="56" fill="#86ac69"/></g><path d="M34 80V460M-30 206H96M-30 332H96" stroke="#c9955c" stroke-width="7"/><path d="M-30 470H116V484H-30Z" fill="#d2a168"/>` +
        `<path d="M106 62C122 200 118 380 130 520L150 520C140 360 146 200 136 62Z" fill="#fffaf0" opacity=".75"/><path d="M118 64C130 220 126 400 139 520" stroke="#dcc49c" stroke-width="2" fill="none" opacity=".6"/>` +
        `<rect x="346" y="150" width="76" height="176" fill="#fbf4e2" stroke="#caa36c" stroke-width="2"/><rect x="338" y="142" width="92" height="10" rx="4" fill="#8a5a30"/><rect x="338" y="324" width="92" height="10" rx="4" fill="#8a5a30"/><path d="M360 292C372 250 392 238 410 196M372 268C364 250 366 240 356 226M388 240C402 240 408 250 416 250" fill="none" stroke="#3b3a3c" stroke-width="3" stroke-linecap="round" opacity=".7"/><circle cx="398" cy="184" r="11" fill="#d5563f" opacity=".85"/>` +
        `<rect y="${floor - 14}" width="${W}" height="14" fill="#e7c796"/><rect y="${floor}" width="${W}" height="${H - floor}" fill="url(#b)"/>${planks(floor, '#8a5a2a')}<g filter="url(#s)"><path d="M60 660L210 646L300 720L120 752Z" fill="#ffe9b4" opacity=".55"/></g>` +
        goTable(356, 598, 0.86, ['#f0c88a', '#d29a58', '#6b4320']) +
        pot(40, 700, '#c8694a') +
        leaves(40, 650, '#5f9a5a', [
          [-90, 92, 17],
          [-118, 84, 16],
          [-62, 86, 16],
          [-146, 70, 14],
          [-34, 72, 14],
          [-103, 66, 13],
          [-76, 70, 13],
        ]) +
        `<circle cx="96" cy="180" r="260" fill="url(#h)" opacity=".55"/>`,
    ),
  'backdrop-daylight-studio': () =>
    svg(
      `<defs>${down('a', [0, '#eef3f6'], [1, '#dbe5ea'])}${down('b', [0, '#dccdb4'], [1, '#c3ae8e'])}${down('c', [0, '#cfe6f6'], [0.7, '#eef7fb'], [1, '#e2efdf'])}${halo('h', '#ffffff', 0.9)}${soft('s', 6)}</defs><rect width="${W}" height="${H}" fill="url(#a)"/>` +
        `<rect x="92" y="66" width="268" height="392" rx="5" fill="#fbfdfe"/>` +
        [0, 1, 2]
          .map((i) =>
            [0, 1, 2]
              .map((j) => `<rect x="${102 + i * 84}" y="${76 + j * 125}" width="80" height="121" fill="url(#c)"/>`)
              .join(''),
          )
          .join('') +
        `<clipPath id="w"><path d="M102 76H350V447H102Z"/></clipPath><g clip-path="url(#w)"><g filter="url(#s)" opacity=".8"><ellipse cx="140" cy="440" rx="56" ry="46" fill="#bcd4b4"/><ellipse cx="310" cy="446" rx="66" ry="52" fill="#aecbaa"/><ellipse cx="220" cy="120" rx="70" ry="16" fill="#fff"/></g></g><path d="M184 66V458M268 66V458M92 200H360M92 326H360" stroke="#fbfdfe" stroke-width="6"/><path d="M84 458H368V472H84Z" fill="#f4f7f8"/><path d="M84 472H368V476H84Z" fill="#b9c6cc"/>` +
        `<g transform="translate(8 210)"><rect width="66" height="170" rx="3" fill="#c79a63"/><rect x="5" y="5" width="56" height="160" fill="#e2b77e"/></g>` +
        [
          [0, 250, '#5c7fa8'],
          [1, 250, '#c9705a'],
          [2, 250, '#e0b25c'],
          [3, 250, '#6d9a72'],
          [0, 320, '#7f6a9e'],
          [1, 320, '#4f88a0'],
          [2, 320, '#d08a6a'],
        ]
          .map(
            ([i, y, c]) =>
              `<rect x="${16 + i * 12}" y="${y}" width="10" height="${44 - (i % 2) * 6}" transform="translate(0 ${(i % 2) * 6})" rx="1.500" fill="${c}"/>`,
          )
          .join('') +
        `<path d="M13 295H69M13 365H69" stroke="#a97840" stroke-width="5"/>` +
        `<g transform="translate(384 170)"><rect x="-4" y="-4" width="90" height="110" rx="4" fill="#b98550"/><rect width="82" height="102" fill="#f0c98e"/><path d="${Array.from({ length: 9 }, (_, i) => `M${7 + i * 10} 6V96M4 ${11 + i * 10}H82`).join('')}" stroke="#7a5528" stroke-width=".9" opacity=".8"/><circle cx="27" cy="31" r="4.800" fill="#24272d"/><circle cx="37" cy="31" r="4.800" fill="#fbf8f0"/><circle cx="37" cy="61" r="4.800" fill="#24272d"/><circle cx="57" cy="51" r="4.800" fill="#fbf8f0"/></g>` +
        `<rect y="${floor - 12}" width="${W}" height="12" fill="#fafcfc"/><rect y="${floor}" width="${W}" height="${H - floor}" fill="url(#b)"/>${planks(floor, '#8f7650', 0.28)}<g filter="url(#s)"><path d="M130 650H330L390 760H70Z" fill="#fff" opacity=".38"/></g>` +
        `<path d="M-20 560C-20 540 0 536 20 536H70C88 536 96 546 96 562V640H-20Z" fill="#7d97a8"/><path d="M-20 590H104V640H-20Z" fill="#8faabb"/><path d="M8 640v14M88 640v14" stroke="#6b4a2c" stroke-width="6"/>` +
        pot(406, 690, '#f2f0ea') +
        leaves(406, 640, '#6aa07a', [
          [-90, 104, 14],
          [-112, 96, 13],
          [-68, 98, 13],
          [-134, 82, 12],
          [-46, 84, 12],
          [-152, 62, 11],
          [-28, 64, 11],
        ]) +
        `<circle cx="226" cy="240" r="250" fill="url(#h)" opacity=".42"/>`,
    ),
  'backdrop-moonlit-lake': () =>
    svg(
      `<defs>${down('a', [0, '#16223f'], [0.5, '#2c4468'], [0.78, '#567092'], [1, '#7b8ea6'])}${down('b', [0, '#5a7596'], [0.4, '#2f4a6d'], [1, '#1b2c49'])}${down('c', [0, '#6b5544'], [1, '#3c2e28'])}${halo('h', '#fff1cf', 0.75)}${halo('l', '#ffc775', 0.85)}${soft('s', 3)}<radialGradient id="m" cx=".36" cy=".3" r=".8"><stop stop-color="#fffdf4"/><stop offset=".6" stop-color="#f8efd8"/><stop offset="1" stop-color="#d9cba9"/></radialGradient></defs><rect width="${W}" height="${H}" fill="url(#a)"/>` +
        Array.from(
          { length: 46 },
          (_, i) =>
            f`<circle cx="${((((Math.sin(i * 12.9898) * 43758.5) % 1) + 1) % 1) * 450}" cy="${((((Math.sin(i * 78.233) * 12543.7) % 1) + 1) % 1) ** 1.3 * 320}" r="${0.7 + (i % 4) * 0.35}" fill="#fff" opacity="${0.3 + (i % 5) * 0.13}"/>`,
        ).join('') +
        `<circle cx="318" cy="132" r="150" fill="url(#h)"/><circle cx="318" cy="132" r="42" fill="url(#m)"/><path d="M278 122Q318 100 360 124M280 146Q318 126 358 150" fill="none" stroke="#cdbd97" stroke-width="1.400" opacity=".35"/>` +
        `<path d="M0 392C40 340 72 318 104 334C140 300 170 262 208 300C236 322 252 344 286 330C330 300 372 290 402 330C424 346 440 352 450 350V440H0Z" fill="#3d5677" opacity=".85"/><path d="M0 420C50 372 92 380 132 398C180 420 226 408 268 398C330 372 396 380 450 408V446H0Z" fill="#263d5c"/><rect y="440" width="${W}" height="240" fill="url(#b)"/>` +
        `<g filter="url(#s)"><path d="${Array.from({ length: 13 }, (_, i) => f`M${318 - 34 + Math.abs(6 - i) * 3 + (i % 3) * 5} ${448 + i * 12}h${64 - Math.abs(6 - i) * 5 - (i % 2) * 12}`).join('')}" stroke="#fff0cc" stroke-width="3.400" stroke-linecap="round" opacity=".6"/></g><path d="${Array.from({ length: 18 }, (_, i) => f`M${(i * 83 + 12) % 430} ${456 + i * 9}h${26 + (i % 4) * 12}`).join('')}" stroke="#a9c0da" stroke-width="1.200" opacity=".3" stroke-linecap="round"/>` +
        [
          [0, 470, 150],
          [26, 478, 118],
          [430, 470, 140],
        ]
          .map(
            ([x, y, h]) =>
              f`<path d="M${x} ${y}C${x + 3} ${y - h * 0.4} ${x - 4} ${y - h * 0.7} ${x + 4} ${y - h}M${x + 8} ${y}C${x + 14} ${y - h * 0.4} ${x + 12} ${y - h * 0.6} ${x + 24} ${y - h * 0.84}" stroke="#14233a" stroke-width="3" fill="none"/><ellipse cx="${x + 4}" cy="${y - h}" rx="4" ry="13" fill="#1b2b42"/>`,
          )
          .join('') +
        `<path d="M0 ${floor}H${W}V${H}H0Z" fill="url(#c)"/>${planks(floor, '#1f1613', 0.6)}<path d="M0 ${floor}H${W}" stroke="#9a8270" stroke-width="3" opacity=".7"/><path d="M40 ${floor}V520M410 ${floor}V520" stroke="#40312a" stroke-width="12"/><path d="M40 534Q225 590 410 534" fill="none" stroke="#6d5a48" stroke-width="4"/><circle cx="410" cy="498" r="120" fill="url(#l)"/><rect x="394" y="478" width="32" height="42" rx="7" fill="#ffdf9e"/><path d="M394 492H426M394 506H426M410 478V520" stroke="#a5652a" stroke-width="2"/><path d="M390 478H430L424 468H396ZM392 520H428V526H392Z" fill="#3a2a22"/><circle cx="40" cy="498" r="96" fill="url(#l)" opacity=".8"/><rect x="26" y="480" width="28" height="38" rx="6" fill="#ffdf9e"/><path d="M22 480H58L52 470H28ZM24 518H56V524H24Z" fill="#3a2a22"/>`,
    ),
  'backdrop-city-terrace': () =>
    svg(
      `<defs>${down('a', [0, '#5d6ea8'], [0.38, '#c58fa6'], [0.62, '#f4b28a'], [0.8, '#fbd7a2'])}${down('b', [0, '#a77b58'], [1, '#7a553c'])}${halo('h', '#fff0c8', 0.9)}${halo('l', '#ffd890', 0.95)}${soft('s', 2)}${soft('t', 4)}</defs><rect width="${W}" height="${H}" fill="url(#a)"/><circle cx="120" cy="400" r="200" fill="url(#h)"/><circle cx="120" cy="404" r="30" fill="#fff4d6"/>` +
        `<g opacity=".34" filter="url(#t)" fill="#ffe3d0"><ellipse cx="96" cy="196" rx="92" ry="7"/><ellipse cx="150" cy="208" rx="60" ry="5"/><ellipse cx="372" cy="176" rx="80" ry="6"/><ellipse cx="330" cy="262" rx="110" ry="7"/></g>` +
        [
          [0, 370, 44],
          [48, 330, 30],
          [82, 392, 46],
          [132, 350, 36],
          [172, 410, 40],
          [216, 372, 34],
          [254, 322, 30],
          [288, 386, 48],
          [340, 346, 36],
          [380, 398, 34],
          [418, 360, 40],
        ]
          .map(([x, y, w]) => `<rect x="${x}" y="${y}" width="${w}" height="${600 - y}" fill="#a3789c" opacity=".75"/>`)
          .join('') +
        `<path d="M266 322V286M356 346V318" stroke="#a3789c" stroke-width="3"/>` +
        [
          [-8, 440, 66],
          [64, 410, 48],
          [118, 470, 62],
          [188, 452, 44],
          [238, 486, 58],
          [302, 430, 50],
          [358, 462, 44],
          [406, 424, 54],
        ]
          .map(
            ([x, y, w], i) =>
              `<rect x="${x}" y="${y}" width="${w}" height="${620 - y}" fill="#6d5585"/>` +
              Array.from({ length: 15 }, (_, j) =>
                (i * 7 + j * 5) % 4
                  ? `<rect x="${x + 8 + ((j % 3) * (w - 12)) / 3}" y="${y + 12 + Math.floor(j / 3) * 22}" width="7" height="10" rx="1" fill="#ffd98f" opacity="${0.4 + ((i + j) % 3) * 0.2}"/>`
                  : '',
              ).join(''),
          )
          .join('') +
        `<rect y="596" width="${W}" height="40" fill="#5c4671"/><path d="M0 560H${W}" stroke="#4a3a44" stroke-width="8"/><path d="${Array.from({ length: 19 }, (_, i) => `M${i * 25} 560V${floor}`).join('')}" stroke="#5a4852" stroke-width="3"/><rect y="${floor - 8}" width="${W}" height="10" fill="#4a3a44"/><rect y="${floor}" width="${W}" height="${H - floor}" fill="url(#b)"/>${planks(floor, '#402a1c', 0.4)}` +
        `<path d="M-10 84Q110 168 228 96T460 92" fill="none" stroke="#43364e" stroke-width="2"/>` +
        [
          [28, 112],
          [70, 131],
          [112, 137],
          [154, 131],
          [194, 114],
          [262, 80],
          [304, 68],
          [346, 64],
          [388, 70],
          [428, 82],
        ]
          .map(
            ([x, y]) =>
              f`<circle cx="${x}" cy="${y + 9}" r="24" fill="url(#l)"/><path d="M${x} ${y}v5" stroke="#43364e" stroke-width="3"/><circle cx="${x}" cy="${y + 9}" r="5" fill="#fff3cc"/>`,
          )
          .join('') +
        goTable(372, 606, 0.8, ['#e8b878', '#c08a4e', '#5a3a20']) +
        pot(34, 706, '#54607a') +
        leaves(34, 656, '#55865f', [
          [-90, 84, 20],
          [-120, 78, 18],
          [-60, 80, 18],
          [-148, 62, 15],
          [-32, 64, 15],
          [-104, 58, 15],
          [-74, 60, 15],
        ]),
    ),
}
