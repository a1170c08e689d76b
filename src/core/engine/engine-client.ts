import { type GameRule, gameRulesWireName } from '../go/rules.ts'
import type { BoardPoint, StoneColor } from '../go/stone.ts'
import { optionalNumber, readFlag, readInt, readList, readNumber, readText } from '../json.ts'
import { type EngineAnalysis, type EnginePoint, parseEngineAnalysis } from './analysis.ts'
import { KatagoEngineException } from './exceptions.ts'
import { type EngineReply, type EngineRequest, interrupt, opcodes, type Port, ping } from './messages.ts'
import { within } from './time-limit.ts'

/** A worker as its maker holds it. */
export interface EngineWorker extends Port {
  onerror: ((event: ErrorEvent) => void) | null
  terminate(): void
}

export interface EngineMoveChoice extends EnginePoint {
  readonly resign: boolean
}

export interface EngineOwnership {
  readonly size: number
  /** Row by row from the top left corner, from 1 (black's) to -1 (white's). */
  readonly values: readonly number[]
  readonly winrateBlack?: number
  readonly scoreLeadBlack?: number
}

export interface AnalysisLimits {
  readonly seconds?: number
  /** How many candidates to tell of; 0 leaves it to the engine. */
  readonly moves?: number
}

interface Waiting {
  readonly resolve: (payload: unknown) => void
  readonly reject: (error: Error) => void
}

const beatMs = 1000
const mostMissedBeats = 5
const farewellMs = 2000

const colourCodes: Readonly<Record<StoneColor, number>> = { black: 1, white: 2 }

/** One visit says nothing about a move's replies. */
const clampVisits = (visits: number) => (visits === 1 ? 2 : Math.max(visits, 0))

const released = () => new KatagoEngineException('引擎已释放')

/**
 * An engine in its own worker. Requests are answered in their order; each rejects with a `KatagoEngineException` when
 * the engine refuses, is released, dies, or shows no sign of life for some seconds.
 */
export class EngineClient {
  private readonly waiting = new Map<number, Waiting>()
  private lastId = 0
  private heart: ReturnType<typeof setInterval> | undefined
  private missedBeats = 0
  private end: Promise<void> | undefined

  constructor(
    private readonly worker: EngineWorker,
    readonly version: string,
  ) {
    worker.onmessage = ({ data }: MessageEvent<EngineReply | typeof ping>) => {
      this.missedBeats = 0
      if (data !== ping) this.settle(data)
    }
    worker.onerror = ({ message }) => this.fail(new KatagoEngineException(`引擎已停止: ${message}`))
  }

  /** Let go, or dead. */
  get isReleased(): boolean {
    return this.end !== undefined
  }

  async reset(size: number, rules: GameRule, komi: number): Promise<void> {
    await this.request(opcodes.reset, size, komi, gameRulesWireName(rules))
  }

  /** Plays a stone, or a pass where there is no point. */
  async play(color: StoneColor, point?: BoardPoint): Promise<void> {
    await this.request(opcodes.play, colourCodes[color], point?.column ?? -1, point?.row ?? -1)
  }

  async undo(): Promise<void> {
    await this.request(opcodes.undo)
  }

  /** The engine plays the move that it chooses. */
  async chooseMove(color: StoneColor, visits: number, seconds = 0): Promise<EngineMoveChoice> {
    const payload = await this.request(opcodes.chooseMove, colourCodes[color], clampVisits(visits), seconds)
    const [x, y, resign] = readList(payload)
    return { x: readInt(x), y: readInt(y), resign: readFlag(resign) }
  }

  async analyse(color: StoneColor, visits: number, limits: AnalysisLimits = {}): Promise<EngineAnalysis> {
    const { seconds = 0, moves = 0 } = limits
    const payload = await this.request(opcodes.analyse, colourCodes[color], clampVisits(visits), seconds, moves)
    return parseEngineAnalysis(readText(payload))
  }

  /** Whom each point belongs to, when `color` is to move. */
  async ownership(size: number, color: StoneColor): Promise<EngineOwnership> {
    const payload = await this.request(opcodes.ownership, colourCodes[color], size, 80, 8)
    const [values, winrate, score] = readList(payload)
    return {
      size,
      values: readList(values).map((value) => readNumber(value)),
      winrateBlack: optionalNumber(winrate),
      scoreLeadBlack: optionalNumber(score),
    }
  }

  /** Ends a running search early; its request is answered with what was found. */
  interrupt(): void {
    if (!this.isReleased) this.worker.postMessage(interrupt)
  }

  async request(opcode: number, ...values: readonly unknown[]): Promise<unknown> {
    if (this.isReleased) throw released()
    return this.send(opcode, values)
  }

  /** Lets go of the engine. It may take its leave, but not for long. */
  dispose(): Promise<void> {
    this.end ??= this.sayFarewell()
    return this.end
  }

  private async sayFarewell(): Promise<void> {
    this.worker.postMessage(interrupt)
    await within(farewellMs, this.send(opcodes.destroy, []), released()).catch(() => {})
    this.stop(released())
  }

  private send(opcode: number, values: readonly unknown[]): Promise<unknown> {
    const id = ++this.lastId
    return new Promise((resolve, reject) => {
      this.waiting.set(id, { resolve, reject })
      this.heart ??= setInterval(() => this.beat(), beatMs)
      this.worker.postMessage([opcode, id, ...values] satisfies EngineRequest)
    })
  }

  private settle([id, status, payload = null]: EngineReply) {
    const request = this.waiting.get(id)
    this.waiting.delete(id)
    if (this.waiting.size === 0) this.rest()
    if (status === 0) request?.resolve(payload)
    else request?.reject(new KatagoEngineException(`原生调用失败(code=${status}): ${payload ?? ''}`))
  }

  /** Counts beats, not time: a page that was frozen wakes up before its worker can answer. */
  private beat() {
    if (this.missedBeats++ < mostMissedBeats) this.worker.postMessage(ping)
    else this.fail(new KatagoEngineException('引擎没有响应'))
  }

  private rest() {
    clearInterval(this.heart)
    this.heart = undefined
    this.missedBeats = 0
  }

  private fail(error: Error) {
    this.end ??= Promise.resolve()
    this.stop(error)
  }

  private stop(error: Error) {
    this.rest()
    this.worker.terminate()
    for (const { reject } of this.waiting.values()) reject(error)
    this.waiting.clear()
  }
}
