import { ulid } from '#core/ids.ts'
import { businessDay } from '../../business-day/business-day.ts'
import { type Context, signedIn } from '../../context.ts'
import { Refusal } from '../../refusal.ts'
import type { Region } from '../../region.ts'
import { type CountedGame, isWon, type Progress, progressOf } from './lifetime.ts'
import { currentSeason, gamesNeeded, isCounted, opponentsNeeded, type Race, seasonBefore } from './races.ts'

/** A row of the table `title_awards`. */
interface Award {
  readonly id: string
  readonly title_id: string
  readonly season_key: string
  readonly division: string
  readonly awarded_at: Date
  readonly is_seen: boolean
}

const isChampion = ({ season_key: seasonKey }: Award) => seasonKey !== ''

function titleIn(award: Award) {
  const { title_id: titleId, season_key: seasonKey, division } = award
  return {
    titleId,
    kind: isChampion(award) ? 'CHAMPION' : 'LIFETIME',
    seasonKey: seasonKey || undefined,
    division: division || undefined,
    current: isChampion(award) && seasonKey >= seasonBefore(currentSeason()),
  }
}

/** The title that stands beside a player's name, by the award that they wear. */
export async function wornTitle({ database }: Region, awardId: string | null | undefined) {
  if (!awardId) return undefined
  const [award] = await database.query<Award>('select * from title_awards where id = $1', [awardId])
  return award && titleIn(award)
}

const games = (region: Region) => `
  select occurred_at, game, move_count, metadata, black_player_id
  from rating_changes left join game_records
    on game_records.player_id = rating_changes.player_id and game_records.id = game->>'recordId'
  where rating_changes.player_id = $1 and ${isCounted(region)}
  order by rating_changes.id`

interface GameRow {
  readonly occurred_at: Date
  readonly game: {
    readonly outcome: CountedGame['outcome']
    readonly finishReason?: string
    readonly opponentUserId: string
    readonly breakdown: { readonly rankGap: number; readonly scoreMargin?: number }
  }
  readonly move_count: number | null
  readonly metadata: { readonly mostTaken?: { readonly black: number; readonly white: number } } | null
  readonly black_player_id: string | null
}

const countedGame = (playerId: string, row: GameRow): CountedGame => ({
  at: row.occurred_at,
  opponentId: row.game.opponentUserId,
  outcome: row.game.outcome,
  finishReason: row.game.finishReason,
  moveCount: row.move_count ?? undefined,
  rankGap: row.game.breakdown.rankGap,
  margin: row.game.breakdown.scoreMargin,
  mostTaken: row.metadata?.mostTaken?.[row.black_player_id === playerId ? 'black' : 'white'] ?? 0,
})

/** Counts the player's games once a day, and gives what they have won. */
async function count(region: Region, playerId: string): Promise<void> {
  const { database } = region
  const { date } = businessDay()
  await database.transaction(async () => {
    await database.hold(`titles:${playerId}`)
    const known = await database.query('select 1 from title_progress where player_id = $1 and day = $2', [
      playerId,
      date,
    ])
    if (known.length > 0) return
    const rows = await database.query<GameRow>(games(region), [playerId])
    const [praise] = await database.query<{ count: number }>(
      `select count(distinct giver_id)::integer as count from opponent_feedback
       where player_id = $1 and kind = 'PRAISE' and room_id in (
         select game->>'recordId' from rating_changes where player_id = $1 and ${isCounted(region)})`,
      [playerId],
    )
    const items = progressOf(
      rows.map((row) => countedGame(playerId, row)),
      praise!.count,
    )
    await database.query(
      `insert into title_progress (player_id, day, items) values ($1, $2, $3)
       on conflict (player_id) do update set day = excluded.day, items = excluded.items, counted_at = now()`,
      [playerId, date, JSON.stringify(items)],
    )
    for (const { titleId } of items.filter(isWon)) {
      await database.query(
        'insert into title_awards (id, player_id, title_id) values ($1, $2, $3) on conflict do nothing',
        [ulid(), playerId, titleId],
      )
    }
  })
}

async function titlesOf(region: Region, playerId: string) {
  const { database } = region
  await count(region, playerId)
  const [awards, [progress], [race], [player]] = [
    await database.query<Award>('select * from title_awards where player_id = $1 order by awarded_at, id', [playerId]),
    await database.query<{ counted_at: Date; items: readonly Progress[] }>(
      'select counted_at, items from title_progress where player_id = $1',
      [playerId],
    ),
    await database.query<Race>('select * from title_races where player_id = $1 and season_key = $2', [
      playerId,
      currentSeason(),
    ]),
    await database.query<{ worn_award: string | null }>('select worn_award from players where id = $1', [playerId]),
  ]
  const wonAs = (award: Award) => ({ awardId: award.id, awardedAt: award.awarded_at, title: titleIn(award) })
  const champions = awards.filter(isChampion)
  const lifetime = new Map(awards.filter((award) => !isChampion(award)).map((award) => [award.title_id, award]))
  const worn = awards.find(({ id }) => id === player?.worn_award)
  return {
    worn: worn && titleIn(worn),
    asOf: progress?.counted_at,
    items: [
      ...champions.map((award) => ({
        titleId: award.title_id,
        kind: 'CHAMPION',
        progress: 1,
        target: 1,
        ...wonAs(award),
      })),
      ...(progress?.items ?? []).map((item) => {
        const award = lifetime.get(item.titleId)
        return { ...item, kind: 'LIFETIME', ...(award && wonAs(award)) }
      }),
    ],
    season: {
      seasonKey: currentSeason(),
      division: race?.division,
      eligible: race?.position != null,
      position: race?.position,
      netWins: race?.net_wins ?? 0,
      games: race?.games ?? 0,
      gamesNeeded: Math.max(gamesNeeded - (race?.games ?? 0), 0),
      opponentsNeeded: Math.max(opponentsNeeded - (race?.opponents ?? 0), 0),
    },
    unseenAwardIds: awards.filter((award) => !award.is_seen).map(({ id }) => id),
    championCount: champions.length,
  }
}

export const queries = {
  myTitles: (_: unknown, context: Context) => titlesOf(context.region, signedIn(context).id),
}

export const mutations = {
  async wearTitle({ awardId }: { awardId?: string }, context: Context) {
    const { region } = context
    const { id } = signedIn(context)
    const [worn] = await region.database.query(
      `update players set worn_award = $2 where id = $1
         and ($2::text is null or exists (select 1 from title_awards where id = $2 and player_id = $1)) returning 1`,
      [id, awardId ?? null],
    )
    if (!worn) throw new Refusal('TITLE_NOT_OWNED', 'This title is not yours', { httpStatus: 409 })
    return titlesOf(region, id)
  },

  async acknowledgeTitleAwards({ awardIds }: { awardIds: readonly string[] }, context: Context) {
    const { region } = context
    const { id } = signedIn(context)
    await region.database.query('update title_awards set is_seen = true where player_id = $1 and id = any($2)', [
      id,
      awardIds,
    ])
    return titlesOf(region, id)
  },
}
