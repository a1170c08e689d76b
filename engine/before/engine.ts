import { Game } from '../game.ts'
import { BLACK, columnOf, LARGEST_BOARD, PASS, pointAt, rowOf, WHITE } from '../points.ts'
import { Random } from '../random.ts'
import { RULES } from '../rules.ts'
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
const USUAL_VISITS = 50
const USUAL_CANDIDATES = 10
const LONGEST_LINE = 12

/** The engine resigns when it wins less than this share of its playouts, twice in a row, and is far behind. */
const LOST = 0.06
const ENOUGH_TO_RESIGN = 60

/** One engine with the game it follows. Every refusal is an error with a message for the caller. */
export class Engine {
  private game = new Game(19, 7.5, RULES.chinese!)
  private readonly searcher: Search
  private readonly random: Random
  private running = false
  private interrupted = false
  /** Who had lost already when the engine last chose his move. */
  private readonly lost = new Set<number>()

  /** The same seed gives the same moves, as long as no search is stopped by the clock. */
  constructor(
    readonly weights: Weights,
    seed = Date.now(),
  ) {
    this.searcher = new Search(weights)
    this.random = new Random(seed)
  }

  reset(size: number, komi: number, rulesName: string): void {
    this.requireIdle()
    const rules = RULES[rulesName]
    if (!rules) throw new Error(`Unknown rules: ${rulesName}`)
    if (!Number.isInteger(size) || size < 2 || size > LARGEST_BOARD) throw new Error(`Impossible board size: ${size}`)
    if (!Number.isFinite(komi)) throw new Error(`Impossible komi: ${komi}`)
    this.game = new Game(size, Math.fround(komi), rules)
    this.lost.clear()
  }

  play(colour: number, x: number, y: number): void {
    const { game } = this
    this.requireIdle()
    checkColour(colour)
    const passes = x < 0 || y < 0
    if (!passes && (x >= game.size || y >= game.size)) throw new Error(`No such point: ${x}, ${y}`)
    const point = passes ? PASS : pointAt(x, y)
    const refusal = game.refusal(point, colour)
    if (refusal) throw new Error(`Illegal move at ${x}, ${y}: ${refusal}`)
    game.play(point, colour)
  }

  undo(): void {
    this.requireIdle()
    if (!this.game.undo()) throw new Error('There is no move to take back')
  }

  /** Chooses a move and plays it; a resignation counts as a pass. */
  async chooseMove(colour: number, limits: Limits): Promise<Choice> {
    const search = await this.search(colour, limits)
    const point = this.pick(search.tree)
    const isLost = search.playouts >= ENOUGH_TO_RESIGN && -search.lead > this.game.size && search.winShare < LOST
    const resign = isLost && this.lost.has(colour)
    if (isLost) this.lost.add(colour)
    else this.lost.delete(colour)
    const passes = point === PASS || (search.isSettled() && !this.interrupted && (await this.canPass(colour, limits)))
    if (resign || passes) {
      this.game.play(PASS, colour)
      return { ...coordinates(PASS), resign }
    }
    this.game.play(point, colour)
    return { ...coordinates(point), resign: false }
  }

  async analyse(colour: number, limits: Limits, moveLimit: number): Promise<Analysis> {
    const search = await this.search(colour, limits)
    const { tree } = search
    const visits = (playouts: number) => Math.ceil(playouts / this.weights.settings.playoutsPerVisit)
    const best = tree.ranked(0).slice(0, moveLimit > 0 ? moveLimit : USUAL_CANDIDATES)
    return {
      visits: visits(search.playouts),
      ...forBlack(colour, search.winShare, search.lead),
      moves: best.map((node) => ({
        ...coordinates(tree.move[node]!),
        visits: visits(tree.visits[node]!),
        ...forBlack(colour, tree.wins[node]! / tree.visits[node]!, tree.scores[node]! / tree.visits[node]!),
        pv: tree.line(node, LONGEST_LINE).flatMap((move) => Object.values(coordinates(move))),
      })),
    }
  }

  async estimate(colour: number, limits: Limits): Promise<Estimate> {
    const search = await this.search(colour, limits)
    const { size } = this.game
    const points = Array.from({ length: size * size }, (_, index) => pointAt(index % size, Math.floor(index / size)))
    return {
      ownership: points.map((point) => search.ownership[point]! / search.playouts),
      ...forBlack(colour, search.winShare, search.lead),
    }
  }

  interrupt(): void {
    this.interrupted = true
  }

  describe(): string {
    const { size, komi, moves } = this.game
    return `${this.weights.grade} weights, board ${size}, komi ${komi}, ${moves.length} moves`
  }

  private requireIdle(): void {
    if (this.running) throw new Error('A search is running')
  }

  private pick(tree: Tree): number {
    const ranked = tree.ranked(0)
    const enough = this.weights.settings.strictness * tree.visits[ranked[0]!]!
    const good = ranked.filter((node) => tree.visits[node]! >= enough)
    return tree.move[good[this.random.below(good.length)]!]!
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
    this.requireIdle()
    this.running = true
    this.interrupted = false
    try {
      const search = this.searcher
      search.start(this.game, colour, this.random.below(2 ** 31))
      const visits = limits.visits > 0 ? limits.visits : limits.seconds > 0 ? Number.POSITIVE_INFINITY : USUAL_VISITS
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

interface Prospects {
  readonly winrateBlack: number
  readonly scoreLeadBlack: number
}

export interface Analysis extends Prospects {
  readonly visits: number
  readonly moves: readonly Candidate[]
}

export interface Candidate extends Prospects {
  readonly x: number
  readonly y: number
  readonly visits: number
  /** Columns and rows in turn. */
  readonly pv: readonly number[]
}

export interface Estimate extends Prospects {
  readonly ownership: readonly number[]
}

/**
 * Quick random moves throw a won game away more often than people do. Real games say that the odds of winning are about
 * the square of those in playouts.
 */
function forBlack(colour: number, winShare: number, lead: number): Prospects {
  const share = colour === BLACK ? winShare : 1 - winShare
  return {
    winrateBlack: share ** 2 / (share ** 2 + (1 - share) ** 2),
    scoreLeadBlack: colour === BLACK ? lead : -lead,
  }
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
