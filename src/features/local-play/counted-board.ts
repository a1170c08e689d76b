import type { LocalGame } from '#core/go/local-game.ts'
import { estimateTerritory } from '#core/go/territory.ts'

/** Once a game was counted, its board shows which stones were dead, and whose the points are. */
export function countedBoard({ points, deadStones: dead, board }: LocalGame) {
  return points && { dimmedPoints: dead, territory: estimateTerritory(board.size, board.listPlacedStones(), { dead }) }
}
