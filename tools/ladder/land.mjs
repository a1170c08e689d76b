// @ts-nocheck Drawings: nearly every value is a coordinate.
// The shared drawing kit of both landscapes: flat shapes, one warm light from the upper left.
// Every thing stands on its foot point (x, y); s is its height in map units.
const r2 = (v) => Math.round(v * 100) / 100
export const t = (s, ...v) =>
  s.reduce((a, x, i) => a + x + (i < v.length ? (typeof v[i] === 'number' ? r2(v[i]) : v[i]) : ''), '')

/** Repeatable random numbers. */
export function random(seed) {
  let a = (seed * 2654435761) >>> 0 || 1
  return (low = 0, high = 1) => {
    a ^= a << 13
    a >>>= 0
    a ^= a >>> 17
    a ^= a << 5
    a >>>= 0
    return low + (a / 4294967296) * (high - low)
  }
}
const rgb = (c) => [1, 3, 5].map((i) => parseInt(c.slice(i, i + 2), 16))
const hex = (v) =>
  `#${v
    .map((x) =>
      Math.max(0, Math.min(255, Math.round(x)))
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')}`
export const mix = (a, b, k) => hex(rgb(a).map((x, i) => x + (rgb(b)[i] - x) * k))
export const sun = '#ffe9b0'
export const light = (c, k = 0.3) => mix(c, sun, k)
export const dark = (c, k = 0.25) => mix(c, '#1d2440', k)

/** A smooth line through points. */
export function curve(p, closed = false) {
  const n = p.length
  const at = (i) => (closed ? p[(i + n) % n] : p[Math.max(0, Math.min(n - 1, i))])
  let d = t`M${p[0][0]} ${p[0][1]}`
  for (let i = 0; i < (closed ? n : n - 1); i++) {
    const [a, b, c, e] = [at(i - 1), at(i), at(i + 1), at(i + 2)]
    d += t`C${b[0] + (c[0] - a[0]) / 6} ${b[1] + (c[1] - a[1]) / 6} ${c[0] - (e[0] - b[0]) / 6} ${c[1] - (e[1] - b[1]) / 6} ${c[0]} ${c[1]}`
  }
  return d + (closed ? 'Z' : '')
}
let ids = 0
export const id = (name = 'g') => name + ids++
/** A vertical gradient from y1 to y2; stops are [offset, colour, opacity]. */
export function fade(y1, y2, stops, x1 = 0, x2 = 0) {
  const name = id()
  return [
    name,
    t`<linearGradient id="${name}" gradientUnits="userSpaceOnUse" x1="${x1}" y1="${y1}" x2="${x2}" y2="${y2}">${stops.map(([o, c, a = 1]) => t`<stop offset="${o}" stop-color="${c}"${a < 1 ? t` stop-opacity="${a}"` : ''}/>`).join('')}</linearGradient>`,
  ]
}
export const shadow = (x, y, w, o = 0.16) =>
  t`<ellipse cx="${x + w * 0.28}" cy="${y + w * 0.03}" rx="${w}" ry="${w * 0.24}" fill="#2b2440" opacity="${o}"/>`

