import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex } from '@noble/hashes/utils.js'
import type { Get } from '#core/container.ts'
import { FormatError, type JsonMap, optionalText, readList, readMap, readText } from '#core/json.ts'
import type { CourseContentLocale } from '#core/l10n/locale.ts'
import { expressionFromName } from '../speech/vocabulary.ts'
import { type CoachCatalogue, type CoachLine, coachCatalogueProvider, hasBlanks } from './catalogue.ts'
import { parseCoachId } from './coach.ts'

/** Gives a file of the app: undefined when it isn't there. */
export type AssetReader = (path: string) => Promise<Uint8Array | undefined>

interface Guidance {
  readonly coach: string
  readonly language: CourseContentLocale
  readonly lines: readonly CoachLine[]
}

const languages: Readonly<Record<string, CourseContentLocale>> = { zh: 'zhCn', en: 'en' }
const most = { coaches: 20, lines: 64, text: 600, clip: 2 ** 21 }

function demand(holds: boolean): asserts holds {
  if (!holds) throw new FormatError('Invalid review guidance')
}

function readSome(value: unknown, limit: number): readonly JsonMap[] {
  const list = readList(value)
  demand(list.length > 0 && list.length <= limit)
  return list.map((entry) => readMap(entry))
}

/** A clip must be the one that the line was written for. */
async function clipOf(hash: string, readAsset: AssetReader): Promise<string> {
  const name = `coach/review-${hash}.mp3`
  const clip = await readAsset(`/assets/${name}`)
  demand(clip !== undefined && clip.length <= most.clip && bytesToHex(sha256(clip)) === hash)
  return `asset:${name}`
}

async function readLine(line: JsonMap, readAsset: AssetReader): Promise<CoachLine> {
  const { event, targetType } = line
  const targetKey = readText(line.targetKey)
  const text = readText(line.text)
  const hash = optionalText(line.audioHash)
  const isStep = event === 'segmentStart' && targetType === 'SEGMENT' && targetKey.startsWith('review.flow.')
  demand(isStep && text.length > 0 && text.length <= most.text && !hasBlanks(text))
  return {
    event,
    targetType,
    targetKey,
    text,
    expression: expressionFromName(line.expression) ?? 'thinking',
    weight: 1,
    audioSource: hash && (await clipOf(hash, readAsset)),
  }
}

async function readGuidance(readAsset: AssetReader): Promise<readonly Guidance[]> {
  const bytes = await readAsset('/assets/coach/review_guidance.json')
  const { schema, source, coaches } = readMap(JSON.parse(new TextDecoder().decode(bytes)))
  demand(schema === 'review-guidance-snapshot/1' && source === 'published-game-review-catalog')
  const guidance = await Promise.all(
    readSome(coaches, most.coaches).map(async (entry) => {
      const coach = parseCoachId(entry.coach)
      const language = languages[readText(entry.locale)]
      demand(coach !== undefined && language !== undefined && readText(entry.revision) !== '')
      const lines = readSome(entry.lines, most.lines).map((line) => readLine(line, readAsset))
      return { coach, language, lines: await Promise.all(lines) }
    }),
  )
  demand(new Set(guidance.map(({ coach, language }) => `${coach}:${language}`)).size === guidance.length)
  return guidance
}

/**
 * Lets the coaches lead a review without a server. A file with a fault in it is left aside as a whole. Answers whether its
 * lines are there.
 */
export async function loadReviewGuidance(
  catalogue: Pick<CoachCatalogue, 'registerReviewGuidance'>,
  readAsset: AssetReader,
): Promise<boolean> {
  try {
    for (const { coach, language, lines } of await readGuidance(readAsset)) {
      catalogue.registerReviewGuidance(coach, language, lines)
    }
    return true
  } catch {
    return false
  }
}

const fetchAsset: AssetReader = async (path) => {
  const answer = await fetch(path)
  return answer.ok ? new Uint8Array(await answer.arrayBuffer()) : undefined
}

export const bringReviewGuidance = (get: Get): Promise<boolean> =>
  loadReviewGuidance(get(coachCatalogueProvider), fetchAsset)
