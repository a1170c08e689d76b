import { trimmedText } from '#core/json.ts'

export const avatarGenders = ['male', 'female', 'other'] as const
export type AvatarGenderFilter = (typeof avatarGenders)[number]

/** A picture that comes with the app. */
export interface AvatarResource {
  readonly id: string
  readonly groupCode: string
  readonly gender: AvatarGenderFilter
  readonly name?: string | undefined
  readonly url: string
}

export interface AvatarGroup {
  readonly code: string
  readonly name?: string | undefined
}

export function avatarGenderOf(value: unknown): AvatarGenderFilter {
  const name = trimmedText(value)?.toLowerCase()
  return avatarGenders.find((gender) => gender === name) ?? 'other'
}

const batchSize = 8

/** Hands out the faces of a group a few at a time: all of them are seen before any comes again. */
export class AvatarBatchPicker {
  private readonly seen = new Map<string, Set<string>>()
  private readonly lastBatch = new Map<string, ReadonlySet<string>>()

  constructor(private readonly random: () => number = Math.random) {}

  /** The next ones of these, which all belong to what `key` names. */
  next(key: string, resources: readonly AvatarResource[]): readonly AvatarResource[] {
    const byId = new Map(resources.filter(({ id }) => id).map((resource) => [resource.id, resource]))
    const ids = [...byId.keys()]
    const last = this.lastBatch.get(key) ?? new Set()
    let seen = new Set(ids.filter((id) => this.seen.get(key)?.has(id)))
    if (seen.size === ids.length) seen = new Set()
    const batch = new Set<string>()
    const stages: readonly ((id: string) => boolean)[] = [
      (id) => !seen.has(id) && !last.has(id),
      (id) => !seen.has(id),
      (id) => !last.has(id),
      () => true,
    ]
    for (const fits of stages) {
      const candidates = this.shuffled(ids.filter((id) => !batch.has(id) && fits(id)))
      for (const id of candidates.slice(0, batchSize - batch.size)) batch.add(id)
    }
    this.seen.set(key, new Set([...seen, ...batch]))
    this.lastBatch.set(key, batch)
    return [...batch].map((id) => byId.get(id)!)
  }

  private shuffled(ids: readonly string[]): readonly string[] {
    return ids
      .map((id) => [this.random(), id] as const)
      .sort(([one], [other]) => one - other)
      .map(([, id]) => id)
  }
}
