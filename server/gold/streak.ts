import type { Region } from '../region.ts'
import { enter, isEntered, lockWallet } from './ledger.ts'

/** What so many days in a row are worth, once. */
const milestones: Readonly<Record<number, number>> = {
  3: 20,
  7: 50,
  14: 80,
  30: 150,
  60: 250,
  100: 400,
  180: 600,
  365: 1000,
}

export const protectionCard = { price: 80, mostHeld: 2 }

/** A row of `learning_days`, its day as "2027-01-31". */
export interface LearningDay {
  readonly day: string
  /** Nothing was learned, and a card has covered it. */
  readonly isProtected: boolean
}

export interface Streak {
  /** The days of learning in it. */
  readonly length: number
  /** Whether it lives on when nothing more is learned today. */
  readonly state: 'NONE' | 'DONE' | 'PROTECTED' | 'AT_RISK'
  /** Whole days since the last one that cards have to cover. */
  readonly missed: readonly string[]
}

const dayAfter = (day: string, days: number) => new Date(Date.parse(day) + days * 86_400_000).toISOString().slice(0, 10)

/** The first of these days, as far as they follow each other: 1 to later ones, -1 to earlier ones. */
function inRow(days: readonly LearningDay[], step: 1 | -1): readonly LearningDay[] {
  const end = days.findIndex(({ day }, index) => day !== dayAfter(days[0]!.day, step * index))
  return end < 0 ? days : days.slice(0, end)
}

const learntIn = (days: readonly LearningDay[]) => days.filter(({ isProtected }) => !isProtected).length

/** The streak that ends with the newest of these days; they are told from the newest on. */
export function streakOf(days: readonly LearningDay[], today: string, cards = 0): Streak {
  const newest = days[0]?.day
  const missed: string[] = []
  // One more than there are cards is enough to end it.
  for (let day = newest && dayAfter(newest, 1); day && day < today && missed.length <= cards; day = dayAfter(day, 1)) {
    missed.push(day)
  }
  if (!newest || missed.length > cards) return { length: 0, state: 'NONE', missed: [] }
  const state = newest >= today ? 'DONE' : missed.length < cards ? 'PROTECTED' : 'AT_RISK'
  return { length: learntIn(inRow(days, -1)), state, missed }
}

export interface Learnt {
  /** Days before and after it that cards cover now. */
  readonly covered: readonly string[]
  /** Fewer than none where one comes back. */
  readonly cardsSpent: number
  /** Lengths that the row may have reached by it. */
  readonly milestones: readonly number[]
}

/**
 * What a day of learning changes. The server may hear of it days later, and then it counts as if it had heard in time: a
 * card that was spent on it comes back, even if as many as can be bought are held again, and the days around it join.
 */
export function learn(days: readonly LearningDay[], day: string, cards: number): Learnt {
  const earlier = days.filter((other) => other.day < day)
  const later = days.filter((other) => other.day > day)
  const cardsBack = days.length - earlier.length - later.length
  // A row that has ended since is worth no card.
  const held = inRow(later, -1).length === later.length ? cards + cardsBack : 0
  const after = streakOf([{ day, isProtected: false }], later.at(-1)?.day ?? day, held)
  const goesOn = after.state !== 'NONE'
  const before = streakOf(earlier, day, goesOn ? held - after.missed.length : 0)
  const covered = [...before.missed, ...after.missed]
  const rows = [before.length, goesOn ? learntIn(inRow(later.toReversed(), 1)) : 0] as const
  const length = rows[0] + 1 + rows[1]
  return {
    covered,
    cardsSpent: covered.length - cardsBack,
    milestones: Object.keys(milestones)
      .map(Number)
      .filter((reached) => reached > Math.max(...rows) && reached <= length),
  }
}

/** The newest first. */
async function daysOf({ database }: Region, playerId: string): Promise<readonly LearningDay[]> {
  return database.query<LearningDay>(
    `select to_char(day, 'YYYY-MM-DD') as day, is_protected as "isProtected" from learning_days
     where player_id = $1 order by learning_days.day desc`,
    [playerId],
  )
}

/** A player has learned something on a day, by the calendar where they are. Each day counts once. */
export async function noteLearning(region: Region, playerId: string, day: string): Promise<void> {
  const { database } = region
  const isNoted = async () => {
    const noted = 'select 1 from learning_days where player_id = $1 and day = $2 and not is_protected'
    return (await database.query(noted, [playerId, day])).length > 0
  }
  if (await isNoted()) return
  await database.transaction(async () => {
    const { protection_cards: cards } = await lockWallet(region, playerId)
    if (await isNoted()) return
    const { covered, cardsSpent, milestones } = learn(await daysOf(region, playerId), day, cards)
    await database.query(
      `insert into learning_days (player_id, day, is_protected)
       select $1, day, day <> $2::date from unnest($3::date[]) as day
       on conflict (player_id, day) do update set is_protected = false`,
      [playerId, day, [...covered, day]],
    )
    if (cardsSpent !== 0) {
      await database.query('update gold_wallets set protection_cards = protection_cards - $2 where player_id = $1', [
        playerId,
        cardsSpent,
      ])
    }
    for (const reached of milestones) await reach(region, playerId, reached)
  })
}

async function reach(region: Region, playerId: string, days: number): Promise<void> {
  const granted = milestones[days]
  const key = `streak-milestone.${days}`
  if (!granted || (await isEntered(region, playerId, key))) return
  await enter(region, playerId, { key, delta: granted, type: 'REWARD', sourceRef: key })
  await region.database.query('insert into gold_milestones (player_id, key, granted) values ($1, $2, $3)', [
    playerId,
    key,
    granted,
  ])
}

/** What the app shows of a player's days. */
export async function learningStreak(region: Region, playerId: string, today: string) {
  const [wallet] = await region.database.query<{ held: number }>(
    'select protection_cards as held from gold_wallets where player_id = $1',
    [playerId],
  )
  const held = wallet?.held ?? 0
  const days = await daysOf(region, playerId)
  const { length, state } = streakOf(days, today, held)
  const shown = days.slice(0, mostDaysShown)
  return {
    streakDays: length,
    recentActivity: shown.filter(({ isProtected }) => !isProtected).map(({ day }) => ({ day })),
    streakFreeze: {
      held,
      maxHeld: protectionCard.mostHeld,
      price: protectionCard.price,
      state,
      protectedDays: shown.flatMap(({ day, isProtected }) => (isProtected ? day : [])),
    },
  }
}

const mostDaysShown = 400
