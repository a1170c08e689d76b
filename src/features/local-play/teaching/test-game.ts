import type { EngineAnalysis } from '#core/engine/analysis.ts'
import type { EngineMoveChoice, EngineOwnership } from '#core/engine/engine-client.ts'
import { defaultOfflineAiGrades } from '#core/engine/weights/grades.ts'
import type { RecordMove } from '#core/go/game-record.ts'
import type { StoneColor } from '#core/go/stone.ts'
import { ulid } from '#core/ids.ts'
import { newTeachingRecord, type TeachingRecord } from './teaching-record.ts'

/** "ee" is a stone in the middle of nine lines, "--" a pass; the sides take turns. */
export function movesOf(text: string): RecordMove[] {
  return text.split(' ').map((name, index) => {
    const color: StoneColor = index % 2 ? 'white' : 'black'
    return name === '--' ? { color } : { color, point: pointOf(name) }
  })
}

export const pointOf = (name: string) => ({ column: name.charCodeAt(0) - 97, row: name.charCodeAt(1) - 97 })

export function testRecord(changes: Partial<TeachingRecord> = {}): TeachingRecord {
  const record = newTeachingRecord({
    id: ulid(),
    scope: 'user:mei',
    settings: { size: 9, handicap: 0, rules: 'chinese', komi: 7.5 },
    playerColor: 'black',
    level: 'beginner',
    grade: defaultOfflineAiGrades.beginner,
    coach: 'atlas',
    reminders: true,
    sessionKey: 'coach:1',
    hintMode: 'LIMITED',
  })
  return { ...record, ...changes }
}

/** An engine that plays what a test has written down: a point, "--" or "resign". */
export class ScriptedEngine {
  isThere = true
  candidates: readonly string[] = []
  /** Whose the whole board is in the end: 1 is Black's, -1 White's. */
  owner = 0
  private readonly replies: string[] = []
  private release: (() => void) | undefined
  private held: Promise<void> | undefined

  plays(...replies: string[]) {
    this.replies.push(...replies)
  }

  /** Thinks until `release` or an interruption. */
  hold() {
    this.held = new Promise((resolve) => {
      this.release = resolve
    })
  }

  interrupt() {
    this.release?.()
    this.held = undefined
  }

  async ensureEngine() {
    return this.isThere
  }

  async discardEngine() {}

  async engineMove(): Promise<EngineMoveChoice | undefined> {
    await this.held
    const reply = this.isThere ? this.replies.shift() : undefined
    if (!reply) return undefined
    if (reply === 'resign') return { x: -1, y: -1, resign: true }
    const { column, row } = reply === '--' ? { column: -1, row: -1 } : pointOf(reply)
    return { x: column, y: row, resign: false }
  }

  async ownership(): Promise<EngineOwnership | undefined> {
    if (!this.isThere) return undefined
    return { size: 9, values: Array(81).fill(this.owner), winrateBlack: undefined, scoreLeadBlack: undefined }
  }

  async analyse(): Promise<EngineAnalysis | undefined> {
    await this.held
    const moves = this.candidates.map((name) => {
      return { points: [name === '--' ? undefined : pointOf(name)], visits: 10 }
    })
    return { visits: 160, moves }
  }
}
