import { lookAt } from '#core/engine/judge-game.ts'
import { isMistake, judgeMove } from '#core/engine/judged-move.ts'
import { ownEngineTable } from '#core/engine/own-engine.ts'
import { leadFor } from '#core/engine/review-formulas.ts'
import { groupFrom } from '#core/go/board-groups.ts'
import type { LocalGame } from '#core/go/local-game.ts'
import { type BoardPoint, numberedPoint, opponentOf, type StoneColor } from '#core/go/stone.ts'
import type { Engine } from '#engine/engine.ts'
import type { Claim as SaidClaim } from '#features/coach/speech/remark.ts'
import { loadEngine } from './board.ts'
import type { HeardRemark } from './listen.ts'

/** Much longer than the coaches look themselves. */
const visits = 800

/** What a remark says of the game beyond what anybody can see; "caught" is said of the coach's own stones. */
type Claim = SaidClaim | 'caught'

/** By the beginning of the remark's name; the first that fits counts. What is not here is a saying, or plain to see. */
const claims: readonly (readonly [names: RegExp, claims: readonly Claim[]])[] = [
  [/^(low_liberties|atari_self|threat|standing_danger|atari_run|ladder_broken|you_left_in_atari)/, ['danger']],
  [/^(eye_taken|cut)/, ['unsettled']],
  [/^(atari_lost|connect_and_die|ladder|net|you_ran_in_vain)/, ['lost']],
  [/^(you_atari_ran|you_filled|you_first_line|you_empty)/, ['blame']],
  [/^you_(missed|left|self|ladder_broken|ko)/, []],
  [/^you_(caught|ladder|net|connect_and_die)/, ['praise', 'caught']],
  [/^(capture|atari_opponent|you_)/, ['praise']],
  [/^endgame_start/, ['calm']],
]

const claimsOf = ({ key, rule = key }: HeardRemark) => claims.find(([names]) => names.test(rule))?.[1] ?? []

/** Enough to tell which moves deserve the long look. */
const glance = 20
const mostCompared = 5

/** From 1, safe, to -1, lost: for stones that surely stay, and surely don't. */
const safe = 0.6
/** A move that loses less was as good as any. */
const nothing = 0.5
/** Who can pass for so little has only the endgame to play. */
const endgamePoints = 10

/** Looks long at what a coach has said, and tells which of it is not true. */
export class TruthTeller {
  private readonly table = ownEngineTable()

  private constructor(private readonly engine: Engine) {}

  static async load() {
    return new TruthTeller(await loadEngine(7))
  }

  async findUntrue(game: LocalGame, remark: HeardRemark): Promise<readonly Claim[]> {
    const untrue: Claim[] = []
    for (const claim of claimsOf(remark)) if (!(await this.holds(claim, game, remark.stones))) untrue.push(claim)
    return untrue
  }

  /** How many points the player loses with each of these moves against the best one. */
  async findLosses(
    { record, board, toPlay }: LocalGame,
    moves: readonly (BoardPoint | undefined)[],
  ): Promise<readonly number[]> {
    /** Only where the game is even does the engine mind every point. */
    const leadAfter = async (point: BoardPoint | undefined, visits: number, leadBlack: number) => {
      const after = [...record.moves, { color: toPlay, point }]
      const even = { ...record, komi: record.komi + leadBlack, moves: after }
      const { scoreLeadBlack } = (await lookAt(this.table, even, after.length, visits))!
      return leadFor(toPlay, scoreLeadBlack! + leadBlack)
    }
    const now = (await lookAt(this.table, record, record.moves.length, visits))!.scoreLeadBlack!
    const seen: { readonly point: BoardPoint; readonly lead: number }[] = []
    for (let number = 0; number < board.size ** 2; number++) {
      const point = numberedPoint(number, board.size)
      if (board.checkMoveLegality(point.column, point.row, toPlay)) continue
      seen.push({ point, lead: await leadAfter(point, glance, now) })
    }
    const [first, ...others] = seen.sort((a, b) => b.lead - a.lead).slice(0, mostCompared)
    const leadBlack = first ? leadFor(toPlay, first.lead) : now
    const leads: number[] = []
    for (const point of moves) leads.push(await leadAfter(point, visits, leadBlack))
    let best = Math.max(...leads)
    for (const { point } of first ? [first, ...others] : []) {
      best = Math.max(best, await leadAfter(point, visits, leadBlack))
    }
    return leads.map((lead) => best - lead)
  }

