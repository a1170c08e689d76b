import './problem-board.css'
import { memo, useMemo, useRef, useState } from 'react'
import type { BoardPoint, Move, StoneColor } from '#core/go/stone.ts'
import type { Problem } from '#core/problems/problem.ts'
import { useBoardAppearance } from '#ui/board/appearance.ts'
import type { BoardEffect, BoardMark } from '#ui/board/board-view.tsx'
import type { MovePlacement } from '#ui/board/move-placement.ts'
import { PlayableBoard } from '#ui/board/playable-board.tsx'
import { cropExtent } from '#ui/board/shape/extent.ts'
import { useBox } from '#ui/board/shape/use-box.ts'
import { problemRegion, turnsToFront, withStarPoint } from './problem-region.ts'

export interface ProblemBoardProps {
  readonly dataKey: string
  readonly problem: Problem
  readonly stones: readonly Move[]
  readonly lastMove?: BoardPoint | undefined
  readonly marks?: readonly BoardMark[]
  readonly effects?: readonly BoardEffect[]
  /** Another key plays the effects again. */
  readonly effectKey?: string
  /** Null while nobody may play. */
  readonly toPlay: StoneColor | null
  readonly onPlay: (column: number, row: number) => void
  /** Chooses and confirms moves, in place of `onPlay`. */
  readonly placement?: MovePlacement | undefined
  /** The player's own turns of the board, clockwise. */
  readonly quarterTurns?: number
  /** Shows a star point in any case, and coordinates, so that one knows where on the board this lies. */
  readonly keepStarPoint?: boolean
}

/** The board of a problem, close to what it is about. It fills the room it is given; a new problem fades in over the old one. */
export function ProblemBoard({ dataKey, ...props }: ProblemBoardProps) {
  const { id } = props.problem
  const [current, setCurrent] = useState(id)
  const [leaving, setLeaving] = useState<string>()
  if (id !== current) {
    setLeaving(current)
    setCurrent(id)
  }
  const layers = leaving === undefined || leaving === id ? [id] : [leaving, id]
  return (
    <div data-key={dataKey} className="problem-stage relative size-full overflow-clip">
      {layers.map((layer) => {
        const isLeaving = layer !== id
        const gone = ({ target, currentTarget }: { target: EventTarget; currentTarget: EventTarget }) =>
          target === currentTarget && setLeaving(undefined)
        return (
          <div
            key={layer}
            data-problem={layer}
            data-leaving={isLeaving || undefined}
            onAnimationEnd={isLeaving ? gone : undefined}
          >
            <Stage key={props.quarterTurns} {...props} isLeaving={isLeaving} />
          </div>
        )
      })}
    </div>
  )
}

type StageProps = Omit<ProblemBoardProps, 'dataKey'> & { readonly isLeaving: boolean }

/** What the rules forbid is a wrong answer. */
const anywhere = () => undefined

/** What leaves stays as it last was. */
const Stage = memo(
  function Stage({ problem, effects, effectKey, quarterTurns = 0, keepStarPoint, ...board }: StageProps) {
    const { board3d, showCoordinates } = useBoardAppearance()
    const { boardSize: size } = problem
    const place = useRef<HTMLDivElement>(null)
    const box = useBox(place)
    // On half a screen a tilted board would be too small for a finger.
    const tilted = board3d && !(box.height > 0 && box.height < 200)
    const region = useMemo(() => problemRegion(problem, tilted), [problem, tilted])
    const shown = region && keepStarPoint ? withStarPoint(region, size) : region
    const edge = showCoordinates ? 0.85 / (size + 0.7) : 0.65 / (size + 0.3)
    const { left, right } = cropExtent(size, shown ?? null, 0)
    // The large stones of a cut board would lie on its coordinates.
    const flatEdge = keepStarPoint && showCoordinates ? 1.1 / (right - left + 2.2) : 0.065
    return (
      <div ref={place} className="problem-lies">
        <div className={tilted ? 'size-full' : 'flat'}>
          <PlayableBoard
            boardSize={size}
            stones={board.stones}
            lastMove={board.lastMove ?? null}
            marks={board.marks ?? []}
            layers={effects ?? []}
            layersKey={effectKey ?? ''}
            toPlay={board.toPlay}
            refusalAt={anywhere}
            {...(board.placement ? { placement: board.placement } : { onPlay: board.onPlay })}
            cropRegion={shown ?? null}
            cropMargin={0}
            quarterTurns={quarterTurns + (tilted ? turnsToFront(region, size, box, edge) : 0)}
            paddingFraction={tilted && size > 1 ? edge : flatEdge}
            perspective={tilted}
            perspectiveCamera
            fill={tilted}
            showCropEdges={keepStarPoint}
            coordinatesWhenCropped={keepStarPoint}
            starPointsWhenCropped
            extendGridToEdges
            placementAnimation="none"
            removalAnimation="shrink"
          />
        </div>
      </div>
    )
  },
  (_, next) => next.isLeaving,
)
