import { ulid } from '#core/ids.ts'
import { type Context, known, signedIn } from '../context.ts'
import { localeOf } from '../languages.ts'
import { pageSize } from '../paging.ts'
import { inAll, type Region } from '../region.ts'
import { type NotificationType, notificationTexts, somebody } from './texts.ts'

interface News {
  readonly type: NotificationType
  /** Who or what it tells of: nobody is told of the same twice. A room or a game is what a tap opens. */
  readonly subject: string
  readonly otherId: string
  readonly outcome?: 'WON' | 'LOST' | 'DRAWN'
}

/** Leaves word for a player. Takes part in the transaction around it. */
export async function notify({ database }: Region, playerId: string, news: News): Promise<void> {
  await database.query(
    `insert into notifications (id, player_id, type, subject, other_id, outcome) values ($1, $2, $3, $4, $5, $6)
     on conflict do nothing`,
    [ulid(), playerId, news.type, news.subject, news.otherId, news.outcome ?? null],
  )
}

/** How long they are kept. */
export const notificationDays = 90

/** A row of the table `notifications`, with the name of the other player. */
interface Notification {
  readonly id: string
  readonly type: NotificationType
  readonly subject: string
  readonly outcome: 'WON' | 'LOST' | 'DRAWN' | null
  readonly made_at: Date
  readonly read_at: Date | null
  readonly name: string | null
}

const actions: Readonly<Partial<Record<NotificationType, string>>> = {
  GAME_OVER: 'OPEN_GAME_RECORD',
  FRIEND_WAITS: 'OPEN_MATCH',
}

async function countUnread({ database }: Region, playerId: string): Promise<number> {
  const [row] = await database.query<{ count: number }>(
    'select count(*)::integer as count from notifications where player_id = $1 and read_at is null',
    [playerId],
  )
  return row!.count
}

export const queries = {
  async notifications({ first, after }: { first?: number; after?: string }, context: Context) {
    const { region } = context
    const { id } = signedIn(context)
    const size = pageSize(first, 50)
    const rows = await region.database.query<Notification>(
      `select notifications.*, (
         select display_name from ${inAll(region, (schema) => `select id, state, display_name from ${schema}.players`)} as players
         where id = other_id and state not in ('MOVED', 'VISITOR') limit 1
       ) as name from notifications
       where player_id = $1 and ($2::text is null or notifications.id < $2) order by notifications.id desc limit $3`,
      [id, after ?? null, size + 1],
    )
    return {
      nodes: rows.slice(0, size),
      nextCursor: rows.length > size ? rows[size - 1]!.id : undefined,
      unreadCount: await countUnread(region, id),
    }
  },

  /** Guests have no inbox. */
  notificationUnreadCount(_: unknown, context: Context) {
    const { kind, id } = known(context)
    return kind === 'player' ? countUnread(context.region, id) : 0
  },
}

export const mutations = {
  async markNotificationRead({ id }: { id: string }, context: Context) {
    await context.region.database.query(
      'update notifications set read_at = coalesce(read_at, now()) where player_id = $1 and id = $2',
      [signedIn(context).id, id],
    )
    return { ok: true }
  },

  async markAllNotificationsRead(_: unknown, context: Context) {
    await context.region.database.query(
      'update notifications set read_at = now() where player_id = $1 and read_at is null',
      [signedIn(context).id],
    )
    return { ok: true }
  },
}

export const types = {
  Notification: {
    title({ type, name }: Notification, _: unknown, { client }: Context) {
      const locale = localeOf(client.languages)
      return notificationTexts[type][locale].title(name ?? somebody[locale])
    },
    body: ({ type, outcome }: Notification, _: unknown, { client }: Context) =>
      (outcome && notificationTexts[type][localeOf(client.languages)].body[outcome]) ?? '',
    action: ({ type, subject }: Notification) => actions[type] && { type: actions[type], entityId: subject },
    createdAt: ({ made_at: madeAt }: Notification) => madeAt,
    expiresAt: ({ made_at: madeAt }: Notification) => new Date(madeAt.getTime() + notificationDays * 86_400_000),
  },
}
