import {
  FormatError,
  intForm,
  optionalTextForm,
  parseIsoDate,
  readDate,
  readInt,
  readList,
  readMap,
  readText,
} from '#core/json.ts'

export const medalCategories = ['SCENE', 'LOGIN', 'WIN_STREAK', 'WINS', 'PERSEVERANCE', 'LEARNING_STREAK'] as const

export type MedalCategory = (typeof medalCategories)[number]

export interface MedalEntry {
  readonly id: string
  readonly category: MedalCategory
  /** Within its category. */
  readonly order: number
  /** How the backend names its texts. */
  readonly nameKey: string
  readonly descriptionKey: string
  /** Names the picture. */
  readonly assetKey: string
  readonly target: number
  readonly current: number
  /** "EARNED", "NOT_RELEASED", or anything else for one that is on its way. */
  readonly state: string
  readonly awardId?: string | undefined
  readonly awardedAt?: Date | undefined
  /** Earned, and not looked at yet. */
  readonly isNew: boolean
}

export interface MedalSnapshot {
  /** Of two the one with the greater number is newer. */
  readonly progressVersion: number
  readonly medals: readonly MedalEntry[]
  readonly earnedCount: number
  readonly totalCount: number
  readonly loginStatisticsSince: Date
  readonly pendingSync: boolean
}

export const isEarned = ({ state }: MedalEntry) => state === 'EARNED'
const isReleased = ({ state }: MedalEntry) => state !== 'NOT_RELEASED'

/** The shelves of the page. Learning has one where the backend knows medals for it. */
export const shelvesFor = (medals: readonly MedalEntry[]) =>
  medalCategories.filter((each) => each !== 'LEARNING_STREAK' || medals.some(({ category }) => category === each))

/** The first that can be won now. */
export const nextMedal = (medals: readonly MedalEntry[]) =>
  medals.find((medal) => !isEarned(medal) && isReleased(medal))

/** The kind of the newest one that the player has not looked at. */
export function newestNewMedalCategory(medals: readonly MedalEntry[]): MedalCategory | undefined {
  const timeOf = ({ awardedAt }: MedalEntry) => awardedAt?.getTime() ?? Number.NEGATIVE_INFINITY
  const [newest] = medals.filter(({ isNew }) => isNew).toSorted((a, b) => timeOf(b) - timeOf(a))
  return newest?.category
}

const learningTargets = [3, 7, 14, 30, 60, 100, 180, 365]
const otherMedals = 38

/** Refuses a catalogue that this version of the app does not know: it could not name its medals. */
export function parseMedalSnapshot(value: unknown): MedalSnapshot {
  const json = readMap(value, 'medals')
  const medals = readList(json.medals, 'medals').map(parseMedalEntry)
  const totalCount = readInt(json.totalCount, 'totalCount')
  const learning = medals.filter(({ category }) => category === 'LEARNING_STREAK')
  const isKnown =
    readText(json.catalogVersion, 'catalogVersion') === 'medals-v1' &&
    medals.length - learning.length === otherMedals &&
    (learning.length === 0 ||
      (learning.length === learningTargets.length &&
        learningTargets.every((days) => learning.some(({ target }) => target === days)))) &&
    totalCount === medals.length &&
    new Set(medals.map(({ id }) => id)).size === totalCount
  if (!isKnown) throw new FormatError('Unsupported medal catalog')
  return {
    medals,
    progressVersion: versionIn(readText(json.progressVersion, 'progressVersion')),
    earnedCount: readInt(json.earnedCount, 'earnedCount'),
    totalCount,
    loginStatisticsSince: readDate(json.loginStatisticsSince, 'loginStatisticsSince'),
    pendingSync: json.pendingSync === true,
  }
}

const versionIn = (text: string) => (/^-?\d+$/.test(text) ? Number(text) : -1)

function parseMedalEntry(value: unknown): MedalEntry {
  const json = readMap(value, 'medal')
  const category = medalCategories.find((known) => known === json.category)
  if (!category) throw new FormatError(`No kind of medal: ${json.category}`)
  return {
    id: readText(json.id, 'id'),
    category,
    order: readInt(json.order, 'order'),
    nameKey: readText(json.nameKey, 'nameKey'),
    descriptionKey: readText(json.descriptionKey, 'descriptionKey'),
    assetKey: readText(json.assetKey, 'assetKey'),
    target: readInt(json.target, 'target'),
    current: intForm(json.current),
    state: readText(json.state, 'state'),
    awardId: optionalTextForm(json.awardId),
    awardedAt: parseIsoDate(json.awardedAt),
    isNew: json.isNew === true,
  }
}
