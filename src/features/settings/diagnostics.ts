import { provider } from '#core/container.ts'

/** What the settings need of the error reporter. */
export interface Diagnostics {
  /** Observable. */
  readonly diagnosticsEnabled: boolean
  setDiagnosticsEnabled(enabled: boolean): Promise<void>
  /** Answers the reference under which the backend took the player's note, or undefined when it still waits here. */
  submitManualReport(note: string): Promise<string | undefined>
}

export const diagnosticsProvider = provider<Diagnostics>(() => {
  throw new Error('The app has not put its error reporter here')
})
