import { makeAutoObservable, runInAction } from 'mobx'
import { clamp } from '#core/clamp.ts'
import type { Line, Outlook } from '#core/engine/analysis.ts'
import { lossesBetween } from '#core/engine/judged-move.ts'
import { pointsOfMistake } from '#core/engine/review-formulas.ts'
import type { EngineTable } from '#core/engine/table.ts'
import type { BoardPosition } from '#core/go/board-position.ts'
import type { RecordMove } from '#core/go/game-record.ts'
import { type BoardPoint, opponentOf, type StoneColor, samePoint } from '#core/go/stone.ts'
import type { PlainTextId } from '#core/l10n/table.ts'
import { recordOf, type TrainingConfig, usualTraining } from '../data/config.ts'
import { applyChallengeAnswer, type MistakeItem } from '../data/mistake-book.ts'
import { TrainingGame } from '../data/training-game.ts'
import { logFailure, type TrainingStore } from '../data/training-store.ts'

export interface ChallengeLaunch {
  readonly items: readonly MistakeItem[]
  /** The mistake book hears how it went. */
  readonly writeBack?: boolean
}

/** `free`: find a better move. `choice`: one of two. `demo`: this is how it goes on. */
export type TrainingChallengePhase = 'free' | 'judging' | 'choice' | 'demo' | 'done'

interface Answer {
  readonly isRight: boolean
  /** Of the two points, the better one was chosen. */
  readonly isChoiceRight: boolean
}

/** An answer that loses less is good enough, as long as it keeps most of the points, too. */
const acceptedLoss = 0.05
const acceptedShareOfPoints = 0.5
const longestLine = 12

/** The position of a mistake, as a game that has come so far. */
export function mistakeItemBoard(item: MistakeItem): TrainingGame {
  const { size: boardSize, handicap, handicapStones, rules, komi, color, moves } = item
  const config: TrainingConfig = { ...usualTraining, boardSize, handicap, handicapStones, rules, komi }
  let toPlay = recordOf(config, []).firstPlayer
  const played = moves.map((point): RecordMove => {
    const move = { color: toPlay, point }
    toPlay = opponentOf(toPlay)
    return move
  })
  return new TrainingGame(config, color, played)
}

/** The player's own mistakes, met once more. */
export class Challenge {
  index = 0
  phase: TrainingChallengePhase
  answers: readonly Answer[] = []
  /** The same mistake again. */
  isRepeated = false
  /** The letter that stands at the better point. */
  rightLetter: 'A' | 'B' = 'A'
  /** The answer that is being judged. */
  tapped: BoardPoint | undefined
  hasFailed = false
  /** How the game goes on from there, and how much of it is on the board. */
  line: readonly BoardPoint[] = []
  step = 0
  readonly items: readonly MistakeItem[]

  private isWritten = false
  private readonly writeBack: boolean

