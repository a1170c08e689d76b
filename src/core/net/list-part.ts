import { jsonMapOrEmpty, readList, readMap, trimmedText } from '../json.ts'

/** A part of a long list, and where the next one begins. */
export interface ListPart<T, Cursor = string> {
  readonly items: readonly T[]
  /** Absent or null: the list ends here. */
  readonly next?: Cursor | null
  /** How many there are in the whole list, where the backend tells. */
  readonly total?: number
}

/** Reads a part as the backend sends it: `edges { node } pageInfo { hasNextPage endCursor }`. */
export function readListPart<T>(value: unknown, parse: (node: unknown) => T): ListPart<T> {
  const { edges, pageInfo } = jsonMapOrEmpty(value)
  const { hasNextPage, endCursor } = jsonMapOrEmpty(pageInfo)
  return {
    items: readList(edges ?? [], 'edges').map((edge) => parse(readMap(readMap(edge, 'edge').node, 'node'))),
    next: hasNextPage === true ? trimmedText(endCursor) : undefined,
  }
}
