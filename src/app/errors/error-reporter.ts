import { makeAutoObservable, runInAction } from 'mobx'
import { provider } from '#core/container.ts'
import { ulid } from '#core/ids.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { type Files, filesProvider } from '#core/platform/files.ts'
import { type Preferences, preferencesProvider } from '#core/platform/preferences.ts'
import { type SecureStore, secureStoreProvider } from '#core/platform/secure-store.ts'
import type { Diagnostics } from '#features/settings/diagnostics.ts'
import { ClientErrorQueue } from './error-queue.ts'
import { type ClientErrorReport, errorFingerprint, manualKind, stackFrames } from './error-report.ts'
import { errorText, isInternalError, shouldSkipAutomaticReport } from './expected-failures.ts'
import { redactDiagnosticText, sanitizeRoute } from './redaction.ts'
import { ReportDelivery } from './report-delivery.ts'

/**
 * Where an automatic report comes from: anywhere in the app, a view that could not be drawn, or a place that knows the
 * fault and goes on all the same.
 */
export type ErrorKind = 'UNCAUGHT_ZONE' | 'WIDGET_BOUNDARY' | 'REACT'

const enabledKey = 'client_error_diagnostics_enabled'
const installIdKey = 'client_error_install_id'

/** Faults of the backend come in floods; each is told once in this time. */
const internalErrorPause = 900_000

interface Opened {
  readonly queue: ClientErrorQueue
  readonly delivery: ReportDelivery
}

/** Turns failures into reports that hold nothing personal, and sees that they reach the backend. */
export class ErrorReporter implements Diagnostics {
  diagnosticsEnabled = true

  private opened: Opened | undefined
  private route: string | undefined
  private readonly toldInternalErrors = new Map<string, number>()

  constructor(
    private readonly api: ApiClient,
    private readonly preferences: Preferences,
    private readonly secrets: SecureStore,
    private readonly files: Files,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  /** Opens the queue; what fails before that is not reported. Without a queue the app runs on all the same. */
  async start() {
    try {
      await this.initializeErrorReporter()
    } catch (error) {
      console.warn(`ErrorReporter initialization failed: ${error instanceof Error ? error.stack : error}`)
    }
  }

  private async initializeErrorReporter() {
    const enabled = await this.preferences.readFlag(enabledKey)
    runInAction(() => {
      this.diagnosticsEnabled = enabled ?? true
    })
    const installId = await this.readInstallId()
    const queue = new ClientErrorQueue(this.files)
    await queue.loadQueue()
    this.opened = { queue, delivery: new ReportDelivery(this.api, queue, installId) }
  }

  /** Never fails itself: it is called where something has failed already. */
  async reportError(error: unknown, kind: ErrorKind) {
    if (!this.diagnosticsEnabled || shouldSkipAutomaticReport(error)) return
    try {
      const report = await this.makeReport(error, kind)
      if (isInternalError(error) && this.wasJustTold(report.fingerprint)) return
      await this.opened?.queue.enqueueReport(report)
    } catch (failure) {
      console.warn(`Error report lost: ${failure}`)
    }
  }

  async submitManualReport(note: string): Promise<string | undefined> {
    if (!this.opened) return undefined
    const { queue, delivery } = this.opened
    const userNote = redactDiagnosticText(note.trim()).slice(0, 500) || undefined
    const report = { ...(await this.makeReport('manual', manualKind)), userNote }
    await queue.enqueueReport(report).catch(() => {})
    return delivery.sendNow(report)
  }

  async setDiagnosticsEnabled(enabled: boolean) {
    this.diagnosticsEnabled = enabled
    await this.preferences.write(enabledKey, enabled)
    if (!enabled) await this.opened?.queue.removeAutomaticReports()
  }

  async flushClientErrors() {
    await this.opened?.delivery.flushClientErrors()
  }

  setCurrentRoute(location: string) {
    this.route = sanitizeRoute(location)
  }

  private async readInstallId(): Promise<string> {
    const stored = await this.secrets.read(installIdKey)
    if (stored?.length === 26) return stored
    const installId = ulid()
    await this.secrets.write(installIdKey, installId)
    return installId
  }

  private async makeReport(error: unknown, kind: string): Promise<ClientErrorReport> {
    const occurred = { route: this.route, clientOccurredAt: new Date() }
    const { clientVersion: appVersion } = await this.api.identity.load()
    const typeName = redactDiagnosticText(error instanceof Error ? error.name : typeof error).slice(0, 128)
    const stack = redactDiagnosticText(stackFrames(error)).slice(0, 4096) || undefined
    return {
      id: ulid(),
      fingerprint: await errorFingerprint({ appVersion, kind, stack, typeName }),
      kind,
      typeName: typeName || 'unknown',
      message: redactDiagnosticText(errorText(error)).slice(0, 1024) || 'unknown',
      stack,
      appVersion,
      platform: 'android',
      locale: Intl.DateTimeFormat().resolvedOptions().locale,
      ...occurred,
      occurrenceCount: 1,
    }
  }

  private wasJustTold(fingerprint: string): boolean {
    const now = Date.now()
    if (now - (this.toldInternalErrors.get(fingerprint) ?? Number.NEGATIVE_INFINITY) < internalErrorPause) return true
    this.toldInternalErrors.set(fingerprint, now)
    return false
  }
}

export const errorReporterProvider = provider(
  (get) =>
    new ErrorReporter(get(apiClientProvider), get(preferencesProvider), get(secureStoreProvider), get(filesProvider)),
)
