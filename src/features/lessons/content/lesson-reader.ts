import { clamp } from '#core/clamp.ts'
import type { BoardPoint, BoardRegion, Move } from '#core/go/stone.ts'
import {
  isJsonMap,
  type JsonMap,
  jsonMapOrEmpty,
  jsonMapsIn,
  optionalInt,
  optionalMap,
  optionalText,
  optionalTextForm,
  textForm,
  trimmedText,
} from '#core/json.ts'
import { type MoveGraphSolution, readSolution } from '#core/problems/move-graph.ts'
import type {
  ContentText,
  FrozenFeatureSpeech,
  LessonBeat,
  LessonBoard,
  LessonBoardEffect,
  LessonBoardPresentation,
  LessonBoardSequence,
  LessonChoice,
  LessonContent,
  LessonFrame,
  LessonMark,
  LessonMediaAsset,
  LessonMediaRef,
  LessonMediaVariant,
  LessonQuestion,
  LessonSection,
  LessonSegment,
} from './lesson.ts'

// Lessons are read leniently: what is missing has a default, and of two spellings of a field the first counts. Only
// answers must be right.

/** A lesson as the server or the device's own copy has it. */
export function readLessonContent(payload: JsonMap): LessonContent {
  const lesson = isJsonMap(payload.lesson) ? payload.lesson : payload
  const meta = jsonMapOrEmpty(lesson.meta)
  const board = jsonMapOrEmpty(lesson.board)
  const boardSize = whole(board.size, 19)
  const stones = jsonMapsIn(board.stones).map(readStone)
  const sections = jsonMapsIn(lesson.sections).map(readSection)
  const segments = sections.flatMap((section) => section.segments)
  return {
    slug: text(lesson.slug ?? payload.lessonSlug),
    title: localized(meta.title ?? lesson.title),
    boardSize,
    stones,
    sections,
    segments: segments.length > 0 ? segments : readSteps(lesson, { size: boardSize, stones, ...bare }),
    revision: whole(payload.revisionNo),
    resolvedContentLocale: text(payload.resolvedContentLocale),
    media: readLessonMedia(lesson.media),
    coachConfig: isJsonMap(lesson.coachConfig) ? readCoachConfig(lesson.coachConfig) : undefined,
  }
}

const text = (value: unknown): string => optionalTextForm(value) ?? ''

/** A whole number, also where it is written as a text. */
function whole<T extends number | undefined = number>(value: unknown, otherwise = 0 as T): number | T {
  if (Number.isInteger(value)) return value as number
  const written = text(value).trim()
  return /^[+-]?\d+$/.test(written) ? Number(written) : otherwise
}

/** The names of kinds come in several spellings. */
export function normalizeToken(value: unknown, otherwise = ''): string {
  return text(value).trim().toLowerCase().replaceAll('_', '-') || otherwise
}

function localized(value: unknown): ContentText {
  if (typeof value === 'string') return { zh: value, en: value }
  const texts = jsonMapOrEmpty(value)
  const first = (...names: readonly string[]) => names.map((name) => text(texts[name])).find(Boolean) ?? ''
  return { zh: first('zh-CN', 'zh', 'en'), en: first('en', 'zh-CN') }
}

const texts = (value: unknown): string[] => (Array.isArray(value) ? value.map(text).filter(Boolean) : [])

const object = <T>(value: unknown, read: (map: JsonMap) => T): T | undefined =>
  isJsonMap(value) ? read(value) : undefined

const readPoint = (map: JsonMap): BoardPoint => ({ column: whole(map.x), row: whole(map.y) })
const placeOf = (map: JsonMap): BoardPoint => readPoint(isJsonMap(map.point) ? map.point : map)

const readStone = (map: JsonMap): Move => ({
  ...placeOf(map),
  color: normalizeToken(map.color) === 'white' ? 'white' : 'black',
})

const readMark = (map: JsonMap): LessonMark => ({
  ...placeOf(map),
  kind: normalizeToken(map.type ?? map.kind, 'circle'),
  label: optionalTextForm(map.label),
})

const bare = { marks: [], allowUserMoves: false } as const
const emptyBoard: LessonBoard = { size: 9, stones: [], ...bare }

export const readLessonBoard = (map: JsonMap): LessonBoard => ({
  size: whole(map.size, 9),
  stones: jsonMapsIn(map.stones).map(readStone),
  marks: jsonMapsIn(map.marks).map(readMark),
  allowUserMoves: map.allowUserMoves === true,
})

const readSection = (map: JsonMap): LessonSection => ({
  id: text(map.id ?? map.key),
  title: localized(map.title),
  segments: jsonMapsIn(map.segments).map(readLessonSegment),
})

