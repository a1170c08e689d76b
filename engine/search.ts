import { Board } from './board.ts'
import type { Game, Move } from './game.ts'
import type { Network } from './network/network.ts'
import type { Playouts } from './playout.ts'
import { BLACK, LARGEST_BOARD, PASS, POINTS, ROW } from './points.ts'
import { EYES } from './surroundings.ts'
import { Tree } from './tree.ts'

const TREE_SIZE = 1 << 17

/** So many of the likeliest moves are looked at in each position. */
const MOST_MOVES = 40

/** The network judges a position when playouts have come to it so often: the quicker they are, the later. */
const visitsToExpand = (size: number): number => Math.round(2 + 1200 / size ** 2)

/** Fewer playouts do not tell whose a point is. */
export const FEWEST_PLAYOUTS = 100

/** How much the network's word on who wins counts beside that of the playouts. */
const TRUST = 0.3

/**
 * How much likely moves are favoured before they are tried (the constant of PUCT), and the power to which the network's
 * chances are raised. What the network says of the lead counts in proportion to what is open, up to a share. On small
 * boards playouts see to the end and may overrule it.
 */
const SMALL = { curiosity: 0.7, modesty: 0.7, trustInLead: 2, mostTrustInLead: 0.75 }
const LARGE = { curiosity: 2.2, modesty: 1, trustInLead: 6, mostTrustInLead: 1 }

/** How much worse than its position an untried move is taken to be (first-play urgency). */
const DOUBT = 0.1

/** After how many visits a move's own results count as much as those of playouts that came to it later (RAVE). */
const LATER_MOVES = 600

/** How much what playouts see of a point's owner counts beside the network's view, and how sure either can be. */
const PLAYOUT_CERTAINTY = 0.8
const SUREST = 0.99

/** A pass gets this share of all playouts at least: callers want to know what any other move gains. */
const SHARE_OF_PASS = 0.03

/** The large network knows most of 19 lines. On smaller boards a quick one is stronger, and 9 lines have their own. */
export interface NetworksBySize {
  readonly nine: Network
  readonly quick: Network
  readonly large: Network
}

/**
 * Judges a position and looks for its best move: `start` with it, then call `playOnce` until you have enough. The network
 * says which moves are likely and how the game stands, playouts what becomes of stones in danger. What was found is kept
 * while the game goes on.
 */
export class Search {
  colour = BLACK
  /** How many playouts have ended since the position came up. */
  counted = 0
  /** The same as the network sees it, summed over the positions that it was asked about. */
  private looks = 0
  private readonly seen = new Float64Array(POINTS)
  /** The sum of black's leads on the board that it expected there. */
  private leads = 0
  tree = new Tree(TREE_SIZE)
  private spareTree = new Tree(TREE_SIZE)
  /** The game that the tree belongs to. */
  private known: { readonly game: Game; readonly moves: readonly Move[]; readonly komi: number } | undefined
  /** How many more stones than the other one the player to move has played to some purpose. */
  private ahead = 0
  private visitsToExpand = 0
  private belief = LARGE
  private network: Network
  private readonly board = new Board(LARGEST_BOARD)
  private readonly path = new Int32Array(4 * POINTS)
  private readonly sensible: number[] = []

  constructor(
    private readonly networks: NetworksBySize,
    private readonly playout: Playouts,
  ) {
    this.network = networks.large
  }

  start(game: Game, colour: number): void {
    const komi = areaKomi(game, colour)
    const node = this.known?.komi === komi ? this.nodeOf(game, colour) : undefined
    this.known = { game, moves: [...game.moves], komi }
    this.belief = game.size < LARGEST_BOARD ? SMALL : LARGE
    this.network = this.networkFor(game.size)
    this.colour = colour
    this.ahead = game.stonesAhead(colour)
    if (node === 0) return
    this.visitsToExpand = visitsToExpand(game.size)
    this.playout.held.fill(0)
    this.counted = 0
    this.seen.fill(0)
    this.leads = 0
    this.looks = 0
    if (node !== undefined && this.tree.childCount[node]! > 0) {
      this.spareTree.growFrom(this.tree, node, (move) => !game.refusal(move, colour))
      ;[this.tree, this.spareTree] = [this.spareTree, this.tree]
      this.look(game.board, colour, 0)
      const first = this.tree.firstChild[0]!
      const moves = this.tree.move.subarray(first, first + this.tree.childCount[0]!)
      this.tree.chance.set(this.chancesOf(moves), first)
      return
    }
    this.tree.clear()
    this.tree.add(game.lastMove?.point ?? PASS, 1)
    this.path[0] = 0
    this.board.copyFrom(game.board)
    this.expand(0, colour)
  }

