/*
 * Lets players found clubs and post news in them, with the founder as the only member. Each
 * request starts from the signed-in caller, and access to a single club goes through `findGroup`,
 * which treats a private club of somebody else like a missing one. Commands read and check their
 * text first, then pass the limit for their kind, and finally run inside `onceLately`, so that a
 * repeated request gets the answer of the first instead of a second row.
 */
import { ulid } from '#core/ids.ts'
import { isJsonMap } from '#core/json.ts'
import { onceLately } from '../../commands.ts'
import { type Context, signedIn } from '../../context.ts'
import { passDoor } from '../../players/limits.ts'
import { Refusal } from '../../refusal.ts'
import type { Region } from '../../region.ts'

/** A row of the table `groups`. */
interface Group {
  readonly id: string
  readonly founder_id: string
  readonly name: string
  readonly description: string
  readonly is_public: boolean
  readonly founded_at: Date
}

const longestName = 40
const longestDescription = 500
const longestPost = 1000
/**
 * Caps the list of clubs and the news of one club alike; neither is paged, so what lies beyond is
 * not returned.
 */
const mostShown = 100

/** A club whose founder has left is closed. */
const open = `exists (select 1 from players where players.id = founder_id and state in ('ACTIVE', 'TRANSFERRING'))`

/** Nobody is told that a private club of others is there. */
async function findGroup({ region, caller }: Context, id: string): Promise<Group | undefined> {
  // `caller` is taken for granted, so signedIn has to be called before this, as the resolvers here
  // do.
  const [group] = await region.database.query<Group>(
    `select * from groups where id = $1 and (is_public or founder_id = $2) and ${open}`,
    [id, caller!.id],
  )
  return group
}

/**
 * For requests that cannot go on without the club; `group` uses findGroup directly, because there
 * null is a proper answer.
 */
async function getGroup(context: Context, id: string): Promise<Group> {
  const group = await findGroup(context, id)
  if (group) return group
  throw new Refusal('GROUP_NOT_FOUND', 'There is no such club', { httpStatus: 404 })
}

/**
 * The founder is the whole membership, hence the count of 1. For others the spread of `false` adds
 * nothing, so `myRole` is absent rather than null.
 */
const shown = (group: Group, playerId: string) => ({
  id: group.id,
  name: group.name,
  description: group.description,
  memberCount: 1,
  isPublic: group.is_public,
  ...(group.founder_id === playerId && { myRole: 'owner' }),
})

/** A text of the input, without what stands around it. */
function readText(input: unknown, member: string, longest: number): string {
  // Input that is no map, a missing member and a value that is no string all read as empty text;
  // whether that is allowed is for `demanded` to decide.
  const value = isJsonMap(input) ? input[member] : undefined
  const text = typeof value === 'string' ? value.trim() : ''
  // Spreading counts code points rather than UTF-16 units, so an emoji that has a `length` of 2
  // takes up one place. Surrounding spaces are gone by now and do not count.
  if ([...text].length > longest) throw new Refusal('TEXT_TOO_LONG', `At most ${longest} characters fit here`)
  return text
}

function demanded(text: string): string {
  if (text) return text
  throw new Refusal('INVALID_REQUEST', 'Nothing is written here')
}

