import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { Events } from '#core/events.ts'
import { type ApiFailure, ApiRequestError } from '#core/net/failure.ts'
import { refusal, type TestAnswer, testBackend } from '#core/net/test-backend.ts'
import { memoryFiles } from '#core/platform/files.ts'
import type { LifecycleState } from '#core/platform/lifecycle.ts'
import { memorySecureStore } from '#core/platform/secure-store.ts'
import { errorFingerprint } from './error-report.ts'
import { ErrorReporter } from './error-reporter.ts'
import { shouldSkipAutomaticReport } from './expected-failures.ts'
import { redactDiagnosticText, sanitizeRoute } from './redaction.ts'
import { RequestFailureNotifier } from './request-failure-notifier.ts'

const queueFile = 'support/client_error_queue.json'
const accepted = (reportId: string) => ({ data: { reportClientError: { accepted: true, reportId } } })

async function device(answer: () => TestAnswer | Promise<TestAnswer> = () => 503, stored: readonly object[] = []) {
  const backend = testBackend(answer)
  const files = memoryFiles({ [queueFile]: JSON.stringify(stored) })
  const secrets = memorySecureStore({ client_error_install_id: 'too short' })
  const reporter = new ErrorReporter(backend.api, backend.preferences, secrets, files)
  await reporter.start()
  return {
    ...backend,
    reporter,
    secrets,
    queued: async () => JSON.parse((await files.readText(queueFile)) ?? '[]') as Record<string, unknown>[],
    told: () => backend.sent.map(({ variables }) => (variables.input as Record<string, unknown>).userNote),
  }
}

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-03-01T12:00:00Z') })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

describe('what leaves the device', () => {
  it.each([
    ['Authorization: Bearer abc.def', 'Authorization: [redacted-auth]'],
    ['from 192.168.0.12 to fe80:0:0:1::2', 'from [redacted-ip] to [redacted-ip]'],
    ['token aaa.bbb-1.c_c end', 'token [redacted-token] end'],
    ['write to mei.lin@example.org', 'write to [redacted-email]'],
    ['at /home/mei/app.ts:3 and C:\\Users\\mei', 'at lib/...:3 and lib/...'],
    [undefined, ''],
  ])('%j reads %j', (text, clean) => {
    expect(redactDiagnosticText(text)).toBe(clean)
  })

  it('is the path of a place alone', () => {
    expect(sanitizeRoute(' /play/room/5?token=secret#top')).toBe('/play/room/5')
    expect(sanitizeRoute('?from=/x')).toBeUndefined()
  })

  it('does not take long to find in one endless word', () => {
    const before = process.cpuUsage()
    redactDiagnosticText('a'.repeat(5_000_000))
    // Time on the processor, in microseconds: a busy machine measures the same.
    expect(process.cpuUsage(before).user).toBeLessThan(5_000_000)
  })
})

it('knows one fault by its place, not by line, message or patch version', async () => {
  const fault = { appVersion: '1.2.50+65', kind: 'UNCAUGHT_ZONE', typeName: 'TypeError', stack: ' at f (a.ts:1:2)\n' }
  const print = await errorFingerprint(fault)
  expect(print).toMatch(/^[0-9a-f]{64}$/)
  expect(await errorFingerprint({ ...fault, appVersion: '1.2.51+66', stack: 'at f (a.ts:30:4)' })).toBe(print)
  expect(await errorFingerprint({ ...fault, stack: ' at g (a.ts:1:2)' })).not.toBe(print)
  expect(await errorFingerprint({ ...fault, appVersion: '1.3.0+70' })).not.toBe(print)
})

describe('an automatic report', () => {
  const request = { path: '/graphql', headers: {}, body: { operationName: '', query: '', variables: {} } }
  const refused = (code: string) =>
    new ApiRequestError('badResponse', 'No', request, { status: 400, headers: {}, body: { code } })

  it.each([
    [new Error('INVALID_MOVE'), true],
    [new Error('INVALID_MOVE, INTERNAL_ERROR'), false],
    [refused('RATE_LIMITED'), true],
    [refused('INTERNAL_ERROR'), false],
    [refused('ODD'), false],
    [new ApiRequestError('receiveTimeout', 'Late', request), true],
    [new TypeError('Failed to fetch'), true],
    [new TypeError('x is not a function'), false],
  ])('of "%s" is left out: %s', (error, skipped) => {
    expect(shouldSkipAutomaticReport(error)).toBe(skipped)
  })

  it('joins its like, and waits over a restart', async () => {
    const { reporter, queued } = await device()
    const fail = (message: string) => new TypeError(message)
    for (const message of ['one', 'two', 'three']) await reporter.reportError(fail(message), 'UNCAUGHT_ZONE')
    await reporter.reportError(fail('one'), 'WIDGET_BOUNDARY')
    expect(await queued()).toMatchObject([
      { kind: 'UNCAUGHT_ZONE', typeName: 'TypeError', message: 'TypeError: one', occurrenceCount: 3 },
      { kind: 'WIDGET_BOUNDARY', occurrenceCount: 1 },
    ])
  })

  it('tells of a fault of the backend once in fifteen minutes', async () => {
    const { reporter, queued } = await device()
    const error = refused('INTERNAL_ERROR')
    for (const minutes of [0, 14, 2]) {
      vi.advanceTimersByTime(minutes * 60_000)
      await reporter.reportError(error, 'UNCAUGHT_ZONE')
    }
    expect(await queued()).toMatchObject([{ occurrenceCount: 2 }])
  })

  it('is neither kept nor made when the player does not want it', async () => {
    const { reporter, queued, preferences } = await device()
    await reporter.reportError(new Error('before'), 'UNCAUGHT_ZONE')
    await reporter.submitManualReport('by hand')
    await reporter.setDiagnosticsEnabled(false)
    await reporter.reportError(new Error('after'), 'UNCAUGHT_ZONE')
    expect(await queued()).toMatchObject([{ kind: 'MANUAL' }])
    expect(await preferences.readFlag('client_error_diagnostics_enabled')).toBe(false)
  })
})

