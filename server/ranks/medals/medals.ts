import { ulid } from '#core/ids.ts'
import { businessTimeZone, dayOf } from '../../business-day/business-day.ts'
import { type Context, signedIn } from '../../context.ts'
import { learningStreak } from '../../gold/streak.ts'
import { type MedalCategory, type MedalKind, medalKinds, scenes } from './catalogue.ts'

/** A row of the table `medal_awards`. */
interface Award {
  readonly id: string
  readonly medal_id: string
  readonly awarded_at: Date
  readonly is_seen: boolean
}

/** Everything that medals count, in one question. */
const numbers = `select
  (select count(*)::int from active_days where player_id = $1) as days,
  (select to_char(min(day), 'YYYY-MM-DD') from active_days where player_id = $1) as since,
  (select coalesce(max(wins), 0)::int from ratings where player_id = $1) as wins,
  (select coalesce(max(losses), 0)::int from ratings where player_id = $1) as losses,
  (select coalesce(max(length), 0)::int from (
    select count(*) filter (where outcome = 'WIN') as length from (
      select game->>'outcome' as outcome,
        count(*) filter (where game->>'outcome' <> 'WIN') over (order by id) as row_of_wins
      from rating_changes where player_id = $1 and kind = 'GAME'
    ) as games group by row_of_wins
  ) as streaks) as streak`

interface Numbers {
  readonly days: number
  readonly since: string | null
  readonly wins: number
  readonly losses: number
  readonly streak: number
}

const steps = `select split_part(item, '-', 1) as scene, count(*)::int as steps
  from lesson_completions where player_id = $1 and course_slug = 'puzzle-path' group by 1`

/** How far the player is with each medal. */
async function progressOf(context: Context, playerId: string) {
  const { database } = context.region
  const [[row], walked, { streakDays }] = [
    await database.query<Numbers>(numbers, [playerId]),
    await database.query<{ scene: string; steps: number }>(steps, [playerId]),
    await learningStreak(context.region, playerId, dayOf(context.client)),
  ]
  const { days, since, wins, losses, streak } = row!
  const inScene = new Map(walked.map((scene) => [scenes[scene.scene], scene.steps]))
  const counts: Record<Exclude<MedalCategory, 'SCENE'>, number> = {
    LOGIN: days,
    WIN_STREAK: streak,
    WINS: wins,
    PERSEVERANCE: losses,
    LEARNING_STREAK: streakDays,
  }
  const currentOf = ({ id, category }: MedalKind) => (category === 'SCENE' ? (inScene.get(id) ?? 0) : counts[category])
  return { since, currentOf }
}

async function award(context: Context, playerId: string): Promise<void> {
  const { currentOf } = await progressOf(context, playerId)
  for (const medal of medalKinds.filter((kind) => currentOf(kind) >= kind.target)) {
    await context.region.database.query(
      'insert into medal_awards (id, player_id, medal_id) values ($1, $2, $3) on conflict do nothing',
      [ulid(), playerId, medal.id],
    )
  }
}

/** When a day began where the player is: the app names it by the calendar there. */
function beginningOf(day: string | null, { client }: Context): Date {
  const now = new Date()
  if (!day) return now
  const { date, startsAt, nextResetAt } = dayOf(client, new Date(day))
  const beginning = date === day ? startsAt : nextResetAt
  // Where the player was on that day it may have been tomorrow already.
  return beginning < now ? beginning : now
}

async function snapshotOf(context: Context, playerId: string, withLearning = false) {
  const { since, currentOf } = await progressOf(context, playerId)
  const rows = await context.region.database.query<Award>('select * from medal_awards where player_id = $1', [playerId])
  const awards = new Map(rows.map((row) => [row.medal_id, row]))
  const medals = medalKinds
    .filter(({ category }) => withLearning || category !== 'LEARNING_STREAK')
    .map((kind) => {
      const won = awards.get(kind.id)
      return {
        ...kind,
        nameKey: `medal.${kind.id}.name`,
        descriptionKey: `medal.${kind.id}.description`,
        assetKey: `medals/${kind.id}`,
        // A streak that has ended was once as long.
        current: won ? Math.max(kind.target, currentOf(kind)) : currentOf(kind),
        state: won ? 'EARNED' : 'IN_PROGRESS',
        awardId: won?.id,
        awardedAt: won?.awarded_at,
        qualifiedAt: won?.awarded_at,
        isNew: won !== undefined && !won.is_seen,
      }
    })
  return {
    catalogVersion: 'medals-v1',
    progressVersion: String(Date.now()),
    loginStatisticsSince: beginningOf(since, context),
    businessTimeZone,
    earnedCount: medals.filter(({ state }) => state === 'EARNED').length,
    totalCount: medals.length,
    pendingSync: false,
    medals,
  }
}

interface Shown {
  /** Older apps know nothing of medals for learning. */
  readonly includeLearningStreak?: boolean
}

export const mutations = {
  async recordMedalActiveDay({ includeLearningStreak }: Shown, context: Context) {
    const { id } = signedIn(context)
    await context.region.database.query(
      'insert into active_days (player_id, day) values ($1, $2) on conflict do nothing',
      [id, dayOf(context.client).date],
    )
    return snapshotOf(context, id, includeLearningStreak)
  },

  async syncMedalProgress({ includeLearningStreak }: Shown, context: Context) {
    const { id } = signedIn(context)
    await award(context, id)
    return snapshotOf(context, id, includeLearningStreak)
  },

  async acknowledgeMedalAwards(
    { awardIds, includeLearningStreak }: Shown & { awardIds: readonly string[] },
    context: Context,
  ) {
    const { id } = signedIn(context)
    await context.region.database.query(
      'update medal_awards set is_seen = true where player_id = $1 and id = any($2)',
      [id, awardIds],
    )
    return snapshotOf(context, id, includeLearningStreak)
  },
}
