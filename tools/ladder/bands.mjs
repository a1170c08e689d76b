// @ts-nocheck Drawings: nearly every value is a coordinate.
// Eight places between the valley and the summit. Each picture is one cycle of twelve groups high and
// repeats without a seam, so the way meets the same rocks and roofs every time round.
import * as l from './land.mjs'
import { passing } from './way.mjs'

const { t, mix, light, dark, duck } = l
export const W = 390
export const H = (W / 625) * 1640

/** A picture that closes on itself: everything is painted from far to near, and again one picture above and below. */
class Tile {
  constructor(row, seed, nudge = 0) {
    this.things = []
    this.defs = ''
    this.rnd = l.random(seed)
    this.way = passing(row, W, H)
    this.taken = []
    // The way swings wide: seven bays lie beside it, and move up and down with it from place to place.
    const shift = this.way.find(([x]) => Math.round(x) === 285)[1] - 698
    this.bay = (x, y) => [x, (((y + shift + nudge) % H) + H) % H]
  }
  /** Something that stands at its foot line y and keeps small things away from a circle around it. */
  put(x, y, r, svg, reach) {
    this.taken.push([x, y - r * 0.4, r])
    this.add(y, svg, reach)
  }
  /** A hill that comes in from the left (side -1) or the right (1), or rises free around x; answers its line. */
  hill(side, y, w, h, c, ground, look) {
    const { svg, line } = l.hill(side, y, w, h, c, ground, W, look)
    this.add(y - h, svg, h + 60)
    return line
  }
  add(y, svg, reach = 130, low = false) {
    this.things.push({ from: ((y % H) + H) % H, move: (((y % H) + H) % H) - y, svg, reach, low })
  }
  /** Is there room of radius r beside the groups and their way? */
  free(x, y, r) {
    if (
      this.taken.some(([px, py, pr]) =>
        [y - H, y, y + H].some((v) => Math.hypot(x - px, (v - py) * 1.15) < (r + pr) * 0.92),
      )
    )
      return false
    return this.way.every(([px, py], i) => {
      const next = this.way[i + 1]
      const yy = [y - H, y, y + H]
      return yy.every((v) => {
        if (Math.hypot(x - px, v - py) < 37 + r) return false
        if (!next) return true
        const [dx, dy] = [next[0] - px, next[1] - py]
        const k = Math.max(0, Math.min(1, ((x - px) * dx + (v - py) * dy) / (dx * dx + dy * dy)))
        return Math.hypot(x - px - k * dx, v - py - k * dy) > 13 + r
      })
    })
  }
  /** Free places of radius r, the roomiest ones first, each at least `gap` from the others. */
  places(r, gap, from = 12, to = W - 12) {
    const found = []
    for (let y = 0; y < H; y += 11) for (let x = from; x <= to; x += 11) if (this.free(x, y, r)) found.push([x, y])
    for (let i = found.length - 1; i > 0; i--) {
      const j = Math.floor(this.rnd(0, i + 1))
      ;[found[i], found[j]] = [found[j], found[i]]
    }
    const out = []
    for (const p of found)
      if (out.every((q) => Math.hypot(p[0] - q[0], Math.min(Math.abs(p[1] - q[1]), H - Math.abs(p[1] - q[1]))) > gap))
        out.push(p)
    return out
  }
  /** Things strewn where nothing else stands. draw(x, y, i) */
  strew(n, r, gap, draw, from, to) {
    this.places(r, gap, from, to)
      .slice(0, n)
      .forEach(([x, y], i) => {
        this.taken.push([x, y, r])
        this.add(y + r * 0.8, draw(x, y + r * 0.8, i))
      })
  }
  ridge(
    y,
    { c, ground, amp = 14, depth = 150, rim = 0.35, furrows = 0, gap = 9, furrow, dots = 0, wide = 74, low = false },
  ) {
    const [a, b] = [this.rnd(0, 6), this.rnd(0, 6)]
    const f = (x) => y + amp * Math.sin(x / wide + a) + amp * 0.42 * Math.sin(x / (wide * 0.42) + b)
    const p = []
    for (let x = -20; x <= W + 20; x += 20) p.push([x, f(x)])
    const top = l.curve(p)
    const [name, def] = l.fade(y - amp, y + depth, [
      [0, c],
      [0.25, c, 0.8],
      [1, ground, 0],
    ])
    let d = def + t`<path d="${top}V${y + depth}H-20Z" fill="url(#${name})"/>`
    if (rim) d += t`<path d="${top}" fill="none" stroke="${light(c, 0.75)}" stroke-width="2.2" opacity="${rim}"/>`
    for (let i = 1; i <= furrows; i++)
      d += t`<path d="${l.curve(p.map(([x, v]) => [x, v + i * gap + i * i * 0.35]))}" fill="none" stroke="${furrow ?? dark(c, 0.2)}" stroke-width="${dots || 1.4}" opacity="${0.5 * (1 - i / (furrows + 1.4))}"${dots ? t` stroke-linecap="round" stroke-dasharray="0.1 ${dots * 1.02}"` : ''}/>`
    this.add(y, d, depth + 20, low)
    return f
  }
  svg(ground) {
    const all = []
    for (const k of this.things)
      for (const dy of [-H, 0, H]) {
        const at = k.from + dy
        if (at + k.reach > 0 && at - 170 < H)
          all.push({
            y: k.low ? at - 9 * H : at,
            svg: dy + k.move ? t`<g transform="translate(0 ${dy + k.move})">${k.svg}</g>` : k.svg,
          })
      }
    all.sort((a, b) => a.y - b.y)
    return t`<svg xmlns="http://www.w3.org/2000/svg" width="${W}" height="${H}" viewBox="0 0 ${W} ${H}">${ground ? t`<rect width="${W}" height="${H}" fill="${ground}"/>` : ''}${all.map((a) => a.svg).join('\n')}</svg>`
  }
}
const rows = (n, draw) => {
  for (let i = 0; i < n; i++) draw((i + 0.5) * (H / n), i)
}
/** A far line of small trees along a ridge. */
const hedge = (k, f, from, to, leaf, s = 9) => {
  let d = ''
  for (let x = from; x < to; x += k.rnd(s * 0.7, s * 1.5)) {
    const w = s * k.rnd(0.6, 1.1)
    d += t`<path d="${l.lumps(x, f(x) - w * 0.3, w * 0.7, w * 0.62, 6, k.rnd, 0.5)}" fill="${mix(leaf, k.rnd() < 0.5 ? l.sun : '#2c4a3c', k.rnd(0, 0.16))}"/>`
  }
  return d
}

