import { jsonMapOrEmpty, trimmedText } from '#core/json.ts'
import type { ApiClient } from '#core/net/api-client.ts'
import { gql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { oneAtATime } from '#core/single-flight.ts'
import type { ClientErrorQueue } from './error-queue.ts'
import type { ClientErrorReport } from './error-report.ts'

const reportClientErrorOperation = gql`
  mutation reportClientError($input: ReportClientErrorInput!) {
    reportClientError(input: $input) { accepted reportId duplicate }
  }
`

const shortestGap = 10_000
const hour = 3_600_000
const mostAnHour = 10

/** Brings queued reports to the backend, without ever becoming a burden to it. */
export class ReportDelivery {
  private readonly runExclusive = oneAtATime()
  private attempts: readonly number[] = []

  constructor(
    private readonly api: ApiClient,
    private readonly queue: ClientErrorQueue,
    private readonly installId: string,
  ) {}

  /** Sends from the oldest on, for as long as the limits allow. */
  flushClientErrors(): Promise<void> {
    return this.runExclusive(async () => {
      for (const report of this.queue.entries) {
        if (!this.mayAttempt(shortestGap)) return
        await this.deliver(report)
      }
    })
  }

  /** Sends what somebody is waiting for, before anything older; answers its reference. */
  sendNow(report: ClientErrorReport): Promise<string | undefined> {
    return this.runExclusive(async () => (this.mayAttempt(0) ? this.deliver(report) : undefined))
  }

  private mayAttempt(gap: number): boolean {
    const now = Date.now()
    this.attempts = this.attempts.filter((time) => now - time <= hour)
    return this.attempts.length < mostAnHour && now - (this.attempts.at(-1) ?? 0) >= gap
  }

  /** A report that was not taken stays queued. */
  private async deliver(report: ClientErrorReport): Promise<string | undefined> {
    this.attempts = [...this.attempts, Date.now()]
    const reference = await this.sendClientErrorReport(report).catch(() => undefined)
    if (reference) await this.queue.removeReport(report.id)
    return reference
  }

  private sendClientErrorReport(report: ClientErrorReport): Promise<string | undefined> {
    const { id: _, fingerprint: __, clientOccurredAt, ...told } = report
    return runGraphQlRequest(this.api, reportClientErrorOperation, {
      variables: { input: { clientOccurredAt: clientOccurredAt.toISOString(), ...told, installId: this.installId } },
      parse: (value) => {
        const { accepted, reportId } = jsonMapOrEmpty(value)
        return accepted === true ? trimmedText(reportId) : undefined
      },
    })
  }
}
