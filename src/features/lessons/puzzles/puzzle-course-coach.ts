import { makeAutoObservable, runInAction } from 'mobx'
import { Alarm, pause } from '#core/alarm.ts'
import { clamp } from '#core/clamp.ts'
import { CurrentRun } from '#core/current-run.ts'
import {
  type AutoAdvance,
  type AutoAdvanceStore,
  newAutoAdvance,
  shouldOfferAutoAdvance,
  unreadable,
  withMore,
  withOffer,
  withSample,
} from './auto-advance.ts'

/** What the coach of a set of puzzles has to say, by the names of its texts. */
export type PuzzleCoachStatus =
  | 'idle'
  | 'moveAccepted'
  | 'correct'
  | 'recovered'
  | 'assisted'
  | 'wrongRestart'
  | 'wrong'
  | 'help'
  | 'hint'
  | 'revealed'
  | 'retry'
  | 'finish'
  | 'paused'
  | 'enabled'
  | 'disabled'
  | 'saveFailed'
  | 'completed'
  | 'streak'

export interface CoachedPuzzle {
  readonly id: string
  readonly hasNext: boolean
  /** At the end of the set the results are shown. */
  readonly hasResults: boolean
  /** It was solved in an earlier visit: it says nothing of how the player learns. */
  readonly wasDone: boolean
}

/** The set of puzzles that the coach accompanies. */
export interface PuzzleCoachHost {
  /** Nothing else is going on, and somebody looks. */
  canAct(): boolean
  isSpeaking(): boolean
  hush(): void
  /** Fails when the device refuses, or when somebody else plays here now. */
  save(): Promise<void>
  goOn(): Promise<void> | void
  finish(): Promise<void> | void
  /** What the player's coach says to it, where the puzzle has no words for it. */
  comment(status: PuzzleCoachStatus, text: string, puzzle: string): string
}

const idleAfter = 45_000
const countdownFrom = 6
const patience = 12_000
const streaks = [3, 5, 10]

/** So long somebody reads what is said to a solved puzzle. */
const readingTime = (text: string) => clamp(90 * [...text].length + 1600, 2000, 6000)

/** What holds for all sets of one visit: the row of puzzles solved without help, and that nothing is offered twice. */
export class CoachVisit {
  streak = 0
  hasOffered = false
  readonly solved = new Set<string>()

  constructor() {
    makeAutoObservable(this, { solved: false })
  }
}

/**
 * Accompanies a set of puzzles: says how it goes, and after a solved puzzle leads to the next, unless the player wants to
 * go at their own pace.
 */
export class PuzzleCourseCoach {
  status: PuzzleCoachStatus | undefined
  /** The puzzle's own words, or those of the player's coach, in place of the usual ones. */
  message = ''
  /** What the player's coach has said to the solved puzzle, where nobody has written anything. */
  praise = ''
  /** Seconds until it goes on by itself. */
  countdown: number | undefined
  /** The player is asked whether it shall go on by itself. */
  isOffering = false
  isPaused = false
  isSaving = false
  isLoaded = false

  private state: AutoAdvance = newAutoAdvance
  private puzzle: CoachedPuzzle | undefined
  private isSolved = false
  private failures = 0
  private isHelped = false
  private isResearched = false
  /** The player has had time to read what was said. */
  private isRead = false
  private isAdvancing = false
  /** Of going on by itself, as long as the device has not kept it. */
  private wanted: boolean | undefined
  private readonly runs = new CurrentRun()
  private readonly idle = new Alarm()
  private readonly next = new Alarm()

