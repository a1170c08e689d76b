import {
  type ContentLanguage,
  type LessonBoardSequence,
  type LessonContent,
  type LessonMediaAsset,
  type LessonMediaRef,
  type LessonMediaVariant,
  type LessonSegment,
  textIn,
} from './lesson.ts'

/** A text with its recording, or to be read. */
export interface NarrationTrack {
  /** As the lesson names it; empty without a recording. */
  readonly url: string
  readonly text: string
  /** The beat or frame that it belongs to. */
  readonly key?: string | undefined
  readonly frameIndex?: number | undefined
  readonly partIndex: number
}

export interface NarrationScript {
  readonly tracks: readonly NarrationTrack[]
  /** A recording is missing where everything should be spoken. */
  readonly incomplete: boolean
}

/** Who speaks, and in which language. */
export interface Narration {
  readonly language: ContentLanguage
  readonly coachId?: string | undefined
  /** The voice that was chosen for this lesson; else that of the coach. */
  readonly voice?: string | undefined
  readonly fallbackVoice?: string | undefined
}

interface ScriptOptions extends Narration {
  /** The answer is being shown. */
  readonly revealing?: boolean
  readonly muted?: boolean
  /** Everything should be spoken: a missing recording is a fault. */
  readonly courseFlow?: boolean
  /** Without what is said to the boards of a sequence. */
  readonly textOnly?: boolean
  /** Go on from here. */
  readonly resumeFrom?: NarrationTrack | undefined
}

const tags = { zh: 'zh-CN', en: 'en' } as const

export const isInteractive = ({ kind, question }: LessonSegment): boolean => kind === 'practice' || Boolean(question)

/** Its boards follow the voice, not a clock. */
export const isBeatDriven = ({ playbackVersion, beats, frames }: LessonBoardSequence): boolean =>
  playbackVersion === 2 && (beats.length > 0 || frames.some(({ bodySpeechKey }) => bodySpeechKey !== undefined))

/** What is said in a step, in its order. */
export function buildNarrationScript(
  content: NarratedContent,
  segment: LessonSegment,
  options: ScriptOptions,
): NarrationScript {
  const { revealing = false, muted = false, courseFlow = false, textOnly = false, resumeFrom } = options
  const sequence = textOnly ? undefined : revealing ? segment.question?.answerRevealSequence : segment.boardSequence
  const source = { content, segment, options }
  const items = revealing && sequence ? frameItems(source, sequence, true) : segmentItems(source, !textOnly)
  let tracks = items.map((item) => (item.url.trim() ? item : { ...item, url: '' }))
  const beatDriven = sequence !== undefined && isBeatDriven(sequence)
  if (muted && beatDriven) {
    tracks = tracks.filter(({ key }, at) => !key || tracks.findIndex((track) => track.key === key) === at)
  }
  const isMissing =
    courseFlow &&
    !muted &&
    (tracks.length === 0 ||
      tracks.some(({ url }) => !url) ||
      (!beatDriven && segment.media.some((ref) => lacksRecording(source, ref))))
  return { tracks: resumeFrom ? tracks.slice(placeOf(resumeFrom, tracks)) : tracks, incomplete: isMissing }
}

/** What is said of the answer, as far as it is recorded. */
export const answerTracks = (
  content: NarratedContent,
  segment: LessonSegment,
  options: Narration,
): readonly NarrationTrack[] =>
  mediaItems({ content, segment, options }, textIn(segment.correctText, options.language), ['correct'], false)

function placeOf({ key, frameIndex, partIndex }: NarrationTrack, tracks: readonly NarrationTrack[]): number {
  const isThere = (track: NarrationTrack) => track.key === key && track.frameIndex === frameIndex
  const exact = tracks.findIndex((track) => isThere(track) && track.partIndex === partIndex)
  return Math.max(0, exact >= 0 ? exact : tracks.findIndex(isThere))
}

type NarratedContent = Pick<LessonContent, 'media'>

interface Source {
  readonly content: NarratedContent
  readonly segment: LessonSegment
  readonly options: Narration
}

const spokenRoles = ['', 'initial', 'narration', 'question']

function lacksRecording({ content, options }: Source, { assetId, role, variantKey }: LessonMediaRef): boolean {
  const asset = content.media.get(assetId)
  if (!spokenRoles.includes(role) || asset?.type !== 'audio') return false
  return !selectVariant(asset, options, variantKey)?.href
}

