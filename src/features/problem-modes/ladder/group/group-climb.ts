import { makeAutoObservable, reaction, runInAction } from 'mobx'
import { Alarm } from '#core/alarm.ts'
import { Countdown } from '#core/countdown.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import { microsecondsNow } from '#core/ids.ts'
import type { Sayable } from '#core/l10n/say.ts'
import { explain } from '#core/net/explain.ts'
import { apiErrorCode } from '#core/net/failure.ts'
import type { Outbox, Settled } from '#core/outbox.ts'
import type { SoundEffect } from '#core/platform/sound-effects.ts'
import { graphJudge } from '#core/problems/judge.ts'
import { Task } from '#core/task.ts'
import type { SessionController } from '#features/account/session.ts'
import { ProblemPlayer } from '#features/problems/player/problem-player.ts'
import type { PuzzleCoach } from '#features/problems/player/puzzle-coach.ts'
import { attemptDuration, type WrongProblem, wrongProblemInput } from '#features/problems/player/wrong-problem.ts'
import type { LadderCompletion, LadderCompletions } from '../completions.ts'
import type {
  LadderAdvanceMode,
  LadderGroup,
  LadderGroupSession,
  LadderHintQuota,
  LadderPlace,
  LadderPlayPreferences,
  LadderService,
  LadderSlot,
} from '../ladder-service.ts'
import {
  covers,
  hasSlot,
  type LadderCompletionResult,
  type LadderGroupProgress,
  mergeLadderProgress,
} from '../progress.ts'

export interface GroupClimbServices {
  readonly ladder: LadderService
  readonly completions: LadderCompletions
  readonly mistakes: Pick<Outbox<WrongProblem, void>, 'add'>
  readonly session: Pick<SessionController, 'viewer'>
  readonly sounds: { play(effect: SoundEffect): unknown }
  readonly coach: PuzzleCoach
  /** Tells something in passing, and offers to try again. */
  readonly tell: (what: Sayable, retry?: () => void) => void
}

/** What there is to do now that the problem on the board is solved. */
export type AfterSolve = 'goOn' | 'saving' | 'saveFailed'

/** In seconds, for each try. */
const time = 60
/** The last solved position may be looked at for so long before the group is celebrated. */
const lastSolveShown = 1200

/** A group of the ladder, problem by problem. */
export class GroupClimb {
  group: LadderGroup | undefined
  player: ProblemPlayer | undefined
  index = 0
  hintQuota: LadderHintQuota | undefined
  preferences: LadderPlayPreferences = { advanceMode: 'autoCountdown', countdownSeconds: 3 }
  /** Until the next problem comes by itself. */
  readonly toNext = new Countdown(() => this.goOn())
  /** The player writes about a problem, or reads what it is: the group does not end over that. */
  hasReportOpen = false
  readonly loading = new Task()
  readonly asking = new Task()

  private sessionId = ''
  private reached: LadderGroupProgress | undefined
  /** The group had been passed before: it is climbed again for the joy of it, and nothing of that is kept. */
  private isReplay = false
  private replayMask = 0
  /** The server has another problem than the one that was solved. */
  private isOutdated = false
  private isResting = false
  private isHere = false
  private hasGreeted = false
  private leavePlayer: (() => void) | undefined
  private readonly rest = new Alarm()

  constructor(
    readonly groupNo: number,
    private readonly services: GroupClimbServices,
  ) {
    makeAutoObservable(this, { groupNo: false, toNext: false }, { autoBind: true, deep: false })
  }

  start(): () => void {
    const { completions, tell } = this.services
    this.isHere = true
    void this.load()
    const stops = [
      completions.settled.listen(this.followCompletion),
      reaction(
        () => completions.hasFailed,
        (hasFailed) => hasFailed && tell('failedToSaveProgress', () => void completions.retry()),
      ),
      reaction(
        () => this.isOutdated && !completions.isSending,
        (isDue) => isDue && void this.reloadOutdated(),
      ),
    ]
    return () => {
      this.isHere = false
      this.loading.leave()
      this.asking.leave()
      this.toNext.stop()
      this.rest.clear()
      this.leavePlayer?.()
      for (const stop of stops) stop()
    }
  }

  get failure(): Sayable | undefined {
    const { error } = this.loading
    const refusals = { LADDER_GROUP_LOCKED: 'clearThePreviousGroupToUnlock' } as const
    return error === undefined ? undefined : explain(error, refusals, 'failedToLoadProblem')
  }