/** A crown of leaves: round lumps on an oval. */
export function lumps(x, y, rx, ry, n, rnd, flat = 1) {
  const p = []
  for (let i = 0; i < n; i++) {
    const q = ((i + rnd(-0.22, 0.22)) / n) * Math.PI * 2 - Math.PI / 2
    const s = Math.sin(q)
    p.push([x + Math.cos(q) * rx * rnd(0.92, 1.06), y + s * ry * rnd(0.92, 1.06) * (s > 0 ? flat : 1)])
  }
  return `${p.reduce((d, [px, py], i) => {
    const [qx, qy] = p[(i + 1) % n]
    const r = Math.hypot(qx - px, qy - py) * 0.58
    return d + t`A${r} ${r} 0 0 1 ${qx} ${qy}`
  }, t`M${p[0][0]} ${p[0][1]}`)}Z`
}
export function tree(x, y, s, leaf, rnd, { trunk = '#7a5638', fat = 0.36, n = 9, ground = 0.15 } = {}) {
  const w = s * fat
  const cy = y - s * 0.62
  return (
    shadow(x, y, w * 0.95, ground) +
    t`<path d="M${x - s * 0.035} ${y}q${s * 0.02} ${-s * 0.2} ${-s * 0.01} ${-s * 0.42}h${s * 0.06}q0 ${s * 0.24} ${s * 0.035} ${s * 0.42}z" fill="${trunk}"/><path d="M${x} ${y - s * 0.26}l${s * 0.11} ${-s * 0.13}" stroke="${trunk}" stroke-width="${s * 0.03}"/>
<path d="${lumps(x, cy, w, s * 0.36, n, rnd, 0.8)}" fill="${dark(leaf, 0.2)}"/><path d="${lumps(x - w * 0.1, cy - s * 0.035, w * 0.84, s * 0.31, n - 1, rnd, 0.72)}" fill="${leaf}"/><path d="${lumps(x - w * 0.28, cy - s * 0.13, w * 0.48, s * 0.16, 6, rnd, 0.7)}" fill="${light(leaf, 0.32)}"/>`
  )
}
export function poplar(x, y, s, leaf, ground = 0.15) {
  const w = s * 0.14
  return (
    shadow(x, y, w * 1.2, ground) +
    t`<path d="M${x - s * 0.015} ${y}v${-s * 0.2}h${s * 0.03}v${s * 0.2}z" fill="#6b4d36"/><path d="M${x} ${y - s}C${x + w * 1.3} ${y - s * 0.7} ${x + w * 1.25} ${y - s * 0.16} ${x} ${y - s * 0.1}C${x - w * 1.25} ${y - s * 0.16} ${x - w * 1.3} ${y - s * 0.7} ${x} ${y - s}Z" fill="${leaf}"/><path d="M${x} ${y - s}C${x + w * 1.3} ${y - s * 0.7} ${x + w * 1.25} ${y - s * 0.16} ${x} ${y - s * 0.1}C${x + w * 0.5} ${y - s * 0.4} ${x + w * 0.3} ${y - s * 0.7} ${x} ${y - s}Z" fill="${dark(leaf, 0.2)}"/>`
  )
}
export function pine(x, y, s, leaf, { tiers = 4, snow = '', ground = 0.15, trunk = '#5d4433', fat = 0.26 } = {}) {
  let d =
    shadow(x, y, s * fat * 0.95, ground) +
    t`<path d="M${x - s * 0.025} ${y}v${-s * 0.16}h${s * 0.05}v${s * 0.16}z" fill="${trunk}"/>`
  for (let i = 0; i < tiers; i++) {
    const k = i / tiers
    const top = y - s * (0.38 + 0.62 * k)
    const bottom = y - s * (0.1 + 0.66 * k)
    const w = s * fat * (1 - k * 0.66)
    const up = i === tiers - 1 ? y - s : top - s * 0.06
    d += t`<path d="M${x} ${up}Q${x + w * 0.36} ${(up + bottom) / 2} ${x + w} ${bottom}Q${x + w * 0.5} ${bottom + s * 0.035} ${x} ${bottom + s * 0.03}Q${x - w * 0.5} ${bottom + s * 0.035} ${x - w} ${bottom}Q${x - w * 0.36} ${(up + bottom) / 2} ${x} ${up}Z" fill="${leaf}"/><path d="M${x} ${up}Q${x + w * 0.36} ${(up + bottom) / 2} ${x + w} ${bottom}Q${x + w * 0.5} ${bottom + s * 0.035} ${x} ${bottom + s * 0.03}Q${x + w * 0.3} ${bottom - s * 0.06} ${x} ${up}Z" fill="${dark(leaf, 0.24)}"/>`
    if (snow)
      d += t`<path d="M${x} ${up}Q${x - w * 0.36} ${(up + bottom) / 2} ${x - w} ${bottom}Q${x - w * 0.62} ${bottom + s * 0.01} ${x - w * 0.48} ${bottom - s * 0.045}Q${x - w * 0.2} ${bottom - s * 0.01} ${x - w * 0.06} ${bottom - s * 0.07}Q${x + w * 0.2} ${bottom - s * 0.07} ${x + w * 0.26} ${bottom - s * 0.12}Z" fill="${snow}"/>`
    else
      d += t`<path d="M${x} ${up}Q${x - w * 0.36} ${(up + bottom) / 2} ${x - w} ${bottom}Q${x - w * 0.3} ${bottom - s * 0.05} ${x} ${up}Z" fill="${light(leaf, 0.2)}"/>`
  }
  return d
}
/** An old pine with flat clouds of needles on a bent trunk. */
export function bonsai(x, y, s, leaf, rnd, { flip = 1, trunk = '#6a4a38', snow = '' } = {}) {
  const p = (dx, dy) => [x + dx * s * flip, y - dy * s]
  const pad = ([px, py], w) =>
    t`<path d="${lumps(px, py, w * s, w * s * 0.34, 9, rnd, 0.4)}" fill="${dark(leaf, 0.22)}"/><path d="${lumps(px - w * s * 0.06, py - w * s * 0.09, w * s * 0.88, w * s * 0.28, 8, rnd, 0.35)}" fill="${snow || leaf}"/>${snow ? '' : t`<path d="${lumps(px - w * s * 0.25, py - w * s * 0.2, w * s * 0.5, w * s * 0.13, 6, rnd, 0.4)}" fill="${light(leaf, 0.25)}"/>`}`
  const line = curve([p(0, 0), p(0.1, 0.24), p(-0.02, 0.46), p(0.16, 0.68), p(0.12, 0.88)])
  return (
    shadow(x, y, s * 0.3) +
    t`<path d="${line}" fill="none" stroke="${trunk}" stroke-width="${s * 0.07}" stroke-linecap="round"/><path d="${curve([p(0.08, 0.3), p(0.24, 0.42), p(0.42, 0.44)])}" fill="none" stroke="${trunk}" stroke-width="${s * 0.04}" stroke-linecap="round"/><path d="${curve([p(0, 0.46), p(-0.16, 0.56), p(-0.28, 0.58)])}" fill="none" stroke="${trunk}" stroke-width="${s * 0.035}" stroke-linecap="round"/>` +
    pad(p(0.44, 0.5), 0.24) +
    pad(p(-0.3, 0.64), 0.22) +
    pad(p(0.16, 0.92), 0.3)
  )
}
/** A blossoming tree: dark arms, light clouds of flowers. */
export function blossom(x, y, s, flower, rnd, { trunk = '#6b4447' } = {}) {
  const arm = (a, b, c, w) =>
    t`<path d="M${x + a[0] * s} ${y - a[1] * s}Q${x + b[0] * s} ${y - b[1] * s} ${x + c[0] * s} ${y - c[1] * s}" fill="none" stroke="${trunk}" stroke-width="${w * s}" stroke-linecap="round"/>`
  const puff = (dx, dy, w) =>
    t`<path d="${lumps(x + dx * s, y - dy * s, w * s, w * s * 0.68, 8, rnd, 0.8)}" fill="${mix(flower, '#a3476a', 0.3)}"/><path d="${lumps(x + (dx - 0.02) * s, y - (dy + 0.025) * s, w * s * 0.88, w * s * 0.56, 7, rnd, 0.75)}" fill="${flower}"/><path d="${lumps(x + (dx - 0.07) * s, y - (dy + 0.07) * s, w * s * 0.5, w * s * 0.28, 6, rnd, 0.8)}" fill="${mix(flower, '#ffffff', 0.55)}"/>`
  return (
    shadow(x, y, s * 0.32) +
    arm([0, 0], [0.06, 0.25], [-0.02, 0.48], 0.07) +
    arm([0.01, 0.3], [0.16, 0.42], [0.28, 0.52], 0.035) +
    arm([0, 0.4], [-0.14, 0.5], [-0.24, 0.56], 0.035) +
    puff(0.26, 0.58, 0.21) +
    puff(-0.23, 0.62, 0.22) +
    puff(0.03, 0.8, 0.26)
  )
}
export function bamboo(x, y, s, leaf, rnd, n = 5) {
  let d = shadow(x, y, s * 0.14)
  for (let i = 0; i < n; i++) {
    const bx = x + (i - (n - 1) / 2) * s * 0.085
    const h = s * rnd(0.72, 1)
    const lean = s * rnd(-0.05, 0.12)
    const c = i % 2 ? leaf : dark(leaf, 0.15)
    d += t`<path d="M${bx} ${y}Q${bx} ${y - h * 0.6} ${bx + lean} ${y - h}" fill="none" stroke="${c}" stroke-width="${s * 0.026}"/>`
    for (let k = 1; k < 5; k++)
      d += t`<path d="M${bx - s * 0.018 + lean * (k / 5) ** 2} ${y - (h * k) / 5.4}h${s * 0.036}" stroke="${light(leaf, 0.5)}" stroke-width="${s * 0.012}"/>`
    for (let k = 0; k < 9; k++) {
      const u = rnd(0.5, 1.02)
      const lx = bx + lean * u * u
      const side = rnd() < 0.5 ? -1 : 1
      const l = s * rnd(0.08, 0.14)
      d += t`<path d="M${lx} ${y - h * u}q${side * l * 0.5} ${-l * 0.16} ${side * l} ${l * 0.42}q${-side * l * 0.7} ${l * 0.06} ${-side * l} ${-l * 0.42}z" fill="${side < 0 ? light(leaf, 0.28) : dark(leaf, 0.12)}"/>`
    }
  }
  return d
}
export function willow(x, y, s, leaf, rnd) {
  let d =
    shadow(x, y, s * 0.4) +
    t`<path d="M${x - s * 0.05} ${y}q${s * 0.04} ${-s * 0.3} 0 ${-s * 0.55}h${s * 0.08}q0 ${s * 0.3} ${s * 0.05} ${s * 0.55}z" fill="#6f5440"/><path d="${lumps(x, y - s * 0.68, s * 0.36, s * 0.26, 9, rnd)}" fill="${dark(leaf, 0.15)}"/>`
  for (let i = 0; i < 15; i++) {
    const u = (i / 14) * 2 - 1
    const top = y - s * (0.92 - 0.28 * u * u)
    d += t`<path d="M${x + u * s * 0.3} ${top}Q${x + u * s * 0.5} ${top + s * 0.12} ${x + u * s * 0.42 + rnd(-1, 1)} ${top + s * rnd(0.42, 0.62)}" fill="none" stroke="${i % 3 === 0 ? light(leaf, 0.4) : i % 3 === 1 ? leaf : dark(leaf, 0.12)}" stroke-width="${s * 0.055}" stroke-linecap="round"/>`
  }
  return d
}
export function bush(x, y, s, leaf, rnd) {
  return (
    shadow(x, y, s * 0.7, 0.12) +
    t`<path d="${lumps(x, y - s * 0.36, s * 0.72, s * 0.42, 8, rnd, 0.7)}" fill="${dark(leaf, 0.18)}"/><path d="${lumps(x - s * 0.12, y - s * 0.44, s * 0.54, s * 0.3, 7, rnd, 0.6)}" fill="${leaf}"/><path d="${lumps(x - s * 0.24, y - s * 0.54, s * 0.28, s * 0.15, 5, rnd, 0.6)}" fill="${light(leaf, 0.3)}"/>`
  )
}
export function rock(x, y, s, c, { cap = '' } = {}) {
  const p = (a) => `${a.map(([dx, dy], i) => (i ? 'L' : 'M') + t`${x + dx * s} ${y - dy * s}`).join('')}Z`
  return (
    shadow(x, y, s * 0.62, 0.14) +
    t`<path d="${p([
      [-0.62, 0],
      [-0.55, 0.3],
      [-0.26, 0.58],
      [0.12, 0.62],
      [0.46, 0.38],
      [0.62, 0.02],
      [0.3, -0.05],
      [-0.3, -0.05],
    ])}" fill="${c}" stroke="${c}" stroke-width="${s * 0.08}" stroke-linejoin="round"/><path d="${p([
      [0.12, 0.62],
      [0.46, 0.38],
      [0.62, 0.02],
      [0.3, -0.05],
      [0.06, -0.05],
      [0.16, 0.3],
    ])}" fill="${dark(c, 0.22)}" stroke="${dark(c, 0.22)}" stroke-width="${s * 0.05}" stroke-linejoin="round"/><path d="${p(
      [
        [-0.55, 0.3],
        [-0.26, 0.58],
        [0.12, 0.62],
        [0.06, 0.42],
        [-0.24, 0.36],
      ],
    )}" fill="${cap || light(c, 0.38)}" stroke="${cap || light(c, 0.38)}" stroke-width="${s * 0.06}" stroke-linejoin="round"/>`
  )
}
export function tuft(x, y, s, c, rnd, n = 5) {
  let d = ''
  for (let i = 0; i < n; i++) {
    const u = i / (n - 1) - 0.5
    d += t`M${x + u * s * 0.5} ${y}q${u * s * 0.3} ${-s * 0.5} ${u * s * 1.1} ${-s * rnd(0.7, 1.05)}`
  }
  return t`<path d="${d}" fill="none" stroke="${c}" stroke-width="${Math.max(0.9, s * 0.13)}" stroke-linecap="round"/>`
}
export function reeds(x, y, s, c, rnd, n = 6) {
  let d = ''
  for (let i = 0; i < n; i++) {
    const bx = x + rnd(-0.4, 0.4) * s
    const h = s * rnd(0.6, 1)
    const lean = rnd(-0.12, 0.16) * s
    d += t`<path d="M${bx} ${y}q${lean * 0.2} ${-h * 0.6} ${lean} ${-h}" fill="none" stroke="${c}" stroke-width="${s * 0.035}"/>${i % 2 ? t`<path d="M${bx + lean * 0.94} ${y - h * 0.96}l${-lean * 0.14} ${h * 0.24}" stroke="#7d5433" stroke-width="${s * 0.075}" stroke-linecap="round"/>` : ''}`
  }
  return d
}
export function flowers(x, y, w, h, colours, rnd, n = 12, s = 1.6) {
  let d = ''
  for (let i = 0; i < n; i++)
    d += t`<circle cx="${x + rnd(-w, w)}" cy="${y + rnd(-h, h)}" r="${s * rnd(0.7, 1.15)}" fill="${colours[i % colours.length]}"/>`
  return d
}
export function cloud(x, y, w, c = '#ffffff', o = 0.8) {
  const p = [
    [-0.5, 0],
    [-0.37, 0.1],
    [-0.2, 0.2],
    [0.02, 0.25],
    [0.22, 0.15],
    [0.38, 0.08],
    [0.5, 0],
  ]
  const arcs = p
    .slice(1)
    .map(([px, py], i) => {
      const [qx, qy] = p[i]
      const r = Math.hypot(px - qx, py - qy) * w * 0.56
      return t`A${r} ${r} 0 0 1 ${x + px * w} ${y - py * w}`
    })
    .join('')
  return t`<path d="M${x - 0.5 * w} ${y}${arcs}A${w * 0.05} ${w * 0.05} 0 0 1 ${x + w * 0.46} ${y + w * 0.05}H${x - w * 0.46}A${w * 0.05} ${w * 0.05} 0 0 1 ${x - w * 0.5} ${y}Z" fill="${c}" opacity="${o}"/>`
}

