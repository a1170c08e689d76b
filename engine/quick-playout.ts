import type { Board } from './board.ts'
import { Playout, type Playouts } from './playout.ts'
import { PLAYOUT } from './playout-code.ts'
import { POINTS } from './points.ts'
import { Random } from './random.ts'
import { EYES, OPEN } from './surroundings.ts'
import { startCode, tellSlowness } from './web-assembly.ts'
import type { PlayoutWeights } from './weights.ts'

/** What tools/engine-kernels/playout.as exports: addresses of its tables, and two functions. */
interface Code {
  readonly memory: WebAssembly.Memory
  readonly BOARD: WebAssembly.Global
  readonly HELD: WebAssembly.Global
  readonly FIRST: WebAssembly.Global
  readonly URGENT: WebAssembly.Global
  readonly OPEN: WebAssembly.Global
  readonly EYES: WebAssembly.Global
  readonly FAR: WebAssembly.Global
  readonly NEAR: WebAssembly.Global
  seed(state: number): void
  run(size: number, emptyCount: number, ko: number, toMove: number, lastMove: number, moveBefore: number): number
}

/** The same playouts as those of `Playout`, twice as quick. */
class QuickPlayout implements Playouts {
  readonly first: Uint8Array
  readonly held: Int32Array
  private readonly memory: Int32Array

  constructor(
    private readonly code: Code,
    { far, near, urgent }: PlayoutWeights,
    seed: number,
  ) {
    const { buffer } = code.memory
    this.first = new Uint8Array(buffer, code.FIRST.value, POINTS)
    this.held = new Int32Array(buffer, code.HELD.value, POINTS)
    this.memory = new Int32Array(buffer, code.BOARD.value)
    new Uint8Array(buffer).set(OPEN, code.OPEN.value)
    new Uint8Array(buffer).set(EYES, code.EYES.value)
    new Uint32Array(buffer).set(far, code.FAR.value / 4)
    new Uint32Array(buffer).set(near, code.NEAR.value / 4)
    new Int32Array(buffer).set(urgent, code.URGENT.value / 4)
    code.seed(new Random(seed).state)
  }

  run({ memory, size, emptyCount, ko }: Board, toMove: number, lastMove: number, moveBefore: number): number {
    this.memory.set(memory)
    return this.code.run(size, emptyCount, ko, toMove, lastMove, moveBefore)
  }
}

export async function loadPlayouts(weights: PlayoutWeights, seed: number): Promise<Playouts> {
  try {
    return new QuickPlayout(await startCode<Code>(PLAYOUT), weights, seed)
  } catch (reason) {
    tellSlowness(reason)
    return new Playout(weights, new Random(seed))
  }
}
