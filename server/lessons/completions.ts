import { type Context, known } from '../context.ts'
import { earn } from '../gold/rewards.ts'
import { noteLearningOf } from '../gold/streak.ts'

/** What the caller has completed of a course or a map. */
export async function completed({ region, caller }: Context, courseSlug: string): Promise<ReadonlySet<string>> {
  if (!caller) return new Set()
  const rows = await region.database.query<{ item: string }>(
    'select item from lesson_completions where player_id = $1 and course_slug = $2',
    [caller.id, courseSlug],
  )
  return new Set(rows.map(({ item }) => item))
}

/** A player does something once; what was first counts. */
export async function complete(context: Context, courseSlug: string, item: string, lastStep: number): Promise<void> {
  const { region } = context
  const { id: playerId } = known(context)
  await region.database.transaction(async () => {
    await region.database.query(
      `insert into lesson_completions (player_id, course_slug, item, last_step) values ($1, $2, $3, $4)
       on conflict (player_id, course_slug, item) do nothing`,
      [playerId, courseSlug, item, lastStep],
    )
    await noteLearningOf(context, playerId)
    await earn(region, playerId, 'lesson', `${courseSlug}.${item}`)
  })
}
