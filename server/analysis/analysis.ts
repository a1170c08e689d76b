import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import type { EngineClient } from '#core/engine/engine-client.ts'
import type { GamePosition } from '#core/go/game-position.ts'
import { readAndReplaySgf } from '#core/go/game-replay.ts'
import { opponentOf } from '#core/go/stone.ts'
import { ulid } from '#core/ids.ts'
import { type Context, signedIn } from '../context.ts'
import { setUp } from '../engine/position.ts'
import { logFault } from '../log.ts'
import { networkDigests } from '../players/limits.ts'
import { quotaOf, takeFromQuota } from '../quotas/quotas.ts'
import { findRecord, type GameRecord, ownRecord } from '../records/records.ts'
import { Refusal } from '../refusal.ts'
import type { Region } from '../region.ts'
import { withKeyPoints } from './key-points.ts'
import { keepLooks } from './looks.ts'
import { reviewQuickly } from './quick.ts'
import { type Look, locateMistakes, reviewGame, reviewSpec } from './review.ts'

/** A row of the table `game_analyses`. */
interface Job {
  readonly id: string
  readonly player_id: string
  readonly record_id: string
  readonly spec: string
  readonly source_hash: string
  readonly networks: string | null
  readonly status: 'QUEUED' | 'RUNNING' | 'SUCCEEDED' | 'FAILED'
  readonly progress: number
  /** Those that failed, or whose process died. */
  readonly attempts: number
  readonly error_code: string | null
  readonly result: object | null
}

/** What there is, by its name on the wire: every move of a game, those around which it turned, or a few looks. */
const reviews: Readonly<Record<string, typeof reviewGame | typeof reviewQuickly>> = {
  REVIEW_FULL_V1: reviewGame,
  REVIEW_LOCATE_V1: locateMistakes,
  QUICK_V2: reviewQuickly,
}
const mostAttempts = 3
/** Who says nothing for a minute has died; an engine may let one wait for longer. */
const signMs = 20_000

const hashOf = ({ sgf }: Pick<GameRecord, 'sgf'>) => createHash('sha256').update(sgf).digest('hex')

const answerOf = (job: Job, cached = false) => ({
  analysisId: job.id,
  status: job.status,
  progress: job.progress,
  errorCode: job.error_code,
  // The record's text may have lost a name meanwhile.
  result: job.result && { ...job.result, sourceHash: job.source_hash, gameRecordId: job.record_id, cached },
})

export const queries = {
  gameAnalysisCapabilities: () =>
    [reviewSpec.locateKey, reviewSpec.key].map((specKey) => ({
      specKey,
      specRevision: reviewSpec.revision,
      resultSchemaVersion: reviewSpec.schemaVersion,
      enabled: true,
      maxMoves: reviewSpec.maxMoves,
    })),
  reviewKeyPointsSupported: () => true,

  async gameAnalysis({ id }: { id: string }, context: Context) {
    const [job] = await context.region.database.query<Job>(
      'select * from game_analyses where id = $1 and player_id = $2',
      [id, signedIn(context).id],
    )
    return job && answerOf(job)
  },

  async gameAnalysisForRecord({ recordId, spec }: { recordId: string; spec: string }, context: Context) {
    const record = await findRecord(context.region, signedIn(context).id, recordId)
    const job = record && (await newestJob(context.region, record, spec))
    return job && answerOf(job, true)
  },
}

export const mutations = {
  async requestGameAnalysis(
    { id, spec, confirmQuotaCharge }: { id: string; spec: string; confirmQuotaCharge: boolean },
    context: Context,
  ) {
    return request(context, id, spec, confirmQuotaCharge)
  },

  async requestQuickAnalysis({ id }: { id: string }, context: Context) {
    const record = await ownRecord(context, id)
    const full = await newestJob(context.region, record, 'REVIEW_FULL_V1')
    // Whoever has the whole review needs no hasty one.
    return request(context, id, full?.status === 'SUCCEEDED' ? 'REVIEW_FULL_V1' : 'QUICK_V2', true)
  },
}

