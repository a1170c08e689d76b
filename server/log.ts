/** Notes a fault of ours. Only the error's text: errors of the database also carry the values of the query. */
export function logFault(what: string, error: unknown): void {
  console.error(`${what} failed:`, error instanceof Error ? error.stack : String(error))
}
