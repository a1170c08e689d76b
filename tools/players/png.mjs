// @ts-nocheck Drawings: nearly every value is a coordinate.
// A small PNG with at most 256 colours, from raw pixels.
import { palettePng } from '../png.mjs'

/** Splits the colours of a picture into boxes, then lets each pixel pull its colour towards itself. */
function palette(data, size) {
  const counts = new Map()
  for (let i = 0; i < data.length; i += 4) {
    const a = data[i + 3]
    const key =
      a < 8 ? 0 : ((data[i] & 0xfc) << 24) | ((data[i + 1] & 0xfc) << 16) | ((data[i + 2] & 0xfc) << 8) | (a & 0xf0)
    const c = counts.get(key)
    if (c) {
      c[0] += data[i]
      c[1] += data[i + 1]
      c[2] += data[i + 2]
      c[3] += a
      c[4]++
    } else counts.set(key, [data[i], data[i + 1], data[i + 2], a, 1])
  }
  const colors = [...counts.values()].map(([r, g, b, a, n]) => [r / n, g / n, b / n, a / n, n])
  const weigh = [1, 1.3, 0.8, 1.4]
  const measure = (list) => {
    let best = 0
    let axis = 0
    for (let k = 0; k < 4; k++) {
      let s = 0,
        q = 0,
        n = 0
      for (const c of list) {
        s += c[k] * c[4]
        q += c[k] * c[k] * c[4]
        n += c[4]
      }
      const v = (q - (s * s) / n) * weigh[k]
      if (v > best) {
        best = v
        axis = k
      }
    }
    return { list, best, axis }
  }
  const boxes = [measure(colors)]
  while (boxes.length < size) {
    let at = 0
    boxes.forEach((b, i) => {
      if (b.best > boxes[at].best) at = i
    })
    const { list, best, axis } = boxes[at]
    if (best < 1 || list.length < 2) break
    list.sort((a, b) => a[axis] - b[axis])
    const total = list.reduce((s, c) => s + c[axis] * c[4], 0) / list.reduce((s, c) => s + c[4], 0)
    const cut = Math.min(
      list.length - 1,
      Math.max(
        1,
        list.findIndex((c) => c[axis] > total),
      ),
    )
    boxes.splice(at, 1, measure(list.slice(0, cut)), measure(list.slice(cut)))
  }
  const mean = (list) => {
    const n = list.reduce((s, c) => s + c[4], 0)
    return [0, 1, 2, 3].map((k) => list.reduce((s, c) => s + c[k] * c[4], 0) / n)
  }
  let out = boxes.map((b) => mean(b.list))
  for (let round = 0; round < 3; round++) {
    const groups = out.map(() => [])
    for (const c of colors) groups[nearest(out, c)].push(c)
    out = groups.map((g, i) => (g.length ? mean(g) : out[i]))
  }
  return out.map((c) => c.map(Math.round))
}
function nearest(list, [r, g, b, a]) {
  let best = Number.POSITIVE_INFINITY
  let at = 0
  for (let i = 0; i < list.length; i++) {
    const c = list[i]
    const d = (c[0] - r) ** 2 + 1.3 * (c[1] - g) ** 2 + 0.8 * (c[2] - b) ** 2 + 1.4 * (c[3] - a) ** 2
    if (d < best) {
      best = d
      at = i
    }
  }
  return at
}
/** data: red, green, blue, clear of each pixel. */
export function png(data, width, height, size = 256) {
  const colors = palette(data, size).sort((a, b) => a[3] - b[3])
  const known = new Map()
  const rows = Buffer.alloc((width + 1) * height)
  for (let y = 0, i = 0; y < height; y++)
    for (let x = 0; x < width; x++, i += 4) {
      const key = (data[i] * 256 + data[i + 1]) * 65536 + data[i + 2] * 256 + data[i + 3]
      let c = known.get(key)
      if (c === undefined) {
        c = nearest(colors, [data[i], data[i + 1], data[i + 2], data[i + 3]])
        known.set(key, c)
      }
      rows[y * (width + 1) + x + 1] = c
    }
  return palettePng(width, height, colors, rows)
}
