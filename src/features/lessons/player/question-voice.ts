import { makeAutoObservable, reaction } from 'mobx'
import type { Get } from '#core/container.ts'
import type { AppUiLocale } from '#core/l10n/locale.ts'
import { type NarratedLine, type Narration as Narrating, type Narrator, newNarrator } from '#core/narrator.ts'
import { type Lifecycle, lifecycleProvider } from '#core/platform/lifecycle.ts'
import { coachSpeechControllerFor } from '#features/coach/speech/scenes.ts'
import type { CoachSpeechController } from '#features/coach/speech/speech-controller.ts'
import type { CoachScene } from '#features/coach/speech/vocabulary.ts'
import {
  type ContentLanguage,
  contentLanguageOf,
  type LessonContent,
  type LessonSegment,
  textIn,
} from '../content/lesson.ts'
import { answerTracks, buildNarrationScript, type Narration, type NarrationTrack } from '../content/narration-script.ts'
import { learnRepositoryProvider } from '../data/learn-repository.ts'
import { lessonReadingTime } from './coach-pages.ts'
import type { StepPlay } from './step-play.ts'

/** A recording that has not begun by then comes too late for a text that can be read. */
const patience = 3000

type SaidTrack = Pick<NarrationTrack, 'url' | 'text'> & Pick<NarratedLine, 'least'>

/** Whose recordings are looked for. */
export type Speaker = Omit<Narration, 'language'>

/**
 * Reads out what stands in a lesson, a set of puzzles or an exam. While nobody looks, or something lies over the page, it
 * waits, and then goes on.
 */
export class QuestionVoice {
  isHeld = false

  constructor(
    readonly narrator: Narrator,
    private readonly speaker: () => Speaker,
    private readonly language: ContentLanguage,
    private readonly lifecycle: Lifecycle,
  ) {
    makeAutoObservable<this, 'speaker' | 'lifecycle'>(
      this,
      { narrator: false, speaker: false, lifecycle: false, isAttended: false, telling: false },
      { autoBind: true, deep: false },
    )
  }

  /** `speakAnew` says what stands there once more: somebody else was chosen to do so. */
  start(speakAnew: () => void = () => {}) {
    const stops = [
      this.lifecycle.listen(this.follow),
      reaction(() => `${this.speaker().coachId} ${this.speaker().voice ?? ''}`, speakAnew),
    ]
    return () => {
      for (const stop of stops) stop()
      this.narrator.close()
    }
  }

  /** Something lies over the page, or no longer. */
  hold(isHeld: boolean): void {
    this.isHeld = isHeld
    this.follow()
  }

  /** Somebody looks, and nothing lies over the page. */
  get isAttended(): boolean {
    return !this.isHeld && this.lifecycle.state === 'resumed'
  }

  private follow() {
    if (this.isAttended) this.narrator.resume()
    else this.narrator.pause()
  }

  /** Who speaks, and in which language. */
  get telling(): Narration {
    return { language: this.language, ...this.speaker() }
  }

  say(tracks: readonly SaidTrack[], narrating: Narrating = {}): void {
    const lines = tracks.map(({ url, text, least }) => ({ text, clip: url, least }))
    this.narrator.play(lines, { patience, ...narrating })
    this.follow()
  }

  stop(): void {
    this.narrator.stop()
  }

  /** What is asked stands there: without a recording it is silent. */
  ask(lesson: Pick<LessonContent, 'media'>, step: LessonSegment): void {
    this.read(buildNarrationScript(lesson, step, { ...this.telling, textOnly: true }).tracks)
  }

  /** Says what there is to say of an answer: along its boards, or when the last one is there. */
  explain(play: StepPlay): void {
    const { lesson, step, clock, isExplaining, isExplained } = play
    if (isExplaining && clock.followsVoice) this.leadThrough(play)
    else if (!isExplaining || isExplained) this.read(answerTracks(lesson, step, this.telling))
  }

  /** The boards of an answer go on after moves were tried. */
  goOn(play: StepPlay): void {
    if (play.isExplaining && !play.tryPlay && !play.clock.finished) this.explain(play)
  }

  private read(tracks: readonly NarrationTrack[]) {
    if (!this.narrator.isMuted) this.say(tracks, { onFailure: () => {} })
  }

  /** From the board that is shown: each stands there as long as somebody speaks of it, or reads. */
  private leadThrough({ lesson, step, clock, sequence }: StepPlay) {
    const question = step.question && { ...step.question, answerRevealSequence: sequence }
    const shown = { ...step, question }
    const tracks = buildNarrationScript(lesson, shown, { ...this.telling, revealing: true }).tracks
    const last = tracks.at(-1)
    // What stands at the last board are the answer's own words.
    const spoken = last?.url ? [] : answerTracks(lesson, step, this.telling)
    const all = spoken.length > 0 ? [...tracks.slice(0, -1), ...spoken] : tracks
    const frameOf = ({ frameIndex = last!.frameIndex! }: NarrationTrack) => frameIndex
    const first = all.findIndex((track) => frameOf(track) === clock.frame)
    const lines = all.slice(Math.max(0, first))
    // Nobody reads once more what is asked.
    const asked = step.question && textIn(step.question.prompt, this.language)
    this.say(
      lines.map(({ url, text }) => ({ url, text: text === asked && !url ? '' : text })),
      { onLine: (line) => clock.show(frameOf(lines[line]!)), onEnd: clock.finish },
    )
  }
}

/** A coach may have several recordings of a line: their own voice comes first. */
export const speakerOf = ({ coach, profile }: CoachSpeechController): Speaker => ({
  coachId: coach,
  fallbackVoice: profile.voiceId,
})

/** The voice of the coach in a scene. */
export function newQuestionVoice(
  get: Get,
  scene: CoachScene,
  locale: AppUiLocale,
  chosen: () => string | undefined = () => undefined,
): QuestionVoice {
  const learn = get(learnRepositoryProvider)
  const speech = get(coachSpeechControllerFor(scene))
  const narrator = newNarrator(get, { readingTime: lessonReadingTime, findClip: (clip) => learn.findAudio(clip) })
  const speaker = () => ({ ...speakerOf(speech), voice: chosen() })
  return new QuestionVoice(narrator, speaker, contentLanguageOf(locale), get(lifecycleProvider))
}