export function readLessonSegment(map: JsonMap): LessonSegment {
  return {
    id: text(map.id ?? map.key),
    kind: normalizeToken(map.kind, 'explain'),
    title: localized(map.title),
    body: localized(map.body),
    board: object(map.board, readLessonBoard),
    question: object(map.question, readLessonQuestion),
    frozenFeatureSpeech: object(map.frozenFeatureSpeech, readFrozenSpeech),
    explanation: localized(map.explanation),
    explanationSpeechKey: optionalTextForm(map.explanationSpeechKey),
    correctText: localized(map.correctText),
    wrongText: localized(map.wrongText),
    hintText: localized(map.hintText),
    media: jsonMapsIn(map.media).map(readMediaRef),
    boardSequence: object(map.boardSequence, readBoardSequence),
    variations: jsonMapsIn(map.variations).map(readLessonSegment),
    variationPurpose: optionalTextForm(map.variationPurpose),
    outlineSlot: optionalTextForm(map.outlineSlot) ?? normalizeToken(map.outlineRole),
    difficulty: whole(map.difficulty, undefined),
    poolTags: texts(map.poolTags),
    materialRefs: jsonMapsIn(map.materialRefs)
      .map(({ lessonSlug, segmentId }) => ({ lessonSlug: text(lessonSlug), segmentId: text(segmentId) }))
      .filter(({ lessonSlug, segmentId }) => lessonSlug && segmentId),
    stage: readJsonObject(map.stage ?? map.stageJson),
    encounter: readJsonObject(map.encounter ?? map.encounterJson),
  }
}

const noText: ContentText = { zh: '', en: '' }

/** Lessons of an older form have only steps to read, all on the board of the lesson. */
const readSteps = (lesson: JsonMap, board: LessonBoard): readonly LessonSegment[] =>
  jsonMapsIn(lesson.steps).map((step) => ({
    id: text(step.id),
    kind: 'explain',
    title: localized(step.title),
    body: localized(step.body),
    board,
    explanation: noText,
    correctText: noText,
    wrongText: noText,
    hintText: noText,
    media: [],
    variations: [],
    outlineSlot: '',
    poolTags: [],
    materialRefs: [],
  }))

/** An object, or the text of one. */
export function readJsonObject(value: unknown): JsonMap | undefined {
  if (typeof value !== 'string') return isJsonMap(value) ? value : undefined
  try {
    const read: unknown = JSON.parse(value)
    return isJsonMap(read) ? read : undefined
  } catch {
    return undefined
  }
}

const readFrozenSpeech = (map: JsonMap): FrozenFeatureSpeech => ({
  text: text(map.text),
  sentences: texts(map.sentences),
  phase: text(map.phase),
  audioMode: text(map.audioMode),
})

export function readLessonQuestion(map: JsonMap): LessonQuestion {
  const correctPoints = jsonMapsIn(map.correctPoints).map(readPoint)
  const color = map.playerColor ?? optionalMap(map.expectedMove, 'expectedMove')?.color
  return {
    prompt: localized(map.prompt),
    correctPoint: map.correctPoint == null ? correctPoints[0] : object(map.correctPoint, readPoint),
    correctPoints,
    correctMoves: texts(map.correctMoves),
    playerColor: optionalTextForm(color)?.toLowerCase() ?? 'black',
    answerSgf: optionalTextForm(map.answerSgf),
    answerGraph: object(map.answerGraph, readAnswerGraph),
    choices: jsonMapsIn(map.choices).map(readChoice),
    correctAnswer: optionalTextForm(map.correctAnswer ?? map.correctChoiceKey),
    answerRevealSequence: object(map.answerRevealSequence, readBoardSequence),
  }
}

const readChoice = (map: JsonMap): LessonChoice => ({
  id: text(map.id ?? map.key),
  text: localized(map.text),
  correct: map.correct === true,
  point: object(map.point, readPoint),
})

/** The moves of a problem. Lessons may call the best ones "correct". */
export function readAnswerGraph(map: JsonMap): MoveGraphSolution {
  const edgeOf = (edge: unknown) =>
    isJsonMap(edge) && edge.evaluation === 'correct' ? { ...edge, evaluation: 'best' } : edge
  const nodeOf = (node: unknown) =>
    isJsonMap(node) && Array.isArray(node.edges) ? { ...node, edges: node.edges.map(edgeOf) } : node
  return readSolution(Array.isArray(map.nodes) ? { ...map, nodes: map.nodes.map(nodeOf) } : map)
}

export const readBoardSequence = (map: JsonMap): LessonBoardSequence => ({
  playbackVersion: whole(map.playbackVersion, 1),
  intervalMs: whole(map.intervalMs, 2200),
  baseBoard: object(map.baseBoard, readLessonBoard),
  frames: jsonMapsIn(map.frames).map(readFrame),
  beats: jsonMapsIn(map.beats).map(readBeat),
})

