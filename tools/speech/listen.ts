import { pause } from '#core/alarm.ts'
import { ownEngineTable } from '#core/engine/own-engine.ts'
import type { EngineTable } from '#core/engine/table.ts'
import type { BoardPosition } from '#core/go/board-position.ts'
import type { GameRecord } from '#core/go/game-record.ts'
import { LocalGame } from '#core/go/local-game.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import type { FoundSpeech } from '#features/coach/feature-speech/speech-desk.ts'
import { strengthIndexForRank } from '#features/coach/feature-speech/strength.ts'
import { testRemarkEngine } from '#features/coach/feature-speech/test-engine.ts'
import { GameCoach } from '#features/local-play/teaching/game-coach.ts'
import { aboutMove, recordRemark } from '#features/local-play/teaching/remark-pacer.ts'
import type { TeachingRecord } from '#features/local-play/teaching/teaching-record.ts'
import { testRecord } from '#features/local-play/teaching/test-game.ts'
import { callCoach } from './board.ts'
import type { Speaker } from './source.ts'

const secondsForTurn = 20

export interface HeardRemark {
  readonly coach: Speaker
  readonly text: string
  /** What is marked on the board, or spoken of. */
  readonly stones: readonly BoardPoint[]
  /** What the remark is about: "low_liberties"; "maxim" for a saying. */
  readonly key: string
  /** Of a remark about the last moves: the rule that was fulfilled. */
  readonly rule?: string | undefined
}

/** What is said after a move of the coach. */
export interface HeardTurn {
  readonly game: LocalGame
  /** One for each coach, undefined for who is silent. */
  readonly remarks: readonly (HeardRemark | undefined)[]
}

/** Time runs as it is told to: coaches wait a minute before they repeat themselves. */
function ownTime() {
  const RealDate = Date
  let now = Date.now()
  globalThis.Date = class extends RealDate {
    constructor(value?: number) {
      super(value ?? now)
    }
    static override now = () => now
  } as DateConstructor
  return {
    pass(seconds: number) {
      now += 1000 * seconds
    },
    end() {
      globalThis.Date = RealDate
    },
  }
}

/** An engine for the coaches, who ask it before they praise. */
function sharedEngine() {
  const engine = ownEngineTable()
  let asked: Promise<unknown> | undefined
  const table: Pick<EngineTable, 'ask'> = {
    ask(...question) {
      const answer = engine.ask(...question)
      asked = answer
      return answer
    },
  }
  const hearThemOut = async () => {
    let heard: typeof asked
    do {
      heard = asked
      await heard
      await pause(0)
    } while (heard !== asked)
  }
  return { table, hearThemOut, close: () => engine.close() }
}

/** Everything in the coach's hands that they have in a game of the app. */
async function sitDown(
  coach: Speaker,
  rank: string,
  game: LocalGame,
  { table, hearThemOut }: ReturnType<typeof sharedEngine>,
) {
  const speech = await callCoach(coach, 'aiGame')
  let record: TeachingRecord = { ...testRecord(), settings: game.settings, coach }
  let found: FoundSpeech | undefined
  const { engine } = testRemarkEngine('aiGame', strengthIndexForRank(rank), (speech) => {
    found = speech
  })
  const claim = async () => {
    record = { ...record, pacer: recordRemark(record.pacer, aboutMove, game.moves.length) }
    return true
  }
  const voice = new GameCoach(game, speech, engine, () => record, claim, table)
  return {
    seeMove(before: BoardPosition) {
      voice.interrupt()
      voice.seeUserMove(before)
      record = { ...record, revision: record.revision + 1 }
    },
    async answer(point: BoardPoint | undefined): Promise<HeardRemark | undefined> {
      voice.silence()
      record = { ...record, revision: record.revision + 1 }
      const { maxims, lastByCode } = record.pacer
      voice.seeReply(point)
      record = { ...record, ...(await voice.remark(true)) }
      await hearThemOut()
      const item = speech.currentItem
      if (!item) return undefined
      const { pacer } = record
      const spokenOf = Object.keys(pacer.lastByCode).find((code) => pacer.lastByCode[code] !== lastByCode[code])
      const key = spokenOf ?? (pacer.maxims > maxims ? 'maxim' : 'pass')
      const stones = [...voice.pointedStones, ...(item.stones ?? [])]
      return { coach, text: item.text, stones, key, rule: key === aboutMove.key ? found?.ruleKey : undefined }
    },
  }
}

/** Plays recorded games again, black's moves as the player's, and hears what the coaches say to somebody of this rank. */
export async function* listen(
  games: AsyncIterable<GameRecord>,
  rank: string,
  speakers: readonly Speaker[],
): AsyncGenerator<HeardTurn> {
  const time = ownTime()
  const engine = sharedEngine()
  try {
    for await (const { size, moves } of games) {
      const game = new LocalGame({ size, handicap: 0, rules: 'chinese', komi: 7.5 })
      const coaches = await Promise.all(speakers.map((name) => sitDown(name, rank, game, engine)))
      for (const { color, point } of moves) {
        const before = game.board
        if (game.isFinished) break
        if (point) game.play(point)
        else game.pass()
        time.pass(secondsForTurn / 2)
        if (color === 'black') {
          for (const { seeMove } of coaches) seeMove(before)
          continue
        }
        yield { game, remarks: await Promise.all(coaches.map(({ answer }) => answer(point))) }
      }
    }
  } finally {
    time.end()
    await engine.close()
  }
}
