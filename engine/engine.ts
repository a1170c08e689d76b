import { type Analysis, coordinates, type Estimate, forBlack, rankMoves } from './analysis.ts'
import { findVital, settleGroups } from './enclosed.ts'
import { findEnding } from './ending.ts'
import { FirstSight, isOpening } from './first-sight.ts'
import { Game } from './game.ts'
import { isSelfAtari } from './ladder.ts'
import { type Level, levelOfVisits, OPENING, type Sight } from './levels.ts'
import { Network } from './network/network.ts'
import type { Playouts } from './playout.ts'
import { BLACK, EMPTY, LARGEST_BOARD, PASS, pointAt, WHITE } from './points.ts'
import { loadPlayouts } from './quick-playout.ts'
import { Random } from './random.ts'
import { RULES } from './rules.ts'
import { FEWEST_PLAYOUTS, Search } from './search.ts'
import { reviveGroups } from './seki.ts'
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

/** Who asks for so many candidates is told of a pass too, however bad it is. */
const ENOUGH_FOR_PASS = 5

/** What a visit of the caller buys, whichever is used up first. */
const VISIT: Effort = { playouts: 10, seconds: 0.02 }

/** Who wins a race between groups takes so much longer to tell. */
const LONGER = 4

/** Who passes where a threat wants an answer loses the game: that takes more playouts than any other move. */
const THOUGHT_BEFORE_PASS = 300

/** There is more to play for where a pass costs so many points. That a point is a little less certain costs nothing. */
const MUCH = 2
const TREMOR = 0.15

/** The engine resigns when it has less than this chance to win, twice in a row, and is far behind in a game not young. */
const LOST = 0.06