const readFrame = (map: JsonMap): LessonFrame => ({
  board: object(map.board, readLessonBoard) ?? emptyBoard,
  bodySpeechKey: optionalText(map.bodySpeechKey, 'bodySpeechKey'),
  body: localized(map.body),
  beatId: optionalTextForm(map.beatId),
  boardEventId: optionalTextForm(map.boardEventId),
  moveNumber: whole(map.moveNumber, undefined),
})

const readBeat = (map: JsonMap): LessonBeat => ({
  beatId: text(map.beatId ?? map.key),
  frameIndex: whole(map.frameIndex),
  narration: localized(map.narration),
  boardEventId: optionalTextForm(map.boardEventId),
  boardPresentation: object(map.boardPresentation, readPresentation),
})

const readPresentation = (map: JsonMap): LessonBoardPresentation => ({
  stoneEnter: normalizeToken(map.stoneEnter, 'current'),
  stoneExit: normalizeToken(map.stoneExit, 'current'),
  effects: jsonMapsIn(map.effects).map(readEffect),
})

function readEffect(map: JsonMap): LessonBoardEffect {
  const target = isJsonMap(map.target) ? map.target : map
  const source = normalizeToken(target.source ?? map.source, 'board')
  return {
    id: text(map.id ?? map.key),
    kind: normalizeToken(map.kind, 'point-pulse'),
    source,
    points: jsonMapsIn(target.points ?? map.points).map(({ x, y, col, row }) => ({
      column: whole(x ?? col),
      row: whole(y ?? row),
    })),
    region: source === 'region' ? readRegion(target, map) : undefined,
    delayMs: clamp(whole(map.delayMs), 0, 3000),
    durationMs: clamp(whole(map.durationMs, 520), 80, 2000),
    repeat: clamp(whole(map.repeat, 1), 1, 3),
    tone: normalizeToken(map.tone, 'accent'),
    intensity: normalizeToken(map.intensity, 'normal'),
  }
}

function readRegion(target: JsonMap, effect: JsonMap): BoardRegion | undefined {
  if (!isJsonMap(target.region) && !isJsonMap(effect.region)) return undefined
  const region = optionalMap(target.region, 'region') ?? {}
  const side = (name: keyof BoardRegion) => whole(region[name] ?? target[name])
  return { top: side('top'), left: side('left'), bottom: side('bottom'), right: side('right') }
}

const readMediaRef = (map: JsonMap): LessonMediaRef => ({
  assetId: text(map.assetId ?? map.assetKey ?? map.id),
  role: normalizeToken(map.role),
  variantKey: optionalTextForm(map.variantKey),
  coachId: optionalTextForm(map.coachId ?? map.coachKey),
  beatId: optionalTextForm(map.beatId ?? map.beatKey),
  boardEventId: optionalTextForm(map.boardEventId ?? map.boardEventKey),
  partIndex: whole(map.partIndex),
  partCount: whole(map.partCount, 1),
})

export function readLessonMedia(value: unknown): LessonContent['media'] {
  const assets = jsonMapsIn(value).map(readMediaAsset)
  return new Map(assets.flatMap((asset) => (asset.id ? [[asset.id, asset]] : [])))
}

function readMediaAsset(map: JsonMap): LessonMediaAsset {
  const variants = isJsonMap(map.variants)
    ? Object.entries(map.variants).flatMap(([key, variant]) => (isJsonMap(variant) ? [readVariant(key, variant)] : []))
    : jsonMapsIn(map.variants)
        .map((variant) => readVariant(text(variant.key), variant))
        .filter(({ key }) => key)
  return {
    id: text(map.id ?? map.key),
    type: normalizeToken(map.type, 'audio'),
    variants: new Map(variants.map((variant) => [variant.key, variant])),
    shared: object(map.shared, (file) => ({ href: fileOf(file) })),
  }
}

const localeTags: Readonly<Record<string, string>> = { ZH_CN: 'zh-CN', EN: 'en' }

const fileOf = ({ href, url }: JsonMap) => trimmedText(href) ?? trimmedText(url) ?? ''

function readVariant(key: string, map: JsonMap): LessonMediaVariant {
  const locale = optionalTextForm(map.locale)
  return {
    key,
    href: fileOf(map),
    locale: locale && (localeTags[locale] ?? locale),
    coachId: optionalTextForm(map.coachId ?? map.coachKey),
    voice: optionalTextForm(map.voice),
    gender: optionalTextForm(map.gender),
    partIndex: optionalInt(map.partIndex, 'partIndex') ?? 0,
    partCount: optionalInt(map.partCount, 'partCount') ?? 1,
  }
}

const readCoachConfig = (map: JsonMap) => ({
  enabledCoachIds: (Array.isArray(map.enabledCoachIds) ? map.enabledCoachIds : [])
    .map((id) => (id == null ? '' : textForm(id).trim()))
    .filter(Boolean),
  defaultCoachId: optionalTextForm(map.defaultCoachId),
})