export const queries = {
  // In descending order true comes before false: own clubs lead, then those where the player has
  // posted, and age decides within each part. The limit cuts only after this sorting.
  async groups(_: unknown, context: Context) {
    const { id } = signedIn(context)
    // Nobody loses sight of their clubs when many new ones are founded.
    const groups = await context.region.database.query<Group>(
      `select * from groups where (is_public or founder_id = $1) and ${open}
       order by founder_id = $1 desc, id in (select group_id from group_news where player_id = $1) desc, founded_at desc
       limit ${mostShown}`,
      [id],
    )
    return groups.map((group) => shown(group, id))
  },

  async group({ id: groupId }: { id: string }, context: Context) {
    const { id } = signedIn(context)
    const group = await findGroup(context, groupId)
    return group ? shown(group, id) : null
  },

  // Yields the founder's row alone, with the time of founding as the time of joining.
  async groupMembers({ groupId }: { groupId: string }, context: Context) {
    signedIn(context)
    const group = await getGroup(context, groupId)
    return context.region.database.query(
      `select id as "userId", display_name as "displayName", avatar_url as "avatarUrl", 'owner' as role,
         $2::text as "joinedAt" from players where id = $1`,
      [group.founder_id, group.founded_at.toISOString()],
    )
  },

  async groupNews({ groupId }: { groupId: string }, context: Context) {
    signedIn(context)
    // Only the refusal matters here: without it the news of a private club could be read by
    // anybody who has its id.
    await getGroup(context, groupId)
    // The ids are ULIDs, which begin with their time, so sorting by id puts the newest posts
    // first. Posts of closed accounts are left out.
    const posts = await context.region.database.query<{ createdAt: Date }>(
      `select group_news.id, player_id as "authorId", display_name as "authorName", avatar_url as "authorAvatar",
         content, posted_at as "createdAt"
       from group_news join players on players.id = player_id
       where group_id = $1 and state in ('ACTIVE', 'TRANSFERRING') order by group_news.id desc limit ${mostShown}`,
      [groupId],
    )
    return posts.map((post) => ({ ...post, createdAt: post.createdAt.toISOString(), likes: 0, commentCount: 0 }))
  },
}

export const mutations = {
  async createGroup({ input }: { input: unknown }, context: Context) {
    const { id: playerId } = signedIn(context)
    const name = demanded(readText(input, 'name', longestName))
    const description = readText(input, 'description', longestDescription)
    // Comes after the text has been checked, so refused input does not reach the limit, but before
    // `onceLately`, so a repetition does.
    await passDoor(context.region, 'group', playerId)
    // Public unless the input says exactly `false`; a missing value or one of another type leaves
    // the club open.
    const isPublic = !isJsonMap(input) || input.isPublic !== false
    // The list is what makes two commands the same: another description or visibility founds a
    // second club of the same name.
    return onceLately(context.region, playerId, ['createGroup', name, description, isPublic], async () => {
      const id = ulid()
      await context.region.database.query(
        'insert into groups (id, founder_id, name, description, is_public) values ($1, $2, $3, $4, $5)',
        [id, playerId, name, description, isPublic],
      )
      return { id }
    })
  },

  async publishGroupNews({ groupId, input }: { groupId: string; input: unknown }, context: Context) {
    const { id: playerId } = signedIn(context)
    const content = demanded(readText(input, 'content', longestPost))
    await getGroup(context, groupId)
    await passDoor(context.region, 'post', playerId)
    // The same words after another post answer that one.
    const [before] = await context.region.database.query<{ id: string }>(
      `select id from group_news where group_id = $1 and (player_id, content) <> ($2, $3) order by id desc limit 1`,
      [groupId, playerId, content],
    )
    // `before` is the newest post that differs in author or text, so the player's own identical
    // posts are skipped. If post 1 is Bob's and post 2 is Ann's "Hi", her repeated "Hi" finds post
    // 1 both times and counts as the same command; once Bob writes post 3, it counts as a new one.
    return onceLately(context.region, playerId, ['publishGroupNews', groupId, content, before?.id], async () => {
      const id = ulid()
      await context.region.database.query(
        'insert into group_news (id, group_id, player_id, content) values ($1, $2, $3, $4)',
        [id, groupId, playerId, content],
      )
      return { id }
    })
  },
}

/** How many clubs close when this player leaves. */
export async function countOwnedGroups({ database }: Region, playerId: string): Promise<number> {
  // Public and private clubs both count. An aggregate without grouping returns one row even for
  // none, which is why `row` can be relied on.
  const [row] = await database.query<{ count: number }>(
    'select count(*)::integer as count from groups where founder_id = $1',
    [playerId],
  )
  return row!.count
}