  private async holds(claim: Claim, game: LocalGame, stones: readonly BoardPoint[]): Promise<boolean> {
    const { toPlay: player } = game
    switch (claim) {
      case 'praise':
        return !isMistake(await this.judgeLastMove(game))
      case 'blame':
        return (await this.judgeLastMove(game)).scoreLoss! >= nothing
      case 'danger':
        return (await this.isLostByPass(game, stones)) && (await this.bestFate(game, stones)) > -safe
      case 'unsettled':
        return this.isLostByPass(game, stones)
      case 'lost':
        return (await this.bestFate(game, stones)) < safe
      case 'caught':
        return (await this.fateOf(game, stones, opponentOf(player))) < safe
      case 'calm': {
        const { record } = game
        const passed = { ...record, moves: [...record.moves, { color: player }] }
        const [now, after] = [
          await lookAt(this.table, record, record.moves.length, visits),
          await lookAt(this.table, passed, passed.moves.length, visits),
        ]
        return leadFor(player, now!.scoreLeadBlack! - after!.scoreLeadBlack!) < endgamePoints
      }
    }
  }

  /** The player's, which the coach has answered. */
  private async judgeLastMove({ record }: LocalGame) {
    const moveNumber = record.moves.length - 1
    const before = await lookAt(this.table, record, moveNumber - 1, visits)
    const after = await lookAt(this.table, record, moveNumber, visits)
    return judgeMove(record.size, moveNumber, record.moves[moveNumber - 1]!, before!, after!)
  }

  private async isLostByPass(game: LocalGame, stones: readonly BoardPoint[]): Promise<boolean> {
    const { board, toPlay } = game
    // What is in atari can be taken, also where its place is won back.
    if (stones.some((stone) => groupFrom(board, stone, toPlay).liberties.length === 1)) return true
    return (await this.fateOf(game, stones, game.toPlay, [undefined])) < safe
  }

  /** How the stones of the side to move stand after the move that helps them most. */
  private async bestFate(game: LocalGame, stones: readonly BoardPoint[]): Promise<number> {
    const { board, toPlay } = game
    let best = await this.fateOf(game, stones, toPlay)
    for (const point of helpersFor(game, stones)) {
      if (best > safe) break
      if (board.checkMoveLegality(point.column, point.row, toPlay)) continue
      best = Math.max(best, await this.fateOf(game, stones, toPlay, [point]))
    }
    return best
  }

  /** Whose the worst of the stones are in the end, from 1, their owner's, to -1. The moves are played first. */
  private async fateOf(
    { record, toPlay, settings: { size, komi } }: LocalGame,
    stones: readonly BoardPoint[],
    owner: StoneColor,
    moves: readonly (BoardPoint | undefined)[] = [],
  ): Promise<number> {
    const { engine } = this
    const codeOf = (color: StoneColor) => (color === 'black' ? 1 : 2)
    engine.reset(size, komi, 'chinese')
    for (const { color, point } of record.moves) engine.play(codeOf(color), point?.column ?? -1, point?.row ?? -1)
    let side = toPlay
    for (const point of moves) {
      engine.play(codeOf(side), point?.column ?? -1, point?.row ?? -1)
      side = opponentOf(side)
    }
    const { ownership } = await engine.estimate(codeOf(side), { visits, seconds: 0 })
    return Math.min(...stones.map(({ column, row }) => leadFor(owner, ownership[row * size + column]!)))
  }
}

/** The free points within two steps of the stones, the closest first. */
function helpersFor({ board }: LocalGame, stones: readonly BoardPoint[]): readonly BoardPoint[] {
  const distanceTo = ({ column, row }: BoardPoint) =>
    Math.min(...stones.map((stone) => Math.abs(stone.column - column) + Math.abs(stone.row - row)))
  return Array.from({ length: board.size ** 2 }, (_, index) => ({
    column: index % board.size,
    row: Math.floor(index / board.size),
  }))
    .filter((point) => !board.stoneAt(point.column, point.row) && distanceTo(point) <= 2)
    .sort((a, b) => distanceTo(a) - distanceTo(b))
}
