// @ts-nocheck Drawings: nearly every value is a coordinate.
// Drawing tools that every part of a coach shares. All numbers are in the figure space: 480 x 840,
// centre line x = 285, feet on y = 790. The light comes from the upper left.
const n = (v) => Math.round(v * 10) / 10
let count = 0
export const uid = (p) => p + (count++).toString(36)
/** Template tag that rounds every number, so that the drawings stay small. */
export const f = (s, ...v) =>
  s.reduce((a, t, i) => a + t + (i < v.length ? (typeof v[i] === 'number' ? n(v[i]) : v[i]) : ''), '')
const rgb = (c) => [1, 3, 5].map((i) => parseInt(c.slice(i, i + 2), 16))
export const mix = (a, b, t) =>
  '#' +
  rgb(a)
    .map((v, i) =>
      Math.round(v + (rgb(b)[i] - v) * t)
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')
/** A shade keeps its hue and leans a little to violet, as in warm lamp light. */
export const dark = (c, t) =>
  '#' +
  rgb(c)
    .map((v, i) =>
      Math.round(Math.max(0, v * (1 - t * [0.98, 1.06, 0.88][i]) + t * 8))
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')
export const pale = (c) => rgb(c).reduce((a, v) => a + v, 0) > 600
export const light = (c, t) => mix(c, '#fffaf0', t)

/** Points as text, 'x,y x,y! x,y', or as lists [x, y, 1]; the mark or the 1 makes a corner. */
export const list = (points) =>
  typeof points === 'string'
    ? points.split(' ').map((p) => [...p.replace('!', '').split(',').map(Number), ...(p.endsWith('!') ? [1] : [])])
    : points
/** A soft line through points. */
export function curve(line, { closed = false, pull = 0.36, move = true } = {}) {
  const points = list(line),
    m = points.length,
    at = (i) => (closed ? points[(i + m) % m] : points[Math.max(0, Math.min(m - 1, i))])
  let d = move ? f`M${points[0][0]} ${points[0][1]}` : ''
  for (let i = 0; i < (closed ? m : m - 1); i++) {
    const a = at(i - 1),
      b = at(i),
      c = at(i + 1),
      e = at(i + 2),
      len = Math.hypot(c[0] - b[0], c[1] - b[1])
    const dir = (p, r, corner) => {
      if (corner) return [0, 0]
      const v = [r[0] - p[0], r[1] - p[1]],
        l = Math.hypot(...v) || 1
      return [(v[0] / l) * len * pull, (v[1] / l) * len * pull]
    }
    const u = dir(a, c, b[2]),
      w = dir(b, e, c[2])
    d +=
      u[0] || u[1] || w[0] || w[1]
        ? f`C${b[0] + u[0]} ${b[1] + u[1]} ${c[0] - w[0]} ${c[1] - w[1]} ${c[0]} ${c[1]}`
        : f`L${c[0]} ${c[1]}`
  }
  return d + (closed ? 'Z' : '')
}
export const shape = (points, o) => curve(points, { closed: true, ...o })
export const mirror = (points) => list(points).map(([x, y, c]) => [570 - x, y, c])

/** A strand that swells and runs out: half width w in the middle, w0 at the root, nothing at the tip. */
export function taper(points, w, w0 = 0, w1 = 0) {
  const m = points.length - 1,
    side = (k) =>
      points.map((p, i) => {
        const a = points[Math.max(0, i - 1)],
          b = points[Math.min(m, i + 1)],
          l = Math.hypot(b[0] - a[0], b[1] - a[1]) || 1,
          t = i / m
        const h = k * (w * Math.sin(Math.PI * Math.min(1, t * 1.02)) + w0 * (1 - t) + w1 * t)
        return [
          p[0] - ((b[1] - a[1]) / l) * h,
          p[1] + ((b[0] - a[0]) / l) * h,
          (i === m && !w1) || (i === 0 && !w0) ? 1 : 0,
        ]
      })
  return shape([...side(1), ...side(-1).reverse()])
}

const add = (p, d, k) => [p[0] + d[0] * k, p[1] + d[1] * k]
/** A limb with round ends, from p (half width a) to q (half width e). */
export function limb(p, q, a, e, mid = (a + e) / 2) {
  const v = [q[0] - p[0], q[1] - p[1]],
    l = Math.max(1e-4, Math.hypot(...v)),
    d = [v[0] / l, v[1] / l],
    s = [-d[1], d[0]],
    m = add(p, d, l / 2)
  const [p1, q1, q2, p2, c1, c2] = [
    add(p, s, -a),
    add(q, s, -e),
    add(q, s, e),
    add(p, s, a),
    add(m, s, -1.04 * mid),
    add(m, s, 1.04 * mid),
  ]
  const ra = Math.max(0.5, a),
    re = Math.max(0.5, e)
  return f`M${p1[0]} ${p1[1]}Q${c1[0]} ${c1[1]} ${q1[0]} ${q1[1]}A${re} ${re} 0 0 1 ${q2[0]} ${q2[1]}Q${c2[0]} ${c2[1]} ${p2[0]} ${p2[1]}A${ra} ${ra} 0 0 1 ${p1[0]} ${p1[1]}Z`
}

/** A gradient across the figure, usable as a fill. */
export function tone(from, to, [x1, y1, x2, y2] = [190, 0, 385, 0], mid) {
  const id = uid('t')
  return {
    def: f`<linearGradient id="${id}" gradientUnits="userSpaceOnUse" x1="${x1}" y1="${y1}" x2="${x2}" y2="${y2}"><stop stop-color="${from}"/>${mid ? f`<stop offset="${mid[0]}" stop-color="${mid[1]}"/>` : ''}<stop offset="1" stop-color="${to}"/></linearGradient>`,
    fill: `url(#${id})`,
  }
}
/** Several shapes that are one piece: all outlines first, then all fills, so that only the outer line stays. */
export function union(paths, from, to, line, { w = 1.15, box, inside = '' } = {}) {
  const t = tone(from, to, box),
    id = uid('c'),
    all = paths.filter(Boolean)
  return `${t.def}<g fill="${line}" stroke="${line}" stroke-width="${w * 2}" stroke-linejoin="round">${all.map((d) => `<path d="${d}"/>`).join('')}</g><g fill="${t.fill}">${all.map((d) => `<path d="${d}"/>`).join('')}</g>${inside ? `<clipPath id="${id}">${all.map((d) => `<path d="${d}"/>`).join('')}</clipPath><g clip-path="url(#${id})">${inside}</g>` : ''}`
}
/** One piece of cloth: fill, shadows inside its edge, outline. */
export const cloth = (
  d,
  color,
  { inside = '', deep = pale(color) ? 0.1 : 0.2, line = dark(color, pale(color) ? 0.36 : 0.45), w = 1.15, box } = {},
) => union([d], color, dark(color, deep), line, { w, box, inside })
/** Lines of the material: folds, seams. */
export const lines = (d, color, w = 1, o = 0.5) =>
  `<path d="${d}" fill="none" stroke="${color}" stroke-width="${w}" stroke-linecap="round" stroke-linejoin="round" opacity="${o}"/>`
export const spot = (d, color, o) => `<path d="${d}" fill="${color}" opacity="${o}"/>`
export const page = (inner, [x, y, w, h] = [0, 0, 480, 840]) =>
  f`<svg xmlns="http://www.w3.org/2000/svg" viewBox="${x} ${y} ${w} ${h}" width="${w}" height="${h}">` +
  inner +
  '</svg>'
