/** The nodes of a search tree, side by side in arrays. Children of one node lie next to each other. */
export class Tree {
  readonly move: Int16Array
  /** How likely the move looked before any search. */
  readonly chance: Float32Array
  readonly visits: Int32Array
  /** Sums of results, seen by the player who made the node's move. */
  readonly wins: Float64Array
  readonly scores: Float64Array
  /** The same for playouts in which that player came to the point at any later time. */
  readonly laterVisits: Int32Array
  readonly laterWins: Float64Array
  readonly firstChild: Int32Array
  readonly childCount: Int32Array
  length = 0

  constructor(readonly capacity: number) {
    this.move = new Int16Array(capacity)
    this.chance = new Float32Array(capacity)
    this.visits = new Int32Array(capacity)
    this.wins = new Float64Array(capacity)
    this.scores = new Float64Array(capacity)
    this.laterVisits = new Int32Array(capacity)
    this.laterWins = new Float64Array(capacity)
    this.firstChild = new Int32Array(capacity)
    this.childCount = new Int32Array(capacity)
  }

  clear(): void {
    this.length = 0
  }

  add(move: number, chance: number): number {
    const node = this.length++
    this.move[node] = move
    this.chance[node] = chance
    this.visits[node] = 0
    this.wins[node] = 0
    this.scores[node] = 0
    this.laterVisits[node] = 0
    this.laterWins[node] = 0
    this.childCount[node] = 0
    return node
  }

  /** The children of a node that were tried, the most visited first. */
  ranked(node: number): number[] {
    return Array.from({ length: this.childCount[node]! }, (_, index) => this.firstChild[node]! + index)
      .filter((child) => this.visits[child]! > 0)
      .sort((a, b) => this.visits[b]! - this.visits[a]!)
  }

  /** The moves that both sides looked at most, from a node on. */
  line(node: number, length: number): number[] {
    const moves: number[] = []
    for (let at: number | undefined = node; at !== undefined && moves.length < length; at = this.ranked(at)[0]) {
      moves.push(this.move[at]!)
    }
    return moves
  }
}
