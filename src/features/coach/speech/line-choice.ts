import { clamp } from '#core/clamp.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import { type AppUiLocale, contentLocaleOf } from '#core/l10n/locale.ts'
import type { AppLocalizations } from '#core/l10n/table.ts'
import { type CoachCatalogue, type CoachLine, hasBlanks } from '../catalogue/catalogue.ts'
import { CoachLinePicker } from './line-picker.ts'
import { pathMomentCandidates, pathMomentForKey } from './path-lines.ts'
import { problemLineCandidates } from './problem-lines.ts'
import { maximLines, ReviewLineChoice } from './review-lines.ts'
import {
  type CoachEvent,
  type CoachEventRequest,
  type CoachScene,
  type CoachUtterance,
  coachEvents,
} from './vocabulary.ts'

/** Who answers an event, and where. */
export interface Speaker {
  readonly scene: CoachScene
  readonly coach: string
  readonly locale: AppUiLocale
}

export interface ChosenLine extends CoachUtterance {
  /** Stones on the board that it speaks of. */
  readonly stones?: readonly BoardPoint[]
  /** Milliseconds until it goes by itself; without them the scene takes it away. */
  readonly staysFor?: number
  /** Nobody has written a line for this step: the app's own words stand in. */
  readonly isMissing?: boolean
}

/** How long a reader takes. */
export function textReadingTime(text: string): number {
  return clamp([...text].length * 70 + 1200, 1600, 6000)
}

const longStay = ['greeting', 'switchCoach']
const resultStay = ['tierUp', 'solvedPerfect', 'lessonCompleted', 'reviewCompleted', 'gameCompleted']
const shortStay = ['stepCleared', 'puzzleStarted', 'answerCorrect']

function stayOf(event: CoachEvent): number {
  if (longStay.includes(event)) return 8400
  if (resultStay.includes(event)) return 7200
  return shortStay.includes(event) ? 5600 : 6400
}

const flowKey = 'review.flow.'

/** Which step of a review an event belongs to, where its sender does not say it. */
const phaseOfEvent: Partial<Readonly<Record<CoachEvent, string>>> = {
  reviewStarted: 'ready',
  keyMoveSelected: 'observe',
  segmentStarted: 'challenge',
  hintRequested: 'observe',
  solutionRevealed: 'solution',
  answerCorrect: 'correct',
  wrongMove: 'miss',
  reviewCompleted: 'summary',
}

const fullInsightKeys: Readonly<Record<string, string>> = {
  start: 'start_black',
  hint: 'hint_choices',
  undo: 'undo_done',
  complete: 'finish_neutral',
}

/** The event and the key under which a coach's own lines for a moment of a game stand. */
function insightTarget(key: string): [CoachEvent, string] | undefined {
  if (key === 'start_black' || key === 'start_white') return ['gameStarted', '']
  if (key === 'hint_choices' || key === 'hint_pass') return ['hintRequested', 'hint']
  if (key === 'undo_done') return ['retry', 'undo']
  return key.startsWith('finish_') ? ['gameCompleted', ''] : undefined
}

/** Finds the line that answers an event, and remembers what was said. */
export class CoachLineChoice {
  private readonly picker = new CoachLinePicker()
  private readonly review: ReviewLineChoice

  constructor(
    private readonly catalogue: CoachCatalogue,
    /** Shared by all who speak about problems, so that the next problem does not begin with the same words. */
    private readonly problemPicker = new CoachLinePicker(),
  ) {
    this.review = new ReviewLineChoice(catalogue, this.picker)
  }

  /** Undefined when there is nothing to say. `texts` are the app's own words, which stand in where a coach has none. */
  choose(request: CoachEventRequest, speaker: Speaker, texts: AppLocalizations | undefined): ChosenLine | undefined {
    const { event, targetType, targetKey } = request
    if (speaker.scene === 'puzzlePlay' && targetType === 'problem') return this.problemLine(request, speaker)
    const moment = speaker.scene === 'puzzlePath' ? pathMomentForKey(targetKey) : undefined
    if (moment) {
      const lines = pathMomentCandidates(this.catalogue, speaker.coach, speaker.locale, moment)
      const line = this.picker.pickAvoidingRecent(lines, `path:${speaker.coach}:${moment}`)
      return line && { ...line, staysFor: textReadingTime(line.text) + 2200 }
    }
    if (event === 'greeting' || event === 'switchCoach') return undefined
    if (speaker.scene === 'gameReview') return this.reviewLine(request, speaker, texts)
    if (speaker.scene === 'aiGame') {
      const { coachPlayMaxim, coachPlayRemark, coachPlayInsight } = request.facts
      if (typeof coachPlayMaxim === 'string') return this.maxim(coachPlayMaxim, speaker)
      if (typeof coachPlayRemark === 'string') return this.targetedLine(event, coachPlayRemark, speaker)
      if (coachPlayInsight !== undefined) return this.insight(`${coachPlayInsight}`, speaker, texts)
    }
    const lines = this.catalogue.generalLines(speaker.scene, speaker.coach, speaker.locale, event)
    const line = this.picker.pickAvoidingRecent(lines, `general:${event}`)
    return line && { ...line, staysFor: stayOf(event) }
  }

