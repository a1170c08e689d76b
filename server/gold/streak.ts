import { clamp } from '#core/clamp.ts'
import { type Day, dayOf } from '../business-day/business-day.ts'
import type { Context } from '../context.ts'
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
  /** When it began where the player was. */
  readonly beganAt?: Date | null
  readonly learntAt?: Date | null
}

type Today = Pick<LearningDay, 'day' | 'beganAt'>

export interface Streak {
  /** The days of learning in it. */
  readonly length: number
  /** Whether it lives on when nothing more is learned today. */
  readonly state: 'NONE' | 'DONE' | 'PROTECTED' | 'AT_RISK'
  /** Whole days since the last one that cards have to cover. */
  readonly missed: readonly string[]
}

const anHour = 3_600_000
const aDay = 24 * anHour
const dayAfter = (day: string, days: number) => new Date(Date.parse(day) + days * aDay).toISOString().slice(0, 10)

/** How many days lie between two. Whoever flies west over the date line never had the one that is missing. */
function daysBetween(earlier: LearningDay, later: Today): number {
  const missing = (Date.parse(later.day) - Date.parse(earlier.day)) / aDay - 1
  const pause = earlier.learntAt && later.beganAt ? later.beganAt.getTime() - earlier.learntAt.getTime() : aDay
  return missing === 1 && pause < aDay ? 0 : missing
}

/** The newest of these days, as far as they follow each other. */
function newestRow(days: readonly LearningDay[]): readonly LearningDay[] {
  const end = days.findIndex((day, index) => index > 0 && daysBetween(day, days[index - 1]!) > 0)
  return end < 0 ? days : days.slice(0, end)
}

/** The oldest of these days, as far as they follow each other. */
function oldestRow(days: readonly LearningDay[]): readonly LearningDay[] {
  const gap = days.findLastIndex((day, index) => index > 0 && daysBetween(day, days[index - 1]!) > 0)
  return days.slice(Math.max(gap, 0))
}

const learntIn = (days: readonly LearningDay[]) => days.filter(({ isProtected }) => !isProtected).length

/** The streak that ends with the newest of these days; they are told from the newest on. */
export function streakOf(days: readonly LearningDay[], today: Today, cards = 0): Streak {
  const [newest] = days
  const between = newest ? Math.max(0, daysBetween(newest, today)) : 0
  if (!newest || between > cards) return { length: 0, state: 'NONE', missed: [] }
  const missed = Array.from({ length: between }, (_, index) => dayAfter(newest.day, index + 1))
  const state = newest.day >= today.day ? 'DONE' : between < cards ? 'PROTECTED' : 'AT_RISK'
  return { length: learntIn(newestRow(days)), state, missed }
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
export function learn(days: readonly LearningDay[], noted: LearningDay, cards: number): Learnt {
  const earlier = days.filter(({ day }) => day < noted.day)
  const later = days.filter(({ day }) => day > noted.day)
  const cardsBack = days.length - earlier.length - later.length
  // A row that has ended since is worth no card.
  const held = newestRow(later).length === later.length ? cards + cardsBack : 0
  const after = streakOf([noted], later.at(-1) ?? noted, held)
  const goesOn = after.state !== 'NONE'
  const before = streakOf(earlier, noted, goesOn ? held - after.missed.length : 0)
  const covered = [...before.missed, ...after.missed]
  const rows = [before.length, goesOn ? learntIn(oldestRow(later)) : 0] as const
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
    `select to_char(day, 'YYYY-MM-DD') as day, is_protected as "isProtected", began_at as "beganAt",
       learnt_at as "learntAt"
     from learning_days where player_id = $1 order by learning_days.day desc`,
    [playerId],
  )
}

/** So long somebody may learn without a network. */
const longestSilence = 30 * aDay

/**
 * A player has learned something: now, or on a day of which the device tells later. Its clock may have been set by hand, so
 * that is none before the device fell silent.
 */
export async function noteLearningOf(context: Context, playerId: string): Promise<void> {
  const { region, client, caller, waitedMs = 0 } = context
  const now = new Date()
  // A clock that was set back tells only that it was before.
  const ago = waitedMs < -anHour ? longestSilence : clamp(waitedMs, 0, longestSilence)
  const told = new Date(now.getTime() - ago)
  const today = dayOf(client, now)
  if (dayOf(client, told).date === today.date) return noteLearning(region, playerId, today, now)
  const [session] = await region.database.query<{ since: Date }>(
    'select coalesce(silent_since, created_at) as since from sessions where id = $1',
    [caller?.sessionId],
  )
  const since = session?.since ?? now
  const learntAt = told > since ? told : since
  return noteLearning(region, playerId, dayOf(client, learntAt), learntAt)
}

/** A player has learned something on a day, by the calendar where they are. Each day counts once. */
export async function noteLearning(
  region: Region,
  playerId: string,
  { date: day, startsAt: beganAt }: Pick<Day, 'date' | 'startsAt'>,
  learntAt = new Date(),
): Promise<void> {
  const { database } = region
  const again = await database.query(
    `update learning_days set learnt_at = greatest(learnt_at, $3)
     where player_id = $1 and day = $2 and not is_protected returning 1`,
    [playerId, day, learntAt],
  )
  if (again.length > 0) return
  await database.transaction(async () => {
    const { protection_cards: cards } = await lockWallet(region, playerId)
    const days = await daysOf(region, playerId)
    if (days.some((known) => known.day === day && !known.isProtected)) return
    const noted = { day, isProtected: false, beganAt, learntAt }
    const { covered, cardsSpent, milestones } = learn(days, noted, cards)
    await database.query(
      'insert into learning_days (player_id, day, is_protected) select $1, unnest($2::date[]), true',
      [playerId, covered],
    )
    await database.query(
      `insert into learning_days (player_id, day, began_at, learnt_at) values ($1, $2, $3, $4)
       on conflict (player_id, day) do update set
         is_protected = false, began_at = excluded.began_at, learnt_at = excluded.learnt_at`,
      [playerId, day, beganAt, learntAt],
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
export async function learningStreak(region: Region, playerId: string, today: Day) {
  const [wallet] = await region.database.query<{ held: number }>(
    'select protection_cards as held from gold_wallets where player_id = $1',
    [playerId],
  )
  const held = wallet?.held ?? 0
  const days = await daysOf(region, playerId)
  const { length, state } = streakOf(days, { day: today.date, beganAt: today.startsAt }, held)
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
