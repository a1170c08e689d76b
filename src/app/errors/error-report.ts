import { type JsonMap, parseIsoDate } from '#core/json.ts'
import { redactDiagnosticText } from './redaction.ts'

export const manualKind = 'MANUAL'

/** One failure, or one message of the player, on its way to the backend. */
export interface ClientErrorReport {
  readonly id: string
  /** Equal for failures that are the same fault. */
  readonly fingerprint: string
  readonly kind: string
  readonly typeName: string
  readonly message: string
  readonly stack?: string | undefined
  readonly appVersion: string
  readonly buildNumber?: string | undefined
  readonly platform: string
  readonly osVersion?: string | undefined
  readonly locale?: string | undefined
  readonly route?: string | undefined
  readonly requestId?: string | undefined
  readonly userNote?: string | undefined
  readonly clientOccurredAt: Date
  readonly occurrenceCount: number
}

/** The report as the queue file holds it: every member is there, null when there is nothing to say. */
export function reportToJson(report: ClientErrorReport): JsonMap {
  return {
    id: report.id,
    fingerprint: report.fingerprint,
    kind: report.kind,
    typeName: report.typeName,
    message: report.message,
    stack: report.stack ?? null,
    appVersion: report.appVersion,
    buildNumber: report.buildNumber ?? null,
    platform: report.platform,
    osVersion: report.osVersion ?? null,
    locale: report.locale ?? null,
    route: report.route ?? null,
    requestId: report.requestId ?? null,
    userNote: report.userNote ?? null,
    clientOccurredAt: report.clientOccurredAt.toISOString(),
    occurrenceCount: report.occurrenceCount,
  }
}

export function reportFromJson(json: JsonMap): ClientErrorReport {
  const text = (value: unknown) => (typeof value === 'string' ? value : undefined)
  return {
    id: text(json.id) ?? '',
    fingerprint: text(json.fingerprint) ?? '',
    kind: text(json.kind) ?? '',
    typeName: text(json.typeName) ?? 'unknown',
    message: text(json.message) ?? 'unknown',
    stack: text(json.stack),
    appVersion: text(json.appVersion) ?? '0.0.0',
    buildNumber: text(json.buildNumber),
    platform: text(json.platform) ?? 'android',
    osVersion: text(json.osVersion),
    locale: text(json.locale),
    route: text(json.route),
    requestId: text(json.requestId),
    userNote: text(json.userNote),
    clientOccurredAt: parseIsoDate(json.clientOccurredAt) ?? new Date(),
    occurrenceCount: typeof json.occurrenceCount === 'number' ? Math.trunc(json.occurrenceCount) : 1,
  }
}

/** Where the error arose. Some browsers put its name and message on top; those are told apart from the place. */
export function stackFrames(error: unknown): string | undefined {
  const stack = error instanceof Error ? error.stack : undefined
  return stack?.slice(Math.max(stack.search(/^\s*at /m), 0))
}

/** One fault has one fingerprint, whatever its message, line numbers or patch version. */
export async function errorFingerprint(
  fault: Pick<ClientErrorReport, 'appVersion' | 'kind' | 'stack' | 'typeName'>,
): Promise<string> {
  const { digestOf } = await import('#core/digest.ts')
  const version = /^(\d+)\.(\d+)/.exec(fault.appVersion.trim())?.[0] ?? '0.0'
  const subject = [fault.kind, fault.typeName, topFrames(fault.stack).join('\n'), version].join(' | ')
  return digestOf(subject)
}

function topFrames(stack: string | undefined): readonly string[] {
  return redactDiagnosticText(stack)
    .split(/\r?\n/)
    .map((line) => line.trim())
    .filter((line) => line !== '')
    .slice(0, 5)
    .map((line) => line.replace(/(:\d+){1,2}\b/g, ''))
}
