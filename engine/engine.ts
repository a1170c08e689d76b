import { Game } from './game.ts'
import { BLACK, columnOf, LARGEST_BOARD, PASS, pointAt, rowOf, WHITE } from './points.ts'
import { Random } from './random.ts'
import { RULES } from './rules.ts'
import { Search } from './search.ts'
import type { Tree } from './tree.ts'
import type { Weights } from './weights.ts'

/** What a search may use up; zero means that the other limit alone counts. */
export interface Limits {
  readonly visits: number
  readonly seconds: number
}

export interface Choice {
  readonly x: number
  readonly y: number
  readonly resign: boolean
}

const SLICE_MILLISECONDS = 12

/** The engine resigns when it wins less than this share of its playouts, twice in a row. */
const LOST = 0.04
const ENOUGH_TO_RESIGN = 60

const DEFAULT_VISITS = 50

/** One engine with the game it follows. Every refusal is an error with a message for the caller. */
export class Engine {
  private game = new Game(19, 7.5, RULES.chinese!)
  private running = false
  private readonly searcher: Search
  private interrupted = false
  private wasLost = false

  private readonly random: Random

  /** The same seed gives the same moves, as long as no search is stopped by the clock. */
  constructor(
    readonly weights: Weights,
    seed = Date.now(),
  ) {
    this.searcher = new Search(weights)
    this.random = new Random(seed)
  }

  reset(size: number, komi: number, rulesName: string): void {
    const rules = RULES[rulesName]
    if (!rules) throw new Error(`Unknown rules: ${rulesName}`)
    if (!Number.isInteger(size) || size < 2 || size > LARGEST_BOARD) throw new Error(`Impossible board size: ${size}`)
    if (!Number.isFinite(komi)) throw new Error(`Impossible komi: ${komi}`)
    this.game = new Game(size, Math.fround(komi), rules)
    this.wasLost = false
  }

  play(colour: number, x: number, y: number): void {
    const { game } = this
    checkColour(colour)
    const passes = x < 0 || y < 0
    if (!passes && (x >= game.size || y >= game.size)) throw new Error(`No such point: ${x}, ${y}`)
    const point = passes ? PASS : pointAt(x, y)
    const refusal = game.refusal(point, colour)
    if (refusal) throw new Error(`Illegal move at ${x}, ${y}: ${refusal}`)
    game.play(point, colour)
  }

  undo(): void {
    if (!this.game.undo()) throw new Error('There is no move to take back')
  }

  /** Chooses a move and plays it; a resignation counts as a pass. */
  async chooseMove(colour: number, limits: Limits): Promise<Choice> {
    const search = await this.search(colour, limits)
    const { tree } = search
    const best = this.pick(tree)
    const point = tree.move[best]!
    const isLost = search.playouts >= ENOUGH_TO_RESIGN && tree.wins[best]! < LOST * tree.visits[best]!
    const resign = isLost && this.wasLost
    this.wasLost = isLost
    if (resign || point === PASS || (search.isSettled() && (await this.canPass(colour, limits)))) {
      this.game.play(PASS, colour)
      return { ...coordinates(PASS), resign }
    }
    this.game.play(point, colour)
    return { ...coordinates(point), resign: false }
  }

  async analyse(colour: number, limits: Limits, moveLimit: number): Promise<Analysis> {
    const search = await this.search(colour, limits)
    const { tree } = search
    const black = colour === BLACK
    const perVisit = this.weights.settings.playoutsPerVisit
    const moves = tree
      .ranked(0)
      .slice(0, moveLimit > 0 ? moveLimit : 10)
      .map((node) => {
        const winrate = tree.wins[node]! / tree.visits[node]!
        const lead = tree.scores[node]! / tree.visits[node]!
        const line: number[] = []
        for (let at: number | undefined = node; at !== undefined && line.length < 16; at = tree.ranked(at)[0]) {
          const { x, y } = coordinates(tree.move[at]!)
          line.push(x, y)
        }
        return {
          ...coordinates(tree.move[node]!),
          visits: Math.ceil(tree.visits[node]! / perVisit),
          winrateBlack: black ? winrate : 1 - winrate,
          scoreLeadBlack: black ? lead : -lead,
          pv: line,
        }
      })
    const winrate = tree.wins[0]! / tree.visits[0]!
    const lead = tree.scores[0]! / tree.visits[0]!
    return {
      visits: Math.ceil(search.playouts / perVisit),
      winrateBlack: black ? 1 - winrate : winrate,
      scoreLeadBlack: black ? -lead : lead,
      moves,
    }
  }

