import { readFileSync } from 'node:fs'
import type { BoardPosition } from '#core/go/board-position.ts'
import { LocalGame } from '#core/go/local-game.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import { testBackend } from '#core/net/test-backend.ts'
import { Engine } from '#engine/engine.ts'
import { levelOfRank, levelOfVisits } from '#engine/levels.ts'
import { playerOf, playGame } from '#engine/match.ts'
import { columnOf, PASS, rowOf } from '#engine/points.ts'
import { CoachCatalogue } from '#features/coach/catalogue/catalogue.ts'
import { CoachPreferenceService } from '#features/coach/catalogue/coach-service.ts'
import { strengthIndexForRank } from '#features/coach/feature-speech/strength.ts'
import { testRemarkEngine } from '#features/coach/feature-speech/test-engine.ts'
import { testCoach } from '#features/coach/speech/test-coach.ts'
import { GameCoach } from '#features/local-play/teaching/game-coach.ts'
import { aboutMove, recordRemark } from '#features/local-play/teaching/remark-pacer.ts'
import type { TeachingRecord } from '#features/local-play/teaching/teaching-record.ts'
import { testRecord } from '#features/local-play/teaching/test-game.ts'
import { queries } from '#server/coaches/coaches.ts'
import { type Speaker, speakerNames, speakers } from './source.ts'

// Plays games of a player against the coach, and prints what each of the four would say: hear.ts RANK COUNT SEED SIZE
// The coach plays as in the app: as a beginner up to 16 kyu, then as intermediate, from 4 kyu on as advanced.
const [rank = '20k', count = '3', seed = '1', size = '9'] = process.argv.slice(2)
const secondsForTurn = 20

let now = Date.now()
const RealDate = Date
globalThis.Date = class extends RealDate {
  constructor(value?: number) {
    super(value ?? now)
  }
  static override now = () => now
} as DateConstructor

/** Everything in the coach's hands that they have in a game of the app. */
async function sitDown(coach: Speaker, game: LocalGame) {
  const locale = speakers[coach].locale === 'en' ? 'en' : 'zhCn'
  const { api } = testBackend(({ variables }) => ({ data: { coaches: queries.coaches(variables as never) } }))
  const catalogue = new CoachCatalogue()
  await new CoachPreferenceService(api, catalogue).fetchCoachCatalogue('aiGame', locale)
  const { speech, choice } = testCoach('aiGame', { locale, lines: catalogue.sceneLines('aiGame', coach, locale)! })
  await choice.selectCoach(coach)
  await speech.ready
  let record: TeachingRecord = { ...testRecord(), settings: game.settings, coach }
  const { engine } = testRemarkEngine('aiGame', strengthIndexForRank(rank))
  const voice = new GameCoach(
    game,
    speech,
    engine,
    () => record,
    async () => {
      record = { ...record, pacer: recordRemark(record.pacer, aboutMove, game.moves.length) }
      return true
    },
  )
  return {
    coach,
    seeMove(before: BoardPosition) {
      voice.interrupt()
      voice.seeUserMove(before)
      record = { ...record, revision: record.revision + 1 }
    },
    async answer(point: BoardPoint | undefined) {
      voice.silence()
      record = { ...record, revision: record.revision + 1 }
      voice.seeReply(point)
      record = { ...record, ...voice.remark(true) }
      await new Promise((resolve) => setTimeout(resolve, 0))
      const item = speech.currentItem
      return { text: item?.text, stones: [...voice.pointedStones, ...(item?.stones ?? [])] }
    },
  }
}

/** Black is X, White O; what the coach points at is # and @. The last two moves have their numbers. */
function draw({ board, moves }: LocalGame, marked: readonly BoardPoint[]): string {
  const is = (point: BoardPoint | undefined, column: number, row: number) =>
    point?.column === column && point.row === row
  const lines = Array.from({ length: board.size }, (_, line) => line)
  return lines
    .map((row) =>
      lines
        .map((column) => {
          const stone = board.stoneAt(column, row)
          const [free, black, white] = marked.some((point) => is(point, column, row)) ? '*#@' : '.XO'
          const number = is(moves.at(-1)?.point, column, row) ? '2' : is(moves.at(-2)?.point, column, row) ? '1' : ' '
          return number + (stone === 'black' ? black : stone === 'white' ? white : free)
        })
        .join(''),
    )
    .join('\n')
}

const folder = new URL('../../content/engine/', import.meta.url)
const { grades } = JSON.parse(readFileSync(new URL('weights.json', folder), 'utf8'))
const weights = readFileSync(new URL(grades[0].file, folder))
const kyu = rank.endsWith('d') ? 0 : Number.parseInt(rank, 10)
const grade = grades[kyu >= 16 ? 0 : kyu >= 5 ? 1 : 2]
const [player, coach, referee] = await Promise.all(
  [1, 2, 3].map((part) => Engine.load(weights, 10 * Number(seed) + part)),
)

let said = 0
for (let number = 1; number <= Number(count); number++) {
  const white = playerOf(coach!, levelOfVisits(grade.visits))
  const played = await playGame(Number(size), playerOf(player!, levelOfRank(rank)), white, referee!)
  const game = new LocalGame({ size: Number(size), handicap: 0, rules: 'chinese', komi: 7.5 })
  const coaches = await Promise.all(speakerNames.map((name) => sitDown(name, game)))
  for (const { point: place } of played.game.moves) {
    const point = place === PASS ? undefined : { column: columnOf(place), row: rowOf(place) }
    const before = game.board
    if (game.isFinished) break
    if (point) game.play(point)
    else game.pass()
    now += 500 * secondsForTurn
    if (game.lastMove!.color === 'black') {
      for (const { seeMove } of coaches) seeMove(before)
      continue
    }
    const answers = await Promise.all(coaches.map(({ answer }) => answer(point)))
    const speaking = answers.filter(({ text }) => text)
    if (!speaking.length) continue
    console.log(`\n${++said}. Game ${number}, move ${game.moves.length}`)
    console.log(draw(game, speaking[0]!.stones))
    for (const [index, { coach }] of coaches.entries()) console.log(`${coach.padEnd(6)} ${answers[index]!.text ?? '–'}`)
  }
}
process.exit(0)