  /** Not another try opens the group, but those before it. */
  get isLocked(): boolean {
    return apiErrorCode(this.loading.error) === 'LADDER_GROUP_LOCKED'
  }

  load() {
    const { ladder, completions } = this.services
    return this.loading.run(async () => {
      // What was solved without a network counts before the group is opened again.
      await completions.retry()
      const session = await ladder.startGroup(this.groupNo)
      if (this.isHere) runInAction(() => this.take(session))
    })
  }

  private take({ sessionId, group, preferences, hintQuota }: LadderGroupSession) {
    this.sessionId = sessionId
    this.group = group
    this.reached = group.progress
    this.isReplay = group.progress.passed
    this.replayMask = 0
    this.preferences = preferences
    this.hintQuota = hintQuota
    this.open(this.isReplay ? 0 : this.firstUnsolved)
  }

  get slot(): LadderSlot | undefined {
    return this.group?.slots[this.index]
  }

  /** Where the problem on the board stands, as the server wants to hear it. */
  get place(): LadderPlace | undefined {
    const { slot, sessionId } = this
    return slot && { sessionId, slotNo: slot.slotNo, problemRevision: slot.problem.revision ?? 1 }
  }

  private open(index: number) {
    const slot = this.group?.slots[index]
    if (!slot) return
    const { sounds, coach } = this.services
    this.toNext.stop()
    this.leavePlayer?.()
    this.index = index
    const { problem, solution } = slot
    const options = { afterMistake: 'confirm', seconds: time, isQuiet: this.hasGreeted } as const
    const judge = graphJudge(solution, problem.playerToMove)
    this.player = new ProblemPlayer(problem, this, { sounds, coach }, { ...options, judge })
    this.leavePlayer = this.player.start()
    this.hasGreeted = true
  }

  /** Begins the problem on the board anew, as if it had just been opened. */
  restart() {
    if (this.isFree) this.open(this.index)
  }

  /** Something else is asked of the player. */
  get isHeld(): boolean {
    return this.player?.isHeld ?? false
  }

  get isFree(): boolean {
    return this.player?.state === 'solving' && !this.isHeld
  }

  // How far the player has come

  /** Solved here, but the server has not heard of it yet. */
  private isOwn({ releaseId, groupNo }: LadderCompletion) {
    return releaseId === this.group?.releaseId && groupNo === this.groupNo
  }

  get solvedMask(): number {
    if (this.isReplay) return this.replayMask
    const waiting = this.services.completions.waiting.filter(this.isOwn)
    return waiting.reduce((mask, { slotNo }) => mask | (1 << slotNo), this.reached?.solvedMask ?? 0)
  }

  get isEverySolved(): boolean {
    return this.group !== undefined && covers(this.solvedMask, this.group.requiredMask)
  }

  /** The group is passed once the server says so. */
  get isPassed(): boolean {
    if (this.isResting || this.hasReportOpen) return false
    return this.isReplay ? this.isEverySolved : (this.reached?.passed ?? false)
  }

  get usedAnswer(): boolean {
    return !this.isReplay && (this.reached?.answerUsed ?? false)
  }

  get solvedCount(): number {
    return this.group?.slots.filter(this.isSolved).length ?? 0
  }

  isSolved({ slotNo }: LadderSlot): boolean {
    return hasSlot(this.solvedMask, slotNo)
  }

  /** The last one when there is none. */
  private get firstUnsolved(): number {
    const slots = this.group?.slots ?? []
    const index = slots.findIndex((slot) => !this.isSolved(slot))
    return index < 0 ? Math.max(0, slots.length - 1) : index
  }

  /** What is solved may be solved again; of the others one comes after the other. */
  canOpen(index: number): boolean {
    const slot = this.group?.slots[index]
    return slot !== undefined && (this.isSolved(slot) || index === this.firstUnsolved)
  }

  choose(index: number) {
    if (index !== this.index && this.canOpen(index) && !this.isHeld) this.open(index)
  }

  // Solved

  get afterSolve(): AfterSolve | undefined {
    if (this.player?.state !== 'solved') return undefined
    if (!this.isEverySolved) return 'goOn'
    if (this.isReplay) return undefined
    const isToCome = this.isResting || this.reached?.passed
    return this.services.completions.isSending || isToCome ? 'saving' : 'saveFailed'
  }

