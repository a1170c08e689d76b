import { makeAutoObservable, runInAction } from 'mobx'
import { Alarm } from '#core/alarm.ts'
import { CurrentRun } from '#core/current-run.ts'
import { type BoardPoint, samePoint } from '#core/go/stone.ts'
import type { Sayable } from '#core/l10n/say.ts'
import type { BoardMark } from '#ui/board/board-view.tsx'
import type { AiCandidate, AiHelp, AiHelpOutcome, AiHelpStatus } from './ai-help.ts'

type Moves = readonly BoardPoint[]

const sameMoves = (a: Moves | undefined, b: Moves) =>
  a?.length === b.length && a.every((move, index) => samePoint(move, b[index]!))

/** From the best candidate on. */
const greens = ['#15803d', '#16a34a', '#22c55e', '#4ade80', '#86efac'] as const
export const candidateColor = (index: number): string => greens[Math.min(index, greens.length - 1)]!

/** What the engine says to the position on the board, as long as somebody wants to hear it. */
export class AiSolve {
  isOpen = false
  isAnalyzing = false
  hasFailed = false
  status: AiHelpStatus | undefined
  outcome: AiHelpOutcome | undefined
  /** The candidate whose line is shown. */
  selected: number | undefined

  private loading: Promise<AiHelpStatus | undefined> | undefined
  private candidates: readonly AiCandidate[] = []
  /** The position that the candidates belong to. */
  private analyzed: Moves | undefined
  private asked: Moves | undefined
  private readonly requests = new CurrentRun()
  private readonly delay = new Alarm()

  constructor(
    private readonly help: AiHelp,
    private readonly tell: (what: Sayable) => void,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  async loadStatus() {
    this.loading ??= this.help.status().catch(() => undefined)
    const status = await this.loading
    runInAction(() => {
      this.loading = undefined
      if (status) this.status = status
    })
  }

  /** What a button may say: how many problems can still be asked about today. */
  get usesLeft(): number | undefined {
    const { unlockedToday, quota } = this.status ?? {}
    return !unlockedToday && quota?.mode === 'LIMITED' ? (quota.remaining ?? 0) : undefined
  }

  /** Answers whether the engine's moves are to be seen now. */
  async open(moves: Moves): Promise<boolean> {
    if (this.isAnalyzing) return false
    const isWanted = this.requests.begin()
    // A new day may have begun since they were counted.
    if (!this.status || this.usesLeft === 0) await this.loadStatus()
    // Tapped twice, or the player has gone on: another use of the day would be lost for nothing.
    if (!isWanted()) return false
    const { status } = this
    if (!status?.supported) {
      this.tell(status ? 'aiSolveIsntAvailableForThis' : 'couldntLoadYourAiSolveUses')
      return false
    }
    if (!status.unlockedToday && (status.quota.mode === 'NONE' || this.usesLeft === 0)) {
      this.tell((texts) => texts.youveUsedTodaysX(texts.aiProblemSolving))
      return false
    }
    const outcome = await this.ask(moves, !status.unlockedToday)
    if (!outcome) return false
    const staysOpen = this.status?.unlockedToday && (outcome === 'engineBusy' || outcome === 'positionLimit')
    runInAction(() => {
      this.isOpen = outcome === 'analyzed' || staysOpen === true
    })
    if (outcome === 'unsupportedRegion') this.tell('aiSolveIsntAvailableForThis')
    if (outcome === 'engineBusy' && !this.isOpen) this.tell('theAiIsBusyTryAgain')
    if (outcome === 'quotaExhausted') this.tell((texts) => texts.youveUsedTodaysX(texts.aiProblemSolving))
    if (outcome === 'quotaExhausted' || outcome === 'needsConfirm') void this.loadStatus()
    return this.isOpen
  }

  /** Answers nothing when the player has gone on meanwhile. */
  private async ask(moves: Moves, confirmUnlock: boolean): Promise<AiHelpOutcome | undefined> {
    const isCurrent = this.requests.begin()
    this.delay.clear()
    this.asked = moves
    this.isAnalyzing = true
    this.hasFailed = false
    const answer = await this.help.analyze(moves, confirmUnlock).catch(() => undefined)
    if (!isCurrent()) return undefined
    runInAction(() => {
      this.isAnalyzing = false
      this.hasFailed = answer === undefined
      this.analyzed = moves
      this.selected = undefined
      this.candidates = answer?.candidates ?? []
      this.outcome = answer?.outcome
      if (answer && this.status) {
        const { unlockedToday, analysesLeft, quota } = answer
        this.status = { ...this.status, unlockedToday, analysesLeft, quota }
      }
    })
    return answer?.outcome ?? 'engineBusy'
  }

  /** The board has changed; moves in quick succession are asked about once. */
  follow(moves: Moves) {
    if (sameMoves(this.asked, moves)) return
    if (!this.isOpen) {
      // Whoever plays on before the first answer does without it.
      this.close()
      return
    }
    this.asked = moves
    this.selected = undefined
    this.delay.set(300, () => void this.ask(moves, false))
  }

  retry() {
    if (this.asked) void this.ask(this.asked, false)
  }

  close() {
    this.requests.cancel()
    this.delay.clear()
    this.isOpen = false
    this.isAnalyzing = false
    this.hasFailed = false
    this.candidates = []
    this.analyzed = undefined
    this.asked = undefined
    this.selected = undefined
    this.outcome = undefined
  }

  toggle(index: number) {
    this.selected = this.selected === index ? undefined : index
  }

  /** Nothing as soon as the player has gone on. */
  candidatesFor(moves: Moves): readonly AiCandidate[] {
    return this.isOpen && sameMoves(this.analyzed, moves) ? this.candidates : []
  }

  marksFor(moves: Moves): readonly BoardMark[] {
    const candidates = this.candidatesFor(moves)
    const chosen = this.selected === undefined ? undefined : candidates[this.selected]
    if (chosen) {
      const firstPlayed = chosen.line.filter(
        (move, index) => index === chosen.line.findIndex((m) => samePoint(m, move)),
      )
      return firstPlayed.map(({ row, column, color }, index) => ({
        row,
        column,
        type: 'label',
        label: `${index + 1}`,
        color: color === 'white' ? '#f8fafc' : '#1f2937',
      }))
    }
    return candidates.flatMap(({ row, column, order }): BoardMark[] => {
      const label = { row, column, type: 'label', label: `${order}`, color: candidateColor(order - 1) } as const
      return order === 1 ? [label, { row, column, type: 'ring', color: candidateColor(0) }] : [label]
    })
  }
}