async function request(context: Context, recordId: string, spec: string, isConfirmed: boolean) {
  const { region } = context
  const record = await ownRecord(context, recordId)
  const { player_id: playerId } = record
  if (!reviews[spec] || record.move_count > reviewSpec.maxMoves || record.move_count === 0) {
    throw new Refusal('ANALYSIS_SPEC_UNAVAILABLE', 'There is no such analysis for this game')
  }
  const job = await region.database.transaction(async () => {
    await region.database.hold(`analysis:${playerId}`)
    const known = await newestJob(region, record, spec)
    if (known && known.status !== 'FAILED') return known
    return newJob(context, record, spec, isConfirmed)
  })
  void workOnAnalyses(region).catch((error: unknown) => logFault('An analysis', error))
  return { analysisId: job.id, status: job.status, quota: await quotaOf(context, 'GAME_ANALYSIS') }
}

async function newJob(context: Context, record: GameRecord, spec: string, isConfirmed: boolean): Promise<Job> {
  const { region, client } = context
  const { player_id: playerId, id: recordId } = record
  const [other] = await region.database.query(
    `select 1 from game_analyses where player_id = $1 and status in ('QUEUED', 'RUNNING')`,
    [playerId],
  )
  if (other) {
    throw new Refusal('ANALYSIS_CONCURRENCY_LIMIT', 'Another analysis of yours is running', { httpStatus: 409 })
  }
  if (!isConfirmed) throw new Refusal('ANALYSIS_CHARGE_CONFIRMATION_REQUIRED', 'An analysis counts for today')
  const id = ulid()
  if (!(await takeFromQuota(context, 'GAME_ANALYSIS', id))) {
    throw new Refusal('RESOURCE_QUOTA_EXHAUSTED', "Today's analyses are used up", { httpStatus: 429 })
  }
  const [job] = await region.database.query<Job>(
    `insert into game_analyses (id, player_id, record_id, spec, source_hash, networks)
     values ($1, $2, $3, $4, $5, $6) returning *`,
    [id, playerId, recordId, spec, hashOf(record), networkDigests(client)],
  )
  return job!
}

async function newestJob({ database }: Region, record: GameRecord, spec: string): Promise<Job | undefined> {
  const [job] = await database.query<Job>(
    `select * from game_analyses where player_id = $1 and record_id = $2 and spec = $3 and source_hash = $4
     order by requested_at desc limit 1`,
    [record.player_id, record.id, spec, hashOf(record)],
  )
  return job
}

const working = new Set<string>()
/** Where this process works no longer. */
const left = new WeakSet<Region>()
/** Each holds its evaluations in memory, and signs that it is still worked on. */
const mostAtOnce = 100

/**
 * Works on all analyses that wait. Each has one position at the engines at a time, and those take them in turn: a short
 * game is soon done, however long the ones before it are. Each process of a region does so; a job whose process is gone
 * is taken over by another one.
 */
export async function workOnAnalyses(region: Region): Promise<void> {
  const runs: Promise<void>[] = []
  while (working.size < mostAtOnce && !left.has(region)) {
    const job = await takeJob(region)
    if (!job) break
    working.add(job.id)
    runs.push(work(region, job).finally(() => working.delete(job.id)))
  }
  // One that failed waits again, and there is room for another.
  await Promise.all(runs.map((run) => run.then(() => workOnAnalyses(region))))
}

/** Ends this process's work. Whoever goes on with it, another process or the next one here, need not wait. */
export async function leaveAnalyses(region: Region): Promise<void> {
  left.add(region)
  await region.database.query(
    `update game_analyses set status = 'QUEUED' where id = any($1::text[]) and status = 'RUNNING'`,
    [[...working]],
  )
}

async function takeJob({ database }: Region): Promise<Job | undefined> {
  const [job] = await database.query<Job>(
    `update game_analyses set status = 'RUNNING', attempts = attempts + (status = 'RUNNING')::int, worked_at = now()
     where id = (
       select id from game_analyses
       where status = 'QUEUED' or (status = 'RUNNING' and worked_at < now() - interval '1 minute')
       order by requested_at limit 1 for update skip locked
     ) returning *`,
  )
  return job
}