/** Who plays at first sight does not see so soon how far he is behind: most of such games are counted. */
const FAR_AT_FIRST_SIGHT = 3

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

  /** What was played stands, also where the rules that the game is now looked at under would have refused it. */
  play(colour: number, x: number, y: number): void {
    const { game } = this
    this.requireIdle()
    checkColour(colour)
    const passes = x < 0 || y < 0
    if (!passes && (x >= game.size || y >= game.size)) throw new Error(`No such point: ${x}, ${y}`)
    const point = passes ? PASS : pointAt(x, y)
    if (!passes && game.board.stones[point] !== EMPTY) throw new Error(`Illegal move at ${x}, ${y}: occupied`)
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
    const far = game.size * (sight ? FAR_AT_FIRST_SIGHT : 1)
    const isLost = !this.isYoung && search.lead < -far && search.winShare < LOST
    const resign = isLost && this.lost.has(colour)
    if (isLost) this.lost.add(colour)
    else this.lost.delete(colour)
    const own = sight ? this.playerOf(sight).choose(game, colour) : (this.findVitalMove(colour) ?? search.bestMove)
    const point = resign ? PASS : ((await this.findLastMove(colour, effort)) ?? own)
    game.play(point, colour)
    return { ...coordinates(point), resign }
  }

  async analyse(colour: number, limits: Limits, moveLimit: number): Promise<Analysis> {
    const asked = limits.visits || USUAL_VISITS
    const { search } = this
    await this.judge(colour, limits)
    const { tree, playouts } = search
    const most = moveLimit > 0 ? moveLimit : USUAL_CANDIDATES
    const best = tree.ranked(0)
    const pass = best.findIndex((node) => tree.move[node] === PASS)
    if (pass >= most && most >= ENOUGH_FOR_PASS) best.splice(most - 1, 0, best[pass]!)
    const { open } = search
    const prospects = forBlack(colour, search.winShare, search.lead, open)
    const moves = best.slice(0, most).map((node) => ({
      ...coordinates(tree.move[node]!),
      visits: Math.ceil((asked * tree.visits[node]!) / playouts),
      ...forBlack(colour, search.valueOf(node), search.leadAfter(node), open),
      pv: tree.line(node, LONGEST_LINE).flatMap((move) => Object.values(coordinates(move))),
    }))
    const vital = this.findVitalMove(colour)
    const last = await this.findLastMove(colour, effortOf(limits))
    const first = last ?? vital ?? tree.move[best[0]!]!
    return {
      visits: asked,
      ...prospects,
      moves: rankMoves(moves, colour, first, last === undefined ? moves[0]! : prospects),
    }
  }

  async estimate(colour: number, limits: Limits): Promise<Estimate> {
    const { search } = this
    await this.judge(colour, limits)
    const { board, size, komi, rules, extraBlackStones } = this.game
    const points = Array.from({ length: size * size }, (_, index) => pointAt(index % size, Math.floor(index / size)))
    let owners = search.listOwners()
    if (settleGroups(board, owners, colour) && !this.interrupted) {
      const { playouts, seconds } = effortOf(limits)
      await this.think(colour, { playouts: LONGER * playouts, seconds: LONGER * seconds })
      owners = this.mapOwners(colour)
    }
    reviveGroups(board, owners)
    const expected = (colour === BLACK ? search.lead : -search.lead) + search.komi
    // Prisoners and territory come to the area less the stones that one side has played more than the other.
    const bonus = komi + (rules.counts === 'territory' ? extraBlackStones : 0)
    const lead = settleScore(board, owners, expected) - bonus
    const { winrateBlack } = forBlack(colour, search.winShare, search.lead, search.open)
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

  private playerOf(sight: Sight): FirstSight {
    const { networks, random, game } = this
    const isBeginner = sight.network < OPENING.network
    const { network, ...taste } = isBeginner && isOpening(game) ? OPENING : sight
    const below = Math.floor(network)
    return new FirstSight(
      networks[below]!,
      networks[Math.ceil(network)]!,
      network - below,
      { ...taste, isBeginner },
      random,
    )
  }

  /**
   * The move that ends a game in which neither side can gain anything: a pass, but who counts area first fills what lies
   * between both. Nothing while there is more to play for.
   */
  private async findLastMove(colour: number, { playouts, seconds }: Effort): Promise<number | undefined> {
    const { game, search } = this
    const seeEnding = (owners: Float32Array) =>
      this.interrupted ? undefined : findEnding(game.board, owners, search.passing, game.rules.counts === 'area')
    if (this.isYoung || !seeEnding(this.mapOwners(colour))) return undefined
    const effort = { playouts: Math.max(playouts, THOUGHT_BEFORE_PASS), seconds: Math.max(seconds, 1) }
    await this.think(colour, effort)
    const owners = this.mapOwners(colour)
    const ending = seeEnding(owners)
    if (!ending) return undefined
    const fills = (move: number) => ending.neutral.includes(move) && !isSelfAtari(game.board, move, colour)
    const last = game.rules.counts === 'area' ? search.moves.find(fills) : undefined
    game.play(PASS, colour)
    await this.think(3 - colour, effort)
    const after = this.mapOwners(3 - colour)
    const stays = seeEnding(after)
    game.undo()
    const side = colour === BLACK ? 1 : -1
    const losses = owners.map((owner, point) => side * (owner - after[point]!)).filter((loss) => loss > TREMOR)
    const cost = losses.reduce((sum, loss) => sum + loss, 0)
    return stays && cost < MUCH ? (last ?? PASS) : undefined
  }

  /** The move on which the life of a group hangs, when that is more than a move is worth elsewhere. */
  private findVitalMove(colour: number): number | undefined {
    const { game, search } = this
    const vital = findVital(game.board, search.listOwners(), colour)
    if (!vital || vital.worth < search.costOfPass) return undefined
    return search.moves.find((move) => vital.moves.includes(move))
  }

  /** Whose each point will be, when this side is to move. Groups in doubt are tried out. */
  private mapOwners(colour: number): Float32Array {
    const owners = this.search.listOwners()
    settleGroups(this.game.board, owners, colour)
    return owners
  }

  /** Judging is always done as well as the visits allow, whoever plays. */
  private judge(colour: number, limits: Limits): Promise<void> {
    return this.think(colour, effortOf(limits))
  }

  /** Searches the position. Who only wants the best move can stop when no other one can overtake it. */
  private async think(colour: number, effort: Effort, wantsMove = false): Promise<void> {
    const { search } = this
    checkColour(colour)
    this.requireIdle()
    this.running = true
    this.interrupted = false
    try {
      const start = performance.now()
      search.start(this.game, colour)
      const before = search.playouts
      let now = start
      let sliceEnd = start + SLICE_MILLISECONDS
      do {
        search.playOnce()
        now = performance.now()
        if (now < sliceEnd) continue
        await pause()
        sliceEnd = performance.now() + SLICE_MILLISECONDS
      } while (!this.isEnough(effort, now - start, search.playouts - before, wantsMove))
    } finally {
      this.running = false
    }
  }

  /** Whether a search may stop that has made so many playouts in so many milliseconds. */
  private isEnough({ playouts, seconds }: Effort, time: number, made: number, wantsMove: boolean): boolean {
    const { search } = this
    if (this.interrupted) return true
    if (search.counted < FEWEST_PLAYOUTS) return false
    const left = Math.min(playouts - search.playouts, (made * (1000 * seconds - time)) / time)
    return left <= 0 || (wantsMove && search.isCertain(left))
  }
}

function effortOf({ visits, seconds }: Limits): Effort {
  if (visits <= 0 && seconds > 0) return { playouts: Number.POSITIVE_INFINITY, seconds }
  const count = visits > 0 ? visits : USUAL_VISITS
  const longest = VISIT.seconds * count
  return { playouts: VISIT.playouts * count, seconds: seconds > 0 ? Math.min(seconds, longest) : longest }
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
