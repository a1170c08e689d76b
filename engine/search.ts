import { Board } from './board.ts'
import type { Game } from './game.ts'
import { countArea, Playout } from './playout.ts'
import { BLACK, PASS, POINTS } from './points.ts'
import { Random } from './random.ts'
import { EYES } from './surroundings.ts'
import { Tree } from './tree.ts'

const TREE_SIZE = 1 << 20
const EXPAND_AFTER = 4

/** Looks for the best move of one position. Call `playOnce` until you have enough. */
export class Search {
  readonly tree = new Tree(TREE_SIZE)
  playouts = 0
  /** How often black less white held a point at the end of a playout. */
  readonly ownership = new Int32Array(POINTS)
  private readonly board: Board
  private readonly playout: Playout
  private readonly owner = new Int8Array(POINTS)
  private readonly path = new Int32Array(4 * POINTS)
  private readonly komi: number

  constructor(
    private readonly game: Game,
    readonly colour: number,
    seed: number,
  ) {
    const { komi, rules, extraBlackStones } = game
    this.board = new Board(game.size)
    this.playout = new Playout(this.board, new Random(seed))
    // Counting territory and prisoners gives the area less the stones that one side has played more than the other.
    this.komi = komi + (rules.counts === 'territory' ? extraBlackStones + (colour === BLACK ? 0.5 : -0.5) : 0)
    this.tree.add(game.lastMove?.point ?? PASS)
    this.board.copyFrom(game.board)
    this.expand(0, colour)
  }

  playOnce(): void {
    const { board, tree, path, playout } = this
    board.copyFrom(this.game.board)
    playout.first.fill(0)
    let node = 0
    let depth = 0
    let colour = this.colour
    path[0] = 0
    while (tree.childCount[node]! > 0) {
      node = this.select(node)
      path[++depth] = node
      const move = tree.move[node]!
      if (move === PASS) board.pass()
      else {
        if (!board.isLegal(move, colour)) throw new Error('The tree holds an illegal move')
        board.play(move, colour)
        if (playout.first[move] === 0) playout.first[move] = colour
      }
      colour = 3 - colour
      if (move === PASS && tree.move[path[depth - 1]!] === PASS && depth > 1) break
      if (tree.childCount[node] === 0 && tree.visits[node]! >= EXPAND_AFTER) this.expand(node, colour)
    }
    playout.run(colour, tree.move[node]!)
    const score = countArea(board, this.owner) - this.komi
    for (let point = 0; point < POINTS; point++) this.ownership[point]! += this.owner[point]!
    this.learn(depth, score)
    this.playouts++
  }

  private expand(node: number, colour: number): void {
    const { board, tree } = this
    if (tree.length + board.emptyCount + 1 > tree.capacity) return
    const first = tree.length
    for (let i = 0; i < board.emptyCount; i++) {
      const point = board.empty[i]!
      if (EYES[board.around[point]!]! & colour || !board.isLegal(point, colour)) continue
      if (node === 0 && this.game.refusal(point, colour)) continue
      tree.add(point)
    }
    tree.add(PASS)
    tree.firstChild[node] = first
    tree.childCount[node] = tree.length - first
  }

  private select(node: number): number {
    const { tree } = this
    const first = tree.firstChild[node]!
    const end = first + tree.childCount[node]!
    let best = first
    let bestValue = -1
    for (let child = first; child < end; child++) {
      const visits = tree.visits[child]!
      const later = tree.laterVisits[child]!
      const value = visits > 0 ? tree.wins[child]! / visits : 0.5
      const laterValue = later > 0 ? tree.laterWins[child]! / later : 1
      const trust = later / (later + visits + (later * visits) / 500 + 1)
      const total = trust * laterValue + (1 - trust) * value - (tree.move[child] === PASS ? 0.1 : 0)
      if (total > bestValue) {
        bestValue = total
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
