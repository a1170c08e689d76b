import { makeAutoObservable } from 'mobx'
import { Alarm } from '#core/alarm.ts'
import { clamp } from '#core/clamp.ts'
import type { Sayable } from '#core/l10n/say.ts'
import type { Narrator } from '#core/narrator.ts'
import type { Lifecycle } from '#core/platform/lifecycle.ts'
import type { SoundEffect } from '#core/platform/sound-effects.ts'
import type { CoachExpression } from '#features/coach/speech/vocabulary.ts'
import { fill } from '#features/coach/words/fill.ts'
import { AutoNext } from '../player/auto-next.ts'
import type { StepQuality } from '../player/lesson-question.ts'
import { afterTry, type BattlePosition, firstPositionOf, positionAt } from './battle-line.ts'
import { selectBoss } from './combat.ts'
import { branchesFrom, findMainBranch, type RpgBranch, type RpgEncounterPhase, type RpgStage } from './stage.ts'
import { battleTexts } from './texts.ts'

/** What happens in a fight, with the sound that it has. */
const sounds = {
  stonePlace: 'stonePlace',
  capture: 'capture',
  damage: 'stoneFirm',
  heal: 'blunderAlert',
  tesuji: 'streakPop',
  kill: 'captureMulti',
  fail: 'wrong',
  victory: 'victoryFanfare',
} as const satisfies Record<string, SoundEffect>

export interface BattleServices {
  readonly sounds: { play(effect: SoundEffect): unknown; prewarm(...effects: readonly SoundEffect[]): unknown }
  readonly narrator: Narrator
  readonly lifecycle: Lifecycle
  /** The fight is won, for the first time. */
  readonly won: (quality: StepQuality) => void
}

const openingMs = 900
/** Between the end of what is said and the next move. */
const breathMs = 400

const plain =
  (text: string): Sayable =>
  () =>
    text

/**
 * A fight over a few groups. The player looks for the move that decides; whatever they choose is played out in front of
 * them, until it is won.
 */
export class Battle {
  phase: RpgEncounterPhase = 'setup'
  branch: RpgBranch | undefined
  frameIndex = -1
  autoplay = false
  isHintShown = false
  isMuted = false
  /** A move of the player's own that belongs to no line. */
  tried: { readonly column: number; readonly row: number } | undefined
  position: BattlePosition
  expression: CoachExpression = 'thinking'
  /** Grows with everything that is said. */
  count = 0
  /** The lines that were looked at; "setup" is where they begin. */
  seen: ReadonlySet<string> = new Set(['setup'])
  /** It is short: who wants to begin may be too late. */
  readonly opening = new AutoNext(() => this.challenge())

  /** What the coach says in place of what belongs to the frame. */
  private said: Sayable | undefined
  /** The line that the player's own move has begun. */
  private answer: string | undefined
  private quality: StepQuality = 'independent'
  private isTold = false
  private clip: string | undefined
  private readonly next = new Alarm()

  constructor(
    readonly stage: RpgStage,
    private readonly services: BattleServices,
  ) {
    this.position = firstPositionOf(stage)
    makeAutoObservable<this, 'services' | 'clip'>(
      this,
      { stage: false, services: false, clip: false },
      { autoBind: true, deep: false },
    )
  }

  start() {
    this.services.sounds.prewarm(...Object.values(sounds))
    const unfollow = this.services.lifecycle.listen(this.follow)
    this.replayOpening()
    this.follow()
    return () => {
      unfollow()
      this.stopTimers()
      this.services.narrator.close()
    }
  }

  /** Nobody fights behind somebody's back: moves and words wait for whoever looks away. */
  private follow() {
    const { lifecycle, narrator } = this.services
    this.stopTimers()
    if (lifecycle.state !== 'resumed') return narrator.pause()
    narrator.resume()
    if (this.phase === 'setup') this.opening.after(openingMs)
    else this.playOn()
  }

  private stopTimers() {
    this.opening.clear()
    this.next.clear()
  }

  private stopPlaying() {
    this.stopTimers()
    this.autoplay = false
  }

