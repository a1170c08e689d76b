import { useState } from 'react'
import { BoardPosition } from '#core/go/board-position.ts'
import { type Move, opponentOf } from '#core/go/stone.ts'
import { BoardAppearanceScope, defaultBoardAppearance } from '#ui/board/appearance.ts'
import { BoardView, type BoardViewProps } from '#ui/board/board-view.tsx'
import type { BoardEffect } from '#ui/board/painting/effect.ts'
import { boardThemes, stoneStyles } from '#ui/board/painting/style.ts'
import { ChoiceChips, FilterChips } from '#ui/kit/fields/choice.tsx'
import { Stage } from './stage.tsx'

// A quiet middle game of 19 lines; smaller boards take what lies on them.
const opening = `
Q16 D4 Q4 D16 F17 C14 R14 O3 R6 F3 K4 C10 K16 O17 R17 N15 P15 O14 P14 O13 M17 O16 P17 L15 K15 L14 K14 L13 C6 F4 C8 D9
C12 D13 B13 C13 E17 D17 E16 D15 H3 M3 L3 M4 L5 P5 Q5 P4 M5 N5 N6 O6 O7 P6 P7 Q6 Q7 R5 R4 S5 S6 S4 R3 S3 R2 H15 G14 H13
C5 D5 C4 D6 D7 E7 D8 E8 C3 D3 C2 D2 E9 F9 E10 F10 K12 L11 J10 H11 J11`
  .trim()
  .split(/\s+/)
  .map((text) => ({ column: 'ABCDEFGHJKLMNOPQRST'.indexOf(text[0]!), line: Number(text.slice(1)) }))

function playedPosition(size: number): { position: BoardPosition; moves: Move[] } {
  const position = new BoardPosition(size)
  const moves: Move[] = []
  for (const { column, line } of opening) {
    const move: Move = { column, row: size - line, color: moves.length % 2 ? 'white' : 'black' }
    if (position.tryPlayStone(move.column, move.row, move.color).captured) moves.push(move)
  }
  return { position, moves }
}

/** Stripes with a few points left to play on: the most that a board has to draw. */
function fullPosition(size: number): { position: BoardPosition; moves: Move[] } {
  const stones: Move[] = []
  for (let row = 0; row < size; row++) {
    for (let column = 0; column < size; column++) {
      if (column % 6 === 3 && row % 3 === 0) continue
      stones.push({ column, row, color: column % 4 < 2 ? 'black' : 'white' })
    }
  }
  return { position: new BoardPosition(size, { stones }), moves: [] }
}

const positions: Record<string, typeof playedPosition> = { played: playedPosition, full: fullPosition }
const makePosition = positions[new URLSearchParams(location.search).get('position') ?? 'played']!

const effectKinds = [
  'none',
  'point-pulse',
  'area-glow',
  'board-shake',
  'celebrate-small',
  'path-trace',
  'stone-wobble',
  'capture-burst',
]

const motions = ['current', 'pop', 'drop', 'soft', 'shrink', 'burst']

const extraNames = [
  'coordinates',
  'crop',
  'edges',
  'grid',
  'stars',
  'marks',
  'numbers',
  'territory',
  'dead',
  'ghost',
  'preview',
  'pending',
  'zoom',
  'raised',
  'pulse',
  'empty',
]

const region = { top: 9, left: 9, bottom: 18, right: 18 }

function effectOf(kind: string): BoardEffect {
  return {
    id: kind,
    kind,
    target: 'explicit',
    points: [
      { column: 3, row: 3 },
      { column: 2, row: 5 },
      { column: 6, row: 6 },
    ],
    region: { top: 1, left: 1, bottom: 5, right: 6 },
    delayMs: 0,
    durationMs: 900,
    repeat: 3,
    tone: 'warning',
    intensity: 'normal',
  }
}

const asked = new URLSearchParams(location.search)
const ask = (name: string, fallback: string) => asked.get(name) ?? fallback

