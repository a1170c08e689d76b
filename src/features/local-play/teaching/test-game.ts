import type { EngineSeat } from '#core/engine/seated-engine.ts'
import { EngineTable } from '#core/engine/table.ts'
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
  /** Black's lead, as often as it is asked for. */
  leads: number[] = []
  readonly table = new EngineTable(async () => {
    this.requirePresence()
    return { engine: this.seated, visits: 8, release: async () => {} }
  })
  private readonly replies: string[] = []
  private isHeld = false
  private release: (() => void) | undefined

  private readonly seated: EngineSeat['engine'] = {
    reset: async () => {},
    play: async () => {},
    undo: async () => {},
    interrupt: () => {
      if (this.release) this.isHeld = false
      this.release?.()
      this.release = undefined
    },
    chooseMove: async () => {
      await this.think()
      this.requirePresence()
      const reply = this.replies.shift()
      if (!reply) throw new Error('Nothing is written down')
      const { column, row } = reply.length > 2 || reply === '--' ? { column: -1, row: -1 } : pointOf(reply)
      return { x: column, y: row, resign: reply === 'resign' }
    },
    ownership: async () => {
      this.requirePresence()
      return { size: 9, values: Array(81).fill(this.owner) }
    },
    analyse: async () => {
      await this.think()
      const moves = this.candidates.map((name) => ({ points: [name === '--' ? undefined : pointOf(name)], visits: 10 }))
      return { visits: 160, moves, scoreLeadBlack: this.leads.shift() }
    },
  }

  plays(...replies: string[]) {
    this.replies.push(...replies)
  }

  /** Thinks until it is interrupted. */
  hold() {
    this.isHeld = true
  }

  private async think() {
    if (!this.isHeld) return
    await new Promise<void>((resolve) => {
      this.release = resolve
    })
  }

  private requirePresence() {
    if (!this.isThere) throw new Error('There is no engine')
  }
}