  private networkFor(size: number): Network {
    const { nine, quick, large } = this.networks
    return size === 9 ? nine : size < LARGEST_BOARD ? quick : large
  }

  /** What white gets on top of the area that he holds. */
  get komi(): number {
    return this.known!.komi
  }

  get playouts(): number {
    return this.tree.visits[0]!
  }

  /** The chance of the player to move to win. */
  get winShare(): number {
    return 1 - this.valueOf(0)
  }

  /** Whose each point will be, from 1 (black's) to -1: playouts know what is settled, the network what is likely. */
  listOwners(): Float32Array {
    const { size } = this.known!.game
    const owners = new Float32Array(POINTS)
    for (let row = 1; row <= size; row++) {
      for (let point = row * ROW + 1; point <= row * ROW + size; point++) owners[point] = this.ownerOf(point)
    }
    return owners
  }

  /** The share of the board that is still anybody's. */
  get open(): number {
    const area = this.known!.game.size ** 2
    return 1 - this.listOwners().reduce((sum, owner) => sum + Math.abs(owner), 0) / area
  }

  private ownerOf(point: number): number {
    const seen = this.seen[point]! / this.looks
    const held = this.counted === 0 ? 0 : this.playout.held[point]! / this.counted
    return Math.tanh(certainty(seen) + PLAYOUT_CERTAINTY * certainty(held))
  }

  /** The moves that were looked at, the likeliest first. */
  get moves(): Int16Array {
    const first = this.tree.firstChild[0]!
    return this.tree.move.subarray(first, this.passNode + 1)
  }

  /** How likely a strong player would pass. */
  get passing(): number {
    return this.tree.chance[this.passNode]!
  }

  /** A pass comes after all other moves. */
  private get passNode(): number {
    return this.tree.firstChild[0]! + this.tree.childCount[0]! - 1
  }

  /**
   * The lead in points of the player to move. Late in a game it is the sum of the owners; while much is open, the network's
   * own word on it counts as well.
   */
  get lead(): number {
    const lead = this.weighLead(this.listOwners(), this.leads / this.looks) - this.known!.komi
    return this.colour === BLACK ? lead : -lead
  }

  private weighLead(owners: Float32Array, said: number): number {
    const { trustInLead, mostTrustInLead } = this.belief
    const area = this.known!.game.size ** 2
    let owned = 0
    let certain = 0
    for (const owner of owners) {
      owned += owner
      certain += Math.abs(owner)
    }
    const trust = Math.min(mostTrustInLead, (trustInLead * (area - certain)) / area)
    return owned + trust * (said - owned)
  }

  /** What his lead comes to after one of the moves that were tried. */
  leadAfter(child: number): number {
    const { visits, scores } = this.tree
    return this.lead + scores[child]! / visits[child]! + scores[0]! / visits[0]!
  }