/** A house with a wide, slightly curved roof; its paper windows may be lit. */
export function house(
  x,
  y,
  s,
  { wall = '#f3e6cc', roof = '#5f6b7a', lit = '#ffd27a', wood = '#7a5233', wide = 1.5, snow = '', floors = 1 } = {},
) {
  const w = s * wide * 0.5
  let d = shadow(x, y, w * 1.15, 0.18)
  const floor = (fy, fw, fh, door) => {
    const top = fy - fh
    const win = fh * 0.42
    return t`<path d="M${x - fw} ${fy}V${top}H${x + fw}V${fy}Z" fill="${wall}"/><path d="M${x + fw * 0.42} ${fy}V${top}H${x + fw}V${fy}Z" fill="${dark(wall, 0.16)}"/><path d="M${x - fw} ${top}H${x + fw}v${fh * 0.2}H${x - fw}z" fill="${dark(wall, 0.3)}" opacity=".55"/>
<path d="M${x - fw * 0.8} ${fy - fh * 0.26}v${-win}h${fw * 0.5}v${win}zM${x + fw * 0.5} ${fy - fh * 0.26}v${-win}h${fw * 0.36}v${win}z" fill="${lit}"/><path d="M${x - fw * 0.55} ${fy - fh * 0.26}v${-win}M${x - fw * 0.8} ${fy - fh * 0.26 - win / 2}h${fw * 0.5}M${x + fw * 0.68} ${fy - fh * 0.26}v${-win}" stroke="${wood}" stroke-width="${s * 0.018}"/>${door ? t`<path d="M${x - fw * 0.14} ${fy}v${-fh * 0.72}h${fw * 0.4}v${fh * 0.72}z" fill="${wood}"/>` : ''}<path d="M${x - fw} ${fy}V${top}M${x + fw * 0.42} ${fy}V${top}M${x + fw} ${fy}V${top}" stroke="${wood}" stroke-width="${s * 0.035}"/>`
  }
  const hat = (ry, rw, rh, c) => {
    const e = rw * 1.28
    const shape = t`M${x - e} ${ry + rh * 0.02}Q${x - rw * 0.78} ${ry - rh * 0.18} ${x - rw * 0.5} ${ry - rh}H${x + rw * 0.5}Q${x + rw * 0.78} ${ry - rh * 0.18} ${x + e} ${ry + rh * 0.02}Q${x} ${ry + rh * 0.2} ${x - e} ${ry + rh * 0.02}Z`
    return t`<path d="${shape}" fill="${c}"/><path d="M${x + rw * 0.36} ${ry - rh}H${x + rw * 0.5}Q${x + rw * 0.78} ${ry - rh * 0.18} ${x + e} ${ry + rh * 0.02}Q${x + rw * 0.7} ${ry + rh * 0.14} ${x + rw * 0.52} ${ry + rh * 0.12}Z" fill="${dark(c, 0.28)}"/><path d="M${x - rw * 0.5} ${ry - rh}H${x + rw * 0.5}" stroke="${light(c, 0.4)}" stroke-width="${s * 0.05}" stroke-linecap="round"/><path d="M${x - e * 0.96} ${ry}Q${x - rw * 0.76} ${ry - rh * 0.2} ${x - rw * 0.5} ${ry - rh}" fill="none" stroke="${light(c, 0.35)}" stroke-width="${s * 0.025}"/>${snow ? t`<path d="M${x - e} ${ry}Q${x - rw * 0.78} ${ry - rh * 0.24} ${x - rw * 0.5} ${ry - rh * 1.1}H${x + rw * 0.5}Q${x + rw * 0.6} ${ry - rh * 0.5} ${x + rw * 0.74} ${ry - rh * 0.3}Q${x + rw * 0.5} ${ry - rh * 0.36} ${x + rw * 0.3} ${ry - rh * 0.16}Q${x} ${ry - rh * 0.3} ${x - rw * 0.3} ${ry - rh * 0.08}Q${x - rw * 0.7} ${ry - rh * 0.1} ${x - e} ${ry}Z" fill="${snow}"/>` : ''}`
  }
  if (floors === 1) return d + floor(y, w * 0.8, s * 0.5, true) + hat(y - s * 0.46, w * 0.84, s * 0.5, roof)
  const h = s / (floors + 0.4)
  for (let i = 0; i < floors; i++) {
    const k = 1 - i * 0.2
    d += floor(y - i * h, w * 0.62 * k, h * 0.66, i === 0) + hat(y - i * h - h * 0.56, w * 0.7 * k, h * 0.48, roof)
  }
  return (
    d +
    t`<path d="M${x} ${y - s * 0.93}V${y - s * 1.06}" stroke="${light(roof, 0.5)}" stroke-width="${s * 0.03}" stroke-linecap="round"/>`
  )
}
/** Somebody small under a wide straw hat. pose: stand, fish, sit */
export function person(x, y, s, { cloth = '#c2543f', hat = '#e8c476', flip = 1, pose = 'stand' } = {}) {
  const h = pose === 'stand' ? s : s * 0.78
  const body =
    pose === 'stand'
      ? t`M${x - s * 0.15} ${y}L${x - s * 0.12} ${y - s * 0.6}q${s * 0.12} ${-s * 0.1} ${s * 0.24} 0L${x + s * 0.16} ${y}Z`
      : t`M${x - s * 0.24} ${y}q0 ${-s * 0.3} ${s * 0.13} ${-s * 0.46}q${s * 0.1} ${-s * 0.06} ${s * 0.2} 0q${s * 0.14} ${s * 0.16} ${s * 0.16} ${s * 0.46}z`
  return (
    (pose === 'stand' ? shadow(x, y, s * 0.2) : '') +
    t`<path d="${body}" fill="${cloth}"/><path d="M${x + s * 0.04} ${y}V${y - h * 0.6}l${s * 0.08} 0l${s * 0.04} ${h * 0.6}z" fill="${dark(cloth, 0.25)}"/><circle cx="${x}" cy="${y - h * 0.76}" r="${s * 0.1}" fill="#f0c39b"/><path d="M${x - s * 0.27} ${y - h * 0.78}L${x} ${y - h * 0.78 - s * 0.2}L${x + s * 0.27} ${y - h * 0.78}Q${x} ${y - h * 0.78 + s * 0.07} ${x - s * 0.27} ${y - h * 0.78}Z" fill="${hat}"/><path d="M${x} ${y - h * 0.78 - s * 0.2}L${x + s * 0.27} ${y - h * 0.78}Q${x + s * 0.15} ${y - h * 0.78 + s * 0.04} ${x + s * 0.06} ${y - h * 0.78 + s * 0.04}Z" fill="${dark(hat, 0.2)}"/>${pose === 'fish' ? t`<path d="M${x + flip * s * 0.1} ${y - h * 0.45}L${x + flip * s * 0.95} ${y - s * 1.05}" stroke="#5b3d26" stroke-width="${s * 0.04}" stroke-linecap="round"/><path d="M${x + flip * s * 0.95} ${y - s * 1.05}q${flip * s * 0.08} ${s * 0.6} 0 ${s * 1.2}" fill="none" stroke="#fff" stroke-width="${s * 0.02}" opacity=".9"/>` : ''}`
  )
}
export function boat(x, y, s, { wood = '#8a5a38', flip = 1, sail = '' } = {}) {
  return t`<ellipse cx="${x + s * 0.08}" cy="${y + s * 0.06}" rx="${s * 0.62}" ry="${s * 0.09}" fill="#163a4a" opacity=".22"/>${sail ? t`<path d="M${x} ${y - s * 0.12}V${y - s * 0.95}" stroke="${wood}" stroke-width="${s * 0.035}"/><path d="M${x + s * 0.03} ${y - s * 0.92}q${s * 0.42} ${s * 0.3} ${s * 0.36} ${s * 0.72}q${-s * 0.2} ${s * 0.06} ${-s * 0.36} 0z" fill="${sail}"/><path d="M${x - s * 0.03} ${y - s * 0.8}q${-s * 0.28} ${s * 0.3} ${-s * 0.26} ${s * 0.58}q${s * 0.14} ${s * 0.05} ${s * 0.26} 0z" fill="${dark(sail, 0.12)}"/>` : ''}<path d="M${x - s * 0.58 * flip} ${y - s * 0.2}Q${x - s * 0.42 * flip} ${y + s * 0.08} ${x} ${y + s * 0.08}T${x + s * 0.6 * flip} ${y - s * 0.24}Q${x} ${y - s * 0.06} ${x - s * 0.58 * flip} ${y - s * 0.2}Z" fill="${wood}"/><path d="M${x - s * 0.58 * flip} ${y - s * 0.2}Q${x} ${y - s * 0.02} ${x + s * 0.6 * flip} ${y - s * 0.24}" fill="none" stroke="${light(wood, 0.4)}" stroke-width="${s * 0.04}"/>`
}
/** A cat, asleep. */
export function cat(x, y, s, fur = '#e79a4c', flip = 1) {
  const f = (v) => x + v * s * flip
  return (
    shadow(x, y, s * 0.55, 0.2) +
    t`<path d="M${f(-0.5)} ${y - s * 0.12}Q${f(-0.52)} ${y - s * 0.56} ${f(0.02)} ${y - s * 0.56}Q${f(0.5)} ${y - s * 0.54} ${f(0.52)} ${y - s * 0.16}Q${f(0.5)} ${y} ${f(0)} ${y}T${f(-0.5)} ${y - s * 0.12}Z" fill="${fur}"/><path d="M${f(0.05)} ${y - s * 0.56}l${0.04 * s * flip} ${s * 0.16}M${f(0.2)} ${y - s * 0.53}l${0.03 * s * flip} ${s * 0.15}M${f(0.33)} ${y - s * 0.46}l${0.02 * s * flip} ${s * 0.13}" stroke="${dark(fur, 0.3)}" stroke-width="${s * 0.06}" stroke-linecap="round"/>
<path d="M${f(0.46)} ${y - s * 0.1}Q${f(0.2)} ${y + s * 0.1} ${f(-0.16)} ${y - s * 0.01}" fill="none" stroke="${dark(fur, 0.14)}" stroke-width="${s * 0.13}" stroke-linecap="round"/><path d="M${f(-0.6)} ${y - s * 0.44}l${0.06 * s * flip} ${-s * 0.2}l${0.15 * s * flip} ${s * 0.1}l${0.14 * s * flip} ${-s * 0.1}l${0.07 * s * flip} ${s * 0.2}z" fill="${fur}"/><ellipse cx="${f(-0.38)}" cy="${y - s * 0.27}" rx="${s * 0.235}" ry="${s * 0.2}" fill="${light(fur, 0.22)}"/><path d="M${f(-0.52)} ${y - s * 0.27}q${0.045 * s * flip} ${s * 0.05} ${0.09 * s * flip} 0M${f(-0.33)} ${y - s * 0.27}q${0.045 * s * flip} ${s * 0.05} ${0.09 * s * flip} 0" fill="none" stroke="#4a2b18" stroke-width="${s * 0.035}" stroke-linecap="round"/>`
  )
}
export function sheep(x, y, s, rnd, flip = 1) {
  return (
    shadow(x, y, s * 0.5) +
    t`<path d="M${x - s * 0.22} ${y}v${-s * 0.3}M${x + s * 0.2} ${y}v${-s * 0.3}" stroke="#4b4650" stroke-width="${s * 0.09}"/><path d="${lumps(x, y - s * 0.46, s * 0.46, s * 0.3, 9, rnd)}" fill="#d8d2c6"/><path d="${lumps(x - s * 0.05, y - s * 0.5, s * 0.4, s * 0.24, 8, rnd)}" fill="#fbf6ea"/><ellipse cx="${x - flip * s * 0.47}" cy="${y - s * 0.5}" rx="${s * 0.13}" ry="${s * 0.17}" fill="#4b4650"/>`
  )
}
/** A crane or heron: standing, or flying with spread wings. */
export function crane(x, y, s, { fly = false, flip = 1, body = '#fffdf5', tip = '#2f3542', crown = '#d5493a' } = {}) {
  const f = (v) => x + v * s * flip
  if (fly)
    return t`<path d="M${f(-0.5)} ${y - s * 0.02}Q${f(-0.2)} ${y - s * 0.08} ${f(0.1)} ${y}T${f(0.55)} ${y + s * 0.02}" fill="none" stroke="${body}" stroke-width="${s * 0.05}" stroke-linecap="round"/><path d="M${f(-0.08)} ${y}Q${f(-0.1)} ${y - s * 0.4} ${f(0.22)} ${y - s * 0.52}Q${f(0.34)} ${y - s * 0.2} ${f(0.2)} ${y + s * 0.03}Z" fill="${body}"/><path d="M${f(0.22)} ${y - s * 0.52}Q${f(0.34)} ${y - s * 0.3} ${f(0.3)} ${y - s * 0.12}L${f(0.2)} ${y - s * 0.32}Z" fill="${tip}"/><path d="M${f(-0.05)} ${y + s * 0.01}Q${f(0.02)} ${y + s * 0.3} ${f(0.3)} ${y + s * 0.34}Q${f(0.3)} ${y + s * 0.14} ${f(0.2)} ${y + s * 0.02}Z" fill="${dark(body, 0.14)}"/><circle cx="${f(-0.5)}" cy="${y - s * 0.035}" r="${s * 0.045}" fill="${crown}"/><path d="M${f(-0.52)} ${y - s * 0.02}l${-0.14 * s * flip} ${s * 0.03}" stroke="#e0a23c" stroke-width="${s * 0.03}"/>`
  return (
    shadow(x, y, s * 0.18) +
    t`<path d="M${f(0)} ${y}V${y - s * 0.42}M${f(0.08)} ${y}V${y - s * 0.42}" stroke="#4a4a50" stroke-width="${s * 0.025}"/><path d="M${f(-0.14)} ${y - s * 0.52}Q${f(0.05)} ${y - s * 0.7} ${f(0.36)} ${y - s * 0.4}Q${f(0.06)} ${y - s * 0.3} ${f(-0.14)} ${y - s * 0.52}Z" fill="${body}"/><path d="M${f(0.36)} ${y - s * 0.4}Q${f(0.2)} ${y - s * 0.54} ${f(0.1)} ${y - s * 0.46}Q${f(0.18)} ${y - s * 0.34} ${f(0.36)} ${y - s * 0.4}Z" fill="${tip}"/><path d="M${f(-0.1)} ${y - s * 0.52}Q${f(-0.24)} ${y - s * 0.7} ${f(-0.13)} ${y - s * 0.82}T${f(-0.17)} ${y - s * 0.97}" fill="none" stroke="${body}" stroke-width="${s * 0.055}" stroke-linecap="round"/><circle cx="${f(-0.18)}" cy="${y - s * 0.98}" r="${s * 0.045}" fill="${crown}"/><path d="M${f(-0.21)} ${y - s * 0.96}l${-0.16 * s * flip} ${s * 0.04}" stroke="#e0a23c" stroke-width="${s * 0.03}" stroke-linecap="round"/>`
  )
}
export function fox(x, y, s, { fur = '#dd7a35', flip = 1 } = {}) {
  const f = (v) => x + v * s * flip
  return (
    shadow(x, y, s * 0.4) +
    t`<path d="M${f(0.16)} ${y - s * 0.06}Q${f(0.66)} ${y + s * 0.02} ${f(0.62)} ${y - s * 0.42}Q${f(0.5)} ${y - s * 0.2} ${f(0.2)} ${y - s * 0.24}Z" fill="${dark(fur, 0.12)}"/><path d="M${f(0.62)} ${y - s * 0.42}Q${f(0.66)} ${y - s * 0.2} ${f(0.54)} ${y - s * 0.14}Q${f(0.5)} ${y - s * 0.26} ${f(0.62)} ${y - s * 0.42}Z" fill="#fff4e2"/><path d="M${f(-0.2)} ${y}Q${f(-0.24)} ${y - s * 0.5} ${f(-0.04)} ${y - s * 0.6}Q${f(0.28)} ${y - s * 0.46} ${f(0.26)} ${y}Z" fill="${fur}"/><path d="M${f(-0.17)} ${y}Q${f(-0.2)} ${y - s * 0.36} ${f(-0.09)} ${y - s * 0.5}Q${f(0.02)} ${y - s * 0.3} ${f(-0.04)} ${y}Z" fill="#fff4e2"/><path d="M${f(-0.34)} ${y - s * 0.56}L${f(-0.24)} ${y - s * 0.72}L${f(-0.22)} ${y - s * 0.92}L${f(-0.08)} ${y - s * 0.8}L${f(0.06)} ${y - s * 0.92}L${f(0.08)} ${y - s * 0.66}Q${f(-0.06)} ${y - s * 0.5} ${f(-0.34)} ${y - s * 0.56}Z" fill="${fur}"/><path d="M${f(-0.35)} ${y - s * 0.56}Q${f(-0.2)} ${y - s * 0.62} ${f(-0.1)} ${y - s * 0.54}Q${f(-0.2)} ${y - s * 0.5} ${f(-0.35)} ${y - s * 0.56}Z" fill="#fff4e2"/><circle cx="${f(-0.35)}" cy="${y - s * 0.57}" r="${s * 0.035}" fill="#2c2024"/><circle cx="${f(-0.15)}" cy="${y - s * 0.68}" r="${s * 0.03}" fill="#2c2024"/>`
  )
}
export function hare(x, y, s, { fur = '#fdfbf6', flip = 1 } = {}) {
  const f = (v) => x + v * s * flip
  return (
    shadow(x, y, s * 0.4) +
    t`<path d="M${f(-0.3)} ${y}Q${f(-0.26)} ${y - s * 0.34} ${f(0.06)} ${y - s * 0.42}Q${f(0.44)} ${y - s * 0.38} ${f(0.42)} ${y}Z" fill="${fur}"/><path d="M${f(0.42)} ${y}Q${f(0.42)} ${y - s * 0.28} ${f(0.2)} ${y - s * 0.26}Q${f(0.06)} ${y - s * 0.16} ${f(0.14)} ${y}Z" fill="${dark(fur, 0.14)}"/><path d="M${f(-0.2)} ${y - s * 0.5}Q${f(-0.22)} ${y - s * 0.98} ${f(-0.1)} ${y - s * 0.96}Q${f(-0.02)} ${y - s * 0.8} ${f(-0.12)} ${y - s * 0.48}ZM${f(-0.12)} ${y - s * 0.5}Q${f(0.02)} ${y - s * 0.9} ${f(0.12)} ${y - s * 0.84}Q${f(0.12)} ${y - s * 0.64} ${f(-0.04)} ${y - s * 0.44}Z" fill="${fur}"/><ellipse cx="${f(-0.2)}" cy="${y - s * 0.42}" rx="${s * 0.17}" ry="${s * 0.15}" fill="${fur}"/><circle cx="${f(-0.24)}" cy="${y - s * 0.45}" r="${s * 0.03}" fill="#2c2a38"/><circle cx="${f(0.42)}" cy="${y - s * 0.1}" r="${s * 0.08}" fill="#fff"/>`
  )
}
/** The hidden board: somebody has left a game on a low table, with two cushions. */
export function game(x, y, s, { cushion = ['#b8453d', '#3f6c9c'] } = {}) {
  const at = (i, j) => [x + (i - j) * s * 0.2, y - s * 0.42 + (i + j) * s * 0.1]
  const line = [0, 1, 2, 3]
    .map((i) => t`M${at(i, 0).join(' ')}L${at(i, 3).join(' ')}M${at(0, i).join(' ')}L${at(3, i).join(' ')}`)
    .join('')
  const c = (i, j) => at(i, j).join(' ')
  const stone = ([px, py], b) =>
    t`<ellipse cx="${px}" cy="${py - s * 0.03}" rx="${s * 0.085}" ry="${s * 0.06}" fill="${b ? '#23272e' : '#fffdf6'}"/>`
  const pad = (px, k) =>
    t`<ellipse cx="${px}" cy="${y - s * 0.08}" rx="${s * 0.22}" ry="${s * 0.1}" fill="${dark(k, 0.25)}"/><ellipse cx="${px}" cy="${y - s * 0.12}" rx="${s * 0.22}" ry="${s * 0.1}" fill="${k}"/>`
  return (
    shadow(x, y, s * 0.85, 0.14) +
    pad(x - s * 0.86, cushion[0]) +
    pad(x + s * 0.86, cushion[1]) +
    t`<path d="M${c(-0.4, 3.4)}L${c(3.4, 3.4)}L${c(3.4, -0.4)}v${s * 0.16}L${at(3.4, 3.4)[0]} ${at(3.4, 3.4)[1] + s * 0.16}L${at(-0.4, 3.4)[0]} ${at(-0.4, 3.4)[1] + s * 0.16}Z" fill="#a56d30"/><path d="M${c(-0.4, -0.4)}L${c(3.4, -0.4)}L${c(3.4, 3.4)}L${c(-0.4, 3.4)}Z" fill="#f0c885"/><path d="${line}" stroke="#5a3c1a" stroke-width="${s * 0.018}" fill="none" opacity=".8"/>` +
    stone(at(1, 1), true) +
    stone(at(2, 1), false) +
    stone(at(1, 2), true) +
    stone(at(2, 2), false)
  )
}
export function lantern(x, y, s, c = '#e2583e') {
  return t`<circle cx="${x}" cy="${y}" r="${s * 1.3}" fill="#ffcf70" opacity=".2"/><path d="M${x} ${y - s}v${-s * 0.5}" stroke="#5d4433" stroke-width="${s * 0.12}"/><ellipse cx="${x}" cy="${y}" rx="${s * 0.58}" ry="${s * 0.72}" fill="${c}"/><ellipse cx="${x - s * 0.14}" cy="${y}" rx="${s * 0.24}" ry="${s * 0.6}" fill="#ffcf70" opacity=".85"/><path d="M${x - s * 0.3} ${y - s * 0.72}h${s * 0.6}M${x - s * 0.3} ${y + s * 0.72}h${s * 0.6}" stroke="#4a2f22" stroke-width="${s * 0.16}"/><path d="M${x} ${y + s * 0.8}v${s * 0.5}" stroke="${c}" stroke-width="${s * 0.1}"/>`
}
/** A wooden arch bridge, seen from the side. */
export function bridge(x, y, w, c = '#b5473a') {
  const h = w * 0.26
  const arc = (k) => t`M${x - w / 2} ${y - k}Q${x} ${y - h * 2 - k} ${x + w / 2} ${y - k}`
  let posts = ''
  for (let i = 0; i <= 6; i++) {
    const u = i / 6
    const py = y - 4 * h * u * (1 - u)
    posts += t`M${x - w / 2 + w * u} ${py}v${-w * 0.11}`
  }
  return t`<path d="${arc(0)}" fill="none" stroke="${dark(c, 0.35)}" stroke-width="${w * 0.085}" transform="translate(0 ${w * 0.03})"/><path d="${arc(0)}" fill="none" stroke="${c}" stroke-width="${w * 0.06}"/><path d="${posts}" stroke="${dark(c, 0.15)}" stroke-width="${w * 0.028}" stroke-linecap="round"/><path d="${arc(w * 0.11)}" fill="none" stroke="${light(c, 0.25)}" stroke-width="${w * 0.03}" stroke-linecap="round"/>`
}
/** A hill that comes in from the left (side -1) or the right (1), or rises free around x; width is the picture's. */
export function hill(
  side,
  y,
  w,
  h,
  c,
  ground,
  width,
  { x = side < 0 ? 0 : width, furrows = 0, gap = 8, furrow = dark(c, 0.22), line = 1.3, dots = 0, glow = 0.34 } = {},
) {
  const u = (v) => Math.max(0, 1 - Math.abs(v - x) / w)
  const f = (v) => y - h * (0.5 - 0.5 * Math.cos(Math.PI * u(v))) ** 0.85 + Math.sin(v / 23 + y) * 1.6 * u(v)
  const from = side < 0 ? -20 : x - w
  const to = side > 0 ? width + 20 : x + w
  const p = Array.from({ length: 17 }, (_, i) => {
    const v = from + ((to - from) * i) / 16
    return [v, f(v)]
  })
  const top = curve(p)
  const clip = id('hill')
  const [body, d1] = fade(y - h, y, [
    [0, c],
    [0.5, c, 0.95],
    [0.8, mix(c, ground, 0.25), 0.5],
    [0.98, mix(c, ground, 0.6), 0],
  ])
  const lit = id('lit')
  const d2 = t`<radialGradient id="${lit}" gradientUnits="userSpaceOnUse" cx="${x - (side < 0 ? -0.2 : 0.34) * w}" cy="${y - h * 0.86}" r="${h * 0.95}"><stop stop-color="${sun}" stop-opacity="${glow}"/><stop offset="1" stop-color="${sun}" stop-opacity="0"/></radialGradient>`
  const [pen, d3] = fade(y - h, y + 4, [
    [0, furrow, 0.85],
    [0.6, furrow, 0.6],
    [1, furrow, 0],
  ])
  const [rim, d4] = fade(y - h, y, [
    [0, light(c, 0.85), 0.7],
    [1, light(c, 0.85), 0],
  ])
  const lines = Array.from(
    { length: furrows },
    (_, i) =>
      t`<path d="${curve(p.map(([a, b]) => [a + (i + 1) * 3 * (side || 1), b + (i + 0.8) * gap + i * i * 0.25]))}" stroke="url(#${pen})" stroke-width="${dots || line}"${dots ? t` stroke-linecap="round" stroke-dasharray=".1 ${dots * 1.05}"` : ''}/>`,
  ).join('')
  return {
    line: f,
    svg:
      d1 +
      d2 +
      d3 +
      d4 +
      t`<clipPath id="${clip}"><path d="${top}V${y + 44}H${from}Z"/></clipPath><g clip-path="url(#${clip})"><rect x="${from}" y="${y - h - 6}" width="${to - from}" height="${h + 50}" fill="url(#${body})"/><rect x="${from}" y="${y - h - 6}" width="${to - from}" height="${h + 50}" fill="url(#${lit})"/><g fill="none">${lines}</g></g><path d="${top}" fill="none" stroke="url(#${rim})" stroke-width="2.200"/>`,
  }
}
export function duck(x, y, s, flip = 1, c = '#fffdf5') {
  const f = (v) => x + v * s * flip
  return t`<path d="M${f(-0.55)} ${y - s * 0.3}Q${f(-0.4)} ${y + s * 0.12} ${f(0.1)} ${y + s * 0.1}Q${f(0.6)} ${y + s * 0.06} ${f(0.66)} ${y - s * 0.42}Q${f(0.3)} ${y - s * 0.16} ${f(-0.12)} ${y - s * 0.3}Q${f(-0.06)} ${y - s * 0.78} ${f(-0.36)} ${y - s * 0.78}Q${f(-0.62)} ${y - s * 0.74} ${f(-0.55)} ${y - s * 0.3}Z" fill="${c}"/><path d="M${f(0.1)} ${y + s * 0.1}Q${f(0.6)} ${y + s * 0.06} ${f(0.66)} ${y - s * 0.42}Q${f(0.4)} ${y - s * 0.06} ${f(0)} ${y - s * 0.06}Z" fill="${dark(c, 0.18)}"/><path d="M${f(-0.56)} ${y - s * 0.6}l${-0.24 * s * flip} ${s * 0.1}l${0.24 * s * flip} ${s * 0.06}z" fill="#e08a33"/><circle cx="${f(-0.4)}" cy="${y - s * 0.6}" r="${s * 0.05}" fill="#2c2a38"/>`
}