/** Every look of the board, to play on. The address can ask for one: "?board&size=9&texture=galaxy&view=flat". */
export default function BoardPage() {
  const [size, setSize] = useState(Number(ask('size', '19')))
  const [texture, setTexture] = useState(ask('texture', 'wood'))
  const [stones, setStones] = useState(ask('stones', 'gradient'))
  const [view, setView] = useState(ask('view', 'tilted'))
  const [extras, setExtras] = useState(ask('extras', '').split(','))
  const [turns, setTurns] = useState(Number(ask('turns', '0')))
  const [animation, setAnimation] = useState(ask('animation', 'current'))
  const [effect, setEffect] = useState(ask('effect', 'none'))
  const [{ position, moves }, setGame] = useState(() => makePosition(size))
  const [, played] = useState(0)
  const [tapped, setTapped] = useState('')
  const [tappedAt, setTappedAt] = useState('')

  const has = (extra: string) => extras.includes(extra)
  const play = (column: number, row: number) => {
    setTapped(`${column},${row}`)
    const color = moves.length ? opponentOf(moves.at(-1)!.color) : 'black'
    if (!position.tryPlayStone(column, row, color).captured) return
    moves.push({ column, row, color })
    played(moves.length)
  }

  const cropped = view === 'camera' || has('crop')
  const more: Partial<BoardViewProps> = {
    marks: has('marks')
      ? (['circle', 'cross', 'square', 'triangle', 'ring', 'label', 'label'] as const).flatMap((type, index) => [
          { type, column: index + 1, row: 4, label: 'A' },
          { type, column: index + 1, row: size - 4, label: '12', color: index > 5 ? '#1d4ed8' : undefined },
        ])
      : undefined,
    moveNumbers: has('numbers')
      ? new Map(moves.map((move, index) => [`${move.column},${move.row}`, index + 1]))
      : undefined,
    territory: has('territory')
      ? [0, 1, 2, 3, 4, 5].map((index) => ({ column: index, row: 0, color: index < 3 ? 'black' : 'white' }) as const)
      : undefined,
    dimmedPoints: has('dead') ? moves.slice(0, 9) : undefined,
    ghostStone: has('ghost') ? { column: 4, row: 4, color: 'black' } : undefined,
    preview: has('preview') || has('pending') ? { column: size - 4, row: 4, color: 'white' } : undefined,
    confirmMode: has('pending'),
  }

  return (
    <Stage>
      <BoardAppearanceScope
        value={{ ...defaultBoardAppearance, boardTexture: texture, stoneStyle: stones, board3d: view !== 'flat' }}
      >
        <main data-tapped={tapped} data-tapped-at={tappedAt} className="mx-auto flex max-w-3xl flex-col gap-3 p-2">
          <div className={view === 'camera' ? 'h-80' : ''}>
            <BoardView
              dataKey="dev.board"
              boardSize={size}
              stones={has('empty') ? [] : position.listPlacedStones()}
              lastMove={moves.at(-1)}
              onPointTapAt={(_column, _row, position, cell) =>
                setTappedAt(`${Math.round(position.x)},${Math.round(position.y)} of ${Math.round(cell)}`)
              }
              onPointTap={play}
              showCoordinates={has('coordinates')}
              cropRegion={cropped ? region : null}
              perspectiveCamera={view === 'camera'}
              fill={view === 'camera'}
              showCropEdges={has('edges')}
              coordinatesWhenCropped
              extendGridToEdges={has('grid')}
              starPointsWhenCropped={has('stars')}
              quarterTurns={turns}
              focusZoom={has('zoom')}
              longPressPreview
              tapPulse={has('pulse')}
              raised={has('raised')}
              layers={effect !== 'none' ? [effectOf(effect)] : undefined}
              layersKey={effect}
              placementAnimation={animation}
              removalAnimation={animation}
              {...more}
            />
          </div>
          {!asked.has('bare') && (
            <>
              <Choices
                label="Lines"
                values={['9', '13', '19']}
                value={String(size)}
                choose={(next) => {
                  setSize(Number(next))
                  setGame(makePosition(Number(next)))
                }}
              />
              <Choices label="View" values={['tilted', 'flat', 'camera']} value={view} choose={setView} />
              <Choices label="Theme" values={boardThemes} value={texture} choose={setTexture} />
              <Choices label="Stones" values={stoneStyles} value={stones} choose={setStones} />
              <Choices
                label="Quarter turns"
                values={['0', '1', '2', '3']}
                value={String(turns)}
                choose={(next) => setTurns(Number(next))}
              />
              <Choices label="Motion" values={motions} value={animation} choose={setAnimation} />
              <Choices label="Effect" values={effectKinds} value={effect} choose={setEffect} />
              <FilterChips
                label="Extras"
                choices={extraNames.map((value) => ({ value, label: value }))}
                values={extras}
                onValuesChange={setExtras}
              />
            </>
          )}
        </main>
      </BoardAppearanceScope>
    </Stage>
  )
}

interface ChoicesProps {
  readonly label: string
  readonly values: readonly string[]
  readonly value: string
  readonly choose: (value: string) => void
}

function Choices({ label, values, value, choose }: ChoicesProps) {
  const choices = values.map((name) => ({ value: name, label: name }))
  return <ChoiceChips label={label} choices={choices} value={value} onValueChange={choose} />
}
