/** The nodes of a search tree, side by side in arrays. Children of one node lie next to each other. */
export class Tree {
  readonly move: Int16Array
  /** How likely the move looked before any search (its prior). */
  readonly chance: Float32Array
  readonly visits: Int32Array
  /** Sums of results, seen by the player who made the node's move: playouts won, and the lead in points. */
  readonly wins: Float64Array
  readonly scores: Float64Array
  /** How often the network judged a position from the node on, and the sum of the chances that it gave. */
  readonly judgements: Int32Array
  readonly judgedWins: Float64Array
  /** Black's lead as the network sees it, where it has been asked. */
  readonly lead: Float32Array
  /** Results of playouts in which that player came to the point at any later time (RAVE). */
  readonly laterVisits: Int32Array
  readonly laterWins: Float64Array
  readonly firstChild: Int32Array
  readonly childCount: Int32Array
  length = 0
  private readonly origins: Int32Array

  constructor(readonly capacity: number) {
    this.move = new Int16Array(capacity)
    this.chance = new Float32Array(capacity)
    this.visits = new Int32Array(capacity)
    this.wins = new Float64Array(capacity)
    this.scores = new Float64Array(capacity)
    this.judgements = new Int32Array(capacity)
    this.judgedWins = new Float64Array(capacity)
    this.lead = new Float32Array(capacity)
    this.laterVisits = new Int32Array(capacity)
    this.laterWins = new Float64Array(capacity)
    this.firstChild = new Int32Array(capacity)
    this.childCount = new Int32Array(capacity)
    this.origins = new Int32Array(capacity)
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
    this.judgements[node] = 0
    this.judgedWins[node] = 0
    this.laterVisits[node] = 0
    this.laterWins[node] = 0
    this.childCount[node] = 0
    return node
  }

  childWith(move: number, node: number): number | undefined {
    const first = this.firstChild[node]!
    for (let child = first; child < first + this.childCount[node]!; child++) if (this.move[child] === move) return child
    return undefined
  }

  /** Takes over what another tree knows from one of its nodes on, except for first moves that are not allowed. */
  growFrom(other: Tree, root: number, isAllowed: (move: number) => boolean): void {
    const { origins } = this
    this.clear()
    this.copy(other, root)
    for (let node = 0; node < this.length; node++) {
      const first = other.firstChild[origins[node]!]!
      const end = first + other.childCount[origins[node]!]!
      this.firstChild[node] = this.length
      for (let child = first; child < end; child++) {
        if (node > 0 || isAllowed(other.move[child]!)) this.copy(other, child)
      }
      this.childCount[node] = this.length - this.firstChild[node]!
    }
  }

  private copy(other: Tree, from: number): void {
    const node = this.add(other.move[from]!, other.chance[from]!)
    this.origins[node] = from
    this.visits[node] = other.visits[from]!
    this.wins[node] = other.wins[from]!
    this.scores[node] = other.scores[from]!
    this.judgements[node] = other.judgements[from]!
    this.judgedWins[node] = other.judgedWins[from]!
    this.lead[node] = other.lead[from]!
    this.laterVisits[node] = other.laterVisits[from]!
    this.laterWins[node] = other.laterWins[from]!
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
