import { type DocumentNode, type FragmentDefinitionNode, GraphQLError, Kind, type SelectionSetNode } from 'graphql'

const deepest = 12
const mostFields = 600
/** Asking for one field under many names makes a short text do the work of hundreds. */
const mostRepeats = 20

/** Refuses a text that asks for more than any screen does. Fragments count each time they are spread. */
export function refuseExcess({ definitions }: DocumentNode): void {
  const fragments = new Map<string, FragmentDefinitionNode>()
  for (const definition of definitions) {
    if (definition.kind === Kind.FRAGMENT_DEFINITION) fragments.set(definition.name.value, definition)
  }
  let fields = 0
  let repeats = 0
  const count = ({ selections }: SelectionSetNode, depth: number, asked = new Set<string>()): void => {
    if (depth > deepest) throw new GraphQLError('The query is too deep')
    for (const selection of selections) {
      if (++fields > mostFields) throw new GraphQLError('The query has too many fields')
      if (selection.kind === Kind.FIELD) {
        const name = selection.name.value
        if (asked.has(name) && ++repeats > mostRepeats) throw new GraphQLError('The query repeats too many fields')
        asked.add(name)
        if (selection.selectionSet) count(selection.selectionSet, depth + 1)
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
    count(definition.selectionSet, 1)
  }
}
