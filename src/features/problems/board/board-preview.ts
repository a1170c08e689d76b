import type { BoardRegion, Move } from '#core/go/stone.ts'
import { isJsonMap, jsonMapOrEmpty, optionalInt, optionalText } from '#core/json.ts'
import { isOnBoard } from './focus-window.ts'

/** A position small enough for a card. */
export interface BoardPreview {
  readonly size: number
  readonly stones: readonly Move[]
  readonly focusRegion?: BoardRegion | undefined
}

export function parseBoardPreview(value: unknown): BoardPreview | undefined {
  if (!isJsonMap(value)) return undefined
  const size = optionalInt(value.size, 'size') ?? 0
  const stones = (Array.isArray(value.stones) ? value.stones : []).filter(isJsonMap).map(
    (stone): Move => ({
      row: optionalInt(stone.row, 'row') ?? -1,
      column: optionalInt(stone.col, 'col') ?? -1,
      color: optionalText(stone.color, 'color') === 'white' ? 'white' : 'black',
    }),
  )
  const region = jsonMapOrEmpty(value.focusRegion)
  const line = (side: string) => optionalInt(region[side], side) ?? 0
  return {
    size,
    stones: stones.filter((stone) => isOnBoard(stone, size)),
    focusRegion: isJsonMap(value.focusRegion)
      ? { top: line('top'), left: line('left'), bottom: line('bottom'), right: line('right') }
      : undefined,
  }
}
