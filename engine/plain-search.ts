import { Board } from './board.ts'
import type { Game } from './game.ts'
import { BLACK, PASS } from './points.ts'
import type { Random } from './random.ts'
import { countArea } from './score.ts'
import { EYES } from './surroundings.ts'
import { Tree } from './tree.ts'

const CURIOSITY = 0.4
const VISITS_TO_EXPAND = 4

/** The textbook's tree search with random playouts that only spare their own eyes: what the engine is measured against. */
export class PlainSearch {
  private readonly tree = new Tree(1 << 17)
  private readonly board: Board
  private readonly owners: Int8Array
  private readonly path: number[] = []

  constructor(
    private readonly game: Game,
    private readonly colour: number,
    private readonly random: Random,
  ) {
    this.board = new Board(game.size)
    this.owners = new Int8Array(this.board.stones.length)
    this.tree.add(PASS, 1)
    this.board.copyFrom(game.board)
    this.expand(0, colour)
  }

  get best(): number {
    return this.tree.move[this.tree.ranked(0)[0]!]!
  }

  playOnce(): void {
    const { board, tree, path } = this
    board.copyFrom(this.game.board)
    let node = 0
    let colour = this.colour
    path.length = 0
    path.push(node)
    while (tree.childCount[node]! > 0) {
      node = this.select(node)
      path.push(node)
      this.play(tree.move[node]!, colour)
      colour = 3 - colour
      if (tree.childCount[node] === 0 && tree.visits[node]! >= VISITS_TO_EXPAND) this.expand(node, colour)
    }
    for (let left = 3 * board.size ** 2, passes = 0; left > 0 && passes < 2; left--) {
      const point = this.randomMove(colour)
      passes = point === PASS ? passes + 1 : 0
      this.play(point, colour)
      colour = 3 - colour
    }
    const blackWins = countArea(board, this.owners) > this.game.komi
    path.forEach((visited, depth) => {
      tree.visits[visited]!++
      const byBlack = (this.colour === BLACK) === (depth % 2 === 1)
      if (byBlack === blackWins) tree.wins[visited]!++
    })
  }

  private select(node: number): number {
    const { tree } = this
    const first = tree.firstChild[node]!
    const logarithm = Math.log(tree.visits[node]! + 1)
    let best = first
    let bestValue = -1
    for (let child = first; child < first + tree.childCount[node]!; child++) {
      const visits = tree.visits[child]!
      if (visits === 0) return child
      const value = tree.wins[child]! / visits + CURIOSITY * Math.sqrt(logarithm / visits)
      if (value > bestValue) {
        bestValue = value
        best = child
      }
    }
    return best
  }

  private expand(node: number, colour: number): void {
    const { board, tree, game } = this
    tree.firstChild[node] = tree.length
    const start = this.random.below(board.emptyCount)
    for (let i = 0; i < board.emptyCount; i++) {
      const point = board.empty[(start + i) % board.emptyCount]!
      if (this.mayPlay(point, colour) && !(node === 0 && game.refusal(point, colour))) tree.add(point, 0)
    }
    if (tree.length === tree.firstChild[node]) tree.add(PASS, 0)
    tree.childCount[node] = tree.length - tree.firstChild[node]!
  }

  private randomMove(colour: number): number {
    const { empty, emptyCount } = this.board
    const start = this.random.below(emptyCount)
    for (let i = 0; i < emptyCount; i++) {
      const point = empty[(start + i) % emptyCount]!
      if (this.mayPlay(point, colour)) return point
    }
    return PASS
  }

  private mayPlay(point: number, colour: number): boolean {
    return !(EYES[this.board.around[point]!]! & colour) && this.board.isLegal(point, colour)
  }

  private play(point: number, colour: number): void {
    if (point === PASS) this.board.pass()
    else this.board.play(point, colour)
  }
}
