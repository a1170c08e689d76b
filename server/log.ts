import type { Region } from './region.ts'

/** Notes a fault of ours. Only the error's text: errors of the database also carry the values of the query. */
export function logFault(what: string, error: unknown): void {
  console.error(`${what} failed:`, error instanceof Error ? error.stack : String(error))
}

/**
 * Notes in one line what an operator should be able to see: who came in or was refused, and from where. Ids and networks
 * only, no address, name or secret. A development server, whose log shows the mails, keeps silent.
 */
export function logEvent({ id, settings }: Region, event: string, more: Readonly<Record<string, unknown>> = {}): void {
  if (!settings.development) {
    console.log(JSON.stringify({ at: new Date().toISOString(), region: id, event, ...more }))
  }
}
