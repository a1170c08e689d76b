import { FirstSight } from './first-sight.ts'
import { Game } from './game.ts'
import { type Level, levelOfVisits, type Skill } from './levels.ts'
import { Network } from './network/network.ts'
import type { Playouts } from './playout.ts'
import { BLACK, columnOf, LARGEST_BOARD, PASS, POINTS, pointAt, rowOf, WHITE } from './points.ts'
import { loadPlayouts } from './quick-playout.ts'
import { Random } from './random.ts'
import { RULES } from './rules.ts'
import { Search } from './search.ts'
import { settleScore } from './territory.ts'
import { readWeights } from './weights.ts'

/** What a caller grants a search; zero means that the other limit alone counts. */
export interface Limits {
  readonly visits: number
  readonly seconds: number
}

export interface Choice {
  readonly x: number
  readonly y: number
  readonly resign: boolean
}

interface Effort {
  readonly playouts: number
  readonly seconds: number
}

const SLICE_MILLISECONDS = 12
const USUAL_VISITS = 50
const USUAL_CANDIDATES = 10
const LONGEST_LINE = 12

/** What a visit of the caller buys, whichever is used up first. */
const VISIT: Effort = { playouts: 10, seconds: 0.02 }

/** Fewer playouts do not tell whose a point is. */
const FEWEST_PLAYOUTS = 100

/** The engine resigns when it has less than this chance to win, twice in a row, and is far behind in a game not young. */
const LOST = 0.06

/** A game is young until there are moves for this share of the board. */
const YOUNG = 0.35

/** One engine with the game it follows. Every refusal is an error with a message for the caller. */
export class Engine {
  private game = new Game(19, 7.5, RULES.chinese!)
  private readonly random: Random
  private readonly search: Search
  private running = false
  private interrupted = false
  /** Who had lost already when the engine last chose his move. */
  private readonly lost = new Set<number>()

  private constructor(
    private readonly networks: readonly Network[],
    nine: Network,
    playouts: Playouts,
    seed: number,
  ) {
    this.random = new Random(seed)
    this.search = new Search({ nine, quick: networks.at(-2)!, large: networks.at(-1)! }, playouts)
  }

