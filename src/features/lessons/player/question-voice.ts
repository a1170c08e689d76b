import type { Get } from '#core/container.ts'
import type { AppUiLocale } from '#core/l10n/locale.ts'
import { type Narrator, newNarrator } from '#core/narrator.ts'
import { coachSpeechControllerFor } from '#features/coach/speech/scenes.ts'
import type { CoachScene } from '#features/coach/speech/vocabulary.ts'
import { type ContentLanguage, contentLanguageOf, type LessonContent, type LessonSegment } from '../content/lesson.ts'
import { answerTracks, buildNarrationScript, type NarrationTrack } from '../content/narration-script.ts'
import { learnRepositoryProvider } from '../data/learn-repository.ts'

/** A recording that has not begun by then comes too late for a text that can be read. */
export const voicePatience = 3000

/** Reads questions out, and what is to be said of their answers. Both stand there: without a recording it is silent. */
export class QuestionVoice {
  constructor(
    readonly narrator: Narrator,
    private readonly coach: () => string,
    private readonly language: ContentLanguage,
  ) {}

  ask(lesson: Pick<LessonContent, 'media'>, step: LessonSegment): void {
    this.say(buildNarrationScript(lesson, step, { ...this.speaker, textOnly: true }).tracks)
  }

  explain(lesson: Pick<LessonContent, 'media'>, step: LessonSegment): void {
    this.say(answerTracks(lesson, step, this.speaker))
  }

  private get speaker() {
    return { language: this.language, coachId: this.coach() }
  }

  private say(tracks: readonly NarrationTrack[]) {
    if (this.narrator.isMuted) return
    const lines = tracks.map(({ url, text }) => ({ text, clip: url }))
    this.narrator.play(lines, { patience: voicePatience, onFailure: () => {} })
  }
}

/** The voice of the coach in a scene. */
export function newQuestionVoice(get: Get, scene: CoachScene, locale: AppUiLocale): QuestionVoice {
  const learn = get(learnRepositoryProvider)
  const speech = get(coachSpeechControllerFor(scene))
  const narrator = newNarrator(get, { findClip: (clip) => learn.findAudio(clip) })
  return new QuestionVoice(narrator, () => speech.coach, contentLanguageOf(locale))
}
