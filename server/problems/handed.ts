import type { Region } from '../region.ts'
import { gradeOfId, grades } from './body.ts'

/** Nobody finds and plays an answer faster, with the next problem on its way. */
const fastest = 500
/** So long a result may wait for a network. */
const daysKept = 7

/** Notes which problems a player got for a run or a stage. */
export async function noteHanded(
  { database }: Region,
  playerId: string,
  challenge: string,
  problemIds: readonly string[],
): Promise<void> {
  await database.query(
    `insert into challenge_handed (player_id, challenge, problem_id, handed_at)
     select $1, $2, unnest($3::text[]), $4`,
    [playerId, challenge, problemIds, new Date()],
  )
}

/** The same for a whole set. Who opens it again begins anew. */
export async function noteSetHanded(
  region: Region,
  playerId: string,
  challenge: string,
  problemIds: readonly string[],
): Promise<void> {
  await region.database.transaction(async () => {
    await region.database.query('delete from challenge_handed where player_id = $1 and challenge = $2', [
      playerId,
      challenge,
    ])
    await noteHanded(region, playerId, challenge, problemIds)
  })
}

/** Whether a player has had a single problem for long enough to have solved it. */
export async function hasHad({ database }: Region, playerId: string, problemId: string): Promise<boolean> {
  const rows = await database.query(
    `select 1 from problem_progress
     where player_id = $1 and problem_id = $2 and shown_at <= now() - make_interval(secs => $3)`,
    [playerId, problemId, fastest / 1000],
  )
  return rows.length > 0
}

interface Claim {
  readonly score: number
  readonly highestDifficulty?: string | undefined
}

/**
 * What of a result can be true: no more problems than were handed out, none in no time, none harder than the hardest.
 * Problems that were counted are not counted again.
 */
export async function countHanded(region: Region, playerId: string, challenge: string, claim: Claim): Promise<Claim> {
  const { database } = region
  await database.query('delete from challenge_handed where player_id = $1 and handed_at < $2', [
    playerId,
    new Date(Date.now() - daysKept * 86_400_000),
  ])
  const handed = await database.query<{ ctid: string; problem_id: string; handed_at: Date }>(
    `select ctid::text, problem_id, handed_at from challenge_handed where player_id = $1 and challenge = $2
     order by handed_at for update`,
    [playerId, challenge],
  )
  const since = handed[0] ? Date.now() - handed[0].handed_at.getTime() : 0
  const score = Math.min(claim.score, handed.length, Math.floor(since / fastest))
  const hardest = Math.max(0, ...handed.map(({ problem_id: id }) => grades.indexOf(gradeOfId(id))))
  await database.query('delete from challenge_handed where ctid = any($1::tid[])', [
    handed.slice(0, score).map(({ ctid }) => ctid),
  ])
  return { score, highestDifficulty: grades[Math.min(grades.indexOf(claim.highestDifficulty ?? ''), hardest)] }
}