  /** What a coach can say about something on the board of a game; a coach without words for it is not asked. */
  targetedAiGameLines({ coach, locale }: Speaker, event: CoachEvent, targetKey: string): readonly CoachLine[] {
    const { wireName } = coachEvents[event]
    return (this.catalogue.sceneLines('aiGame', coach, locale) ?? []).filter(
      (line) =>
        line.event === wireName &&
        (line.targetType === 'GLOBAL' ? '' : line.targetKey) === targetKey &&
        !hasBlanks(line.text),
    )
  }

  maximLines({ coach, locale }: Speaker, topics: readonly string[]): readonly CoachLine[] {
    return maximLines(this.catalogue.sceneLines('aiGame', coach, locale) ?? [], topics)
  }

  /** Somebody has lent the coach a voice for this scene. */
  isRecorded({ scene, coach, locale }: Speaker): boolean {
    return this.catalogue.sceneLines(scene, coach, locale)?.some(({ audioSource }) => audioSource) ?? false
  }

  private problemLine({ event, data }: CoachEventRequest, { coach, locale }: Speaker): ChosenLine | undefined {
    const usedHelp = data.usedHelp === true
    const lines = problemLineCandidates(this.catalogue, coach, locale, event, usedHelp)
    const memoryKey = `${coach}:${contentLocaleOf(locale)}:${event}:${usedHelp}`
    const line = this.problemPicker.pickUnusedInCycle(lines, memoryKey)
    return line && { ...line, staysFor: stayOf(event) }
  }

  private reviewLine(
    request: CoachEventRequest,
    { coach, locale }: Speaker,
    texts: AppLocalizations | undefined,
  ): ChosenLine | undefined {
    const { event, targetType, targetKey = '', facts } = request
    const phase = targetKey.startsWith(flowKey) ? targetKey.slice(flowKey.length) : phaseOfEvent[event]
    const keyPoint = this.review.chooseKeyPointLine(coach, locale, request)
    if (keyPoint) return { ...keyPoint.line, stones: keyPoint.stones }
    const line =
      (phase === 'takeaway' ? this.review.chooseMaximLine(coach, locale, request) : undefined) ??
      (phase === undefined
        ? this.review.chooseFlowLine(coach, locale, event, targetType.toUpperCase(), targetKey, facts)
        : this.review.chooseFlowLine(coach, locale, 'segmentStarted', 'SEGMENT', flowKey + phase, facts))
    if (line || phase === undefined) return line
    const text = texts?.coachReviewPhase(phase === 'resume' ? 'observe' : phase)
    return text ? { text, expression: 'thinking', isMissing: true } : undefined
  }

  private maxim(topics: string, speaker: Speaker): ChosenLine | undefined {
    const lines = this.maximLines(speaker, topics.split(','))
    return this.picker.pickUnusedInCycle(lines, `maxim:${speaker.coach}:${topics}`)
  }

  private targetedLine(event: CoachEvent, targetKey: string, speaker: Speaker): ChosenLine | undefined {
    const lines = this.targetedAiGameLines(speaker, event, targetKey)
    return this.picker.pickAvoidingRecent(lines, `${coachEvents[event].wireName}:${targetKey}`)
  }

  private insight(given: string, speaker: Speaker, texts: AppLocalizations | undefined): ChosenLine | undefined {
    const key = fullInsightKeys[given] ?? given
    const target = insightTarget(key)
    const line = target && this.targetedLine(...target, speaker)
    if (line) return line
    const text = texts?.coachPlayLine(key)
    if (!text) return undefined
    return this.flowLine(key, speaker) ?? { text, expression: 'thinking' }
  }

  private flowLine(key: string, { coach, locale }: Speaker): CoachLine | undefined {
    return this.catalogue
      .sceneLines('aiGame', coach, locale)
      ?.find((line) => line.event === 'segmentStart' && line.targetKey === `play.flow.${key}` && !hasBlanks(line.text))
  }
}