  solved(answerPath: readonly BoardPoint[], { usedHelp }: { usedHelp: boolean }) {
    const { slot, player, group, place } = this
    const { viewer } = this.services.session
    if (!slot || !player || !group || !place) return
    const isAgain = !this.isReplay && this.isSolved(slot)
    if (this.isReplay) this.replayMask |= 1 << slot.slotNo
    else if (!this.isSolved(slot) && viewer) {
      const { releaseId } = group
      const durationMs = attemptDuration(Date.now() - player.startedAt)
      void this.services.completions.add(
        { ...place, releaseId, groupNo: this.groupNo, durationMs, answerPath, usedHelp },
        `l${microsecondsNow()}_${slot.slotNo}`,
      )
    }
    if (this.isEverySolved) {
      this.isResting = true
      this.rest.set(lastSolveShown, this.endRest)
      return
    }
    if (isAgain || this.preferences.advanceMode === 'confirm') player.say('solvedReviewTheBoardWhenReady')
    this.countDown()
  }

  openReport(isOpen: boolean) {
    this.hasReportOpen = isOpen
  }

  private endRest() {
    this.isResting = false
  }

  private followCompletion({ input, answer }: Settled<LadderCompletion, LadderCompletionResult>) {
    if (!this.isOwn(input)) return
    if (!answer) this.isOutdated = true
    else if (this.reached) this.reached = mergeLadderProgress(this.reached, answer.progress)
  }

  private async reloadOutdated() {
    this.isOutdated = false
    this.services.tell('thisProblemWasJustUpdatedTry')
    await this.load()
  }

  /** Sends once more what could not be saved; when all of it has gone out, the server's word is asked for. */
  async saveAgain() {
    const { completions } = this.services
    await completions.retry()
    if (completions.waiting.length === 0 && !this.reached?.passed) await this.load()
  }

  /** Failed: the problem is put among the player's mistakes. */
  failed(answerPath: readonly BoardPoint[]) {
    const { slot, player, sessionId } = this
    const { mistakes, session } = this.services
    if (!slot || !session.viewer) return
    const place = { source: 'LADDER', referenceId: sessionId, slotNo: slot.slotNo } as const
    const milliseconds = Date.now() - (player?.startedAt ?? Date.now())
    void mistakes.add(wrongProblemInput(slot.problem, place, answerPath, milliseconds))
  }

  // On to the next one

  goOn() {
    if (this.afterSolve === 'goOn') this.open(this.firstUnsolved)
  }

  /** The next problem comes by itself, if the player wants that. */
  countDown() {
    const { advanceMode, countdownSeconds } = this.preferences
    if (advanceMode === 'autoCountdown' && !this.isHeld && this.afterSolve === 'goOn') {
      this.toNext.start(1000 * countdownSeconds)
    } else this.toNext.stop()
  }

  /** Shows at once, and is taken back when it cannot be kept. */
  async setAdvanceMode(mode: LadderAdvanceMode) {
    const before = this.preferences
    if (mode === before.advanceMode) return
    const chosen = { ...before, advanceMode: mode }
    this.changePreferences(chosen)
    const isCurrent = () => this.isHere && this.preferences === chosen
    try {
      const kept = await this.services.ladder.updatePreferences(mode)
      runInAction(() => {
        if (isCurrent()) this.preferences = kept
      })
    } catch {
      if (!isCurrent()) return
      this.changePreferences(before)
      this.services.tell('couldNotSaveTheNextProblem')
    }
  }

  private changePreferences(preferences: LadderPlayPreferences) {
    this.preferences = preferences
    this.countDown()
  }

  /** While somebody is asked for something else, neither clock runs. */
  hold(isHeld: boolean) {
    this.player?.hold(isHeld)
    this.countDown()
  }

  // Hints

  get canHint(): boolean {
    return Boolean(this.player?.canHint && !this.asking.isRunning)
  }

  askHint() {
    const { player, place } = this
    if (!player || !place || !this.canHint) return
    const { hintMove, path } = player
    if (!hintMove) {
      player.say('noHintAvailable')
      return
    }
    const isCurrent = () => this.player === player && player.path === path && player.canHint
    return this.asking.run(async () => {
      try {
        const { granted, quota } = await this.services.ladder.requestHint(place)
        runInAction(() => {
          if (this.sessionId === place.sessionId) this.hintQuota = quota
          if (!isCurrent()) return
          if (granted) player.showHint()
          else player.say((texts) => texts.coachPlayLine('hint_quota'))
        })
      } catch {
        if (isCurrent()) player.say('couldNotGetAHintCheck')
      }
    })
  }
}
