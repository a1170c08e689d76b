import type { BoardPoint, StoneColor } from '../go/stone.ts'
import type { EngineAnalysis, Line } from './analysis.ts'
import type { EngineMoveChoice } from './engine-client.ts'
import type { EngineSeat } from './seated-engine.ts'
import { EngineTable, type FindEngine } from './table.ts'

/** What an engine in a test thinks of the moves on its board, and what it plays; a failure is an error thrown. */
export interface TestOpinion {
  judge?: (moves: readonly (BoardPoint | undefined)[], visits: number, color: StoneColor) => Partial<EngineAnalysis>
  choose?: (moves: readonly (BoardPoint | undefined)[]) => Partial<EngineMoveChoice>
  /** Whose everything is: 1 for black, -1 for white. */
  owner?: number
}

export const candidate = (column: number, row: number, rest: Partial<Line> = {}): Line => ({
  points: [column < 0 ? undefined : { column, row }],
  visits: 20,
  ...rest,
})

/** Tables with an engine that has no thoughts of its own. `calls` tells what it was asked. */
export function testTable({ judge = () => ({}), choose = () => ({}), owner = 0 }: TestOpinion = {}, visits = 64) {
  const calls: string[] = []
  const moves: (BoardPoint | undefined)[] = []
  let open = 0
  const place = (point?: BoardPoint) => (point ? `${point.column},${point.row}` : 'pass')
  const engine: EngineSeat['engine'] = {
    async reset(size, rules, komi) {
      calls.push(`reset ${size} ${rules} ${komi}`)
      moves.length = 0
    },
    async play(color, point) {
      calls.push(`${color} ${place(point)}`)
      moves.push(point)
    },
    async undo() {
      calls.push('undo')
      moves.pop()
    },
    async analyse(color, visits) {
      calls.push(`analyse ${color} ${visits}`)
      return { visits, moves: [], ...judge(moves, visits, color) }
    },
    async chooseMove(color, visits) {
      calls.push(`choose ${color} ${visits}`)
      const choice = { x: -1, y: -1, resign: false, ...choose(moves) }
      moves.push(choice.x < 0 ? undefined : { column: choice.x, row: choice.y })
      return choice
    },
    async ownership(size) {
      return { size, values: Array<number>(size * size).fill(owner) }
    },
    interrupt() {},
  }
  const find: FindEngine = async () => {
    open++
    return { engine, visits, release: async () => void open-- }
  }
  return {
    calls,
    find,
    newTable: () => new EngineTable(find),
    get isOpen() {
      return open > 0
    },
  }
}
