/** The text of every operation of the app, so that a test can hold them all against the server's schema. */
export const documents = new Set<string>()

/**
 * An operation's text. What several operations select alike is an ordinary text, put in between:
 *
 *     const summary = 'id name avatarUrl'
 *     const document = gql`query friends { friends { ${summary} } }`
 */
export function gql(texts: TemplateStringsArray, ...selections: readonly string[]): string {
  const document = texts.map((text, index) => text + (selections[index] ?? '')).join('')
  documents.add(document)
  return document
}
