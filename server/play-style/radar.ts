import { readSgf } from '#core/go/sgf-reader.ts'
import type { Region } from '../region.ts'
import { type Traits, traitsOf } from './traits.ts'

const gamesNeeded = 10
const mostGames = 20
const fewestMoves = 20

/** Everything that is known of how one game was played. */
export interface GameStyle extends Traits {
  readonly isOn19Lines?: boolean
  /** Seconds a move. */
  readonly pace?: number | undefined
  /** Of a lost game: how far it was played, as a share from 0 to 1. */
  readonly persistence?: number | undefined
}

/**
 * Up to where each band reaches, found in the games of amateurs. The last one has no end. On 19 lines everybody plays
 * elsewhere more often.
 */
const bands = {
  FIGHTING: { trait: 'contact', ends: [0.62, 0.65, 0.69, 0.72] },
  SHAPE: { trait: 'jumps', ends: [0.39, 0.42, 0.46, 0.5] },
  TERRITORY: { trait: 'low', ends: [0.5, 0.59, 0.68, 0.76] },
  TENUKI: { trait: 'elsewhere', ends: [0.07, 0.11, 0.17, 0.24], endsOn19Lines: [0.12, 0.17, 0.23, 0.28] },
  TEMPO: { trait: 'pace', ends: [-15, -10, -6.5, -4] },
  PERSISTENCE: { trait: 'persistence', ends: [0.35, 0.55, 0.75, 0.9] },
} as const satisfies Record<string, Bands>

interface Bands {
  readonly trait: 'pace' | 'persistence' | keyof Traits
  readonly ends: readonly number[]
  readonly endsOn19Lines?: readonly number[]
}

type Dimension = keyof typeof bands

const tags: readonly (readonly [tag: string, dimension: Dimension, band: number])[] = [
  ['FIGHTER', 'FIGHTING', 5],
  ['TERRITORY', 'TERRITORY', 5],
  ['MOYO', 'TERRITORY', 1],
  ['THICK', 'SHAPE', 1],
  ['LIGHT', 'SHAPE', 5],
  ['TENUKI', 'TENUKI', 5],
  ['FAST', 'TEMPO', 5],
]
/** Retaken so often in a game, on average, as a tenth of ten times. Strong amateurs come to 0.3 on 19 lines. */
const manyKos = 0.15
const manyKosOn19Lines = 0.45

export const unknownStyle = { version: 1, available: false, gamesAnalyzed: 0, dimensions: [], tags: [] }

export function radarOf(games: readonly GameStyle[]) {
  if (games.length < gamesNeeded) return { ...unknownStyle, gamesAnalyzed: games.length }
  const shareOn19Lines = games.filter((game) => game.isOn19Lines).length / games.length
  const between = (small: number, large: number) => small + shareOn19Lines * (large - small)
  const mean = (trait: Bands['trait']) => {
    const known = games.flatMap((game) => game[trait] ?? [])
    return known.length > 0 ? known.reduce((sum, value) => sum + value, 0) / known.length : undefined
  }
  const dimensions = Object.entries<Bands>(bands).flatMap(([dimension, { trait, ends, endsOn19Lines = ends }]) => {
    const value = mean(trait)
    if (value === undefined) return []
    // Who needs less time is quicker.
    const measured = trait === 'pace' ? -value : value
    return [
      { dimension, band: 1 + ends.filter((end, index) => measured >= between(end, endsOn19Lines[index]!)).length },
    ]
  })
  const bandOf = new Map(dimensions.map(({ dimension, band }) => [dimension, band]))
  return {
    version: 1,
    available: true,
    gamesAnalyzed: games.length,
    dimensions,
    tags: [
      ...tags.flatMap(([tag, dimension, band]) => (bandOf.get(dimension) === band ? [tag] : [])),
      ...((mean('kos') ?? 0) >= between(manyKos, manyKosOn19Lines) ? ['KO_FIGHTER'] : []),
    ],
  }
}

interface Row {
  readonly id: string
  readonly sgf: string
  readonly board_size: number
  readonly black_player_id: string | null
  readonly outcome: string | null
  readonly finish_reason: string | null
  readonly move_count: number
  readonly metadata: { readonly pace?: { readonly black: number; readonly white: number } } | null
  readonly traits: Traits | null
}

/** The styles of a player's latest online games. Each game is looked through once. */
export async function stylesOf({ database }: Region, playerId: string): Promise<readonly GameStyle[]> {
  const rows = await database.query<Row>(
    `select id, case when traits is null then sgf end as sgf, board_size, black_player_id, outcome, finish_reason,
       move_count, metadata, traits
     from game_records where player_id = $1 and source = 'ROOM' and move_count >= $2 order by played_at desc limit $3`,
    [playerId, fewestMoves, mostGames],
  )
  const styles: GameStyle[] = []
  for (const row of rows) {
    const side = row.black_player_id === playerId ? 'black' : 'white'
    let { traits } = row
    if (!traits) {
      traits = traitsOf(readSgf(row.sgf), side)
      await database.query('update game_records set traits = $3 where player_id = $1 and id = $2', [
        playerId,
        row.id,
        JSON.stringify(traits),
      ])
    }
    styles.push({
      ...traits,
      isOn19Lines: row.board_size === 19,
      pace: row.metadata?.pace?.[side],
      persistence: persistenceIn(row),
    })
  }
  return styles
}

/** A game that is played out has this share of moves to the board's points. */
const fullGame = 0.6

function persistenceIn({ outcome, finish_reason: reason, move_count: moves, board_size: size }: Row) {
  if (outcome !== 'LOSS') return undefined
  return reason === 'RESIGN' ? Math.min(1, moves / (fullGame * size ** 2)) : 1
}