describe('the queue', () => {
  const old = (id: number, more = {}) => ({ id: `${id}`, fingerprint: `${id}`, kind: 'UNCAUGHT_ZONE', ...more })
  const ids = async (queued: () => Promise<Record<string, unknown>[]>) => (await queued()).map(({ id }) => id)

  it('drops the oldest automatic report for a new one', async () => {
    const stored = Array.from({ length: 20 }, (_, id) => old(id, id === 0 ? { kind: 'MANUAL' } : {}))
    const { reporter, queued } = await device(undefined, stored)
    await reporter.reportError(new Error('new'), 'UNCAUGHT_ZONE')
    expect((await ids(queued)).slice(0, 3)).toEqual(['0', '2', '3'])
    expect(await ids(queued)).toHaveLength(20)
  })

  it('stays within 64 KB', async () => {
    const stored = Array.from({ length: 15 }, (_, id) => old(id, { stack: 'あ'.repeat(1600) }))
    const { reporter, queued } = await device(undefined, stored)
    await reporter.reportError(new Error('new'), 'UNCAUGHT_ZONE')
    const bytes = new TextEncoder().encode(JSON.stringify(await queued())).length
    expect(bytes).toBeLessThanOrEqual(65_536)
    expect(bytes).toBeGreaterThan(58_000)
  })
})

describe("a player's own report", () => {
  it('goes before what waits, and answers its own reference alone', async () => {
    let answer: TestAnswer = 503
    const { reporter, told, queued } = await device(() => answer)
    expect(await reporter.submitManualReport('offline, write to mei@example.org')).toBeUndefined()
    answer = accepted('R2')
    expect(await reporter.submitManualReport(' ')).toBe('R2')
    expect(told()).toEqual(['offline, write to [redacted-email]', undefined])
    expect(await queued()).toMatchObject([{ userNote: 'offline, write to [redacted-email]' }])
  })

  it('goes out ten times an hour at most', async () => {
    const { reporter, sent } = await device(() => accepted('R'))
    const answers = []
    for (let n = 0; n < 11; n++) answers.push(await reporter.submitManualReport('again'))
    expect([answers.at(-2), answers.at(-1), sent.length]).toEqual(['R', undefined, 10])
    vi.advanceTimersByTime(3_600_001)
    expect(await reporter.submitManualReport('again')).toBe('R')
  })
})

it('sends what waits with ten seconds between two requests, under an id of this installation', async () => {
  const { reporter, sent, queued, secrets } = await device(() => accepted('R'))
  await reporter.reportError(new Error('one'), 'UNCAUGHT_ZONE')
  await reporter.reportError(new Error('two'), 'WIDGET_BOUNDARY')
  await reporter.flushClientErrors()
  await reporter.flushClientErrors()
  expect([sent.length, (await queued()).length]).toEqual([1, 1])
  vi.advanceTimersByTime(10_000)
  await reporter.flushClientErrors()
  expect([sent.length, (await queued()).length]).toEqual([2, 0])
  const installId = await secrets.read('client_error_install_id')
  expect(installId).toHaveLength(26)
  expect(sent[0]?.variables.input).toMatchObject({ installId, platform: 'android', occurrenceCount: 1 })
})

it('keeps a report that the backend refuses', async () => {
  const { reporter, queued } = await device(() => refusal('INVALID_REPORT'))
  expect(await reporter.submitManualReport('hello')).toBeUndefined()
  expect(await queued()).toHaveLength(1)
})

describe('notices of failed requests', () => {
  function notices() {
    const failures = new Events<ApiFailure>()
    const lifecycle: { state: LifecycleState } = { state: 'resumed' }
    const place = { hasPage: true }
    const notifier = new RequestFailureNotifier(failures, lifecycle, () => place.hasPage)
    const shown: unknown[] = []
    notifier.start((what) => shown.push(typeof what === 'function' ? what({} as never, 'en') : what))
    const fail = (kind: ApiFailure['kind'], message?: string) =>
      failures.emit({ kind, operation: 'hello', ...(message && { message }) })
    return { notifier, lifecycle, place, shown, fail }
  }

  it('come one at a time, and not again for five seconds', () => {
    const { notifier, fail } = notices()
    fail('network')
    fail('server')
    expect(notifier.dialog).toBe('network')
    notifier.closeDialog()
    fail('network')
    expect(notifier.dialog).toBeUndefined()
    fail('server')
    expect(notifier.dialog).toBe('server')
    notifier.closeDialog()
    vi.advanceTimersByTime(5000)
    fail('network')
    expect(notifier.dialog).toBe('network')
  })

  it('are short while there is no page to lay a dialog over', () => {
    const { notifier, place, shown, fail } = notices()
    place.hasPage = false
    for (const seconds of [0, 1, 5]) {
      vi.advanceTimersByTime(seconds * 1000)
      fail('network')
    }
    expect(notifier.dialog).toBeUndefined()
    expect(shown).toEqual(['networkConnectionTimeoutPleaseTryAgain', 'networkConnectionTimeoutPleaseTryAgain'])
  })

  it('show each refusal, but nothing while the app is away', () => {
    const { lifecycle, shown, fail } = notices()
    fail('client', 'Too long')
    fail('client')
    lifecycle.state = 'paused'
    fail('client', 'Unseen')
    expect(shown).toEqual(['Too long', 'theRequestDidNotGoThrough'])
  })
})