  get frame() {
    return this.branch?.frames[this.frameIndex]
  }

  get line(): Sayable {
    const { said, frame, phase, stage } = this
    return said ?? plain(frame?.narration ?? (phase === 'setup' ? stage.setupNarration : stage.challengePrompt))
  }

  /** The coach's mouth moves. */
  get isSpeaking(): boolean {
    return this.services.narrator.isHeard || this.phase === 'branchPlaying'
  }

  // The beginning

  /** Shows once more what it is about, and then asks. */
  replayOpening() {
    this.showFirstPosition('setup', 'thinking')
    this.isHintShown = false
    this.opening.after(openingMs)
  }

  challenge() {
    this.showFirstPosition('challenge', 'greeting')
  }

  /** Another try: what helped is gone. */
  restart() {
    this.isHintShown = false
    this.challenge()
  }

  private showFirstPosition(phase: RpgEncounterPhase, expression: CoachExpression) {
    this.stopPlaying()
    this.phase = phase
    this.branch = undefined
    this.frameIndex = -1
    this.tried = undefined
    this.said = undefined
    this.position = firstPositionOf(this.stage)
    this.speak(expression)
  }

  begin() {
    if (this.phase === 'setup') this.challenge()
  }

  // Moves

  tap(column: number, row: number) {
    const { phase, stage } = this
    if (phase === 'setup') this.challenge()
    if (phase !== 'challenge') return
    const line = branchesFrom(stage.branches, 'setup').find(
      ({ trigger }) => trigger?.column === column && trigger.row === row,
    )
    if (line?.frames.length) {
      this.playBranch(line.id)
      this.answer = line.id
      return
    }
    // One stone is tried at a time.
    const after = afterTry(stage, firstPositionOf(stage), { column, row })
    if (!after) {
      this.said = battleTexts.refused
      this.speak('unsure')
      return this.sound('fail')
    }
    this.position = after
    this.tried = { column, row }
    const lost = -(selectBoss(after.combat)?.hpDelta ?? 0)
    this.said = lost > 0 ? fill(battleTexts.lostHearts, { hearts: lost }) : battleTexts.noThreat
    this.speak('concerned')
    this.sound(lost > 0 ? 'damage' : 'stonePlace')
  }

  showHint() {
    const { hintText } = this.stage
    this.isHintShown = true
    this.said = hintText ? plain(hintText) : battleTexts.watchLiberties
    if (this.quality === 'independent') this.quality = 'assisted'
    this.speak('happy')
  }

  /** Whoever wants to see how it is done has not found it alone. */
  reveal() {
    const main = findMainBranch(this.stage.branches)
    if (!main) return
    this.quality = 'revealed'
    this.playBranch(main.id)
  }

  // Lines of play

  playBranch(id: string, autoplay = true) {
    if (id === 'setup') return this.challenge()
    const branch = this.stage.branches.find((branch) => branch.id === id)
    if (!branch?.frames.length) return
    this.stopTimers()
    this.answer = undefined
    this.seen = new Set([...this.seen, id, branch.parentId])
    this.phase = 'branchPlaying'
    this.isHintShown = false
    this.autoplay = autoplay
    this.show(branch, 0)
    this.playOn()
  }

  private get isLastFrame(): boolean {
    return this.branch !== undefined && this.frameIndex >= this.branch.frames.length - 1
  }

  /** Where no frame of a line tells what has come of the player's move, its end does. */
  get verdict(): 'victory' | 'fail' | undefined {
    const { branch, isLastFrame } = this
    const isTold = branch?.frames.some(({ banner }) => banner && banner.kind !== 'tesuji')
    if (!branch || branch.id !== this.answer || !isLastFrame || isTold) return undefined
    return branch.kind === 'failure' ? 'fail' : branch.kind === 'main' ? 'victory' : undefined
  }

  private playOn() {
    const { branch, stage } = this
    this.autoplay &&= branch !== undefined && branch.frames.length > 1
    if (this.autoplay) this.next.set(clamp(stage.intervalMs, 700, 5000), this.goOn)
  }

