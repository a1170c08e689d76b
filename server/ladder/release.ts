import { readFileSync } from 'node:fs'
import type { Region } from '../region.ts'

/** The ladder as it was published: groups of problem ids, from the valley up. A problem's place is its slot. */
export interface Release {
  readonly id: string
  readonly version: number
  readonly groups: readonly (readonly string[])[]
}

let published: Release | undefined

/** Players' progress belongs to a release: a new ladder needs a new id. */
export function currentRelease(): Release {
  published ??= JSON.parse(
    readFileSync(new URL('../../content/ladder/release.json', import.meta.url), 'utf8'),
  ) as Release
  return published
}

export interface Slot {
  readonly slotNo: number
  readonly problemId: string
}

export interface Group {
  /** From 1. */
  readonly groupNo: number
  readonly slots: readonly Slot[]
  /** Bit n stands for slot n. */
  readonly requiredMask: number
}

/** The groups as they can be played now: without what staff took off the ladder. */
export async function groupsOf({ database }: Region): Promise<readonly Group[]> {
  const rows = await database.query<{ problem_id: string }>('select problem_id from ladder_withdrawn')
  const withdrawn = new Set(rows.map((row) => row.problem_id))
  return currentRelease().groups.map((ids, index) => {
    const slots = ids
      .map((problemId, slotNo) => ({ slotNo, problemId }))
      .filter(({ problemId }) => !withdrawn.has(problemId))
    return { groupNo: index + 1, slots, requiredMask: maskOf(slots) }
  })
}

export const maskOf = (slots: readonly Slot[]): number => slots.reduce((mask, { slotNo }) => mask | (1 << slotNo), 0)

export const countBits = (mask: number): number => mask.toString(2).replaceAll('0', '').length
