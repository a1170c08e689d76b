import type { BoardPoint, BoardRegion, Move } from '#core/go/stone.ts'
import { type AppUiLocale, contentLocaleOf } from '#core/l10n/locale.ts'
import type { MoveGraphSolution } from '#core/problems/move-graph.ts'

/** A text in the two languages that lessons are written in. */
export interface ContentText {
  readonly zh: string
  readonly en: string
}

export type ContentLanguage = keyof ContentText

/** The one of them that a player reads. */
export const contentLanguageOf = (locale: AppUiLocale): ContentLanguage =>
  contentLocaleOf(locale) === 'zhCn' ? 'zh' : 'en'

/** What a reader of this language sees: a text that was never translated comes as it is. */
export const textIn = ({ zh, en }: ContentText, language: ContentLanguage): string =>
  (language === 'en' ? en : zh) || zh || en

/** A lesson as it is played; nothing writes it back. */
export interface LessonContent {
  readonly slug: string
  readonly title: ContentText
  readonly boardSize: number
  readonly stones: readonly Move[]
  readonly sections: readonly LessonSection[]
  /** The steps of all sections. */
  readonly segments: readonly LessonSegment[]
  readonly revision: number
  readonly resolvedContentLocale: string
  readonly media: ReadonlyMap<string, LessonMediaAsset>
  readonly coachConfig: LessonCoachConfig | undefined
}

export interface LessonSection {
  readonly id: string
  readonly title: ContentText
  readonly segments: readonly LessonSegment[]
}

/** One step: something to read, to watch or to answer. A variation is one as well. */
export interface LessonSegment {
  readonly id: string
  readonly kind: string
  readonly title: ContentText
  readonly body: ContentText
  readonly board?: LessonBoard | undefined
  readonly question?: LessonQuestion | undefined
  readonly frozenFeatureSpeech?: FrozenFeatureSpeech | undefined
  readonly explanation: ContentText
  readonly explanationSpeechKey?: string | undefined
  readonly correctText: ContentText
  readonly wrongText: ContentText
  readonly hintText: ContentText
  readonly media: readonly LessonMediaRef[]
  readonly boardSequence?: LessonBoardSequence | undefined
  readonly variations: readonly LessonSegment[]
  readonly variationPurpose?: string | undefined
  /** What the step is for: "hook", "show", "try" or "wrap"; empty until the steps to play are chosen. */
  readonly outlineSlot: string
  readonly difficulty?: number | undefined
  readonly poolTags: readonly string[]
  readonly materialRefs: readonly LessonMaterialRef[]
  /** A step that is fought out as a battle has both. */
  readonly stage?: Readonly<Record<string, unknown>> | undefined
  readonly encounter?: Readonly<Record<string, unknown>> | undefined
}

/** Whether a step is fought out, in the place of its question. */
export const isBattle = ({ stage, encounter }: LessonSegment): boolean =>
  stage?.theme === 'rpg-stage' && encounter !== undefined

export interface LessonBoard {
  readonly size: number
  readonly stones: readonly Move[]
  readonly marks: readonly LessonMark[]
  readonly allowUserMoves: boolean
}

export interface LessonMark extends BoardPoint {
  readonly kind: string
  readonly label?: string | undefined
}

/** Asks for a move or for one of several answers; what belongs to the other kind is empty. */
export interface LessonQuestion {
  readonly prompt: ContentText
  readonly correctPoint?: BoardPoint | undefined
  readonly correctPoints: readonly BoardPoint[]
  /** Lines of moves in board coordinates. */
  readonly correctMoves: readonly string[]
  readonly playerColor: string
  readonly answerSgf?: string | undefined
  readonly answerGraph?: MoveGraphSolution | undefined
  readonly choices: readonly LessonChoice[]
  readonly correctAnswer?: string | undefined
  readonly answerRevealSequence?: LessonBoardSequence | undefined
}

export interface LessonChoice {
  readonly id: string
  readonly text: ContentText
  readonly correct: boolean
  readonly point?: BoardPoint | undefined
}

/** Boards one after the other. */
export interface LessonBoardSequence {
  readonly playbackVersion: number
  readonly intervalMs: number
  readonly baseBoard?: LessonBoard | undefined
  readonly frames: readonly LessonFrame[]
  readonly beats: readonly LessonBeat[]
}

export interface LessonFrame {
  readonly board: LessonBoard
  readonly bodySpeechKey?: string | undefined
  readonly body: ContentText
  readonly beatId?: string | undefined
  readonly boardEventId?: string | undefined
  readonly moveNumber?: number | undefined
}

/** What is said while a frame is shown. */
export interface LessonBeat {
  readonly beatId: string
  readonly frameIndex: number
  readonly narration: ContentText
  readonly boardEventId?: string | undefined
  readonly boardPresentation?: LessonBoardPresentation | undefined
}

export interface LessonBoardPresentation {
  readonly stoneEnter: string
  readonly stoneExit: string
  readonly effects: readonly LessonBoardEffect[]
}

/** Points or a part of the board that light up. */
export interface LessonBoardEffect {
  readonly id: string
  readonly kind: string
  readonly source: string
  readonly points: readonly BoardPoint[]
  readonly region?: BoardRegion | undefined
  readonly delayMs: number
  readonly durationMs: number
  readonly repeat: number
  readonly tone: string
  readonly intensity: string
}

/** Where a step uses a recording. */
export interface LessonMediaRef {
  readonly assetId: string
  readonly role: string
  readonly variantKey?: string | undefined
  readonly coachId?: string | undefined
  readonly beatId?: string | undefined
  readonly boardEventId?: string | undefined
  readonly partIndex: number
  readonly partCount: number
}

/** A recording, once for each language, coach and voice. */
export interface LessonMediaAsset {
  readonly id: string
  readonly type: string
  readonly variants: ReadonlyMap<string, LessonMediaVariant>
  /** The same for everybody: a battle takes it before any variant. */
  readonly shared?: Pick<LessonMediaVariant, 'href'> | undefined
}

export interface LessonMediaVariant {
  readonly key: string
  readonly href: string
  readonly locale?: string | undefined
  readonly coachId?: string | undefined
  readonly voice?: string | undefined
  readonly gender?: string | undefined
  readonly partIndex: number
  readonly partCount: number
}

export interface LessonCoachConfig {
  readonly enabledCoachIds: readonly string[]
  readonly defaultCoachId?: string | undefined
}

/** A remark about the position that was written down once and for all. */
export interface FrozenFeatureSpeech {
  readonly text: string
  readonly sentences: readonly string[]
  readonly phase: string
  readonly audioMode: string
}

export interface LessonMaterialRef {
  readonly lessonSlug: string
  readonly segmentId: string
}