const sideToMove = /^\s*(黑先|白先|黑棋先|白棋先|(?:black|white) to (?:play|move))/i
const withoutSpace = (text: string) => text.replace(/\s/g, '')

function segmentItems(source: Source, withSequence: boolean): readonly NarrationTrack[] {
  const { segment, options } = source
  const { question, boardSequence } = segment
  const bodyText = textIn(segment.body, options.language)
  const recorded = () => mediaItems(source, bodyText, ['initial', 'narration'], true)
  const body = (withSequence && sequenceItems(source)) || recorded()
  if (!isInteractive(segment)) return body
  const prompt = question ? textIn(question.prompt, options.language) : ''
  const asked = mediaItems(source, prompt, ['question'], false)
  // The text says already what is asked.
  if (body.length > 0 && withoutSpace(prompt) && withoutSpace(prompt) === withoutSpace(bodyText)) return body
  const [, turn] = sideToMove.exec(bodyText) ?? []
  const isSaidTwice = turn !== undefined && turn.toLowerCase() === sideToMove.exec(prompt)?.[1]?.toLowerCase()
  const isFree = !withSequence || !boardSequence || !isBeatDriven(boardSequence)
  return asked.length > 0 && isFree && isSaidTwice ? asked : [...body, ...asked]
}

function sequenceItems(source: Source): readonly NarrationTrack[] | undefined {
  const { boardSequence, media } = source.segment
  if (!boardSequence || !isBeatDriven(boardSequence)) return undefined
  const items = frameItems(source, boardSequence, false)
  const hasOwnRecording = media.some(({ role }) => ['', 'initial', 'narration'].includes(role))
  return boardSequence.beats.length === 0 || items.some(({ url }) => url) || !hasOwnRecording ? items : undefined
}

/** The number at the end of a recording's name gives the order. */
const numberOf = ({ assetId }: LessonMediaRef): number => Number(/-(\d+)$/.exec(assetId)?.[1] ?? 0)
const isGenerated = ({ assetId }: LessonMediaRef): boolean => assetId.startsWith('generated-audio-')

function mediaItems(
  source: Source,
  text: string,
  roles: readonly string[],
  mayBeUntagged: boolean,
): readonly NarrationTrack[] {
  const { media } = source.segment
  const tagged = media.filter(({ role }) => role && roles.includes(role))
  const refs = tagged.length > 0 || !mayBeUntagged || media.some(({ role }) => role) ? tagged : media
  const sorted = refs.toSorted((one, other) => numberOf(one) - numberOf(other))
  // What a person has spoken goes before what was generated.
  const spoken = recordingsOf(
    source,
    sorted.filter((ref) => !isGenerated(ref)),
  )
  const urls = spoken.length > 0 ? spoken : recordingsOf(source, sorted.filter(isGenerated))
  const sentences = splitSpeechText(text)
  const isPaired = urls.length > 1 && urls.length === sentences.length
  return urls.map((url, index) => ({ url, text: isPaired ? sentences[index]! : text, partIndex: index }))
}

function recordingsOf({ content, options }: Source, refs: readonly LessonMediaRef[]): readonly string[] {
  const urls = refs.flatMap((ref) => {
    const asset = content.media.get(ref.assetId)
    if (asset?.type !== 'audio') return []
    return selectVariantParts(asset, options, isGenerated(ref) ? undefined : ref.variantKey).map(({ href }) => href)
  })
  return [...new Set(urls)]
}

const trimmed = (text: string | undefined): string => text?.trim() ?? ''

const fitsLocale = ({ locale, key }: LessonMediaVariant, tag: string): boolean =>
  trimmed(locale) ? trimmed(locale) === tag : key === tag || key.startsWith(`${tag}:`)

/** Whether a recording exists in a language and by a coach. Where nobody is named, anybody may speak. */
export function isSpokenBy(
  { variants }: LessonMediaAsset,
  variant: LessonMediaVariant,
  { language, coachId }: Narration,
): boolean {
  const isByCoach = trimmed(coachId) !== '' && [...variants.values()].some(({ coachId }) => trimmed(coachId))
  const fitsCoach = !isByCoach || trimmed(variant.coachId) === trimmed(coachId)
  return variant.href !== '' && fitsLocale(variant, tags[language]) && fitsCoach
}

