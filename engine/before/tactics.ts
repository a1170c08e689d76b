import type { Board } from '../board.ts'
import { isSelfAtari, LadderReader } from '../ladder.ts'
import { EMPTY, POINTS, ROW, STEPS } from '../points.ts'

/** What a move does to chains that are short of liberties. The order is that of the weights. */
export const TACTICS = [
  'take one stone that could get away',
  'take two stones that could get away',
  'take many stones that could get away',
  'take what is lost anyway',
  'save one stone',
  'save two stones',
  'save many stones',
  'catch one stone',
  'catch more stones',
  'keep one stone from being caught',
  'keep more stones from being caught',
  'give atari',
  'run in vain',
  'put oneself in atari',
] as const

const [TAKE, TAKE_LOST, SAVE, CATCH, KEEP, ATARI, VAIN, SELF_ATARI] = [0, 3, 4, 7, 9, 11, 12, 13]

const USEFUL = (1 << ATARI) - 1

/** Finds what moves do to chains in danger, by reading ladders. */
export class Tactics {
  /** For each point, one bit for each of TACTICS. */
  readonly flags = new Int32Array(POINTS)
  private readonly reader = new LadderReader()

  /** Whether a move does nothing but lengthen a chain that is lost. */
  isVain(point: number): boolean {
    const flags = this.flags[point]!
    return (flags & (1 << VAIN)) !== 0 && (flags & USEFUL) === 0
  }

  look(board: Board, colour: number): void {
    const { flags } = this
    flags.fill(0)
    for (let y = 1; y <= board.size; y++) {
      for (let point = y * ROW + 1; point <= y * ROW + board.size; point++) {
        const stone = board.stones[point]!
        if (stone === EMPTY) {
          if (isSelfAtari(board, point, colour)) flags[point]! |= 1 << SELF_ATARI
        } else if (board.chain[point] === point && board.liberties[point]! <= 8) {
          if (stone === colour) this.lookAfter(board, point)
          else this.attack(board, point)
        }
      }
    }
  }

  private attack(board: Board, stone: number): void {
    const { flags, reader } = this
    const size = board.chainSize[board.chain[stone]!]!
    if (board.inAtari(stone)) {
      const liberty = board.lastLiberty(stone)
      flags[liberty]! |= 1 << (reader.saves(board, stone, liberty) ? TAKE + Math.min(size, 3) - 1 : TAKE_LOST)
      return
    }
    if (board.countLiberties(stone, 3) !== 2) return
    const liberties = [board.found[0]!, board.found[1]!]
    for (const liberty of liberties) {
      flags[liberty]! |= 1 << (reader.catches(board, stone, liberty) ? CATCH + Math.min(size, 2) - 1 : ATARI)
    }
  }

  private lookAfter(board: Board, stone: number): void {
    const { flags, reader } = this
    const size = board.chainSize[board.chain[stone]!]!
    if (board.inAtari(stone)) {
      const liberty = board.lastLiberty(stone)
      const save = 1 << (SAVE + Math.min(size, 3) - 1)
      flags[liberty]! |= reader.saves(board, stone, liberty) ? save : 1 << VAIN
      for (const point of this.takesNextTo(board, stone)) {
        if (point !== liberty && reader.saves(board, stone, point)) flags[point]! |= save
      }
      return
    }
    if (board.countLiberties(stone, 3) !== 2) return
    const points = [board.found[0]!, board.found[1]!]
    if (!reader.canCatch(board, stone)) return
    const keep = 1 << (KEEP + Math.min(size, 2) - 1)
    for (const point of [...points, ...this.takesNextTo(board, stone)]) {
      if (reader.saves(board, stone, point)) flags[point]! |= keep
    }
  }

  /** Where an enemy chain next to the given one can be taken. */
  private takesNextTo(board: Board, stone: number): number[] {
    const enemy = 3 - board.stones[stone]!
    const points: number[] = []
    let at = stone
    do {
      for (let step = 0; step < 4; step++) {
        const neighbour = at + STEPS[step]!
        if (board.stones[neighbour] === enemy && board.inAtari(neighbour)) points.push(board.lastLiberty(neighbour))
      }
      at = board.next[at]!
    } while (at !== stone)
    return points
  }
}
