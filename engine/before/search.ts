import { Board } from '../board.ts'
import { Game } from '../game.ts'
import { isSelfAtari } from '../ladder.ts'
import { BLACK, EMPTY, LARGEST_BOARD, PASS, POINTS, ROW } from '../points.ts'
import { Random } from '../random.ts'
import { RULES } from '../rules.ts'
import { countArea } from '../score.ts'
import { Playout } from './playout.ts'
import { Prior } from './prior.ts'
import { Tree } from './tree.ts'
import type { Settings, Weights } from './weights.ts'

const TREE_SIZE = 1 << 18

/** So many of the likeliest moves are looked at below the first one. */
const MOST_MOVES = 40

/** A point is held for good when one side has it in this share of playouts more than the other. */
const SETTLED = 0.75

/** Looks for the best move of one position: `start` with it, then call `playOnce` until you have enough. */
export class Search {
  readonly tree = new Tree(TREE_SIZE)
  playouts = 0
  colour = BLACK
  /** How often black more than white held a point at the end of a playout. */
  readonly ownership = new Int32Array(POINTS)
  private game = new Game(LARGEST_BOARD, 0, RULES.chinese!)
  private komi = 0
  private curiosity = 0
  private readonly board = new Board(LARGEST_BOARD)
  private readonly random = new Random(1)
  private readonly playout: Playout
  private readonly prior: Prior
  private readonly settings: Settings
  private readonly owners = new Int8Array(POINTS)
  private readonly path = new Int32Array(4 * POINTS)

  constructor(weights: Weights) {
    this.playout = new Playout(this.board, this.random, weights.playout)
    this.prior = new Prior(weights.prior, weights.settings.insight)
    this.settings = weights.settings
  }

  start(game: Game, colour: number, seed: number): void {
    const { komi, rules, extraBlackStones } = game
    this.game = game
    this.colour = colour
    // Counting territory and prisoners gives the area less the stones that one side has played more than the other.
    this.komi = komi + (rules.counts === 'territory' ? extraBlackStones + (colour === BLACK ? 0.5 : -0.5) : 0)
    const isOpening = game.moves.length < game.size ** 2 / 9
    this.curiosity = isOpening ? this.settings.openingCuriosity : this.settings.curiosity
    this.random.restart(seed)
    this.playouts = 0
    this.ownership.fill(0)
    this.tree.clear()
    this.tree.add(game.lastMove?.point ?? PASS, 1)
    this.board.copyFrom(game.board)
    this.expand(0, colour, game.moves.at(-2)?.point ?? PASS)
  }

  /** The share of playouts that the player to move has won, and his lead in points. */
  get winShare(): number {
    return 1 - this.tree.wins[0]! / this.playouts
  }

  get lead(): number {
    return -this.tree.scores[0]! / this.playouts
  }

  playOnce(): void {
    const { board, tree, path, playout } = this
    board.copyFrom(this.game.board)
    playout.first.fill(0)
    let node = 0
    let depth = 0
    let colour = this.colour
    path[0] = 0
    let before = this.game.moves.at(-2)?.point ?? PASS
    while (tree.childCount[node]! > 0) {
      before = tree.move[node]!
      node = this.select(node)
      path[++depth] = node
      const move = tree.move[node]!
      if (move === PASS) board.pass()
      else {
        board.play(move, colour)
        if (playout.first[move] === 0) playout.first[move] = colour
      }
      colour = 3 - colour
      if (move === PASS && before === PASS && depth > 1) break
      const isNew = tree.childCount[node] === 0
      if (isNew && tree.visits[node]! >= this.settings.visitsToExpand) this.expand(node, colour, before)
    }
    playout.run(colour, tree.move[node]!, before)
    const score = countArea(board, this.owners) - this.komi
    for (let point = 0; point < POINTS; point++) this.ownership[point]! += this.owners[point]!
    this.learn(depth, score)
    this.playouts++
  }

  /** Whether no move can change who holds what: every point is held for good, or nobody may touch it. */
  isSettled(): boolean {
    const { board, colour, ownership, playouts } = this
    board.copyFrom(this.game.board)
    for (let row = 1; row <= board.size; row++) {
      for (let point = row * ROW + 1; point <= row * ROW + board.size; point++) {
        if (Math.abs(ownership[point]!) >= SETTLED * playouts) continue
        if (board.stones[point] !== EMPTY || !isSelfAtari(board, point, colour)) return false
      }
    }
    return true
  }

  private expand(node: number, colour: number, before: number): void {
    const { board, tree, prior, game } = this
    prior.look(board, colour, tree.move[node]!, before)
    const moves =
      node === 0 ? prior.moves.filter((point) => !game.refusal(point, colour)) : prior.moves.slice(0, MOST_MOVES)
    if (tree.length + moves.length + 1 > tree.capacity) return
    tree.firstChild[node] = tree.length
    tree.childCount[node] = moves.length + 1
    for (const point of moves) tree.add(point, prior.chances[point]!)
    tree.add(PASS, 0.001)
  }

  /** The child to look at next. The likeliest moves come first, the others one by one as the node is visited more. */
  private select(node: number): number {
    const { tree } = this
    const { doubt, laterMoves, width, widening } = this.settings
    const visitsHere = tree.visits[node]!
    const first = tree.firstChild[node]!
    const end = first + Math.min(tree.childCount[node]!, Math.floor(width + widening * Math.sqrt(visitsHere)))
    const curiosityHere = this.curiosity * Math.sqrt(visitsHere + 1)
    // The node's own results are those of the other player.
    const untried = (visitsHere > 0 ? 1 - tree.wins[node]! / visitsHere : 0.5) - doubt
    let best = first
    let bestValue = Number.NEGATIVE_INFINITY
    for (let child = first; child < end; child++) {
      const visits = tree.visits[child]!
      const later = tree.laterVisits[child]!
      let value = visits > 0 ? tree.wins[child]! / visits : untried
      if (later > 0) {
        const trust = later / (later + visits + (later * visits) / laterMoves + 3)
        value += trust * (tree.laterWins[child]! / later - value)
      }
      value += (curiosityHere * tree.chance[child]!) / (1 + visits)
      if (value > bestValue) {
        bestValue = value
        best = child
      }
    }
    return best
  }

  private learn(depth: number, score: number): void {
    const { tree, path } = this
    const { first } = this.playout
    const blackWins = score > 0 ? 1 : score < 0 ? 0 : 0.5
    let colour = 3 - this.colour
    for (let i = 0; i <= depth; i++) {
      const node = path[i]!
      const black = colour === BLACK
      tree.visits[node]!++
      tree.wins[node]! += black ? blackWins : 1 - blackWins
      tree.scores[node]! += black ? score : -score
      colour = 3 - colour
      const result = black ? 1 - blackWins : blackWins
      const start = tree.firstChild[node]!
      const end = start + tree.childCount[node]!
      for (let child = start; child < end; child++) {
        if (first[tree.move[child]!] !== colour) continue
        tree.laterVisits[child]!++
        tree.laterWins[child]! += result
      }
    }
  }
}
