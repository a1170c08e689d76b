import { ulid } from '#core/ids.ts'
import { once } from '../commands.ts'
import { type Context, signedIn } from '../context.ts'
import { pageOf, pageSize } from '../paging.ts'
import { passDoor } from '../players/limits.ts'
import { playerOf } from '../players/players.ts'
import { type Answered, type Helped, judge, problemOfVariant } from '../problems/answers.ts'
import { findProblem } from '../problems/body.ts'
import { envelopeOf, type Variant } from '../problems/document.ts'
import { languageOf } from '../problems/problems.ts'
import { recordAttempt } from '../problems/progress.ts'
import { titleOf } from '../problems/texts.ts'
import { quotaOf, takeFromQuota } from '../quotas/quotas.ts'
import { Refusal } from '../refusal.ts'
import { currentRelease, type Group, groupsOf, maskOf } from './release.ts'
import {
  beginning,
  currentGroupOf,
  noteHaste,
  type Progress,
  type Standing,
  standingOf,
  updateStanding,
} from './standing.ts'

/** A row of `ladder_sessions`. */
interface Session {
  readonly id: string
  readonly group_no: number
  readonly ordinals: Readonly<Record<string, number>>
  readonly started_at: Date
}

interface Place {
  readonly sessionId: string
  readonly slotNo: number
  readonly problemRevision: number
}

const countdownSeconds = 3

async function preferencesOf({ region }: Context, playerId: string) {
  const [row] = await region.database.query<{ advance_mode: string }>(
    'select advance_mode from ladder_preferences where player_id = $1',
    [playerId],
  )
  return { advanceMode: row?.advance_mode ?? 'AUTO_COUNTDOWN', countdownSeconds }
}

const progressAnswer = (progress?: Progress) => ({
  solvedMask: progress?.solved_mask ?? 0,
  passed: progress?.passed ?? false,
  answerUsed: false,
  version: progress?.version ?? 0,
})

async function progressIn({ region }: Context, playerId: string, groupNo: number): Promise<Progress | undefined> {
  const [progress] = await region.database.query<Progress>(
    'select * from ladder_progress where player_id = $1 and release_id = $2 and group_no = $3',
    [playerId, currentRelease().id, groupNo],
  )
  return progress
}

const idOf = (group: Group) => `${currentRelease().id}.${group.groupNo}`

/** The problem that the player has on the board. */
async function problemAt(context: Context, { sessionId, slotNo }: Pick<Place, 'sessionId' | 'slotNo'>) {
  const { id: releaseId, groups } = currentRelease()
  const [session] = await context.region.database.query<Session>(
    'select * from ladder_sessions where id = $1 and player_id = $2 and release_id = $3',
    [sessionId, signedIn(context).id, releaseId],
  )
  const problemId = session && groups[session.group_no - 1]?.[slotNo]
  const ordinal = session?.ordinals[slotNo]
  if (!session || !problemId || ordinal === undefined) {
    throw new Refusal('LADDER_SESSION_NOT_FOUND', 'Open this group again', { httpStatus: 404 })
  }
  const variant: Variant = { problemId, ordinal }
  return { session, variant }
}

/** Judges a failed answer to a problem of the ladder. */
export async function judgeLadderMistake(
  context: Context,
  input: Answered & { readonly referenceId: string; readonly slotNo: number },
) {
  const { variant } = await problemAt(context, { sessionId: input.referenceId, slotNo: input.slotNo })
  return { problemId: variant.problemId, outcome: judge(variant, input, 'LADDER_PROBLEM_REVISION_MISMATCH') }
}

interface Ranked extends Standing {
  readonly rank: number
  readonly participant_key: string
  readonly display_name: string | null
  readonly avatar_url: string | null
  readonly reached_at: Date
}

/** Who climbed farther stands higher; among equals, who was there first. */
const order = 'highest_passed desc, solved_count desc, reached_at, player_id'
const isAhead = `(ahead.highest_passed, ahead.solved_count) > (own.highest_passed, own.solved_count)
  or ((ahead.highest_passed, ahead.solved_count) = (own.highest_passed, own.solved_count)
    and (ahead.reached_at, ahead.player_id) < (own.reached_at, own.player_id))`