  async estimate(colour: number, limits: Limits): Promise<Estimate> {
    const search = await this.search(colour, limits)
    const { size } = this.game
    const ownership = Array.from(
      { length: size * size },
      (_, index) => search.ownership[pointAt(index % size, Math.floor(index / size))]! / search.playouts,
    )
    const wins = search.tree.wins[0]! / search.playouts
    const score = search.tree.scores[0]! / search.playouts
    return colour === BLACK
      ? { ownership, winrateBlack: 1 - wins, scoreLeadBlack: -score }
      : { ownership, winrateBlack: wins, scoreLeadBlack: score }
  }

  interrupt(): void {
    this.interrupted = true
  }

  describe(): string {
    const { size, komi, moves } = this.game
    return `${this.weights.grade} weights, board ${size}, komi ${komi}, ${moves.length} moves`
  }

  private pick(tree: Tree): number {
    const ranked = tree.ranked(0)
    const enough = this.weights.settings.strictness * tree.visits[ranked[0]!]!
    const good = ranked.filter((node) => tree.visits[node]! >= enough)
    return good[this.random.below(good.length)]!
  }

  /** Whether the other side gains nothing either if this one passes. */
  private async canPass(colour: number, { visits, seconds }: Limits): Promise<boolean> {
    this.game.play(PASS, colour)
    const search = await this.search(3 - colour, { visits: Math.ceil(visits / 2), seconds: seconds / 2 })
    const settled = search.isSettled()
    this.game.undo()
    return settled
  }

  private async search(colour: number, limits: Limits): Promise<Search> {
    checkColour(colour)
    if (this.running) throw new Error('A search is running already')
    this.running = true
    this.interrupted = false
    try {
      const search = this.searcher
      search.start(this.game, colour, this.random.below(2 ** 31))
      const visits = limits.visits > 0 ? limits.visits : limits.seconds > 0 ? Number.POSITIVE_INFINITY : DEFAULT_VISITS
      const playouts = visits * this.weights.settings.playoutsPerVisit
      const start = performance.now()
      const end = limits.seconds > 0 ? start + 1000 * limits.seconds : Number.POSITIVE_INFINITY
      let sliceEnd = start + SLICE_MILLISECONDS
      do {
        search.playOnce()
        const now = performance.now()
        if (now >= end) break
        if (now >= sliceEnd) {
          await pause()
          sliceEnd = performance.now() + SLICE_MILLISECONDS
        }
      } while (search.playouts < playouts && !this.interrupted)
      return search
    } finally {
      this.running = false
    }
  }
}

export interface Analysis {
  readonly visits: number
  readonly winrateBlack: number
  readonly scoreLeadBlack: number
  readonly moves: readonly Candidate[]
}

export interface Candidate {
  readonly x: number
  readonly y: number
  readonly visits: number
  readonly winrateBlack: number
  readonly scoreLeadBlack: number
  /** Columns and rows in turn. */
  readonly pv: readonly number[]
}

export interface Estimate {
  readonly ownership: readonly number[]
  readonly winrateBlack: number
  readonly scoreLeadBlack: number
}

/**
 * Lets waiting messages in. Timers would do it too, but browsers hold them back; and a channel that is used again would
 * come before everything else on Node.js.
 */
function pause(): Promise<void> {
  const { port1, port2 } = new MessageChannel()
  return new Promise((resolve) => {
    port1.onmessage = () => {
      port1.close()
      resolve()
    }
    port2.postMessage(null)
  })
}

function checkColour(colour: number): void {
  if (colour !== BLACK && colour !== WHITE) throw new Error(`No such colour: ${colour}`)
}

const coordinates = (point: number) => (point === PASS ? { x: -1, y: -1 } : { x: columnOf(point), y: rowOf(point) })