/** The recording of a text by this coach, in this voice; undefined where there is none. */
export function selectVariant(
  asset: LessonMediaAsset,
  narration: Narration,
  variantKey?: string,
): LessonMediaVariant | undefined {
  const { voice, fallbackVoice } = narration
  const tag = tags[narration.language]
  const fitsVoice = (variant: LessonMediaVariant, wanted: string) =>
    trimmed(variant.voice) === wanted || `${variant.key}:`.startsWith(`${tag}:${wanted}:`)
  const fitting = [...asset.variants.values()].filter(
    (variant) => isSpokenBy(asset, variant, narration) && (!trimmed(voice) || fitsVoice(variant, trimmed(voice))),
  )
  const ofCoach =
    !trimmed(voice) && trimmed(fallbackVoice)
      ? fitting.find((variant) => fitsVoice(variant, trimmed(fallbackVoice)))
      : undefined
  return ofCoach ?? fitting.find(({ key }) => trimmed(variantKey) && key === variantKey) ?? fitting[0]
}

/** A recording in several parts is heard whole or not at all. */
export function selectVariantParts(
  asset: LessonMediaAsset,
  narration: Narration,
  variantKey?: string,
): readonly LessonMediaVariant[] {
  const found = selectVariant(asset, narration, variantKey)
  if (!found || found.partCount === 1) return found ? [found] : []
  const parts = [...asset.variants.values()]
    .filter(
      (variant) =>
        fitsLocale(variant, tags[narration.language]) &&
        variant.coachId === found.coachId &&
        variant.voice === found.voice &&
        variant.partCount === found.partCount,
    )
    .sort((one, other) => one.partIndex - other.partIndex)
  const isWhole = parts.length === found.partCount && parts.every(({ href, partIndex }, at) => href && partIndex === at)
  return isWhole ? parts : []
}

/** What is said to each board of a sequence. */
function frameItems(source: Source, sequence: LessonBoardSequence, revealing: boolean): readonly NarrationTrack[] {
  const { content, options } = source
  if (sequence.beats.length > 0) return beatItems(source, sequence, revealing)
  return sequence.frames.flatMap(({ bodySpeechKey, beatId, body }, frameIndex) => {
    const asset = bodySpeechKey === undefined ? undefined : content.media.get(bodySpeechKey)
    const track = { text: textIn(body, options.language), key: beatId ?? `frame:${frameIndex}`, frameIndex }
    const parts = asset ? selectVariantParts(asset, options) : []
    if (parts.length === 0) return [{ ...track, url: '', partIndex: 0 }]
    return parts.map(({ href, partIndex }) => ({ ...track, url: href, partIndex }))
  })
}

function beatItems(
  { content, segment, options }: Source,
  { beats }: LessonBoardSequence,
  revealing: boolean,
): readonly NarrationTrack[] {
  const items: NarrationTrack[] = []
  for (const { beatId, narration, frameIndex } of beats) {
    const ofBeat = segment.media.filter((ref) => ref.beatId === beatId)
    const roles = revealing && ofBeat.some(({ role }) => role === 'correct') ? ['correct'] : ['initial', 'narration']
    const refs = ofBeat.filter(({ role }) => roles.includes(role)).sort((a, b) => a.partIndex - b.partIndex)
    const track = { text: textIn(narration, options.language), key: beatId, frameIndex }
    const urls = new Set<string>()
    for (const { assetId, variantKey, partIndex } of refs) {
      const asset = content.media.get(assetId)
      const url = asset?.type === 'audio' ? selectVariant(asset, options, variantKey)?.href : undefined
      if (!url || urls.has(url)) continue
      urls.add(url)
      items.push({ ...track, url, partIndex })
    }
    if (!items.some(({ key }) => key === beatId)) items.push({ ...track, url: '', partIndex: 0 })
  }
  const isOnlyOne = (key: string | undefined) => items.filter((item) => item.key === key).length === 1
  // A recording that two beats name belongs to the later one, if that has no other.
  return items.filter(
    (item) =>
      !item.url ||
      isOnlyOne(item.key) ||
      !items.some(
        (other) =>
          other.frameIndex! > item.frameIndex! &&
          other.url === item.url &&
          other.text !== item.text &&
          isOnlyOne(other.key),
      ),
  )
}

/** Lines, or else sentences. */
export function splitSpeechText(text: string): readonly string[] {
  const trimAll = (parts: readonly string[]) => parts.map((part) => part.trim()).filter(Boolean)
  const lines = trimAll(text.split(/\r?\n/))
  return lines.length > 1
    ? lines
    : trimAll(text.replaceAll('\r', '').match(/[^。！？．.!?\n]*[。！？．.!?\n]|[^。！？．.!?\n]+$/g) ?? [])
}