const standings = `select standing.*, md5(player_id) as participant_key, display_name, avatar_url
  from ladder_standings standing join players on players.id = player_id and players.state = 'ACTIVE'
  where release_id = $1 and not is_hasty and (highest_passed > 0 or solved_count > 0)`

const rankedAnswer = (groups: readonly Group[]) => (row: Ranked) => {
  const currentGroup = currentGroupOf(row)
  const problemCount = groups[currentGroup - 1]!.slots.length
  return {
    rank: row.rank,
    participantKey: row.participant_key,
    displayName: row.display_name ?? '',
    avatarUrl: row.avatar_url,
    highestPassed: row.highest_passed,
    currentGroup,
    // Who has passed the last group as well stays there.
    currentGroupSolvedCount: row.highest_passed < currentGroup ? row.solved_count : problemCount,
    currentGroupProblemCount: problemCount,
    progressReachedAtEpochMs: row.reached_at.getTime(),
  }
}

export const queries = {
  async ladderOverviewV2({ before, after }: { before: number; after: number }, { region, caller }: Context) {
    const { id, version } = currentRelease()
    const groups = await groupsOf(region)
    const standing = caller ? await standingOf(region, caller.id) : beginning
    const current = currentGroupOf(standing)
    const around = groups.slice(Math.max(0, current - 1 - Math.max(0, before)), current + Math.max(0, after))
    return {
      releaseId: id,
      releaseVersion: version,
      totalGroups: groups.length,
      totalPassed: standing.highest_passed,
      highestPassed: standing.highest_passed,
      currentGroup: current,
      lastPlayedGroup: standing.last_played_group,
      nearbyGroups: around.map((group) => ({
        id: idOf(group),
        groupNo: group.groupNo,
        problemCount: group.slots.length,
        requiredMask: group.requiredMask,
        passed: group.groupNo <= standing.highest_passed,
        unlocked: group.groupNo <= current,
      })),
    }
  },

  async ladderLeaderboardV2({ first, after }: { first: number; after?: string | null }, { region }: Context) {
    const size = pageSize(first, 100)
    const above = /^\d{1,9}$/.test(after ?? '') ? Number(after) : 0
    // Numbered here: the database would number everybody for each page.
    const rows = await region.database.query<Omit<Ranked, 'rank'>>(
      `${standings} order by ${order} offset $2 limit $3`,
      [currentRelease().id, above, size + 1],
    )
    const ranked = rows.map((row, index) => ({ ...row, rank: above + index + 1 }))
    return pageOf(ranked.map(rankedAnswer(await groupsOf(region))), size, ({ rank }) => `${rank}`)
  },

  async myLadderRankV2(_: unknown, context: Context) {
    const { region } = context
    const [row] = await region.database.query<Ranked>(
      `select own.*, 1 + (
         select count(*)::int from ladder_standings ahead where ahead.release_id = $1 and not ahead.is_hasty and (${isAhead})
           and not exists (select from players where id = ahead.player_id and state <> 'ACTIVE')
       ) as rank from (${standings} and player_id = $2) own`,
      [currentRelease().id, signedIn(context).id],
    )
    return row ? rankedAnswer(await groupsOf(region))(row) : null
  },

  async previewCurrentLadderProblemOffline({ input }: { input: Place }, context: Context) {
    await requireStaff(context)
    const { session, variant } = await problemOnBoard(context, input)
    const { group, isLast, players } = await effectOf(context, session, variant)
    const problem = problemOfVariant(variant)
    const isOnline = group.slots.some(({ problemId }) => problemId === variant.problemId)
    return {
      problemId: problem.id,
      title: titleOf(problem, languageOf(context)),
      groupNo: group.groupNo,
      slotNo: input.slotNo,
      problemRevision: input.problemRevision,
      affectedReleaseCount: isOnline ? 1 : 0,
      activeReleaseCount: isOnline ? 1 : 0,
      affectedUserCount: players,
      wouldEmptyServingGroup: isOnline && isLast,
      canOffline: isOnline && !isLast,
    }
  },
}

async function requireStaff(context: Context): Promise<void> {
  const { internal_capabilities: capabilities } = await playerOf(context)
  if (capabilities.includes('LADDER_PROBLEM_OFFLINE')) return
  throw new Refusal('INTERNAL_CAPABILITY_REQUIRED', 'This is for staff', { httpStatus: 403 })
}