  constructor(
    private readonly store: Pick<AutoAdvanceStore, 'load' | 'save'>,
    private readonly host: PuzzleCoachHost,
    readonly visit = new CoachVisit(),
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  start() {
    void this.load()
    return () => {
      this.stopWaiting()
      this.puzzle = undefined
    }
  }

  get isAutomatic(): boolean {
    return this.state.automatic
  }

  /** It would have gone on, had nothing come between. */
  get canResume(): boolean {
    const { hasNext, hasResults } = this.puzzle ?? {}
    return this.isAutomatic && this.isPaused && this.isSolved && Boolean(hasNext || hasResults)
  }

  /** Its buttons can be used. */
  get isReady(): boolean {
    return this.isLoaded && !this.isSaving && !this.isAdvancing
  }

  private async load() {
    const loaded = await this.store.load()
    runInAction(() => {
      // What was solved meanwhile counts as well.
      this.state = this.state.samples.reduce(withSample, loaded)
      this.isLoaded = true
      if (loaded === unreadable) this.say('saveFailed')
      if (this.isSolved && this.isRead) void this.decide()
    })
  }

  private say(status: PuzzleCoachStatus | undefined, message = '') {
    this.status = status
    this.message = status ? this.host.comment(status, message, this.puzzle?.id ?? '') : ''
  }

  private stopWaiting() {
    this.runs.cancel()
    this.idle.clear()
    this.next.clear()
    this.countdown = undefined
  }

  // What happens to the puzzle

  begin(puzzle: CoachedPuzzle): void {
    this.stopWaiting()
    this.puzzle = puzzle
    this.isSolved = false
    this.isRead = false
    this.isPaused = false
    this.isOffering = false
    this.isHelped = false
    this.isResearched = false
    this.failures = 0
    this.wanted = undefined
    this.praise = ''
    this.say(undefined)
  }

  accepted(): void {
    this.say('moveAccepted')
  }

  failed(text = ''): void {
    if (this.isSolved) return
    this.failures += 1
    this.visit.streak = 0
    this.say(this.failures === 1 ? 'wrong' : 'help', this.failures === 1 ? text : '')
    this.waitForMove()
  }

  /** What was refuted is taken back, and the player begins anew. */
  restarted(): void {
    if (!this.isSolved) this.say('wrongRestart')
  }

  hinted(): void {
    this.isHelped = true
    this.say('hint')
  }

  retried(): void {
    this.isResearched = true
    this.isSolved = false
    this.praise = ''
    this.stopWaiting()
    this.say('retry')
  }

  /** The player looks around: nothing goes on meanwhile. */
  explored(): void {
    this.isResearched = true
    if (this.puzzle) this.state = withMore(this.state, this.puzzle.id, { researched: true })
    if (this.isSolved) this.pause()
    else this.stopWaiting()
  }

  acted(): void {
    if (this.failures > 0) this.waitForMove()
  }

  private waitForMove() {
    this.idle.set(idleAfter, () => {
      if (!this.isSolved && this.host.canAct()) this.say('idle')
    })
  }

  /** Solved by the player, or its answer was shown. */
  solved(isEarned: boolean, { isAssisted = false, text = '' } = {}): void {
    const { puzzle } = this
    if (!puzzle || this.isSolved) return
    this.stopWaiting()
    this.isSolved = true
    this.countSolved(puzzle, isEarned && !isAssisted && !this.isHelped)
    if (isEarned) this.say(isAssisted ? 'assisted' : this.failures > 0 ? 'recovered' : 'correct', text)
    else this.say('revealed')
    if (!text) this.praise = this.message
    this.next.set(readingTime(this.message), () => {
      this.isRead = true
      void this.decide()
    })
  }

  private countSolved({ id, wasDone }: CoachedPuzzle, isAlone: boolean) {
    const { visit } = this
    if (!visit.solved.has(id)) visit.streak = isAlone ? visit.streak + 1 : 0
    visit.solved.add(id)
    if (wasDone) return
    const firstTry = isAlone && this.failures === 0 && !this.isResearched
    this.state = withSample(this.state, {
      id,
      firstTry,
      helped: !isAlone,
      researched: this.isResearched,
      fastNext: false,
    })
  }

  // What comes after it

  private async decide() {
    const isCurrent = this.runs.begin()
    const { host, puzzle } = this
    if (!puzzle || !this.isLoaded || this.isPaused || this.isSaving) return
    for (let waited = 0; host.isSpeaking() && waited < patience; waited += 100) await pause(100)
    if (!isCurrent()) return
    runInAction(() => {
      // Whoever looks at the answer hears it to its end.
      if (!host.canAct()) return this.pause()
      host.hush()
      if (!puzzle.hasNext) this.end(puzzle)
      else if (this.isAutomatic) void this.goOnAfterCountdown()
      else if (!puzzle.wasDone && !this.visit.hasOffered && this.wantsOffer) this.offer()
      else this.say(streaks.includes(this.visit.streak) ? 'streak' : undefined)
    })
  }

  private get wantsOffer(): boolean {
    return shouldOfferAutoAdvance(this.state, Date.now(), this.visit.solved.size)
  }

  private end({ hasResults }: CoachedPuzzle) {
    if (this.isAutomatic && hasResults && this.status !== 'revealed') void this.saveThen(() => this.host.finish())
    else this.say('finish')
  }

  private offer() {
    this.visit.hasOffered = true
    this.isOffering = true
    this.state = withOffer(this.state, Date.now())
    void this.keep()
  }

  private async goOnAfterCountdown() {
    await this.saveThen(() => {
      this.countdown = countdownFrom
      this.next.set(1000, this.tick)
    })
  }

  private tick() {
    if (!this.host.canAct() || !this.isAutomatic) this.pause()
    else if (this.countdown! > 1) {
      this.countdown! -= 1
      this.next.set(1000, this.tick)
    } else {
      this.countdown = undefined
      void this.advance()
    }
  }

  private async advance() {
    this.isAdvancing = true
    try {
      await this.host.goOn()
    } catch {
      this.refuse()
    } finally {
      runInAction(() => {
        this.isAdvancing = false
      })
    }
  }

  /** Nobody is led away from what is not saved yet. */
  private async saveThen(act: () => unknown) {
    const isCurrent = this.runs.begin()
    try {
      await this.host.save()
    } catch {
      if (isCurrent()) this.refuse()
      return
    }
    if (isCurrent()) runInAction(() => void (this.host.canAct() ? act() : this.pause()))
  }

  refuse(): void {
    this.pause()
    this.wanted = undefined
    this.say('saveFailed')
  }

  pause(): void {
    this.stopWaiting()
    if (!this.isSolved || this.status === 'completed') return
    this.isPaused = true
    if (this.canResume) this.say('paused')
  }

  resume(): void {
    if (!this.canResume || !this.host.canAct()) return
    this.isPaused = false
    void this.decide()
  }

  /** What could not be saved is tried once more. */
  async retrySave(): Promise<void> {
    if (this.wanted !== undefined) return this.setAutomatic(this.wanted)
    if (this.isSolved && !this.puzzle?.hasNext && !this.isAutomatic) return this.host.finish()
    await this.saveThen(() => {
      this.say(undefined)
      this.resume()
    })
  }

  complete(): void {
    this.stopWaiting()
    this.say('completed')
  }

  /** The player has gone on by hand. */
  left(): void {
    const { puzzle } = this
    if (puzzle && this.isSolved && this.status !== undefined && !this.isOffering) {
      this.state = withMore(this.state, puzzle.id, { fastNext: true })
    }
    this.stopWaiting()
    this.isOffering = false
    void this.keep()
  }

  // The player's choice

  async setAutomatic(isAutomatic: boolean): Promise<void> {
    if (this.isSaving || !this.isLoaded) return
    this.stopWaiting()
    const answer = this.isOffering ? ({ lastOfferOutcome: isAutomatic ? 'enabled' : 'manual' } as const) : {}
    const choice = { automatic: isAutomatic, explicitlyDisabled: !isAutomatic, ...answer }
    const state = { ...this.state, ...choice }
    // Switched off it is at once, switched on when it is kept.
    if (!isAutomatic) this.state = { ...this.state, automatic: false }
    this.isSaving = true
    this.wanted = isAutomatic
    try {
      await this.store.save(state)
      runInAction(() => {
        // A puzzle may have been solved meanwhile.
        this.state = { ...this.state, ...choice }
        this.wanted = undefined
        this.isOffering = false
        this.isPaused = false
        this.say(isAutomatic ? 'enabled' : 'disabled')
        if (isAutomatic && this.isSolved) this.next.set(2000, () => void this.decide())
      })
    } catch {
      runInAction(() => {
        this.state = { ...this.state, automatic: false }
        this.say('saveFailed')
      })
    } finally {
      runInAction(() => {
        this.isSaving = false
      })
    }
  }

  /** The answer to the offer: no, and on to the next one. */
  async moveOnByHand(): Promise<void> {
    if (!this.isReady) return
    this.state = { ...this.state, lastOfferOutcome: 'manual' }
    this.left()
    if (this.host.canAct()) await this.advance()
  }

  /** Where it cannot be kept, nothing more is offered in this visit. */
  private async keep() {
    if (!this.isLoaded || this.isSaving) return
    await this.store.save(this.state).catch(() => {
      runInAction(() => {
        this.visit.hasOffered = true
      })
    })
  }
}