  constructor(
    { items, writeBack = false }: ChallengeLaunch,
    private readonly engine: EngineTable,
    private readonly store: Pick<TrainingStore, 'changeMistakes'>,
  ) {
    this.items = items
    this.writeBack = writeBack
    this.phase = items.length ? 'free' : 'done'
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  start() {
    return () => void this.engine.close()
  }

  get item(): MistakeItem | undefined {
    return this.items[this.index]
  }

  get answer(): Answer | undefined {
    return this.answers[this.index]
  }

  get game(): TrainingGame | undefined {
    return this.item && mistakeItemBoard(this.item)
  }

  get board(): BoardPosition | undefined {
    return this.game?.board
  }

  /** A big tick or cross over the board, once the answer is known. */
  get verdict(): { readonly key: string; readonly isRight: boolean; readonly title: PlainTextId } | undefined {
    if (this.phase !== 'demo' || !this.answer) return undefined
    const isRight = this.answer.isRight || this.answer.isChoiceRight
    return { key: `outcome:${this.index}`, isRight, title: isRight ? 'practiceCorrect' : 'wrong' }
  }

  get rightCount(): number {
    return this.answers.filter(({ isRight, isChoiceRight }) => isRight || isChoiceRight).length
  }

  pointOf(letter: 'A' | 'B'): BoardPoint | undefined {
    return letter === this.rightLetter ? this.item?.best : this.item?.actual
  }

  async play(column: number, row: number) {
    const { item, game, phase, index } = this
    const point = { column, row }
    if (phase !== 'free' || !item || !game || game.board.checkMoveLegality(column, row, item.color)) return
    this.phase = 'judging'
    this.tapped = point
    this.hasFailed = false
    const judged = await this.judge(item, game, point)
    if (this.index !== index || this.phase !== 'judging') return
    runInAction(() => {
      if (judged) this.settle(item, point, judged)
      else {
        this.phase = 'free'
        this.hasFailed = true
      }
    })
  }

  choose(letter: 'A' | 'B') {
    const { item, phase } = this
    if (phase !== 'choice' || !item) return
    this.answers = [...this.answers.slice(0, -1), { isRight: false, isChoiceRight: letter === this.rightLetter }]
    this.show(item.best, item.bestLine)
  }

  goTo(step: number) {
    this.step = clamp(step, 0, this.line.length)
  }

  /** To the next mistake; one that is skipped counts as wrong. */
  next() {
    if (this.phase === 'free') this.answers = [...this.answers, { isRight: false, isChoiceRight: false }]
    else if (this.phase !== 'demo') return
    this.index++
    this.phase = this.item ? 'free' : 'done'
    this.isRepeated = false
    this.tapped = undefined
    this.hasFailed = false
    this.line = []
    this.step = 0
    if (this.phase === 'done') this.writeResults()
  }

  private settle(item: MistakeItem, point: BoardPoint, { isGood, line }: Judgement) {
    this.isRepeated = samePoint(point, item.actual)
    const isRight = !this.isRepeated && isGood
    this.answers = [...this.answers, { isRight, isChoiceRight: false }]
    if (isRight) return this.show(point, line)
    this.rightLetter = Math.random() < 0.5 ? 'A' : 'B'
    this.phase = 'choice'
  }

  private show(first: BoardPoint, line: Line['points']) {
    const shown = [first]
    for (const point of line.slice(1, longestLine)) {
      if (!point) break
      shown.push(point)
    }
    this.line = shown
    this.step = 1
    this.phase = 'demo'
  }

  /** What is known of the position answers at once; for other moves the engine is asked. */
  private async judge(item: MistakeItem, game: TrainingGame, point: BoardPoint): Promise<Judgement | undefined> {
    const { color, actual, best, bestLine, candidates } = item
    const before = { winrateBlack: item.beforeWinRateBlack, scoreLeadBlack: item.beforeLeadBlack }
    if (samePoint(point, actual)) return { isGood: false, line: [] }
    // The chances before it are those of a quicker look, by which even the recommended move could seem a loss.
    if (samePoint(point, best)) return { isGood: true, line: bestLine }
    const known = candidates.find(({ points: [first] }) => first && samePoint(first, point))
    if (known) return { isGood: isGoodEnough(item, before, known), line: known.points }
    const look = (moves: readonly RecordMove[], toPlay: StoneColor) =>
      this.engine.ask(recordOf(game.config, moves), (engine) => engine.analyse(toPlay, engine.quickVisits, 8))
    const after = await look([...game.moves, { color, point }], opponentOf(color))
    if (!after) return undefined
    // An older engine may have told other chances: nobody is refused before this one has seen the position, too.
    const isGood =
      isGoodEnough(item, before, after) || isGoodEnough(item, (await look(game.moves, color)) ?? before, after)
    const [answer] = after.moves
    return { isGood, line: answer ? [point, ...answer.points] : [] }
  }

  private writeResults() {
    if (this.isWritten || !this.writeBack) return
    this.isWritten = true
    const now = Date.now()
    const results = this.items.map(({ key }, index) => ({ key, isRight: this.answers[index]?.isRight ?? false }))
    void this.store
      .changeMistakes((book) =>
        results.reduce((changed, { key, isRight }) => applyChallengeAnswer(changed, key, isRight, now), book),
      )
      .catch(logFailure('Training.challenge.apply'))
  }
}

/** Whether a move that leads there is no mistake any more. */
function isGoodEnough({ size, color }: MistakeItem, before: Outlook, after: Outlook): boolean {
  const { winrateLoss = 0, scoreLoss = 0 } = lossesBetween(color, before, after)
  return winrateLoss < acceptedLoss && scoreLoss < acceptedShareOfPoints * pointsOfMistake(size)
}

interface Judgement {
  readonly isGood: boolean
  /** The answer comes first. */
  readonly line: Line['points']
}