async function problemOnBoard(context: Context, place: Place) {
  const found = await problemAt(context, place)
  if ((findProblem(found.variant.problemId)?.revision ?? 1) === place.problemRevision) return found
  throw new Refusal('LADDER_PROBLEM_MISMATCH', 'Another problem stands here now', { httpStatus: 409 })
}

/** Whom the withdrawal of a problem concerns: those who have opened its group and not passed it. */
async function effectOf({ region }: Context, session: Session, { problemId }: Variant) {
  const group = (await groupsOf(region))[session.group_no - 1]!
  const [count] = await region.database.query<{ players: number }>(
    `select count(distinct opened.player_id)::int as players from ladder_sessions opened
     left join ladder_progress progress using (player_id, release_id, group_no)
     where opened.release_id = $1 and opened.group_no = $2 and not coalesce(progress.passed, false)`,
    [currentRelease().id, session.group_no],
  )
  const isLast = group.slots.every((slot) => slot.problemId === problemId)
  return { group, isLast, players: count!.players }
}

interface Completion extends Answered, Helped, Place {
  readonly idempotencyKey: string
  readonly durationMs: number
}

interface Withdrawal extends Place {
  readonly reason: string
  readonly idempotencyKey: string
}

const longestReason = 1000

export const mutations = {
  async startLadderGroup({ groupNo }: { groupNo: number }, context: Context) {
    const { region } = context
    const { id: playerId } = signedIn(context)
    const { id: releaseId, version } = currentRelease()
    const groups = await groupsOf(region)
    const group = groups[groupNo - 1]
    if (!group) throw new Refusal('LADDER_GROUP_NOT_FOUND', 'The ladder has no such group', { httpStatus: 404 })
    if (groupNo > currentGroupOf(await standingOf(region, playerId))) {
      throw new Refusal('LADDER_GROUP_LOCKED', 'Pass the groups before it first', { httpStatus: 403 })
    }
    await passDoor(region, 'begin', playerId)
    const ordinals = Object.fromEntries(group.slots.map(({ slotNo }) => [slotNo, Math.floor(Math.random() * 8)]))
    const sessionId = ulid()
    await region.database.query(
      'insert into ladder_sessions (id, player_id, release_id, group_no, ordinals) values ($1, $2, $3, $4, $5)',
      [sessionId, playerId, releaseId, groupNo, JSON.stringify(ordinals)],
    )
    await region.database.query(
      `insert into ladder_standings (player_id, release_id, last_played_group) values ($1, $2, $3)
       on conflict (player_id, release_id) do update set last_played_group = excluded.last_played_group`,
      [playerId, releaseId, groupNo],
    )
    const locale = languageOf(context)
    return {
      sessionId,
      playPreferences: await preferencesOf(context, playerId),
      hintQuota: await quotaOf(context, 'LADDER_HINT'),
      group: {
        id: idOf(group),
        releaseId,
        releaseVersion: version,
        totalGroups: groups.length,
        groupNo,
        requiredMask: group.requiredMask,
        progress: progressAnswer(await progressIn(context, playerId, groupNo)),
        slots: group.slots.map(({ slotNo, problemId }) => {
          const ordinal = ordinals[slotNo]!
          const problem = problemOfVariant({ problemId, ordinal })
          return { slotNo, problem: envelopeOf(problem, ordinal, locale, groupNo * group.slots.length + slotNo) }
        }),
      },
    }
  },

  async completeLadderProblem({ input }: { input: Completion }, context: Context) {
    const { region } = context
    const { id: playerId } = signedIn(context)
    const { durationMs, idempotencyKey: key, ...answered } = input
    const { answer } = await once(region, { playerId, key, input: answered }, async () => {
      const { session, variant } = await problemAt(context, input)
      if (judge(variant, input, 'LADDER_PROBLEM_REVISION_MISMATCH') !== 'solved') {
        throw new Refusal('LADDER_PROBLEM_NOT_SOLVED', 'This answer does not solve the problem')
      }
      await region.database.hold(`ladder:${playerId}`)
      const groupNo = session.group_no
      const groups = await groupsOf(region)
      const { requiredMask, slots } = groups[groupNo - 1]!
      const before = await progressIn(context, playerId, groupNo)
      const mask = (before?.solved_mask ?? 0) | (1 << input.slotNo)
      const passed = before?.passed || (mask & requiredMask) === requiredMask
      const [progress] = await region.database.query<Progress>(
        `insert into ladder_progress as known (player_id, release_id, group_no, solved_mask, passed, version)
         values ($1, $2, $3, $4, $5, 1)
         on conflict (player_id, release_id, group_no) do update set
           solved_mask = excluded.solved_mask, passed = excluded.passed, version = known.version + 1
         returning *`,
        [playerId, currentRelease().id, groupNo, mask, passed],
      )
      await recordAttempt(context, {
        playerId,
        problemId: variant.problemId,
        result: 'solved',
        source: 'LADDER',
        moveCount: input.answerPath.length,
        durationMs,
        usedHelp: input.usedHelp,
      })
      const groupJustPassed = passed && !before?.passed
      if (groupJustPassed) await noteHaste(region, playerId, groupNo, slots.length)
      const standing = await updateStanding(region, playerId, groups)
      return {
        groupNo,
        groupJustPassed,
        highestPassed: standing.highest_passed,
        currentGroup: currentGroupOf(standing),
        progress: progressAnswer(progress),
      }
    })
    return answer
  },

  async requestLadderHint({ input }: { input: Place }, context: Context) {
    const { session } = await problemAt(context, input)
    const use = `${session.id}:${input.slotNo}`
    const before = await quotaOf(context, 'LADDER_HINT')
    const granted = await takeFromQuota(context, 'LADDER_HINT', use)
    const quota = await quotaOf(context, 'LADDER_HINT')
    return { granted, alreadyGranted: granted && quota.used === before.used, quota }
  },

  async updateLadderPlayPreferences({ input }: { input: { advanceMode: string } }, context: Context) {
    const { id: playerId } = signedIn(context)
    await context.region.database.query(
      `insert into ladder_preferences (player_id, advance_mode) values ($1, $2)
       on conflict (player_id) do update set advance_mode = excluded.advance_mode`,
      [playerId, input.advanceMode],
    )
    return preferencesOf(context, playerId)
  },

  async offlineCurrentLadderProblem({ input }: { input: Withdrawal }, context: Context) {
    const { region } = context
    const { id: playerId } = signedIn(context)
    const reason = input.reason.trim()
    await requireStaff(context)
    if (!reason || reason.length > longestReason) throw new Refusal('VALIDATION_FAILED', 'Say what is wrong with it')
    const { answer } = await once(region, { playerId, key: input.idempotencyKey, input }, async () => {
      await region.database.hold('ladder:withdrawal')
      const { session, variant } = await problemOnBoard(context, input)
      const { group, isLast, players } = await effectOf(context, session, variant)
      if (!group.slots.some(({ problemId }) => problemId === variant.problemId)) {
        throw new Refusal('PROBLEM_ALREADY_OFFLINE', 'This problem is off the ladder already', { httpStatus: 409 })
      }
      if (isLast) {
        throw new Refusal('LADDER_GROUP_WOULD_BECOME_EMPTY', 'This is the last problem of its group', {
          httpStatus: 409,
        })
      }
      await region.database.query(
        'insert into ladder_withdrawn (problem_id, reason, withdrawn_by) values ($1, $2, $3)',
        [variant.problemId, reason, playerId],
      )
      const rest = group.slots.filter(({ problemId }) => problemId !== variant.problemId)
      const passing = await region.database.query<{ player_id: string }>(
        `update ladder_progress set passed = true, version = version + 1
         where release_id = $1 and group_no = $2 and not passed and solved_mask & $3::int = $3::int returning player_id`,
        [currentRelease().id, group.groupNo, maskOf(rest)],
      )
      const groups = await groupsOf(region)
      for (const row of passing) await updateStanding(region, row.player_id, groups)
      return {
        problemId: variant.problemId,
        alreadyOfflined: false,
        disabledSlotCount: 1,
        autoPassedProgressCount: passing.length,
        reconciledRankCount: passing.length,
        offlinedAtEpochMs: Date.now(),
        affectedReleaseCount: 1,
        affectedUserCount: players,
      }
    })
    return answer
  },
}
