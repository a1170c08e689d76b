import { provider } from '#core/container.ts'
import { isJsonMap, type JsonMap, jsonMapOrEmpty } from '#core/json.ts'
import { preferencesProvider } from '#core/platform/preferences.ts'
import { Snapshots } from '#core/platform/snapshots.ts'
import type { DailyProblemSet } from '#features/problem-modes/daily/daily-problems.ts'
import { type BoardPreview, parseBoardPreview } from '#features/problems/board/board-preview.ts'

/** Today's problems as the home page shows them. */
export interface DailyCard {
  readonly editionDate: string
  readonly solvedCount: number
  readonly completed: boolean
  /** The next problem to solve. */
  readonly preview?: BoardPreview | undefined
}

export function dailyCardOf({ editionDate, progress, slots }: DailyProblemSet): DailyCard {
  const { solvedCount, completed } = progress
  return { editionDate, solvedCount, completed, preview: (slots.find((slot) => !slot.solved) ?? slots[0])?.preview }
}

export function dailyCardToJson({ preview, ...card }: DailyCard): JsonMap {
  if (!preview) return card
  const stones = preview.stones.map(({ color, row, column }) => ({ color, row, col: column }))
  const { size, focusRegion } = preview
  return { ...card, preview: { size, stones, ...(focusRegion && { focusRegion }) } }
}

/** What cannot be read is left out. */
export function dailyCardFromJson(value: unknown): DailyCard | undefined {
  const { editionDate, solvedCount, completed, preview } = jsonMapOrEmpty(value)
  if (typeof editionDate !== 'string') return undefined
  return {
    editionDate,
    solvedCount: typeof solvedCount === 'number' ? Math.trunc(solvedCount) : 0,
    completed: completed === true,
    preview: isJsonMap(preview) ? readPreview(preview) : undefined,
  }
}

function readPreview(preview: JsonMap): BoardPreview | undefined {
  try {
    return parseBoardPreview(preview)
  } catch {
    return undefined
  }
}

export const dailyCardSnapshotsProvider = provider(
  (get) =>
    new Snapshots(get(preferencesProvider), {
      name: 'Home',
      prefix: 'home.snapshot.v1.daily.',
      toJson: dailyCardToJson,
      fromJson: dailyCardFromJson,
    }),
)