  /** The same seed gives the same moves, as long as no search is stopped by the clock. */
  static async load(file: Uint8Array, seed = Date.now()): Promise<Engine> {
    const { networks, nine, playout } = await readWeights(file)
    const ready = await Promise.all(networks.map((network) => Network.create(network)))
    return new Engine(ready, await Network.create(nine), await loadPlayouts(playout, seed), seed)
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

  /** Chooses a move as the player whom the visits stand for, and plays it. */
  chooseMove(colour: number, { visits, seconds }: Limits): Promise<Choice> {
    const level = levelOfVisits(visits > 0 ? visits : Number.POSITIVE_INFINITY)
    return this.chooseMoveAs(level, colour, seconds)
  }

  /** Chooses a move as a player of this level, and plays it; a resignation counts as a pass. */
  async chooseMoveAs(level: Level, colour: number, seconds = 0): Promise<Choice> {
    const { search, game } = this
    const skill = game.size < LARGEST_BOARD ? level.onSmallBoards : level.on19Lines
    const { sight } = skill
    if (sight && this.isYoung) {
      const point = this.playerOf(sight).choose(game, colour)
      game.play(point, colour)
      return { ...coordinates(point), resign: false }
    }
    const effort = { playouts: skill.playouts, seconds: seconds || skill.seconds }
    await this.think(colour, effort, true)
    const isLost = !this.isYoung && search.lead < -game.size && search.winShare < LOST
    const resign = isLost && this.lost.has(colour)
    if (isLost) this.lost.add(colour)
    else this.lost.delete(colour)
    const best = search.tree.move[search.tree.ranked(0)[0]!]!
    const point = sight ? this.playerOf(sight).choose(game, colour) : best
    const passes = point === PASS || (search.isSettled() && !this.interrupted && (await this.canPass(colour, effort)))
    if (resign || passes) {
      game.play(PASS, colour)
      return { ...coordinates(PASS), resign }
    }
    game.play(point, colour)
    return { ...coordinates(point), resign: false }
  }

  async analyse(colour: number, limits: Limits, moveLimit: number): Promise<Analysis> {
    const asked = limits.visits || USUAL_VISITS
    const { search } = this
    await this.judge(colour, limits)
    const { tree, playouts } = search
    const best = tree.ranked(0).slice(0, moveLimit > 0 ? moveLimit : USUAL_CANDIDATES)
    return {
      visits: asked,
      ...forBlack(colour, search.winShare, search.lead),
      moves: best.map((node) => ({
        ...coordinates(tree.move[node]!),
        visits: Math.ceil((asked * tree.visits[node]!) / playouts),
        ...forBlack(colour, search.valueOf(node), search.leadAfter(node)),
        pv: tree.line(node, LONGEST_LINE).flatMap((move) => Object.values(coordinates(move))),
      })),
    }
  }

  async estimate(colour: number, limits: Limits): Promise<Estimate> {
    const { search } = this
    await this.judge(colour, limits)
    const { board, size, komi, rules, extraBlackStones } = this.game
    const points = Array.from({ length: size * size }, (_, index) => pointAt(index % size, Math.floor(index / size)))
    const owners = new Float32Array(POINTS)
    for (const point of points) owners[point] = search.ownerOf(point)
    const expected = (colour === BLACK ? search.lead : -search.lead) + search.komi
    // Prisoners and territory come to the area less the stones that one side has played more than the other.
    const bonus = komi + (rules.counts === 'territory' ? extraBlackStones : 0)
    const lead = settleScore(board, owners, expected) - bonus
    const { winrateBlack } = forBlack(colour, search.winShare, 0)
    return {
      ownership: points.map((point) => owners[point]!),
      scoreLeadBlack: lead,
      // Whoever is ahead in points is not told that he is losing.
      winrateBlack: lead > 0 ? Math.max(winrateBlack, 0.5) : lead < 0 ? Math.min(winrateBlack, 0.5) : winrateBlack,
    }
  }

  interrupt(): void {
    this.interrupted = true
  }

  describe(): string {
    const { size, komi, moves } = this.game
    return `board ${size}, komi ${komi}, ${moves.length} moves`
  }

  /** Whether nobody can have won the game yet, or think it over. */
  private get isYoung(): boolean {
    const { moves, size, lastMove } = this.game
    return moves.length < YOUNG * size ** 2 && lastMove?.point !== PASS
  }

  private requireIdle(): void {
    if (this.running) throw new Error('A search is running')
  }

  private playerOf({ network, ...taste }: NonNullable<Skill['sight']>): FirstSight {
    const { networks, random } = this
    const below = Math.floor(network)
    return new FirstSight(networks[below]!, networks[Math.ceil(network)]!, network - below, taste, random)
  }

  /** Whether the other side gains nothing either if this one passes. */
  private async canPass(colour: number, effort: Effort): Promise<boolean> {
    this.game.play(PASS, colour)
    await this.think(3 - colour, { playouts: effort.playouts / 2, seconds: effort.seconds / 2 })
    const settled = this.search.isSettled()
    this.game.undo()
    return settled
  }

  /** Judging is always done as well as the visits allow, whoever plays. */
  private judge(colour: number, { visits, seconds }: Limits): Promise<void> {
    if (visits <= 0 && seconds > 0) return this.think(colour, { playouts: Number.POSITIVE_INFINITY, seconds })
    const count = visits > 0 ? visits : USUAL_VISITS
    const longest = VISIT.seconds * count
    const effort = { playouts: VISIT.playouts * count, seconds: seconds > 0 ? Math.min(seconds, longest) : longest }
    return this.think(colour, effort)
  }

  /** Searches the position. Who only wants the best move can stop when no other one can overtake it. */
  private async think(colour: number, { playouts, seconds }: Effort, wantsMove = false): Promise<void> {
    const { search } = this
    checkColour(colour)
    this.requireIdle()
    this.running = true
    this.interrupted = false
    try {
      const start = performance.now()
      const end = start + 1000 * seconds
      search.start(this.game, colour)
      const before = search.playouts
      let sliceEnd = start + SLICE_MILLISECONDS
      do {
        search.playOnce()
        const now = performance.now()
        if (now >= end) break
        if (now < sliceEnd) continue
        const speed = (search.playouts - before) / (now - start)
        const left = Math.min(playouts - search.playouts, speed * (end - now))
        if (wantsMove && search.counted >= FEWEST_PLAYOUTS && search.isCertain(left)) break
        await pause()
        sliceEnd = performance.now() + SLICE_MILLISECONDS
      } while ((search.playouts < playouts || search.counted < FEWEST_PLAYOUTS) && !this.interrupted)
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
 * Quick random moves throw a won game away more often than people do. Real games say that the odds of winning are those of
 * the search to this power.
 */
const ODDS = 1.5

function forBlack(colour: number, winShare: number, lead: number): Prospects {
  const share = colour === BLACK ? winShare : 1 - winShare
  return {
    winrateBlack: share ** ODDS / (share ** ODDS + (1 - share) ** ODDS),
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
