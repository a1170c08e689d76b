import { type ReplayedGame, readAndReplaySgf } from '#core/go/game-replay.ts'
import { parseResultWinner } from '#core/go/game-result.ts'
import type { SgfRecord } from '#core/go/sgf-reader.ts'
import type { StoneColor } from '#core/go/stone.ts'
import type { PlayedGame } from './analysis.ts'

/** A finished game as it is handed over to be reviewed. */
export interface GameToReview {
  readonly id: string
  readonly sgf?: string | undefined
  readonly names: Readonly<Record<StoneColor, string | undefined>>
  /** Where the players' own pages are; coaches, engines and people from elsewhere have none. */
  readonly profiles?: Readonly<Record<StoneColor, string | undefined>> | undefined
  /** As SGF writes it: B+R, W+3.5, 0. */
  readonly result?: string | undefined
  /** Whose game it is; nothing for a game of others. */
  readonly viewer?: StoneColor | undefined
  /** "UPLOAD" for a game from elsewhere. */
  readonly source?: string | undefined
  /** The coach whom it was played against. */
  readonly coach?: string | undefined
  /** The numbers of the moves that a hint had shown. */
  readonly assistedMoves?: ReadonlySet<number> | undefined
  /** It only measured somebody's strength. */
  readonly isAssessment?: boolean | undefined
}

/** The same, played through. */
export interface ReviewedGame extends GameToReview, ReplayedGame, PlayedGame {
  readonly record: SgfRecord
}

/** Nothing for a game without moves on paper. One that can't be played throws an `SgfReplayException`. */
export function playThrough(game: GameToReview): ReviewedGame | undefined {
  if (!game.sgf?.trim()) return undefined
  const replayed = readAndReplaySgf(game.sgf)
  const winner = parseResultWinner(game.result ?? replayed.record.result)
  return { ...game, ...replayed, winner: winner === 'draw' ? undefined : winner }
}
