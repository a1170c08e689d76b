// @ts-nocheck Drawings: nearly every value is a coordinate.
// Things from the table of a game.
import { dark, f, light, lines, shape, tone, uid } from '../coaches/kit.mjs'

const disc = (x, y, r, black) => {
  const id = uid('k')
  return f`<radialGradient id="${id}" cx=".34" cy=".28" r=".8">${black ? '<stop stop-color="#727a86"/><stop offset=".4" stop-color="#2d3138"/><stop offset="1" stop-color="#0f1114"/>' : '<stop stop-color="#fff"/><stop offset=".55" stop-color="#f6f3ea"/><stop offset="1" stop-color="#c6c0b2"/>'}</radialGradient><ellipse cx="${x + r * 0.1}" cy="${y + r * 0.2}" rx="${r * 1.06}" ry="${r}" fill="#2a1604" opacity=".28"/><circle cx="${x}" cy="${y}" r="${r}" fill="url(#${id})"/>`
}
const solid = (d, c, box, { deep = 0.34, lit = 0.3, w = 1.6 } = {}) => {
  const t = tone(light(c, lit), dark(c, deep), box, [0.4, c])
  return `${t.def}<path d="${d}" fill="${t.fill}" stroke="${dark(c, 0.5)}" stroke-width="${w}" stroke-linejoin="round"/>`
}

export const things = {
  bowl: () =>
    '<ellipse cx="108" cy="168" rx="74" ry="14" fill="#2a1604" opacity=".26"/>' +
    solid('M30 84C28 128 44 170 100 170C156 170 172 128 170 84Z', '#a4582c', [30, 80, 170, 170]) +
    lines('M40 116Q60 134 100 136Q140 134 160 116M48 138Q70 152 100 153Q130 152 152 138', '#6b3417', 2.2, 0.4) +
    solid('M30 84A70 22 0 0 1 170 84A70 22 0 0 1 30 84Z', '#7a3d1c', [30, 60, 170, 106]) +
    [
      [66, 76, 19],
      [100, 68, 20],
      [134, 77, 19],
      [84, 88, 20],
      [117, 89, 20],
    ]
      .map(([x, y, r]) => disc(x, y, r, false))
      .join('') +
    solid('M30 84A70 22 0 0 0 170 84L171 92A71 24 0 0 1 29 92Z', '#c4733c', [30, 84, 170, 116]) +
    lines('M46 116Q50 140 66 154', '#ffd9b0', 6, 0.5),
  fan: () => {
    const n = 13
    const from = -158
    const to = -22
    const at = (a, r) => [100 + Math.cos((a * Math.PI) / 180) * r, 158 + Math.sin((a * Math.PI) / 180) * r]
    const step = (to - from) / n
    let folds = ''
    for (let i = 0; i < n; i++) {
      const a = at(from + i * step, 118),
        b = at(from + (i + 1) * step, 118),
        c = at(from + (i + 1) * step, 46),
        d = at(from + i * step, 46)
      folds += f`<path d="M${a[0]} ${a[1]}L${b[0]} ${b[1]}L${c[0]} ${c[1]}L${d[0]} ${d[1]}Z" fill="${i % 2 ? '#e9dcc2' : '#fffaf0'}"/>`
    }
    const ribs = Array.from({ length: n + 1 }, (_, i) => {
      const a = at(from + i * step, 118),
        b = at(from + i * step, -8)
      return f`M${a[0]} ${a[1]}L${b[0]} ${b[1]}`
    }).join('')
    const [l, r] = [at(from, 118), at(to, 118)]
    return (
      f`<path d="M${l[0]} ${l[1] + 5}A118 118 0 0 1 ${r[0]} ${r[1] + 5}L104 164Z" fill="#2a1604" opacity=".22"/>` +
      folds +
      lines(ribs, '#a9793f', 2, 0.75) +
      f`<path d="M${l[0]} ${l[1]}A118 118 0 0 1 ${r[0]} ${r[1]}" fill="none" stroke="#c8443c" stroke-width="7"/>` +
      lines(f`M${l[0]} ${l[1]}L106 164M${r[0]} ${r[1]}L94 164`, '#7a4a22', 6.4, 1) +
      disc(76, 82, 17, true) +
      disc(116, 74, 17, false) +
      '<circle cx="100" cy="158" r="5.500" fill="#e0a832" stroke="#7a5010" stroke-width="1.400"/>' +
      lines('M100 163Q98 176 104 184', '#c8443c', 3.4, 1) +
      solid(shape('98,182! 110,182! 114,204! 96,204!'), '#c8443c', [96, 180, 114, 204])
    )
  },
  clock: () => {
    const dial = (x, h, m) =>
      f`<circle cx="${x}" cy="106" r="31" fill="#7a4a22"/><circle cx="${x}" cy="105" r="28" fill="#fffdf4" stroke="#e0a832" stroke-width="3"/>` +
      Array.from({ length: 12 }, (_, i) => {
        const a = (i * Math.PI) / 6
        return f`M${x + Math.sin(a) * 21} ${105 - Math.cos(a) * 21}L${x + Math.sin(a) * 24} ${105 - Math.cos(a) * 24}`
      })
        .join('')
        .replace(/^(.*)$/s, (d) => lines(d, '#33302c', 2, 0.8)) +
      lines(f`M${x} 105L${x + Math.sin(h) * 12} ${105 - Math.cos(h) * 12}`, '#2a2622', 4.4, 1) +
      lines(f`M${x} 105L${x + Math.sin(m) * 19} ${105 - Math.cos(m) * 19}`, '#2a2622', 3, 1) +
      f`<circle cx="${x}" cy="105" r="3" fill="#c8443c"/>`
    return (
      '<ellipse cx="106" cy="158" rx="88" ry="12" fill="#2a1604" opacity=".25"/>' +
      solid('M46 60V46H72V60Z', '#e0a832', [46, 40, 72, 60]) +
      solid('M128 60V52H154V60Z', '#e0a832', [128, 50, 154, 60]) +
      solid(
        'M26 60H174Q184 60 185 70L190 146Q190 156 180 156H20Q10 156 10 146L15 70Q16 60 26 60Z',
        '#b06a34',
        [20, 60, 180, 156],
      ) +
      lines('M24 68H150', '#ffe0b8', 3.4, 0.6) +
      dial(62, 5.4, 1.2) +
      dial(138, 5.1, 5.9) +
      '<circle cx="100" cy="144" r="3.600" fill="#7a4a22"/>'
    )
  },
  tea: () =>
    lines('M84 60Q72 46 84 32Q96 18 84 4M114 62Q104 50 114 38Q124 26 116 14', '#ffffff', 7, 0.85) +
    '<ellipse cx="106" cy="172" rx="70" ry="12" fill="#2a1604" opacity=".25"/>' +
    solid('M36 80C36 130 52 172 100 172C148 172 164 130 164 80Z', '#3f7f8c', [36, 80, 164, 172]) +
    solid('M36 80A64 20 0 0 1 164 80A64 20 0 0 1 36 80Z', '#2d6470', [36, 60, 164, 100]) +
    '<ellipse cx="100" cy="82" rx="56" ry="14.500" fill="#9db447"/><ellipse cx="84" cy="79" rx="22" ry="4.500" fill="#d3e08a" opacity=".7"/>' +
    lines('M40 108Q70 122 100 122Q130 122 160 108', '#e9f3ee', 4, 0.8) +
    disc(82, 142, 13, true) +
    disc(114, 142, 13, false) +
    lines('M48 104Q52 134 66 152', '#d8f0ee', 6, 0.45),
}
