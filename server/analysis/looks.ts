import type { EngineAnalysis } from '#core/engine/analysis.ts'
import type { Database } from '../database/database.ts'
import type { Look } from './review.ts'

/** Keeps what an engine finds, so that whoever goes on with an analysis need not look again. */
export async function keepLooks(database: Database, analysisId: string, engine: string, look: Look): Promise<Look> {
  const kept = await database.query<{ move_number: number; visits: number; found: EngineAnalysis }>(
    'select move_number, visits, found from analysis_looks where analysis_id = $1 and engine = $2',
    [analysisId, engine],
  )
  const known = new Map(kept.map(({ move_number, visits, found }) => [`${move_number} ${visits}`, withPasses(found)]))
  return async (moveNumber, visits, instead, moreKomi) => {
    if (instead) return look(moveNumber, visits, instead, moreKomi)
    const earlier = known.get(`${moveNumber} ${visits}`)
    if (earlier) return earlier
    const found = await look(moveNumber, visits)
    await database.query(
      `insert into analysis_looks (analysis_id, move_number, visits, engine, found) values ($1, $2, $3, $4, $5)
       on conflict (analysis_id, move_number, visits) do update set engine = excluded.engine, found = excluded.found`,
      [analysisId, moveNumber, visits, engine, JSON.stringify(found)],
    )
    return found
  }
}

/** JSON writes a pass, which has no point, as null. */
const withPasses = ({ moves, ...found }: EngineAnalysis): EngineAnalysis => ({
  ...found,
  moves: moves.map((line) => ({ ...line, points: line.points.map((point) => point ?? undefined) })),
})
