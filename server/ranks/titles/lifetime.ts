/** A rated game, as far as titles look at it. The oldest comes first. */
export interface CountedGame {
  readonly at: Date
  readonly opponentId: string
  readonly outcome: 'WIN' | 'LOSS' | 'DRAW'
  readonly finishReason?: string | undefined
  readonly moveCount?: number | undefined
  /** By so many ranks the opponent was stronger. */
  readonly rankGap: number
  readonly margin?: number | undefined
  /** The most stones that the player took with one move. */
  readonly mostTaken: number
}

export interface Progress {
  readonly titleId: string
  readonly progress: number
  readonly target: number
  readonly distinctOpponents?: number
  readonly distinctTarget?: number
}

const mostAgainstOne = 2
const withinDays = 30
const shortGame = 60
const bigGroup = 10
const closeMargin = 2.5
const manyRanks = 2

/** Who plays the same person again and again gets two games counted in thirty days. */
export function leaveOutRepeated(games: readonly CountedGame[]): readonly CountedGame[] {
  const counted = new Map<string, Date[]>()
  return games.filter(({ opponentId, at }) => {
    const days = counted.get(opponentId) ?? []
    const recent = days.filter((day) => at.getTime() - day.getTime() < withinDays * 86_400_000)
    if (recent.length >= mostAgainstOne) return false
    counted.set(opponentId, [...recent, at])
    return true
  })
}

/** A win by a lost connection, or after a few moves, shows nothing. */
export const isRealWin = ({ outcome, finishReason, moveCount = shortGame }: CountedGame) =>
  outcome === 'WIN' && finishReason !== 'DISCONNECT_FORFEIT' && moveCount >= shortGame

const opponentsIn = (games: readonly CountedGame[]) => new Set(games.map(({ opponentId }) => opponentId)).size

/** The longest row of wins; of two as long the one against more people. */
function longestRow(games: readonly CountedGame[]): readonly CountedGame[] {
  let longest: readonly CountedGame[] = []
  let row: CountedGame[] = []
  for (const game of games) {
    if (isRealWin(game)) row = [...row, game]
    else if (game.outcome !== 'WIN') row = []
    const isLonger = row.length > longest.length
    if (isLonger || (row.length === longest.length && opponentsIn(row) > opponentsIn(longest))) longest = row
  }
  return longest
}

type Choice = (games: readonly CountedGame[]) => readonly CountedGame[]

const wins =
  (is: (game: CountedGame) => boolean): Choice =>
  (games) =>
    games.filter((game) => isRealWin(game) && is(game))

/** How many games it takes for a title, of which kind, and against how many people. */
const lifetime: readonly (readonly [titleId: string, games: Choice, target: number, opponents?: number])[] = [
  ['T_REGULAR', (games) => games, 10, 5],
  ['T_VETERAN', (games) => games, 100, 30],
  ['T_GRAND_VETERAN', (games) => games, 500, 50],
  ['T_UNSTOPPABLE', longestRow, 10, 6],
  ['T_GIANT_SLAYER', wins(({ rankGap }) => rankGap >= manyRanks), 5, 3],
  ['T_CLOSE_GAME', wins(({ margin }) => margin !== undefined && margin <= closeMargin), 5],
  ['T_DRAGON_SLAYER', wins(({ mostTaken }) => mostTaken >= bigGroup), 5, 3],
]

const praiseTarget = 10

/** How far somebody with these games is, title by title. `praise` counts the opponents who thanked for a game. */
export function progressOf(games: readonly CountedGame[], praise: number): readonly Progress[] {
  const counted = leaveOutRepeated(games)
  return [
    ...lifetime.map(([titleId, choose, target, distinctTarget]) => {
      const chosen = choose(counted)
      const item = { titleId, progress: chosen.length, target }
      return distinctTarget ? { ...item, distinctOpponents: opponentsIn(chosen), distinctTarget } : item
    }),
    { titleId: 'T_GOOD_SPORT', progress: praise, target: praiseTarget },
  ]
}

export const isWon = ({ progress, target, distinctOpponents = 0, distinctTarget = 0 }: Progress) =>
  progress >= target && distinctOpponents >= distinctTarget