  /** Nobody is cut short. */
  private goOn() {
    if (this.services.narrator.isHeard) {
      this.next.set(breathMs, this.goOn)
    } else if (this.isLastFrame) {
      this.autoplay = false
      this.resolve()
    } else {
      this.show(this.branch!, this.frameIndex + 1)
      this.playOn()
    }
  }

  private show(branch: RpgBranch, index: number, isHeard = true) {
    this.branch = branch
    this.frameIndex = index
    this.tried = undefined
    this.said = undefined
    this.position = positionAt(this.stage, branch, index)
    const [expression, sound] = this.reaction()
    this.speak(expression)
    if (!isHeard) return
    if (sound) this.sound(sound)
    if (!this.autoplay || branch.frames.length === 1) this.resolve()
  }

  /** What a frame does to the coach's face, and how it sounds. */
  private reaction(): readonly [CoachExpression, keyof typeof sounds | undefined] {
    const { frame, position } = this
    const { hasCaptured, combat } = position
    const { banner, tesujiPoint } = frame!
    if (banner?.kind === 'tesuji' || (!banner && tesujiPoint)) return ['impressed', 'tesuji']
    if (banner?.kind === 'fail') return ['disappointed', 'fail']
    if (banner) return ['happy', hasCaptured ? 'kill' : 'victory']
    const change = selectBoss(combat)?.hpDelta ?? 0
    if (change > 0) return ['concerned', 'heal']
    if (change < 0) return ['happy', hasCaptured ? 'capture' : 'damage']
    return ['thinking', frame!.move && (hasCaptured ? 'capture' : 'stonePlace')]
  }

  /** The end of the right line ends the fight, unless there is more to see beyond it. */
  private resolve() {
    const { branch, stage } = this
    if (!branch || !this.isLastFrame || !['main', 'sub'].includes(branch.kind)) return
    if (branch.kind === 'main') {
      const beyond = branchesFrom(stage.branches, branch.id)
      this.seen = new Set([...this.seen, ...beyond.map(({ id }) => id)])
      if (beyond.some(({ kind }) => kind === 'sub')) return
    }
    this.stopPlaying()
    this.phase = 'resolved'
    this.sound('victory')
    if (!this.isTold) this.services.won(this.quality)
    this.isTold = true
  }

  stepForward() {
    const { branch, stage } = this
    if (!branch) return this.begin()
    if (!this.isLastFrame) return this.show(branch, this.frameIndex + 1)
    const [beyond] = branchesFrom(stage.branches, branch.id)
    if (beyond) this.playBranch(beyond.id, this.autoplay)
  }

  stepBack() {
    const { branch, stage } = this
    if (!branch) return
    this.stopPlaying()
    this.phase = 'branchPlaying'
    if (this.frameIndex > 0) return this.show(branch, this.frameIndex - 1, false)
    if (branch.parentId === 'setup') return this.challenge()
    const parent = stage.branches.find(({ id }) => id === branch.parentId)
    if (parent?.frames.length) this.show(parent, parent.frames.length - 1, false)
  }

  playPause() {
    const { branch } = this
    if (!branch) return
    if (this.autoplay) return this.stopPlaying()
    this.autoplay = true
    this.phase = 'branchPlaying'
    if (this.isLastFrame) this.show(branch, 0)
    this.playOn()
  }

  // What is heard

  toggleMuted() {
    this.isMuted = !this.isMuted
    this.narrate()
  }

  private sound(event: keyof typeof sounds) {
    if (!this.isMuted) void this.services.sounds.play(sounds[event])
  }

  private speak(expression: CoachExpression) {
    this.expression = expression
    this.count += 1
    this.narrate()
  }

  /** The recording of what is shown. One that goes on through several frames is not begun anew. */
  private narrate() {
    const { frame, stage, tried, isMuted, services } = this
    const clip = isMuted ? undefined : frame ? frame.clip : tried ? undefined : stage.openingClip
    if (clip === this.clip) return
    this.clip = clip
    if (clip) services.narrator.play([{ text: '', clip }], { onFailure: () => {} })
    else services.narrator.stop()
  }
}
