import { pause } from '#core/alarm.ts'
import { ownEngineTable } from '#core/engine/own-engine.ts'
import type { EngineTable } from '#core/engine/table.ts'
import type { BoardPosition } from '#core/go/board-position.ts'
import { LocalGame } from '#core/go/local-game.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import { strengthIndexForRank } from '#features/coach/feature-speech/strength.ts'
import { testRemarkEngine } from '#features/coach/feature-speech/test-engine.ts'
import { GameCoach } from '#features/local-play/teaching/game-coach.ts'
import { aboutMove, recordRemark } from '#features/local-play/teaching/remark-pacer.ts'
import type { TeachingRecord } from '#features/local-play/teaching/teaching-record.ts'
import { testRecord } from '#features/local-play/teaching/test-game.ts'
import { callCoach, draw, gamesOf } from './board.ts'
import { type Speaker, speakerNames } from './source.ts'

// Plays games of a player against the coach, and prints what each of the four would say: hear.ts RANK COUNT SEED SIZE
const [rank = '20k', count = '3', seed = '1', size = '9'] = process.argv.slice(2)
const secondsForTurn = 20

const engine = ownEngineTable()
let asked: Promise<unknown> | undefined
const table: Pick<EngineTable, 'ask'> = {
  ask(...question) {
    const answer = engine.ask(...question)
    asked = answer
    return answer
  },
}

/** The coaches ask the engine before they praise. */
async function hearThemOut() {
  let heard: typeof asked
  do {
    heard = asked
    await heard
    await pause(0)
  } while (heard !== asked)
}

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
  const speech = await callCoach(coach, 'aiGame')
  let record: TeachingRecord = { ...testRecord(), settings: game.settings, coach }
  const voice = new GameCoach(
    game,
    speech,
    testRemarkEngine('aiGame', strengthIndexForRank(rank)).engine,
    () => record,
    async () => {
      record = { ...record, pacer: recordRemark(record.pacer, aboutMove, game.moves.length) }
      return true
    },
    table,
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
      record = { ...record, ...(await voice.remark(true)) }
      await hearThemOut()
      const item = speech.currentItem
      return { text: item?.text, stones: [...voice.pointedStones, ...(item?.stones ?? [])] }
    },
  }
}

let said = 0
let number = 0
for await (const { moves } of gamesOf(rank, Number(count), Number(seed), Number(size))) {
  number++
  const game = new LocalGame({ size: Number(size), handicap: 0, rules: 'chinese', komi: 7.5 })
  const coaches = await Promise.all(speakerNames.map((name) => sitDown(name, game)))
  for (const { color, point } of moves) {
    const before = game.board
    if (game.isFinished) break
    if (point) game.play(point)
    else game.pass()
    now += 500 * secondsForTurn
    if (color === 'black') {
      for (const { seeMove } of coaches) seeMove(before)
      continue
    }
    const answers = await Promise.all(coaches.map(({ answer }) => answer(point)))
    const speaking = answers.filter(({ text }) => text)
    if (!speaking.length) continue
    console.log(`\n${++said}. Game ${number}, move ${game.moves.length}`)
    console.log(draw(game.board, game.moves, speaking[0]!.stones))
    for (const [index, { coach }] of coaches.entries()) console.log(`${coach.padEnd(6)} ${answers[index]!.text ?? '–'}`)
  }
}
process.exit(0)
