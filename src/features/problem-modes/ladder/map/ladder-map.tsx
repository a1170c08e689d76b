import { clamp } from '#core/clamp.ts'
import './ladder-map.css'
import { type CSSProperties, memo, type RefObject, useMemo, useState } from 'react'
import { useTexts } from '#ui/texts.ts'
import type { LadderOverview } from '../ladder-service.ts'
import { groupStateOf } from '../standing.ts'
import { type LadderMapLayout, type LadderSection, type MapNode, point, sectionsOf, wayAlong } from './layout.ts'
import { colorsOf, type LadderScene, scenes } from './scenes.ts'

export interface LadderMapProps {
  readonly overview: LadderOverview
  readonly layout: LadderMapLayout
  readonly scroller: RefObject<HTMLDivElement | null>
  /** Out of sight while one is carried to another place. */
  readonly isAway: boolean
  readonly onTap: (groupNo: number) => void
}

/** The whole mountain with its way. It scrolls by itself: nothing here runs while it does. */
export function LadderMap({ overview, layout, scroller, isAway, onTap }: LadderMapProps) {
  const { width, height } = layout
  const sections = useMemo(() => sectionsOf(overview.totalGroups), [overview.totalGroups])
  return (
    <div ref={scroller} className="ladder-scroller" data-key="ladder.map.scroll" data-away={isAway || undefined}>
      <div className="ladder-land" style={{ width, height }}>
        <Landscape layout={layout} />
        {sections.map((section) => (
          <Way key={section.index} section={section} layout={layout} reached={overview.highestPassed + 1} />
        ))}
        {sections.map((section) => (
          <Groups key={section.index} section={section} nodes={layout.nodes} overview={overview} onTap={onTap} />
        ))}
        <Names sections={sections} layout={layout} />
      </div>
    </div>
  )
}

const style = (values: Readonly<Record<string, string | number>>) => values as CSSProperties

/** A threshold is so high on a phone; where the pictures are larger it grows with them, or it would cut trees. */
const thresholdHeight = (drawn: number) => 480 * Math.max(1, drawn / 690)

const Landscape = memo(function Landscape({ layout: { width, bands } }: { layout: LadderMapLayout }) {
  const drawn = clamp(width, 360, 1400)
  const aside = (side: string) => drawn < width && <i key={side} data-mirrored />
  const pictures = [aside('left'), <i key="middle" />, aside('right')]
  const ground = (scene: LadderScene, picture: string) =>
    ({ '--drawn': `${drawn}px`, '--ground': scene.ground, '--picture': `url("${picture}")` }) as const
  return (
    <>
      {bands.map(({ top, height }, index) => {
        const scene = scenes[index]!
        return (
          <div key={scene.name} className="ladder-band" style={style({ top, height, ...ground(scene, scene.picture) })}>
            {pictures}
          </div>
        )
      })}
      {bands.slice(0, -1).map(({ top }, index) => {
        const scene = scenes[index]!
        const look = { ...ground(scene, scene.threshold ?? ''), '--above': scenes[index + 1]!.ground }
        const height = thresholdHeight(drawn)
        return (
          <div key={scene.name} className="ladder-threshold" style={style({ top: top - height / 2, height, ...look })}>
            {pictures}
          </div>
        )
      })}
      <div className="ladder-night" />
    </>
  )
})

interface SectionProps {
  readonly section: LadderSection
  readonly layout: LadderMapLayout
}

/** The way through one section, from the last group before it on: as far as it was walked, and what lies ahead. */
const Way = memo(function Way({ section, layout, reached }: SectionProps & { reached: number }) {
  const { nodes, width } = layout
  const places = nodes.slice(Math.max(0, section.first - 2), section.last)
  const steps = wayAlong(places)
  const walked = clamp(reached - (places[0]?.groupNo ?? 0), 0, steps.length)
  // A step that was won since the map was opened is walked before the player's eyes.
  const [walkedAtFirst] = useState(walked)
  const behind = walked > walkedAtFirst ? walked - 1 : walked
  const top = places.at(-1)?.y ?? 0
  const height = (places[0]?.y ?? 0) - top
  const { wayEdge, way, aheadEdge, ahead } = scenes[section.index]!.palette
  const from = (start: number, end: number) => {
    const { x, y } = places[start] ?? { x: 0, y: 0 }
    return end > start ? `M${point(x, y)}${steps.slice(start, end).join('')}` : undefined
  }
  return (
    <svg
      aria-hidden
      className="ladder-way"
      style={{ top }}
      width={width}
      height={height}
      viewBox={`0 ${top} ${width} ${height}`}
    >
      <Strokes line={from(behind, steps.length)} edge={aheadEdge} surface={ahead} />
      <Strokes line={from(0, behind)} edge={wayEdge} surface={way} />
      <Strokes key={walked} line={from(behind, walked)} edge={wayEdge} surface={way} isNew />
    </svg>
  )
})

interface StrokesProps {
  readonly line: string | undefined
  readonly edge: string
  readonly surface: string
  readonly isNew?: boolean
}

const Strokes = ({ line, edge, surface, isNew }: StrokesProps) =>
  line && (
    <g className={isNew ? 'ladder-step' : undefined}>
      <path d={line} stroke={edge} strokeWidth={15} pathLength={1} />
      <path d={line} stroke={surface} strokeWidth={7} pathLength={1} />
    </g>
  )

const sizeOf = (groupNo: number) => (groupNo < 100 ? 22 : groupNo < 1000 ? 16 : 13)

/** A current group shines a little beyond its disc. */
const margin = 60

interface GroupsProps {
  readonly section: LadderSection
  readonly nodes: readonly MapNode[]
  readonly overview: LadderOverview
  readonly onTap: (groupNo: number) => void
}

const Groups = memo(function Groups({ section, nodes, overview, onTap }: GroupsProps) {
  const texts = useTexts()
  const own = nodes.slice(section.first - 1, section.last)
  const top = own.at(-1)!.y - margin
  const height = own[0]!.y + margin - top
  const { palette } = scenes[section.index]!
  return (
    <div className="ladder-nodes" style={style({ top, height, ...colorsOf(palette) })}>
      {own.map(({ groupNo, x, y }) => {
        const state = groupStateOf(groupNo, overview)
        const name = texts.groupX(groupNo)
        const label = {
          completed: `${name}, ${texts.groupCleared}`,
          current: `${name}, ${texts.currentGroup}`,
          locked: name,
        }
        return (
          <button
            key={groupNo}
            type="button"
            className="ladder-node"
            data-key={`ladder.node.${groupNo}`}
            data-state={state}
            aria-label={label[state]}
            aria-disabled={state === 'locked'}
            style={style({ left: x, top: y - top, '--size': `${sizeOf(groupNo)}px` })}
            onClick={() => onTap(groupNo)}
          >
            {state === 'current' && <i data-key="ladder.current-node.halo" className="ladder-halo" />}
            <span data-key={state === 'current' ? 'ladder.current-node.body' : undefined}>{groupNo}</span>
          </button>
        )
      })}
    </div>
  )
})

const Names = memo(function Names({
  sections,
  layout,
}: {
  sections: readonly LadderSection[]
  layout: LadderMapLayout
}) {
  const texts = useTexts()
  return sections.map(({ index, first, last }) => {
    const { top, height } = layout.bands[index]!
    const { name, palette } = scenes[index]!
    return (
      <div key={name} className="ladder-place" style={style({ top, height, ...colorsOf(palette) })}>
        <span>
          {texts[name]}
          <small>{first === last ? first : `${first}–${last}`}</small>
        </span>
      </div>
    )
  })
})
