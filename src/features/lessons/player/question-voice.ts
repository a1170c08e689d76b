import type { Get } from '#core/container.ts'
import type { AppUiLocale } from '#core/l10n/locale.ts'
import { type Narrator, newNarrator } from '#core/narrator.ts'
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
export const voicePatience = 3000

/** Whose recordings are looked for. */
export type Speaker = Omit<Narration, 'language'>

/** Reads questions out, and what is to be said of their answers. Both stand there: without a recording it is silent. */
export class QuestionVoice {
  constructor(
    readonly narrator: Narrator,
    private readonly speaker: () => Speaker,
    private readonly language: ContentLanguage,
  ) {}

  ask(lesson: Pick<LessonContent, 'media'>, step: LessonSegment): void {
    this.say(buildNarrationScript(lesson, step, { ...this.telling, textOnly: true }).tracks)
  }

  explain(lesson: Pick<LessonContent, 'media'>, step: LessonSegment): void {
    this.say(answerTracks(lesson, step, this.telling))
  }

  /** Leads through the boards of an answer: each stands there as long as somebody speaks of it, or reads. */
  reveal({ lesson, step, clock, sequence }: StepPlay): void {
    const question = step.question && { ...step.question, answerRevealSequence: sequence }
    const shown = { ...step, question }
    const tracks = buildNarrationScript(lesson, shown, { ...this.telling, revealing: true }).tracks
    const last = tracks.at(-1)
    // What stands at the last board are the answer's own words.
    const spoken = last?.url ? [] : answerTracks(lesson, step, this.telling)
    const lines = spoken.length > 0 ? [...tracks.slice(0, -1), ...spoken] : tracks
    // Nobody reads once more what is asked.
    const asked = step.question && textIn(step.question.prompt, this.language)
    this.narrator.play(
      lines.map(({ url, text }) => ({ text: text === asked && !url ? '' : text, clip: url })),
      {
        onLine: (line) => clock.show(lines[line]!.frameIndex ?? last!.frameIndex!),
        onEnd: clock.finish,
        patience: voicePatience,
      },
    )
  }

  private get telling(): Narration {
    return { language: this.language, ...this.speaker() }
  }

  private say(tracks: readonly NarrationTrack[]) {
    if (this.narrator.isMuted) return
    const lines = tracks.map(({ url, text }) => ({ text, clip: url }))
    this.narrator.play(lines, { patience: voicePatience, onFailure: () => {} })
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
  return new QuestionVoice(narrator, () => ({ ...speakerOf(speech), voice: chosen() }), contentLanguageOf(locale))
}
