/**
 * What pages show of the backend: the first word of an answer's key. A command names those that it makes old, and a
 * misspelt one is no name.
 */
export type AnswerName =
  | 'active-game'
  | 'app-handoff'
  | 'assessment'
  | 'avatars'
  | 'board-themes'
  | 'challenge-stages'
  | 'coach-outfits'
  | 'course'
  | 'daily-edition'
  | 'favourites'
  | 'featured-games'
  | 'first-days'
  | 'game-experience'
  | 'game-record'
  | 'game-records'
  | 'gold'
  | 'gold-features'
  | 'gold-history'
  | 'group-news'
  | 'groups'
  | 'home'
  | 'invites'
  | 'knowledge-maps'
  | 'knowledge-tags'
  | 'ladder'
  | 'ladder-rank'
  | 'ladder-ranking'
  | 'learning-days'
  | 'legal'
  | 'named-testers'
  | 'notifications'
  | 'opponent'
  | 'people'
  | 'play-style'
  | 'problem-grades'
  | 'problems'
  | 'progress'
  | 'quiz-attempts'
  | 'rating'
  | 'releases'
  | 'review-problems'
  | 'review-stats'
  | 'review-workspace'
  | 'shared-game'
  | 'signed-in-devices'
  | 'snapshot'
  | 'titles'

/** One operation of the backend. Its name is also that of its one root field, except for subscriptions. */
export interface Operation {
  readonly name: string
  readonly document: string
  /** Once it is carried out, these answers are old. */
  readonly outdates?: readonly AnswerName[]
  /** The app itself tells the player when it fails; of all others only the page tells that asked. */
  readonly isLoud?: boolean
}

interface NewOperation extends Operation {
  /** Whatever page shows one of these asks for it again as soon as the backend has carried the operation out. */
  changes(...outdates: readonly AnswerName[]): Operation
}

/** The text of every operation of the app, so that a test can hold them all against the server's schema. */
export const documents = new Set<string>()

/**
 * Makes an operation of its text. What several operations select alike is an ordinary text, put in between:
 *
 *     const summary = 'id name avatarUrl'
 *     const friends = gql`query friends { friends { ${summary} } }`
 *     const follow = gql`mutation follow($id: ID!) { follow(id: $id) { id } }`.changes('friends')
 */
export const gql = operations(false)

/** The same for what a player waits for: when it fails they hear of it, whatever page asked. */
export const loudGql = operations(true)

function operations(isLoud: boolean) {
  return (texts: TemplateStringsArray, ...selections: readonly string[]): NewOperation => {
    const document = texts.map((text, index) => text + (selections[index] ?? '')).join('')
    const name = /^\s*(?:query|mutation|subscription)\s+(\w+)/.exec(document)?.[1]
    if (!name) throw new Error(`An operation has no name: ${document}`)
    documents.add(document)
    const operation = { name, document, ...(isLoud && { isLoud }) }
    return { ...operation, changes: (...outdates) => ({ ...operation, outdates }) }
  }
}
