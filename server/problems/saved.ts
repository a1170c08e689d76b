import { BoardPosition } from '#core/go/board-position.ts'
import { type ReplayedGame, readAndReplaySgf } from '#core/go/game-replay.ts'
import { SgfReplayException } from '#core/go/sgf-replay-exception.ts'
import { parseSgfTree } from '#core/go/sgf-tree.ts'
import type { StoneColor } from '#core/go/stone.ts'
import { ulid } from '#core/ids.ts'
import { once } from '../commands.ts'
import type { Context } from '../context.ts'
import { passDoor } from '../players/limits.ts'
import { playerOf } from '../players/players.ts'
import { ownRecord } from '../records/records.ts'
import { Refusal } from '../refusal.ts'
import type { Region } from '../region.ts'
import { type Answer, type ProblemBody, savedProblems } from './body.ts'
import { gradeOfRank } from './choosing.ts'
import { pointOf, problemIdOf } from './document.ts'

interface Input {
  readonly idempotencyKey: string
  readonly gameRecordId: string
  readonly moveNumber: number
  readonly sourceHash: string
  readonly problemSgf: string
  readonly title: string
  readonly prompt: string
  readonly focusRegion: Readonly<Record<'top' | 'left' | 'bottom' | 'right', number>>
}

const longestText = 200
const usualGrade = '20k'

/** Those have a number behind their grade that no other problem has. */
export const isSaved = (id: string) => /-[0-9A-Z]{26}$/.test(id)
const mostRemembered = 10_000

/**
 * Has problems that players have made found by their ids like all others, and as they are now: another process may have
 * changed them.
 */
export async function recallSaved({ database }: Region, keys: readonly string[]): Promise<void> {
  const ids = keys.map(problemIdOf).filter(isSaved)
  if (ids.length === 0) return
  const rows = await database.query<{ body: ProblemBody }>(
    `select body from saved_problems join unnest($1::text[], $2::integer[]) as known (id, revision) using (id)
     where (body->>'revision')::integer <> known.revision`,
    [ids, ids.map((id) => savedProblems.get(id)?.revision ?? 0)],
  )
  if (savedProblems.size > mostRemembered) savedProblems.clear()
  for (const { body } of rows) savedProblems.set(body.id, body)
}

const refused = (message: string) => new Refusal('VALIDATION_FAILED', message)

function replay(sgf: string): ReplayedGame {
  try {
    return readAndReplaySgf(sgf)
  } catch (error) {
    if (error instanceof SgfReplayException) throw refused('This game cannot be played through')
    throw error
  }
}

/** The first moves of the variations, judged as they are marked. Whatever cannot be played is none. */
function answersIn(sgf: string, position: BoardPosition, color: StoneColor): Answer[] {
  const letter = color === 'black' ? 'B' : 'W'
  try {
    const answers = parseSgfTree(sgf).children.flatMap(({ properties }, index): Answer[] => {
      const move = properties.get(letter)?.[0] ?? ''
      if (!/^[a-s]{2}$/.test(move)) return []
      const { column, row } = pointOf(move)
      if (position.checkMoveLegality(column, row, color) !== undefined) return []
      return [[move, properties.has('BM') ? '-' : index === 0 ? '!' : '+']]
    })
    return answers.filter(([move], index) => answers.findIndex(([other]) => other === move) === index)
  } catch (error) {
    if (error instanceof SgfReplayException) throw refused('This problem cannot be read')
    throw error
  }
}

function problemOf(game: ReplayedGame, input: Input, id: string, revision: number): ProblemBody {
  const { moveNumber, problemSgf, title, prompt, focusRegion } = input
  const { size, rules } = game.record
  const before = game.positions[moveNumber - 1]
  if (!before || moveNumber >= game.positions.length) throw refused('The game has no such move')
  const { toPlay: color, stones } = before
  const tree = answersIn(problemSgf, new BoardPosition(size, { toPlay: color, stones, rules }), color)
  if (!tree.some(([, verdict]) => verdict !== '-')) throw refused('This problem has no solution')
  const nameOf = (column: number, row: number) => String.fromCharCode(97 + column, 97 + row)
  const namesOf = (wanted: StoneColor) =>
    stones.flatMap((stone) => (stone.color === wanted ? nameOf(stone.column, stone.row) : [])).join('')
  const line = (value: number) => Math.min(Math.max(value, 0), size - 1)
  const { top, left, bottom, right } = focusRegion
  return {
    id,
    revision,
    size,
    black: namesOf('black'),
    white: namesOf('white'),
    toPlay: color === 'black' ? 'b' : 'w',
    kind: 'opening',
    target: '',
    region: '',
    techniques: [],
    own: { title: title.slice(0, longestText), prompt: prompt.slice(0, longestText) },
    view: nameOf(line(left), line(top)) + nameOf(line(right), line(bottom)),
    ...(before.move?.point && { last: nameOf(before.move.point.column, before.move.point.row) }),
    tree,
  }
}

export const mutations = {
  async saveGameReviewProblem({ input }: { input: Input }, context: Context) {
    const { region } = context
    const { database } = region
    const player = await playerOf(context)
    const record = await ownRecord(context, input.gameRecordId)
    const game = replay(record.sgf)
    if (game.record.sourceDigest !== input.sourceHash) {
      throw new Refusal('ANALYSIS_SOURCE_CHANGED', 'This game has changed. Open it again.', { httpStatus: 409 })
    }
    await passDoor(region, 'record', player.id)
    const { answer } = await once(region, { playerId: player.id, key: input.idempotencyKey, input }, async () => {
      const { gameRecordId, moveNumber } = input
      const [known] = await database.query<{ body: ProblemBody }>(
        'select body from saved_problems where player_id = $1 and record_id = $2 and move_number = $3 for update',
        [player.id, gameRecordId, moveNumber],
      )
      const id = known?.body.id ?? `${gradeOfRank(player.go_rank) ?? usualGrade}-${ulid()}`
      const generation = (known?.body.revision ?? 0) + 1
      const body = problemOf(game, input, id, generation)
      await database.query(
        `insert into saved_problems (id, player_id, record_id, move_number, body) values ($1, $2, $3, $4, $5)
         on conflict (id) do update set body = excluded.body, saved_at = now()`,
        [id, player.id, gameRecordId, moveNumber, JSON.stringify(body)],
      )
      await database.query(
        `insert into problem_progress (player_id, problem_id, last_was_right, wrong_count, last_wrong_at, in_review)
         values ($1, $2, false, 1, now(), true)
         on conflict (player_id, problem_id) do update set
           in_review = true, last_wrong_at = now(), review_step = 0, review_at = null`,
        [player.id, id],
      )
      savedProblems.delete(id)
      return { problemId: id, alreadyProcessed: known !== undefined, reviewGeneration: generation }
    })
    return answer
  },
}