  playOnce(): void {
    const { board, tree, path, playout } = this
    const { game, komi } = this.known!
    board.copyFrom(game.board)
    playout.first.fill(0)
    let node = 0
    let depth = 0
    path[0] = 0
    let colour = this.colour
    let before = game.moves.at(-2)?.point ?? PASS
    let lead = tree.lead[0]!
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
      const isDue = tree.visits[node]! >= this.visitsToExpand || node === this.passNode
      if (tree.childCount[node] === 0 && isDue) this.expand(depth, colour)
      if (tree.childCount[node]! > 0) lead = tree.lead[node]!
    }
    const score = playout.run(board, colour, tree.move[node]!, before) - komi + this.savedByPassing(depth)
    this.counted++
    this.learn(depth, score, lead)
  }

  /** Most tried, but no pass that people are used to while another move is about as good. */
  get bestMove(): number {
    const { tree } = this
    const [first, second] = tree.ranked(0) as [number, number?]
    if (tree.move[first] !== PASS || second === undefined) return tree.move[first]!
    const isWorse = this.counted >= FEWEST_PLAYOUTS && this.valueOf(second) < this.valueOf(first) - DOUBT
    return isWorse ? PASS : tree.move[second]!
  }

  /** So many points the player to move loses when he passes. */
  get costOfPass(): number {
    return this.leadAfter(this.tree.ranked(0)[0]!) - this.leadAfter(this.passNode)
  }

  /** Whether no other move can overtake the first one in so many more playouts. */
  isCertain(playoutsLeft: number): boolean {
    const { visits, firstChild, childCount } = this.tree
    let most = 0
    let second = 0
    for (let child = firstChild[0]!; child < firstChild[0]! + childCount[0]!; child++) {
      second = Math.max(second, Math.min(most, visits[child]!))
      most = Math.max(most, visits[child]!)
    }
    return most - second > playoutsLeft
  }

  /** Where the tree has the position that a game has come to, if it is the same game. */
  private nodeOf(game: Game, colour: number): number | undefined {
    const { known, tree } = this
    if (!known || known.game !== game || known.moves.length > game.moves.length) return undefined
    const isOther = ({ point, colour }: Move, index: number) =>
      point !== game.moves[index]!.point || colour !== game.moves[index]!.colour
    if (known.moves.some(isOther)) return undefined
    let toMove = this.colour
    let node = 0
    for (const move of game.moves.slice(known.moves.length)) {
      const next = move.colour === toMove ? tree.childWith(move.point, node) : undefined
      if (next === undefined) return undefined
      node = next
      toMove = 3 - toMove
    }
    return toMove === colour ? node : undefined
  }

  /** Asks the network about the position at the end of the path, and gives the node there its moves. */
  private expand(depth: number, colour: number): void {
    const { board, tree, network, path } = this
    const { komi } = this.known!
    const node = path[depth]!
    if (tree.length + MOST_MOVES >= tree.capacity) return
    this.look(board, colour, depth)
    const moves = this.sensibleMoves(colour, depth === 0)
    const chances = this.chancesOf(moves)
    tree.firstChild[node] = tree.length
    tree.childCount[node] = moves.length
    for (const [index, move] of moves.entries()) tree.add(move, chances[index]!)
    tree.lead[node] = this.leadSeen(colour) - komi + this.savedByPassing(depth)
    const chance = network.winChance(colour === BLACK ? -komi : komi)
    for (let i = depth, mine = false; i >= 0; i--, mine = !mine) {
      tree.judgements[path[i]!]!++
      tree.judgedWins[path[i]!]! += mine ? chance : 1 - chance
    }
  }

  /** Black's lead on the board that the network has just looked at. */
  private leadSeen(colour: number): number {
    const lead = this.weighLead(this.network.owners, this.network.lead)
    return colour === BLACK ? lead : -lead
  }

  /** What counts by territory takes a point from whoever plays a stone where nothing is left: black's gain on the way. */
  private savedByPassing(depth: number): number {
    const { tree, path } = this
    if (this.known!.game.rules.counts !== 'territory') return 0
    let saved = 0
    let sign = this.colour === BLACK ? 1 : -1
    for (let i = 1; i <= depth; i++, sign = -sign) if (tree.move[path[i]!] === PASS) saved += sign
    return saved
  }

  /** How likely the network finds each of these moves. */
  private chancesOf(moves: ArrayLike<number>): Float64Array {
    const appeal = Float64Array.from(moves, (move) => this.network.appeal[move]!)
    const most = Math.max(...appeal)
    const weights = appeal.map((value) => Math.exp(this.belief.modesty * (value - most)))
    const sum = weights.reduce((total, weight) => total + weight, 0)
    return weights.map((weight) => weight / sum)
  }

  /** All depends on how the position itself is seen, so that one is worth a closer look. */
  private look(board: Board, colour: number, depth: number): void {
    const { network, seen } = this
    const last = this.lastMoves(depth)
    if (depth === 0) network.lookFromAllSides(board, colour, last, this.ahead)
    else network.look(board, colour, last, this.aheadAt(depth))
    // What would come of a pass is looked at for its own sake.
    if (depth > 0 && this.path[1] === this.passNode) return
    for (let point = 0; point < POINTS; point++) {
      seen[point]! += colour === BLACK ? network.owners[point]! : -network.owners[point]!
    }
    this.leads += colour === BLACK ? network.lead : -network.lead
    this.looks++
  }

  /** The most likely moves, the likeliest first, and a pass. */
  private sensibleMoves(colour: number, isRoot: boolean): readonly number[] {
    const { board, network, sensible: moves } = this
    moves.length = 0
    for (let i = 0; i < board.emptyCount; i++) {
      const point = board.empty[i]!
      if (EYES[board.around[point]!]! & colour || !board.isLegal(point, colour)) continue
      if (!isRoot || !this.known!.game.refusal(point, colour)) moves.push(point)
    }
    moves.sort((a, b) => network.appeal[b]! - network.appeal[a]!)
    moves.length = Math.min(moves.length, MOST_MOVES)
    moves.push(PASS)
    return moves
  }

  /** The last three moves before the position at the end of the path, the latest first. */
  private lastMoves(depth: number): number[] {
    const { tree, path } = this
    const inTree = Array.from({ length: Math.min(depth, 3) }, (_, index) => tree.move[path[depth - index]!]!)
    return [...inTree, ...this.known!.game.lastPoints(3)].slice(0, 3)
  }

  /** What `ahead` is for the player to move at the end of the path. */
  private aheadAt(depth: number): number {
    const { tree, path } = this
    let ahead = this.ahead
    for (let i = 1; i <= depth; i++) ahead = (tree.move[path[i]!] === PASS ? 0 : -1) - ahead
    return ahead
  }

  /** The child to look at next: good so far, or likely and not much tried. */
  private select(node: number): number {
    const { tree } = this
    if (node === 0 && tree.visits[this.passNode]! < SHARE_OF_PASS * tree.visits[0]!) return this.passNode
    const first = tree.firstChild[node]!
    const end = first + tree.childCount[node]!
    const curiosityHere = this.belief.curiosity * Math.sqrt(tree.visits[node]! + 1)
    // The node's own results are those of the other player.
    const untried = 1 - this.valueOf(node) - DOUBT
    let best = first
    let bestValue = Number.NEGATIVE_INFINITY
    for (let child = first; child < end; child++) {
      const visits = tree.visits[child]!
      const later = tree.laterVisits[child]!
      let value = visits > 0 ? this.valueOf(child) : untried
      if (later > 0) {
        const trust = later / (later + visits + (later * visits) / LATER_MOVES + 3)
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

  /** What a node is worth to the player who made its move, from 0 to 1: by playouts and, where it was asked, the network. */
  valueOf(node: number): number {
    const { tree } = this
    const visits = tree.visits[node]!
    const judged = tree.judgements[node]!
    if (visits === 0) return judged > 0 ? tree.judgedWins[node]! / judged : 0.5
    const played = tree.wins[node]! / visits
    return judged > 0 ? played + TRUST * (tree.judgedWins[node]! / judged - played) : played
  }

  private learn(depth: number, score: number, lead: number): void {
    const { tree, path } = this
    const { first } = this.playout
    const blackWins = score > 0 ? 1 : score < 0 ? 0 : 0.5
    let colour = 3 - this.colour
    for (let i = 0; i <= depth; i++) {
      const node = path[i]!
      const black = colour === BLACK
      tree.visits[node]!++
      tree.wins[node]! += black ? blackWins : 1 - blackWins
      tree.scores[node]! += black ? lead : -lead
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

/** A share on the scale of logits, on which what several witnesses say adds up. */
const certainty = (share: number): number => Math.atanh(Math.max(-SUREST, Math.min(share, SUREST)))

/** Counting territory and prisoners gives the area less the stones that one side has played more than the other. */
function areaKomi({ komi, rules, extraBlackStones }: Game, colour: number): number {
  return komi + (rules.counts === 'territory' ? extraBlackStones + (colour === BLACK ? 0.5 : -0.5) : 0)
}