async function work(region: Region, job: Job): Promise<void> {
  const { database } = region
  const fail = async (errorCode: string) => {
    await database.query(`update game_analyses set status = 'FAILED', error_code = $2 where id = $1`, [
      job.id,
      errorCode,
    ])
    // What came to nothing does not count.
    await database.query('delete from resource_uses where player_id = $1 and use_id = $2', [job.player_id, job.id])
  }
  if (job.attempts >= mostAttempts) return fail('ANALYSIS_RETRY_EXHAUSTED')
  const record = await findRecord(region, job.player_id, job.record_id)
  if (!record || hashOf(record) !== job.source_hash) return fail('ANALYSIS_SOURCE_CHANGED')
  const signs = setInterval(() => {
    database.query('update game_analyses set worked_at = now() where id = $1', [job.id]).catch(() => {})
  }, signMs).unref()
  try {
    const result = await analyse(region, job, record, reviews[job.spec]!, async (share) => {
      await database.query('update game_analyses set progress = greatest(progress, $2) where id = $1', [
        job.id,
        Math.min(Math.floor(100 * share), 99),
      ])
    })
    await database.query(`update game_analyses set status = 'SUCCEEDED', progress = 100, result = $2 where id = $1`, [
      job.id,
      JSON.stringify(result),
    ])
  } catch (error) {
    if (left.has(region)) return
    logFault(`Analysis ${job.id}`, error)
    await database.query(`update game_analyses set status = 'QUEUED', attempts = attempts + 1 where id = $1`, [job.id])
  } finally {
    clearInterval(signs)
  }
}

async function analyse(
  region: Region,
  { id, player_id: playerId, networks }: Job,
  { sgf }: GameRecord,
  review: typeof reviewGame | typeof reviewQuickly,
  onProgress: (share: number) => Promise<void>,
) {
  const game = readAndReplaySgf(sgf)
  const { size, rules, komi, firstStones: stones, moves, firstPlayer } = game.record
  const after = (count: number) => ({ size, rules, komi, stones, moves: moves.slice(0, count) })
  // A game that the engine will not play to its end costs nothing: it must fail before the long work, not after it.
  const groups = [...(networks?.split(' ') ?? []), playerId]
  await region.engines.run('analysis', (engine) => setUp(engine, after(moves.length)), { groups })
  const look: Look = (count, visits, instead, moreKomi = 0) => {
    const last = moves[count - 1]
    const position = { ...after(count), komi: komi + moreKomi }
    if (instead) position.moves.splice(-1, 1, instead)
    // One position for each task: live games go in between.
    const judge = async (engine: EngineClient) => {
      await setUp(engine, position)
      return engine.analyse(last ? opponentOf(last.color) : firstPlayer, visits, { moves: 16 })
    }
    return region.engines.run('analysis', judge, { groups })
  }
  const engine = engineFingerprint()
  const keptLook = await keepLooks(region.database, id, JSON.stringify(engine), look)
  const result = await review(game, keptLook, onProgress)
  const findOwners = ({ moves, toPlay }: GamePosition) =>
    region.engines.run(
      'analysis',
      async (engine) => {
        await setUp(engine, { ...after(0), moves })
        return (await engine.ownership(size, toPlay)).values
      },
      { groups },
    )
  const keyMoves = await withKeyPoints(game, result.keyMoves, findOwners)
  return { ...result, keyMoves, engineFingerprint: engine }
}

/** Which engine has judged: its weights, its settings here, and its program. */
function readFingerprint(): object {
  const root = new URL('../../', import.meta.url)
  const { grades } = JSON.parse(readFileSync(new URL('content/engine/weights.json', root), 'utf8')) as {
    readonly grades: readonly { readonly sha256: string }[]
  }
  const program = createHash('sha256')
  for (const file of readdirSync(new URL('engine/', root)).sort()) {
    if (file.endsWith('.ts')) program.update(readFileSync(new URL(`engine/${file}`, root)))
  }
  return {
    engineName: 'Kaloran engine',
    modelSha256: grades.at(-1)!.sha256,
    configSha256: createHash('sha256').update(reviewSpec.revision).digest('hex'),
    binarySha256: program.digest('hex'),
  }
}

let fingerprint: object | undefined
function engineFingerprint(): object {
  fingerprint ??= readFingerprint()
  return fingerprint
}