/** 1. Departure: ripe fields, hedges, a farm with its mill; a dry and golden noon. */
function valley() {
  const g = '#F5DC8A'
  const k = new Tile(0, 11)
  const r = k.rnd
  rows(5, (y, i) => {
    const f = k.ridge(y, {
      c: ['#ecc767', '#dccf74'][i % 2],
      ground: g,
      amp: 16,
      rim: 0.6,
      furrows: i % 2 ? 0 : 7,
      gap: 8.5,
      furrow: '#bd8a33',
    })
    k.add(y + 1, hedge(k, f, [210, 20, 120, 250, 40][i], [350, 150, 260, 372, 190][i], '#9fb056', 11), 30)
  })
  const crop = (furrow, line = 2.2) => ({ furrows: 10, gap: 8, furrow, line, glow: 0.5 })
  const sheaf = (a, b) =>
    t`${l.shadow(a, b, 11)}<path d="M${a - 11} ${b}q0 -20 9 -26h4q9 6 9 26q-11 4 -22 0z" fill="#e3ab3f"/><path d="M${a + 1} ${b - 26}h1q9 6 9 26q-4 2 -7 2q2 -14 -3 -28z" fill="#c0862a"/><path d="M${a - 10} ${b - 12}q10 4 20 0" fill="none" stroke="#9a6822" stroke-width="2"/><path d="M${a - 6} ${b - 29}l4 5M${a} ${b - 31}v6M${a + 6} ${b - 29}l-4 5" stroke="#f0c96b" stroke-width="2" stroke-linecap="round"/>`
  let [x, y] = k.bay(330, 520)
  k.hill(1, y + 52, 215, 110, '#e3a941', g, crop('#b67a22'))
  k.put(
    x - 6,
    y - 4,
    56,
    l.tree(x + 42, y - 26, 90, '#86a04a', r) +
      l.poplar(x - 64, y - 12, 72, '#7f9a4c') +
      l.house(x - 10, y, 62, { roof: '#b4573b', wall: '#fdf0d6' }) +
      l.cat(x - 10, y - 58, 23) +
      l.bush(x + 44, y + 6, 18, '#a3b356', r) +
      l.flowers(x - 14, y + 14, 44, 5, ['#e4572e', '#e4572e', '#fff6df'], r, 18, 2.1),
  )
  ;[x, y] = k.bay(70, 680)
  k.hill(-1, y + 46, 185, 96, '#b9bd5c', g, crop('#8f9a3c'))
  k.put(
    x,
    y,
    44,
    l.tree(x - 44, y - 14, 92, '#86a04a', r) + l.tree(x + 2, y - 6, 62, '#9aae52', r) + l.game(x + 8, y + 22, 30),
  )
  ;[x, y] = k.bay(352, 120)
  k.hill(1, y + 46, 165, 86, '#c9c566', g, crop('#9a9a40'))
  k.put(
    x,
    y,
    40,
    t`${l.shadow(x, y, 12)}<path d="M${x} ${y}v-46M${x - 17} ${y - 32}h34" stroke="#7d5a36" stroke-width="3.200" stroke-linecap="round"/><path d="M${x - 10} ${y - 37}h20l4 25h-28z" fill="#5f86a8"/><path d="M${x + 3} ${y - 37}h7l4 25h-10z" fill="#4a6c8c"/><path d="M${x - 18} ${y - 35}h9v7h-9zM${x + 9} ${y - 35}h9v7h-9z" fill="#5f86a8"/><circle cx="${x}" cy="${y - 43}" r="6.500" fill="#f4dcae"/><path d="M${x - 13} ${y - 46}l13 -12l13 12q-13 5 -26 0z" fill="#d59f3f"/><path d="M${x - 2} ${y - 57}l2 -1l13 12q-6 2 -9 2z" fill="#b07e2d"/>` +
      l.tree(x + 26, y - 24, 70, '#8fa64c', r),
  )
  ;[x, y] = k.bay(350, 880)
  k.hill(1, y + 54, 190, 104, '#e8b44e', g, crop('#b67a22'))
  const sail = (q) =>
    t`<g transform="rotate(${q} ${x + 14} ${y - 68})"><path d="M${x + 14} ${y - 68}v-40" stroke="#7d5a36" stroke-width="2.600"/><path d="M${x + 15.5} ${y - 106}h10v30h-10z" fill="#fff6e2"/><path d="M${x + 15.5} ${y - 96}h10M${x + 15.5} ${y - 86}h10" stroke="#d8b98a" stroke-width="1.400"/></g>`
  k.put(
    x,
    y,
    46,
    t`${l.shadow(x + 14, y - 6, 24)}<path d="M${x - 4} ${y - 6}l6 -58h24l6 58z" fill="#fbeed2"/><path d="M${x + 18} ${y - 6}l-1 -58h9l6 58z" fill="#d9c7a8"/><path d="M${x - 2} ${y - 62}q16 -26 32 0z" fill="#b4573b"/><path d="M${x + 15} ${y - 75}q9 1 15 13h-11z" fill="#8a4038"/><path d="M${x + 6} ${y - 6}v-14q6 -7 12 0v14z" fill="#7a5233"/><path d="M${x + 8} ${y - 34}h8v-9h-8z" fill="#ffd27a"/>` +
      [22, 112, 202, 292].map(sail).join('') +
      t`<circle cx="${x + 14}" cy="${y - 68}" r="3.600" fill="#7d5a36"/>` +
      sheaf(x - 44, y + 4) +
      sheaf(x - 22, y + 10) +
      sheaf(x - 36, y + 20) +
      l.person(x - 68, y + 12, 34, { cloth: '#4f7fa0' }),
  )
  ;[x, y] = k.bay(36, 312)
  k.hill(-1, y + 48, 145, 88, '#e3a941', g, crop('#b67a22'))
  k.put(
    x,
    y,
    38,
    l.tree(x - 10, y - 4, 94, '#86a04a', r) +
      l.bush(x + 32, y + 6, 17, '#a9b65c', r) +
      l.flowers(x + 14, y + 18, 34, 7, ['#e4572e', '#e4572e', '#fff6df'], r, 20, 2.1),
  )
  ;[x, y] = k.bay(30, 962)
  k.hill(-1, y + 38, 140, 74, '#b9bd5c', g, crop('#8f9a3c'))
  k.put(
    x,
    y,
    34,
    l.poplar(x - 14, y, 88, '#7f9a4c') +
      l.poplar(x + 4, y + 6, 68, '#8fa856') +
      l.bush(x + 30, y + 8, 15, '#a3b356', r),
  )
  ;[x, y] = k.bay(192, 112)
  k.put(
    x,
    y,
    34,
    t`<ellipse cx="${x}" cy="${y}" rx="46" ry="14" fill="#b5ac5a"/><ellipse cx="${x}" cy="${y + 2}" rx="41" ry="11.500" fill="#97cfc6"/><path d="M${x - 20} ${y}h16M${x + 4} ${y + 6}h14" stroke="#e8f8ee" stroke-width="1.600" stroke-linecap="round"/>` +
      l.reeds(x - 36, y + 5, 26, '#8f9f4c', r, 7) +
      duck(x + 12, y + 1, 14) +
      duck(x - 8, y + 7, 11, -1),
  )
  k.strew(26, 5, 36, (a, b, i) =>
    i % 3
      ? l.tuft(a, b, 10, '#c79a3e', r)
      : l.tuft(a, b, 9, '#b58f3a', r) + l.flowers(a, b - 8, 9, 4, ['#e4572e', '#fff6df'], r, 5, 1.9),
  )
  return k.svg(g)
}
/** 2. Foundation: a brook, a mill, orchards, sheep on wet grass after the rain. */
function meadows() {
  const g = '#8CCB9A'
  const k = new Tile(1, 23)
  const r = k.rnd
  rows(5, (y, i) => {
    const f = k.ridge(y, { c: ['#78bf8a', '#86c888'][i % 2], ground: g, amp: 18, wide: 86, rim: 0.5 })
    k.add(y + 1, hedge(k, f, [30, 200, 110, 20, 240][i], [150, 330, 220, 140, 370][i], '#5fae76'), 30)
  })
  let [x, y] = k.bay(330, 520)
  k.hill(1, y + 20, 190, 84, '#6cb886', g)
  const brook = l.curve([
    [W + 20, y - 6],
    [350, y + 4],
    [318, y + 26],
    [262, y + 34],
    [226, y + 52],
    [246, y + 74],
    [W - 60, y + 88],
    [W + 20, y + 82],
  ])
  k.put(
    x - 20,
    y + 30,
    70,
    t`<path d="${brook}" fill="none" stroke="#5aa886" stroke-width="23"/><path d="${brook}" fill="none" stroke="#92d6da" stroke-width="17"/><path d="${brook}" fill="none" stroke="#dcf6f2" stroke-width="1.800" stroke-dasharray="16 24 7 30" stroke-linecap="round" transform="translate(0 -3)"/>` +
      l.house(x - 6, y, 54, { roof: '#6c7f78', wall: '#f8eed8' }) +
      t`<circle cx="${x + 38}" cy="${y - 12}" r="19" fill="none" stroke="#7a5233" stroke-width="4"/><path d="M${x + 38} ${y - 33}v42M${x + 17} ${y - 12}h42M${x + 23} ${y - 27}l30 30M${x + 53} ${y - 27}l-30 30" stroke="#8d6240" stroke-width="2.600"/><path d="M${x + 24} ${y + 7}q14 7 28 0" fill="none" stroke="#f4fffd" stroke-width="3"/>` +
      l.bridge(x - 72, y + 52, 56, '#a9785a') +
      duck(x + 6, y + 84, 13) +
      l.willow(x - 74, y - 10, 62, '#a8cf6c', r),
    200,
  )
  ;[x, y] = k.bay(70, 680)
  k.hill(-1, y + 40, 170, 80, '#74bd84', g)
  const apple = (a, b, s) =>
    l.tree(a, b, s, '#5ea35c', r) + l.flowers(a, b - s * 0.6, s * 0.24, s * 0.2, ['#e4572e'], r, 7, 1.9)
  k.put(
    x,
    y,
    46,
    apple(x - 46, y - 22, 62) + apple(x - 6, y - 18, 58) + apple(x - 30, y + 6, 66) + l.game(x + 30, y + 14, 27),
  )
  ;[x, y] = k.bay(352, 120)
  k.hill(1, y + 40, 150, 74, '#68b384', g)
  k.put(
    x,
    y,
    40,
    l.tree(x + 16, y - 22, 76, '#4f9a68', r) +
      l.sheep(x - 24, y + 2, 30, r) +
      l.sheep(x + 4, y + 12, 25, r, -1) +
      l.sheep(x - 42, y + 16, 19, r),
  )
  ;[x, y] = k.bay(350, 880)
  k.hill(1, y + 50, 170, 88, '#79c086', g)
  k.put(
    x,
    y,
    42,
    l.tree(x + 22, y - 18, 84, '#5ea35c', r) +
      l.tree(x - 22, y - 2, 62, '#76b058', r) +
      l.bush(x + 6, y + 10, 18, '#5aa872', r) +
      l.flowers(x - 10, y + 24, 40, 6, ['#ffffff', '#ffe27a'], r, 14, 1.9),
  )
  ;[x, y] = k.bay(36, 312)
  k.hill(-1, y + 44, 130, 78, '#6fb987', g)
  k.put(
    x,
    y,
    38,
    l.willow(x - 6, y, 80, '#a4cc6a', r) +
      t`<path d="M${x + 20} ${y + 10}h34M${x + 20} ${y + 4}h34M${x + 25} ${y + 14}v-16M${x + 48} ${y + 14}v-16" stroke="#a37e58" stroke-width="2.600" stroke-linecap="round"/>`,
  )
  ;[x, y] = k.bay(30, 962)
  k.hill(-1, y + 34, 120, 60, '#79c086', g)
  k.put(x, y, 34, l.tree(x - 6, y, 70, '#4f9a68', r) + l.bush(x + 26, y + 6, 16, '#62ad72', r))
  ;[x, y] = k.bay(192, 112)
  k.put(
    x,
    y,
    34,
    t`<ellipse cx="${x}" cy="${y + 1}" rx="44" ry="12" fill="#63b183"/><ellipse cx="${x}" cy="${y + 2}" rx="40" ry="10" fill="#a5dfe0"/><path d="M${x - 22} ${y + 1}q14 -5 26 0" fill="none" stroke="#fff" stroke-width="3" opacity=".7"/>` +
      l.flowers(x + 2, y + 14, 46, 4, ['#ffffff', '#ffe27a', '#f6b6c0'], r, 14, 1.9) +
      l.crane(x + 22, y + 3, 40, { flip: 1 }),
  )
  k.strew(30, 5, 34, (a, b, i) =>
    i % 2 ? l.tuft(a, b, 10, '#5aa872', r) : l.flowers(a, b, 9, 4, ['#ffffff', '#ffe27a'], r, 5, 1.7),
  )
  return k.svg(g)
}
/** 3. Awakening: red earth at dawn, plum trees in flower, petals in the wind, a tea house. */
function dawn() {
  const g = '#D98A72'
  const k = new Tile(2, 31)
  const r = k.rnd
  const strata = { furrows: 5, gap: 13, furrow: '#f0ad8c', line: 2.6 }
  rows(5, (y, i) =>
    k.ridge(y, {
      c: ['#cf7d66', '#cb7663'][i % 2],
      ground: g,
      amp: 15,
      wide: 58,
      furrows: 2,
      gap: 12,
      furrow: '#f3b695',
      rim: 0.5,
    }),
  )
  let [x, y] = k.bay(330, 520)
  k.hill(1, y + 40, 200, 104, '#bd6559', g, strata)
  k.put(
    x - 6,
    y,
    56,
    l.blossom(x + 38, y - 22, 90, '#ffd0cf', r) +
      l.house(x - 12, y, 56, { roof: '#6a4a5c', wall: '#ffecd6', wide: 1.7 }) +
      l.lantern(x - 57, y - 14, 6.5) +
      l.lantern(x + 33, y - 14, 6.5) +
      l.person(x - 38, y + 12, 28, { cloth: '#4b6b8c' }) +
      l.game(x + 26, y + 20, 27),
  )
  ;[x, y] = k.bay(70, 680)
  k.hill(-1, y + 40, 170, 88, '#c46c5d', g, strata)
  k.put(
    x,
    y,
    46,
    l.blossom(x - 36, y - 12, 92, '#ffc6c6', r) +
      l.blossom(x + 14, y + 4, 66, '#ffe0d8', r) +
      l.rock(x - 10, y + 16, 24, '#a8605a'),
  )
  ;[x, y] = k.bay(352, 120)
  k.hill(1, y + 40, 150, 92, '#c2685c', g, strata)
  k.put(
    x,
    y,
    40,
    l.blossom(x + 12, y - 2, 84, '#ffd9d2', r) +
      l.rock(x - 30, y + 8, 30, '#a8605a') +
      l.rock(x - 12, y + 16, 19, '#b76d62'),
  )
  ;[x, y] = k.bay(350, 880)
  k.hill(1, y + 50, 170, 98, '#c8715f', g, strata)
  k.put(
    x,
    y,
    42,
    l.blossom(x + 24, y - 14, 76, '#ffc6c6', r) +
      t`<path d="M${x - 52} ${y + 6}v-40M${x + 2} ${y + 10}v-42" stroke="#6b4447" stroke-width="3.200" stroke-linecap="round"/><path d="M${x - 52} ${y - 33}q27 16 54 1" fill="none" stroke="#6b4447" stroke-width="1.200"/>` +
      l.lantern(x - 38, y - 18, 5.5) +
      l.lantern(x - 24, y - 14, 5.5) +
      l.lantern(x - 10, y - 18, 5.5) +
      l.cat(x - 22, y + 16, 22, '#f6e3cf'),
  )
  ;[x, y] = k.bay(36, 312)
  k.hill(-1, y + 44, 130, 92, '#bf675a', g, strata)
  k.put(x, y, 38, l.blossom(x - 4, y, 86, '#ffe0d8', r) + l.rock(x + 32, y + 8, 22, '#a8605a'))
  ;[x, y] = k.bay(30, 962)
  k.hill(-1, y + 34, 120, 70, '#c8715f', g, strata)
  k.put(x, y, 34, l.blossom(x - 4, y, 66, '#ffd0cf', r) + l.tuft(x + 30, y + 8, 13, '#9a5a54', r))
  ;[x, y] = k.bay(192, 112)
  k.put(
    x,
    y,
    34,
    l.rock(x - 24, y, 34, '#a8605a') +
      l.rock(x + 8, y + 7, 22, '#b76d62') +
      l.crane(x + 30, y + 6, 38, { body: '#fff3ea' }),
  )
  k.strew(
    34,
    4,
    30,
    (a, b) =>
      t`<path d="M${a} ${b}q3 -4 7 0q-3 3 -7 0z" fill="#ffd9d3" transform="rotate(${r(0, 180)} ${a} ${b})"/><path d="M${a + 10} ${b + 5}q2 -3 5 0q-2 3 -5 0z" fill="#ffeae0" opacity=".8"/>`,
  )
  return k.svg(g)
}
/** 4. Ascent: a lake in soft rain; islets, reeds, boats, a fisherman. */
function lake() {
  const g = '#78B9BD'
  const k = new Tile(3, 43)
  const r = k.rnd
  rows(6, (y, i) =>
    k.ridge(y, { c: ['#6db1b8', '#71b5b7'][i % 2], ground: g, amp: 7, wide: 60, rim: 0.34, depth: 120, low: true }),
  )
  const islet = (x, y, w, c = '#6fa968') =>
    t`<path d="${l.lumps(x + w * 0.04, y + w * 0.1, w * 1.14, w * 0.34, 10, r)}" fill="#95cfd0" opacity=".7"/><path d="${l.lumps(x, y + w * 0.05, w * 1.02, w * 0.29, 11, r)}" fill="#ecdcaa"/><path d="${l.lumps(x, y - w * 0.03, w * 0.9, w * 0.24, 11, r, 0.85)}" fill="${dark(c, 0.12)}"/><path d="${l.lumps(x - w * 0.05, y - w * 0.07, w * 0.8, w * 0.19, 9, r, 0.7)}" fill="${c}"/><path d="${l.lumps(x - w * 0.3, y - w * 0.11, w * 0.4, w * 0.09, 6, r, 0.6)}" fill="${light(c, 0.3)}"/>`
  let [x, y] = k.bay(330, 520)
  k.put(
    x - 10,
    y,
    70,
    islet(x - 2, y, 72) +
      l.bonsai(x + 44, y - 6, 62, '#4b8a68', r, { flip: -1 }) +
      l.house(x - 10, y - 6, 52, { roof: '#3f6680' }) +
      l.tree(x - 54, y - 4, 44, '#5f9f62', r) +
      t`<path d="M${x - 34} ${y + 32}v-16M${x - 12} ${y + 36}v-18" stroke="#6f4f38" stroke-width="3.400"/><path d="M${x - 20} ${y + 6}l-28 18l8 7l32 -18z" fill="#b98a5c"/>` +
      l.boat(x - 72, y + 40, 48) +
      l.person(x - 76, y + 35, 32, { pose: 'fish', flip: -1 }),
  )
  ;[x, y] = k.bay(70, 680)
  k.put(x, y, 46, islet(x - 26, y, 62) + l.willow(x - 44, y - 6, 72, '#9cc878', r) + l.game(x + 2, y - 2, 26))
  ;[x, y] = k.bay(352, 120)
  k.put(
    x,
    y,
    42,
    islet(x + 18, y, 54) +
      l.pine(x + 4, y - 10, 76, '#3f7f6c') +
      l.pine(x + 28, y - 4, 58, '#4b8c72') +
      l.pine(x - 14, y, 44, '#4b8c72') +
      l.reeds(x - 40, y + 8, 34, '#4f8f74', r, 7),
  )
  ;[x, y] = k.bay(350, 880)
  k.put(
    x,
    y,
    42,
    l.boat(x - 6, y - 26, 60, { sail: '#fff1d6' }) +
      l.reeds(x + 26, y + 26, 40, '#4f8f74', r, 9) +
      l.crane(x - 4, y + 30, 44),
  )
  ;[x, y] = k.bay(36, 312)
  k.put(
    x,
    y,
    40,
    islet(x - 14, y, 56) + l.bonsai(x - 16, y - 6, 74, '#4b8a68', r) + l.rock(x + 22, y + 2, 22, '#8fa3a0'),
  )
  ;[x, y] = k.bay(30, 962)
  k.put(
    x,
    y,
    34,
    islet(x - 16, y, 44, '#7fb069') +
      l.tree(x - 12, y - 4, 56, '#6aa860', r) +
      l.reeds(x + 28, y + 8, 30, '#4f8f74', r, 6),
  )
  const lily = (a, b, s = 1) =>
    t`<ellipse cx="${a}" cy="${b}" rx="${11 * s}" ry="${4.4 * s}" fill="#5fa578"/><path d="M${a} ${b}l${11 * s} ${-2.4 * s}v${3.6 * s}z" fill="#78b9bd"/>`
  const lotus = (a, b) =>
    t`<path d="M${a - 6} ${b - 1}q-3 -6 1 -7q4 2 5 7q1 -5 5 -7q4 1 1 7q-6 4 -12 0z" fill="#f6a9b8"/><path d="M${a} ${b}q-4 -5 0 -11q4 6 0 11z" fill="#ffdbe0"/>`
  ;[x, y] = k.bay(192, 112)
  k.put(
    x,
    y,
    34,
    lily(x - 24, y) +
      lily(x + 2, y + 7, 1.2) +
      lily(x + 26, y - 3) +
      lily(x - 6, y - 8, 0.8) +
      lotus(x - 20, y - 2) +
      lotus(x + 8, y + 5) +
      duck(x + 36, y + 12, 14, 1, '#f3d9a0'),
  )
  k.strew(5, 12, 60, (a, b, i) => lily(a, b) + (i % 2 ? lotus(a - 3, b - 2) : lily(a + 15, b + 5, 0.7)))
  k.strew(34, 4, 28, (a, b, i) =>
    i % 2
      ? t`<ellipse cx="${a}" cy="${b}" rx="8" ry="2.800" fill="none" stroke="#c9ecec" stroke-width="1.200" opacity=".75"/><ellipse cx="${a}" cy="${b}" rx="3.400" ry="1.300" fill="none" stroke="#e9faf7" stroke-width="1"/>`
      : t`<path d="M${a - 10} ${b}h13M${a - 3} ${b + 4}h12" stroke="#b9e2e2" stroke-width="1.500" stroke-linecap="round" opacity=".8"/>`,
  )
  return k.svg(g)
}
/** 5. Breakthrough: tea on terraces, pickers with baskets, kites in the haze. */
function terraces() {
  const g = '#B8C987'
  const k = new Tile(4, 57)
  const r = k.rnd
  const tea = { furrows: 9, gap: 10.5, furrow: '#7b9c50', dots: 8.6 }
  rows(4, (y, i) =>
    k.ridge(y, {
      c: ['#a9bd74', '#b0c27c'][i % 2],
      ground: g,
      amp: 18,
      wide: 92,
      furrows: 4,
      gap: 12,
      furrow: '#89a85a',
      dots: 7.5,
      rim: 0.5,
    }),
  )
  const picker = (x, y, cloth, flip = 1) =>
    l.person(x, y, 33, { cloth }) +
    t`<path d="M${x + 8 * flip - 6} ${y - 6}h12l-2 -11h-8z" fill="#a87742"/><ellipse cx="${x + 8 * flip}" cy="${y - 17}" rx="5.400" ry="2.400" fill="#7fa34c"/>`
  let [x, y] = k.bay(330, 520)
  k.hill(1, y + 48, 205, 108, '#9db76a', g, tea)
  k.put(
    x - 6,
    y,
    56,
    l.bamboo(x + 44, y - 8, 88, '#7f9f4c', r, 6) +
      l.house(x - 8, y, 56, { roof: '#7b5f49', wall: '#faefd6' }) +
      picker(x - 62, y + 16, '#c2543f') +
      l.game(x + 26, y + 22, 27),
  )
  ;[x, y] = k.bay(70, 680)
  k.hill(-1, y + 48, 175, 96, '#a3bb6e', g, tea)
  k.put(
    x,
    y,
    46,
    l.tree(x - 40, y - 14, 82, '#7d9c4e', r) + picker(x + 4, y + 4, '#4b7aa0') + picker(x + 34, y + 16, '#d08a3a', -1),
  )
  const kite = (a, b, c, s = 1) =>
    t`<path d="M${a} ${b + 10 * s}q12 24 -6 48" fill="none" stroke="#fff" stroke-width="1" opacity=".85"/><path d="M${a} ${b - 20 * s}l${14 * s} ${12 * s}l${-14 * s} ${19 * s}l${-14 * s} ${-19 * s}z" fill="${c}"/><path d="M${a} ${b - 20 * s}l${14 * s} ${12 * s}h${-14 * s}zM${a} ${b + 11 * s}l${-14 * s} ${-19 * s}h${14 * s}z" fill="#fff2d6" opacity=".8"/><path d="M${a - 1} ${b + 24 * s}l-5 -3v6zM${a + 1} ${b + 25 * s}l5 -3v6z" fill="${c}"/>`
  ;[x, y] = k.bay(352, 120)
  k.hill(1, y + 48, 155, 84, '#a0b96c', g, tea)
  k.put(
    x,
    y,
    40,
    l.tree(x + 16, y - 8, 76, '#7d9c4e', r) +
      l.person(x - 24, y + 10, 28, { cloth: '#8d6bb0' }) +
      kite(x - 40, y - 40, '#d9573f'),
  )
  ;[x, y] = k.bay(350, 880)
  k.hill(1, y + 54, 175, 100, '#a7be72', g, tea)
  k.put(
    x,
    y,
    42,
    l.bamboo(x + 20, y - 6, 92, '#86a552', r, 6) +
      t`<path d="M${x - 46} ${y + 12}v-30M${x + 4} ${y + 12}v-30M${x - 48} ${y - 18}h54" stroke="#8a6a44" stroke-width="2.800" stroke-linecap="round"/>` +
      ['#f6efdc', '#e9b64a', '#6f9bb8', '#f6efdc']
        .map(
          (c, i) =>
            t`<path d="M${x - 43 + i * 12} ${y - 17}h10v18q-5 3 -10 0z" fill="${c}"/><path d="M${x - 36 + i * 12} ${y - 17}h3v18l-3 1z" fill="${dark(c, 0.15)}"/>`,
        )
        .join(''),
  )
  ;[x, y] = k.bay(36, 312)
  k.hill(-1, y + 48, 135, 88, '#9db76a', g, tea)
  k.put(x, y, 38, l.bamboo(x - 12, y, 94, '#7f9f4c', r, 7) + l.bush(x + 26, y + 8, 17, '#86a552', r))
  ;[x, y] = k.bay(30, 962)
  k.hill(-1, y + 38, 125, 66, '#a7be72', g, tea)
  k.put(x, y, 34, l.tree(x - 8, y, 70, '#8aa552', r) + l.cat(x + 26, y + 9, 20, '#6c6770'))
  ;[x, y] = k.bay(192, 112)
  k.put(
    x,
    y,
    30,
    kite(x + 6, y - 10, '#e9b64a', 0.9) + l.flowers(x - 20, y + 18, 26, 5, ['#fff', '#f7e28a'], r, 10, 1.9),
  )
  k.strew(22, 5, 38, (a, b, i) =>
    i % 2 ? l.tuft(a, b, 10, '#8aa557', r) : l.flowers(a, b, 9, 4, ['#fff', '#f7e28a'], r, 5, 1.7),
  )
  return k.svg(g)
}
/** 6. Mastery: old woods in the mist; a red gate, maples, a fox, fireflies. */
function woods() {
  const g = '#6D966E'
  const k = new Tile(5, 67)
  const r = k.rnd
  rows(6, (y, i) => {
    const c = ['#618b66', '#658f66'][i % 2]
    const f = k.ridge(y, { c, ground: g, amp: 13, wide: 66, rim: 0 })
    let d = ''
    for (let x = -8; x < W + 12; x += r(14, 24))
      d += t`<path d="M${x} ${f(x) - r(20, 42)}q3 14 10 ${r(22, 32)}v16h-20v-16q7 -10 10 -32z" fill="${c}"/>`
    k.add(y - 1, d, 70)
  })
  const wood = (x, y, list) =>
    list
      .map(([dx, dy, s, c]) =>
        c
          ? l.tree(x + dx, y + dy, s, c, r)
          : l.pine(x + dx, y + dy, s, ['#3f6f55', '#497a58', '#38664f'][Math.abs(Math.round(dx)) % 3]),
      )
      .join('')
  let [x, y] = k.bay(330, 520)
  k.hill(1, y + 44, 200, 84, '#557f5f', g)
  k.put(
    x - 6,
    y,
    56,
    wood(x, y, [
      [52, -30, 104],
      [26, -26, 84],
      [-66, -12, 66],
    ]) +
      l.house(x - 8, y, 92, { floors: 3, roof: '#a23b39', wide: 1.02 }) +
      wood(x, y, [[50, 2, 68, '#d4603f']]) +
      l.game(x - 36, y + 22, 27),
  )
  ;[x, y] = k.bay(70, 680)
  k.hill(-1, y + 40, 170, 76, '#5a8462', g)
  k.put(
    x,
    y,
    46,
    wood(x, y, [
      [-56, -20, 100],
      [-26, -24, 84],
    ]) +
      t`${l.shadow(x, y, 30)}<path d="M${x - 24} ${y}l3 -54M${x + 24} ${y}l-3 -54" stroke="#b83f38" stroke-width="6"/><path d="M${x + 26} ${y}l-3 -54" stroke="#8f2f33" stroke-width="2"/><path d="M${x - 29} ${y - 40}h58" stroke="#a33137" stroke-width="4.600"/><path d="M${x - 37} ${y - 58}q37 8 74 0l-2 8q-35 5 -70 0z" fill="#c4463c"/><path d="M${x - 38} ${y - 60}q38 8 76 0" fill="none" stroke="#3c3338" stroke-width="3.400"/>` +
      wood(x, y, [[46, 4, 62, '#c94a3c']]) +
      l.fox(x + 14, y + 18, 28),
  )
  ;[x, y] = k.bay(352, 120)
  k.hill(1, y + 40, 150, 70, '#557f5f', g)
  k.put(
    x,
    y,
    40,
    wood(x, y, [
      [22, -14, 110],
      [-8, -4, 86],
      [-32, 2, 58, '#d97b3f'],
      [10, 10, 60],
    ]),
  )
  ;[x, y] = k.bay(350, 880)
  k.hill(1, y + 50, 170, 80, '#5a8462', g)
  k.put(
    x,
    y,
    42,
    wood(x, y, [
      [28, -22, 112],
      [2, -12, 86],
    ]) +
      t`<path d="M${x - 44} ${y + 8}h20l-4 -8h-12zM${x - 38} ${y}h8v-18h-8z" fill="#9c9a96"/><path d="M${x - 43} ${y - 34}h18v16h-18z" fill="#b9b6ae"/><path d="M${x - 39} ${y - 31}h10v10h-10z" fill="#ffd27a"/><path d="M${x - 50} ${y - 32}q16 -4 16 -15q0 11 16 15z" fill="#85837f"/><circle cx="${x - 34}" cy="${y - 26}" r="22" fill="#ffd27a" opacity=".16"/>` +
      wood(x, y, [[-2, 12, 56, '#c94a3c']]),
  )
  ;[x, y] = k.bay(36, 312)
  k.hill(-1, y + 44, 130, 74, '#557f5f', g)
  k.put(
    x,
    y,
    38,
    wood(x, y, [
      [-24, -12, 104],
      [4, -6, 88],
      [30, 6, 58, '#d4603f'],
    ]) + l.bush(x - 14, y + 12, 17, '#4d7d57', r),
  )
  ;[x, y] = k.bay(30, 962)
  k.hill(-1, y + 34, 120, 56, '#5a8462', g)
  k.put(
    x,
    y,
    34,
    wood(x, y, [
      [-16, -6, 84],
      [10, 2, 62],
    ]) + l.tuft(x + 34, y + 8, 13, '#8fb07a', r),
  )
  ;[x, y] = k.bay(192, 112)
  k.put(
    x,
    y,
    34,
    t`<ellipse cx="${x}" cy="${y + 2}" rx="46" ry="13" fill="#55805c"/><ellipse cx="${x}" cy="${y + 3}" rx="41" ry="10.500" fill="#87b7ae"/><path d="M${x - 26} ${y + 2}h14M${x + 8} ${y + 7}h12" stroke="#d5ece0" stroke-width="1.500" stroke-linecap="round"/>` +
      l.bridge(x, y + 6, 74, '#b83f38'),
  )
  k.strew(12, 8, 50, (a, b, i) => (i % 2 ? l.bush(a, b, 13, '#4d7d57', r) : l.tuft(a, b, 12, '#8fb07a', r)))
  k.strew(
    22,
    4,
    36,
    (a, b) =>
      t`<circle cx="${a}" cy="${b}" r="5" fill="#ffe9a0" opacity=".22"/><circle cx="${a}" cy="${b}" r="1.700" fill="#fff3bf"/>`,
  )
  return k.svg(g)
}
/** 7. Enlightenment: peaks in a sea of clouds, cranes, a hermit's house. The sky itself stays clear. */
function clouds() {
  const k = new Tile(6, 79)
  const r = k.rnd
  rows(6, (y) => {
    const layer = (dy, min, max, o) => {
      let p = t`M-30 ${y + dy}`
      for (let x = -30; x < W + 30; ) {
        const w = r(min, max)
        p += t`a${w * 0.56} ${w * 0.46} 0 0 1 ${w} ${r(-4, 4)}`
        x += w
      }
      return t`<path d="${p}V${y + 96}q-70 12 -140 0t-160 4t-170 -2z" fill="#ffffff" opacity="${o}"/>`
    }
    k.add(y, layer(0, 34, 74, 0.13) + layer(22, 28, 62, 0.12) + layer(46, 24, 52, 0.1), 120)
  })
  const peak = (x, y, w, h, c = '#5b7b9c') => {
    const line = t`M${x - w} ${y}Q${x - w * 0.56} ${y - h * 0.46} ${x - w * 0.4} ${y - h * 0.8}Q${x - w * 0.28} ${y - h * 1.04} ${x} ${y - h}Q${x + w * 0.3} ${y - h * 0.98} ${x + w * 0.42} ${y - h * 0.72}Q${x + w * 0.6} ${y - h * 0.36} ${x + w} ${y}Z`
    return t`<path d="${line}" fill="${c}"/><path d="M${x + w * 0.1} ${y - h}Q${x + w * 0.32} ${y - h * 0.96} ${x + w * 0.42} ${y - h * 0.72}Q${x + w * 0.6} ${y - h * 0.36} ${x + w} ${y}H${x + w * 0.1}Q${x + w * 0.3} ${y - h * 0.4} ${x + w * 0.06} ${y - h * 0.7}Z" fill="${dark(c, 0.26)}"/><path d="M${x - w * 0.62} ${y - h * 0.4}l${w * 0.16} ${-h * 0.12}M${x - w * 0.3} ${y - h * 0.3}l${w * 0.12} ${-h * 0.2}" stroke="${light(c, 0.45)}" stroke-width="3" stroke-linecap="round"/><path d="M${x - w * 0.42} ${y - h * 0.74}Q${x - w * 0.3} ${y - h * 1.05} ${x} ${y - h * 1.01}Q${x + w * 0.32} ${y - h} ${x + w * 0.44} ${y - h * 0.7}Q${x + w * 0.2} ${y - h * 0.86} ${x} ${y - h * 0.78}T${x - w * 0.42} ${y - h * 0.74}Z" fill="#9dc0a8"/>`
  }
  const puffs = (x, y, w) =>
    l.cloud(x - w * 0.4, y + 6, w * 0.9, '#eef4fa', 1) +
    l.cloud(x + w * 0.42, y + 10, w * 0.8, '#f7fafd', 1) +
    l.cloud(x, y + 17, w, '#ffffff', 1)
  let [x, y] = k.bay(330, 520)
  k.put(
    x - 6,
    y,
    60,
    peak(x, y + 50, 82, 92) +
      l.bonsai(x + 30, y - 30, 54, '#5c9080', r) +
      l.house(x - 12, y - 32, 46, { roof: '#2f4d86' }) +
      puffs(x, y + 48, 100),
  )
  ;[x, y] = k.bay(70, 680)
  k.put(
    x,
    y,
    46,
    peak(x - 16, y + 40, 76, 70) +
      l.game(x - 10, y - 18, 27) +
      l.bonsai(x - 44, y - 8, 62, '#548a7c', r) +
      puffs(x - 12, y + 40, 92),
  )
  ;[x, y] = k.bay(352, 120)
  k.put(
    x,
    y,
    42,
    peak(x + 10, y + 40, 54, 96, '#6686a5') +
      l.bonsai(x + 10, y - 52, 44, '#548a7c', r, { flip: -1 }) +
      puffs(x + 6, y + 40, 74),
  )
  ;[x, y] = k.bay(350, 880)
  k.put(
    x,
    y,
    42,
    l.crane(x - 26, y - 48, 60, { fly: true }) +
      l.crane(x + 14, y - 20, 44, { fly: true }) +
      peak(x + 16, y + 56, 60, 60) +
      puffs(x + 6, y + 54, 84),
  )
  ;[x, y] = k.bay(36, 312)
  k.put(
    x,
    y,
    40,
    peak(x - 6, y + 40, 56, 92, '#6686a5') +
      l.pine(x - 16, y - 42, 40, '#4f8578') +
      l.pine(x + 4, y - 44, 30, '#5c9080') +
      puffs(x, y + 40, 76),
  )
  ;[x, y] = k.bay(30, 962)
  k.put(x, y, 34, peak(x - 8, y + 30, 46, 58) + l.bonsai(x - 6, y - 20, 40, '#548a7c', r) + puffs(x, y + 30, 62))
  ;[x, y] = k.bay(192, 112)
  k.put(x, y, 34, l.crane(x + 4, y - 10, 54, { fly: true, flip: -1 }) + l.cloud(x - 30, y + 20, 60, '#ffffff', 0.75))
  k.strew(8, 14, 60, (a, b) => l.cloud(a, b, r(34, 54), '#ffffff', 0.6))
  return k.svg()
}
/** 8. Summit: snow under the stars, a hut with a light, a hare. The night itself stays clear. */
function summit() {
  const k = new Tile(7, 83, -22)
  const r = k.rnd
  const range = (y, o) => {
    const p = [[-24, y + 10]]
    for (let x = 6; x < W + 40; x += r(34, 62)) p.push([x, y + (p.length % 2 ? -r(20, 48) : r(2, 18))])
    const top = p.map(([a, b], j) => (j ? 'L' : 'M') + t`${a} ${b}`).join('')
    let d = t`<path d="${top}V${y + 84}q-100 16 -200 0t-230 6z" fill="#f4f8ff" opacity="${o}"/><path d="${top}V${y + 44}q-100 14 -200 0t-230 6z" fill="#f4f8ff" opacity="${o}"/>`
    p.forEach(([a, b], j) => {
      const n = p[j + 1]
      if (n && n[1] > b)
        d += t`<path d="M${a} ${b}L${n[0]} ${n[1]}L${a + 5} ${b + 40}L${a + 9} ${b + 17}Z" fill="#3d5586" opacity=".3"/>`
    })
    return d
  }
  rows(5, (y) => k.add(y, range(y, 0.2), 110))
  const drift = (x, y, w, h = w * 0.3) =>
    t`<path d="M${x - w} ${y + 4}Q${x - w * 0.6} ${y - h} ${x - w * 0.1} ${y - h * 0.9}T${x + w} ${y + 4}Q${x} ${y + h * 0.5} ${x - w} ${y + 4}Z" fill="#b9c8e4"/><path d="M${x - w} ${y + 3}Q${x - w * 0.6} ${y - h * 1.04} ${x - w * 0.1} ${y - h * 0.94}T${x + w * 0.86} ${y}Q${x} ${y + h * 0.24} ${x - w} ${y + 3}Z" fill="#fbfdff"/>`
  const fir = (x, y, s, i = 0) => l.pine(x, y, s, ['#4b6a8e', '#56779a'][i % 2], { snow: '#f7fbff' })
  let [x, y] = k.bay(330, 520)
  k.put(
    x - 6,
    y,
    60,
    fir(x + 50, y - 14, 92) +
      fir(x + 24, y - 12, 70, 1) +
      drift(x + 4, y + 10, 86, 26) +
      l.house(x - 14, y, 54, { snow: '#fbfdff', roof: '#4a5878', wall: '#c99f78' }) +
      t`<path d="M${x + 2} ${y - 56}q7 -10 0 -20t3 -20" fill="none" stroke="#fff" stroke-width="5" stroke-linecap="round" opacity=".5"/><path d="M${x - 34} ${y + 2}l-12 12h20l8 -12z" fill="#ffd98c" opacity=".7"/>` +
      fir(x - 66, y + 8, 56, 1),
  )
  ;[x, y] = k.bay(70, 680)
  k.put(
    x,
    y,
    46,
    fir(x - 52, y - 14, 94, 1) +
      fir(x - 26, y - 10, 68) +
      drift(x - 6, y + 14, 72, 22) +
      l.game(x + 4, y + 10, 27) +
      l.hare(x + 50, y + 14, 25),
  )
  ;[x, y] = k.bay(352, 120)
  k.put(
    x,
    y,
    42,
    drift(x, y + 8, 56, 20) +
      t`<path d="M${x - 38} ${y + 2}v-52M${x + 30} ${y + 2}v-56" stroke="#6b5346" stroke-width="3.200" stroke-linecap="round"/><path d="M${x - 38} ${y - 49}q34 20 68 -4" fill="none" stroke="#f3ead8" stroke-width="1.300"/>${[
        '#d9573f',
        '#f0c14e',
        '#5f9f78',
        '#4b7ab8',
        '#fdf8ea',
      ]
        .map((c, i) => {
          const q = (i + 0.5) / 5
          const yy = y - 49 - 4 * q + 40 * q * (1 - q)
          return t`<path d="M${x - 38 + 68 * q - 5.5} ${yy}h11l-1.500 13l-4 -3l-4 3z" fill="${c}"/>`
        })
        .join('')}`,
  )
  ;[x, y] = k.bay(350, 880)
  k.put(
    x,
    y,
    42,
    fir(x + 28, y - 18, 104) + fir(x + 2, y - 8, 78, 1) + drift(x + 6, y + 12, 62, 22) + fir(x - 28, y + 10, 54),
  )
  ;[x, y] = k.bay(36, 312)
  k.put(
    x,
    y,
    40,
    fir(x - 22, y - 8, 98) + drift(x, y + 10, 50, 18) + l.rock(x + 20, y + 8, 32, '#7183a4', { cap: '#ffffff' }),
  )
  ;[x, y] = k.bay(30, 962)
  k.put(x, y, 34, fir(x - 14, y - 4, 78, 1) + fir(x + 10, y + 4, 56) + drift(x, y + 12, 44, 13))
  ;[x, y] = k.bay(192, 112)
  k.put(
    x,
    y,
    34,
    drift(x, y + 4, 46, 15) +
      t`<path d="M${x - 4} ${y}l4 -22l8 22" fill="none" stroke="#6b5346" stroke-width="2.600" stroke-linecap="round"/><path d="M${x - 12} ${y - 16}l26 -13l4 7l-26 13z" fill="#c58a3c"/><path d="M${x + 12} ${y - 29}l6 -3l5 10l-6 3z" fill="#e9b64a"/>` +
      l.person(x - 20, y + 1, 32, { cloth: '#a33137', hat: '#6a4a5c' }),
  )
  k.strew(
    50,
    3,
    22,
    (a, b, i) =>
      t`<circle cx="${a}" cy="${b}" r="${[1.3, 2.1, 1.6][i % 3]}" fill="#ffffff" opacity="${[0.95, 0.75, 0.55][i % 3]}"/>`,
  )
  return k.svg()
}
export const bands = [valley, meadows, dawn, lake, terraces, woods, clouds, summit]
