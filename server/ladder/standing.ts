import type { Region } from '../region.ts'
import { countBits, currentRelease, type Group } from './release.ts'

/** A row of `ladder_progress`. */
export interface Progress {
  readonly group_no: number
  readonly solved_mask: number
  readonly passed: boolean
  readonly version: number
}

/** A row of `ladder_standings`. */
export interface Standing {
  readonly highest_passed: number
  readonly solved_count: number
  readonly last_played_group: number | null
}

export const beginning: Standing = { highest_passed: 0, solved_count: 0, last_played_group: null }

/** The group that the player works on: the one after the last passed, or the last of all. */
export const currentGroupOf = ({ highest_passed: passed }: Standing): number =>
  Math.min(passed + 1, currentRelease().groups.length)

export async function standingOf({ database }: Region, playerId: string): Promise<Standing> {
  const [standing] = await database.query<Standing>(
    'select * from ladder_standings where player_id = $1 and release_id = $2',
    [playerId, currentRelease().id],
  )
  return standing ?? beginning
}

/** While it is written for them, they can't sign in or end a game. */
const carriedAtOnce = 1000

/** Nobody begins a new ladder lower than they stood on the last one. The first server that brings it does this for all players. */
export async function carryClimbs({ database }: Region): Promise<void> {
  const { id, groups } = currentRelease()
  const carry = `with carried as (
      select distinct on (player_id) player_id, least(highest_passed, $2) as passed, reached_at, is_hasty
      from ladder_standings last where not exists (
        select from ladder_standings where player_id = last.player_id and release_id = $1)
      order by player_id, reached_at desc limit $3
    ), progress as (
      insert into ladder_progress (player_id, release_id, group_no, passed)
      select player_id, $1, group_no, true from carried, generate_series(1, passed) as group_no
      on conflict do nothing
    ), standings as (
      insert into ladder_standings (player_id, release_id, highest_passed, reached_at, is_hasty)
      select player_id, $1, passed, reached_at, is_hasty from carried on conflict do nothing
    )
    select 1 from carried`
  for (let carried = carriedAtOnce; carried === carriedAtOnce; ) {
    carried = (await database.query(carry, [id, groups.length, carriedAtOnce])).length
  }
}

/** Works out anew how far a player has come, from the groups up to the first that is not passed. */
export async function updateStanding(region: Region, playerId: string, groups: readonly Group[]): Promise<Standing> {
  const { database } = region
  const { id: releaseId } = currentRelease()
  const rows = await database.query<Progress>(
    'select * from ladder_progress where player_id = $1 and release_id = $2 order by group_no',
    [playerId, releaseId],
  )
  const progress = new Map(rows.map((row) => [row.group_no, row]))
  let passed = 0
  while (progress.get(passed + 1)?.passed) passed++
  const next = groups[passed]
  const solved = countBits((progress.get(passed + 1)?.solved_mask ?? 0) & (next?.requiredMask ?? 0))
  const [standing] = await database.query<Standing>(
    `insert into ladder_standings as known (player_id, release_id, highest_passed, solved_count)
     values ($1, $2, $3, $4)
     on conflict (player_id, release_id) do update set
       reached_at = case when (known.highest_passed, known.solved_count) = (excluded.highest_passed, excluded.solved_count)
                         then known.reached_at else now() end,
       highest_passed = excluded.highest_passed,
       solved_count = excluded.solved_count
     returning *`,
    [playerId, releaseId, passed, solved],
  )
  return standing!
}

/**
 * Nobody solves a problem in less than a second: who passes a group so fast leaves the ranking. Asked before the last
 * problem moves the player up. Who left that one for months has no earlier session any more.
 */
export async function noteHaste({ database }: Region, playerId: string, groupNo: number, problems: number) {
  await database.query(
    `update ladder_standings set is_hasty = true where player_id = $1 and release_id = $2
       and reached_at > now() - make_interval(secs => $4) and not exists (
         select from ladder_sessions where player_id = $1 and release_id = $2 and group_no = $3
           and started_at <= now() - make_interval(secs => $4))`,
    [playerId, currentRelease().id, groupNo, problems],
  )
}
