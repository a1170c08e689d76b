/** One operation of the backend. Its name is also that of its one root field, except for subscriptions. */
export interface Operation {
  readonly name: string
  readonly document: string
}

/** The text of every operation of the app, so that a test can hold them all against the server's schema. */
export const documents = new Set<string>()

/**
 * Makes an operation of its text. What several operations select alike is an ordinary text, put in between:
 *
 *     const summary = 'id name avatarUrl'
 *     const friends = gql`query friends { friends { ${summary} } }`
 */
export function gql(texts: TemplateStringsArray, ...selections: readonly string[]): Operation {
  const document = texts.map((text, index) => text + (selections[index] ?? '')).join('')
  const name = /^\s*(?:query|mutation|subscription)\s+(\w+)/.exec(document)?.[1]
  if (!name) throw new Error(`An operation has no name: ${document}`)
  documents.add(document)
  return { name, document }
}
