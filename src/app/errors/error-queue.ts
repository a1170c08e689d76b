import { clamp } from '#core/clamp.ts'
import { jsonMapsIn } from '#core/json.ts'
import type { Files } from '#core/platform/files.ts'
import { oneAtATime } from '#core/single-flight.ts'
import { type ClientErrorReport, manualKind, reportFromJson, reportToJson } from './error-report.ts'

const file = 'support/client_error_queue.json'
const mostEntries = 20
const mostBytes = 65_536

const isAutomatic = (report: ClientErrorReport) => report.kind !== manualKind

/** Keeps reports on the device, the oldest first, until the backend has them. */
export class ClientErrorQueue {
  entries: readonly ClientErrorReport[] = []
  private readonly inTurn = oneAtATime()

  constructor(private readonly files: Files) {}

  async loadQueue() {
    try {
      const json: unknown = JSON.parse((await this.files.readText(file)) ?? '[]')
      this.entries = jsonMapsIn(json).map(reportFromJson)
    } catch {
      this.entries = []
    }
  }

  /** The same fault once more only raises the count of the report that waits. */
  async enqueueReport(report: ClientErrorReport) {
    const same = isAutomatic(report)
      ? this.entries.find((entry) => isAutomatic(entry) && entry.fingerprint === report.fingerprint)
      : undefined
    const count = (same?.occurrenceCount ?? 0) + report.occurrenceCount
    const merged = same && { ...same, occurrenceCount: clamp(count, 1, 999) }
    this.entries = trimQueue(
      merged ? this.entries.map((entry) => (entry === same ? merged : entry)) : [...this.entries, report],
    )
    await this.persistQueue()
  }

  async removeReport(id: string) {
    this.entries = this.entries.filter((entry) => entry.id !== id)
    await this.persistQueue()
  }

  async removeAutomaticReports() {
    this.entries = this.entries.filter((entry) => !isAutomatic(entry))
    await this.persistQueue()
  }

  /** Writes follow one another, so that the file ends with the newest state. */
  private persistQueue(): Promise<void> {
    return this.inTurn(() => this.files.write(file, queueText(this.entries)))
  }
}

function queueText(entries: readonly ClientErrorReport[]): string {
  return JSON.stringify(entries.map(reportToJson))
}

/** What the player wrote stays longest: the oldest automatic reports make room first. */
function trimQueue(entries: readonly ClientErrorReport[]): readonly ClientErrorReport[] {
  let kept = entries
  while (kept.length > mostEntries || new TextEncoder().encode(queueText(kept)).length > mostBytes) {
    const dropped = kept.find(isAutomatic) ?? kept[0]
    kept = kept.filter((entry) => entry !== dropped)
  }
  return kept
}
