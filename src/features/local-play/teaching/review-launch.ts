import type { LocalGame } from '#core/go/local-game.ts'
import { usualTraining } from '../training/data/config.ts'
import type { ReviewLaunch } from '../training/review/training-review.ts'
import type { TeachingRecord } from './teaching-record.ts'

/** What the review of games on this device needs of one against a coach. */
export function reviewLaunchOf({ level, playerColor }: TeachingRecord, game: LocalGame): ReviewLaunch {
  const { size: boardSize, handicap, rules, komi } = game.settings
  const { winner, points, resignedBy, handicapStones } = game
  return {
    input: {
      config: {
        ...{ ...usualTraining, boardSize, handicap, rules, komi, level, side: playerColor },
        ...(handicapStones.length > 0 && { handicapStones }),
      },
      human: playerColor,
      moves: game.moves.map(({ color, point }) => ({ color, point })),
      end: { endedBy: resignedBy ? 'resign' : 'score', winner, ...points },
      copiedMoves: 0,
    },
  }
}
