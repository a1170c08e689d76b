import { readFileSync } from 'node:fs'
import type { BoardPosition } from '#core/go/board-position.ts'
import type { GameRecord, RecordMove } from '#core/go/game-record.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import { testBackend } from '#core/net/test-backend.ts'
import { Engine } from '#engine/engine.ts'
import { levelOfRank, levelOfVisits } from '#engine/levels.ts'
import { playerOf, playGame } from '#engine/match.ts'
import { columnOf, PASS, rowOf } from '#engine/points.ts'
import { CoachCatalogue } from '#features/coach/catalogue/catalogue.ts'
import { CoachPreferenceService } from '#features/coach/catalogue/coach-service.ts'
import { testCoach } from '#features/coach/speech/test-coach.ts'
import { queries } from '#server/coaches/coaches.ts'
import { type Speaker, speakers } from './source.ts'

const folder = new URL('../../content/engine/', import.meta.url)
const { grades } = JSON.parse(readFileSync(new URL('weights.json', folder), 'utf8'))

export const loadEngine = (seed: number): Promise<Engine> =>
  Engine.load(readFileSync(new URL(grades[0].file, folder)), seed)

/**
 * Games of a player of this rank, who has black, against a coach. The coach plays as in the app: as a beginner up to 16 kyu,
 * then as intermediate, from 4 kyu on as advanced.
 */
export async function* gamesOf(rank: string, count: number, seed: number, size: number): AsyncGenerator<GameRecord> {
  const kyu = rank.endsWith('d') ? 0 : Number.parseInt(rank, 10)
  const { visits } = grades[kyu >= 16 ? 0 : kyu >= 5 ? 1 : 2]
  const [player, coach, referee] = await Promise.all([1, 2, 3].map((part) => loadEngine(10 * seed + part)))
  for (let number = 0; number < count; number++) {
    const learner = playerOf(player!, levelOfRank(rank))
    const { game } = await playGame(size, learner, playerOf(coach!, levelOfVisits(visits)), referee!)
    const moves = game.moves.map(({ point }, index): RecordMove => {
      const color = index % 2 ? 'white' : 'black'
      return point === PASS ? { color } : { color, point: { column: columnOf(point), row: rowOf(point) } }
    })
    yield { size, rules: 'chinese', komi: 7.5, firstStones: [], firstPlayer: 'black', moves }
  }
}

/** A coach with all the lines that the server has for them. */
export async function callCoach(coach: Speaker, scene: 'aiGame' | 'gameReview') {
  const locale = speakers[coach].locale === 'en' ? 'en' : 'zhCn'
  const { api } = testBackend(({ variables }) => ({ data: { coaches: queries.coaches(variables as never) } }))
  const catalogue = new CoachCatalogue()
  await new CoachPreferenceService(api, catalogue).fetchCoachCatalogue(scene, locale)
  const { speech, choice } = testCoach(scene, { locale, lines: catalogue.sceneLines(scene, coach, locale)! })
  await choice.selectCoach(coach)
  await speech.ready
  return speech
}

/** Black is X, White O; what the coach points at is # and @. The last two moves have their numbers. */
export function draw(board: BoardPosition, moves: readonly RecordMove[], marked: readonly BoardPoint[]): string {
  const is = (point: BoardPoint | undefined, column: number, row: number) =>
    point?.column === column && point.row === row
  const lines = Array.from({ length: board.size }, (_, line) => line)
  const cell = (column: number, row: number) => {
    const stone = board.stoneAt(column, row)
    const [free, black, white] = marked.some((point) => is(point, column, row)) ? '*#@' : '.XO'
    const number = is(moves.at(-1)?.point, column, row) ? '2' : is(moves.at(-2)?.point, column, row) ? '1' : ' '
    return number + (stone === 'black' ? black : stone === 'white' ? white : free)
  }
  return lines.map((row) => lines.map((column) => cell(column, row)).join('')).join('\n')
}
