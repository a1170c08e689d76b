import { clamp } from '#core/clamp.ts'

/** Some groups in a row that lie in one landscape. */
export interface LadderSection {
  readonly index: number
  readonly first: number
  readonly last: number
}

/** At most ten sections, all of the same size but for the last. */
export function sectionsOf(count: number): readonly LadderSection[] {
  const size = Math.max(1, Math.ceil(count / 10))
  return Array.from({ length: Math.ceil(count / size) }, (_, index) => ({
    index,
    first: size * index + 1,
    last: Math.min(count, size * (index + 1)),
  }))
}

export function sectionOf(group: number, count: number): number {
  return Math.floor((clamp(group, 1, Math.max(1, count)) - 1) / Math.max(1, Math.ceil(count / 10)))
}

export interface MapPoint {
  readonly x: number
  readonly y: number
}

export interface MapNode extends MapPoint {
  readonly groupNo: number
}

/** The ground of one section. */
export interface MapBand {
  readonly top: number
  readonly height: number
}

export interface LadderMapLayout {
  readonly width: number
  readonly height: number
  readonly nodes: readonly MapNode[]
  /** Section by section, from the foot of the map up. */
  readonly bands: readonly MapBand[]
}

/** Where the way turns, on a drawing 625 wide and 850 high: it repeats after twelve groups. */
const turns: readonly (readonly [x: number, y: number])[] = [
  [456, 820],
  [284, 725],
  [91, 634],
  [286, 565],
  [505, 505],
  [352, 428],
  [178, 428],
  [103, 345],
  [259, 260],
  [435, 260],
  [364, 132],
  [198, 132],
]
const drawingWidth = 625
/** How far the thirteenth group stands above the first. */
const cycleHeight = 1640

/** Group 1 stands at the foot, the last one at the top. */
export function layLadderMap(
  count: number,
  room: { readonly width: number; readonly height: number },
): LadderMapLayout {
  const width = Math.max(room.width, 360)
  const drawn = clamp(width, 360, 690)
  const scale = drawn / drawingWidth
  const left = (width - drawn) / 2
  const rise = (index: number) => Math.floor(index / 12) * cycleHeight + (850 - turns[index % 12]![1]) * 2
  const height = Math.max(room.height, 520, rise(Math.max(0, count - 1)) * scale + 384)
  const nodes = Array.from({ length: count }, (_, index) => ({
    groupNo: index + 1,
    x: left + turns[index % 12]![0] * scale,
    y: height - 288 - rise(index) * scale,
  }))
  return { width, height, nodes, bands: layBands(nodes, height) }
}

/** The group that is nearest to a height of the map. */
export const groupAt = ({ nodes }: LadderMapLayout, y: number): number =>
  nodes.reduce((best, node) => (Math.abs(node.y - y) < Math.abs(best.y - y) ? node : best)).groupNo

function layBands(nodes: readonly MapNode[], height: number): readonly MapBand[] {
  const sections = sectionsOf(nodes.length)
  let bottom = height
  return sections.map(({ last }) => {
    const next = nodes[last]
    const top = next ? (nodes[last - 1]!.y + next.y) / 2 : 0
    const band = { top, height: Math.max(1, bottom - top) }
    bottom = top
    return band
  })
}

/** The way to each of these places from the one before it, as parts of an SVG path; straight on, winding and with a corner in turn. */
export function wayAlong(places: readonly MapPoint[]): readonly string[] {
  return places.slice(1).map((to, index) => {
    const from = places[index]!
    const dx = to.x - from.x
    const dy = to.y - from.y
    const length = Math.max(1, Math.hypot(dx, dy))
    const side = index % 2 === 0 ? 1 : -1
    const end = `${point(to.x, to.y)}`
    if (index % 3 === 1) return `L${end}`
    if (index % 3 === 2) {
      const aside = -side * Math.min(42, 0.18 * length)
      return `L${point(from.x + 0.5 * dx + aside, from.y + 0.58 * dy)}L${end}`
    }
    const bend = (side * Math.min(54, 0.16 * length)) / length
    const first = point(from.x + 0.42 * dx - dy * bend, from.y + 0.18 * dy + dx * bend)
    const second = point(to.x - 0.42 * dx + dy * bend, to.y - 0.18 * dy - dx * bend)
    return `C${first} ${second} ${end}`
  })
}

export const point = (x: number, y: number) => `${Math.round(x * 10) / 10} ${Math.round(y * 10) / 10}`

export type JumpStrategy = 'direct' | 'fade' | 'scroll'

/** How to get from one section to another: one walks next door, and is carried farther than that. */
export function jumpBetween(from: number, to: number, wantsCalm: boolean): JumpStrategy {
  if (wantsCalm) return 'direct'
  return Math.abs(from - to) > 1 ? 'fade' : 'scroll'
}
