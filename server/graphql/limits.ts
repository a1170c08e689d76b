import { type DocumentNode, type FragmentDefinitionNode, GraphQLError, Kind, type SelectionSetNode } from 'graphql'
import { Refusal } from '../refusal.ts'

const deepest = 12
const mostFields = 600
/** The fields of an answer by their names, each with what is asked of it in any part of the text. */
type Asked = Map<string, { readonly shownAs: string; readonly within: Asked }>

/**
 * Refuses a text that asks for more than any screen does. Fragments count each time they are spread. One list asked for
 * under twenty names would make a short text do the work of twenty.
 */
export function refuseExcess({ definitions }: DocumentNode): void {
  const fragments = new Map<string, FragmentDefinitionNode>()
  for (const definition of definitions) {
    if (definition.kind === Kind.FRAGMENT_DEFINITION) fragments.set(definition.name.value, definition)
  }
  let fields = 0
  const count = ({ selections }: SelectionSetNode, depth: number, asked: Asked): void => {
    if (depth > deepest) throw new GraphQLError('The query is too deep')
    for (const selection of selections) {
      if (++fields > mostFields) throw new GraphQLError('The query has too many fields')
      if (selection.kind === Kind.FIELD) {
        const name = selection.name.value
        const shownAs = selection.alias?.value ?? name
        const known = asked.get(name) ?? { shownAs, within: new Map() }
        if (known.shownAs !== shownAs) throw new GraphQLError('The query asks for one field twice')
        asked.set(name, known)
        if (selection.selectionSet) count(selection.selectionSet, depth + 1, known.within)
      } else {
        const part = selection.kind === Kind.INLINE_FRAGMENT ? selection : fragments.get(selection.name.value)
        if (part) count(part.selectionSet, depth, asked)
      }
    }
  }
  for (const definition of definitions) {
    if (definition.kind !== Kind.OPERATION_DEFINITION) continue
    // One operation, one field: a hundred sign-ins in one request would count as one.
    const [only, ...others] = definition.selectionSet.selections
    if (only?.kind !== Kind.FIELD || others.length > 0) throw new GraphQLError('Ask for one operation at a time')
    count(definition.selectionSet, 1, new Map())
  }
}

/**
 * Most commands leave something in the database, up to 700 bytes for a month. Each may be sent as often as a player
 * likes, but not so often that one of them fills the disk.
 */
export const commandLimits = () => [
  // Ten a second: no hand is as fast, and an app that catches up on what was done offline has time.
  new CommandLimit(600, 60_000),
  // A whole day at the board of a game takes 10,000: the app tells all the time that it is there.
  new CommandLimit(50_000, 86_400_000),
]

class CommandLimit {
  private readonly counts = new Map<string, number>()
  private endsAt = 0

  constructor(
    private readonly most: number,
    private readonly windowMs: number,
  ) {}

  count(playerId: string): void {
    const now = performance.now()
    if (now >= this.endsAt) {
      this.counts.clear()
      this.endsAt = now + this.windowMs
    }
    const count = (this.counts.get(playerId) ?? 0) + 1
    this.counts.set(playerId, count)
    if (count <= this.most) return
    const retryAfterSeconds = Math.ceil((this.endsAt - now) / 1000)
    throw new Refusal('RATE_LIMITED', 'Too many commands', { httpStatus: 429, retryAfterSeconds })
  }
}
