const known = new WeakSet<object>()

/** Tells the log, and who collects reports, of a fault that the app can go on with. */
export function reportKnownFault(fault: Error): void {
  known.add(fault)
  // The server reads sessions too.
  if (typeof reportError === 'function') reportError(fault)
  else console.warn(fault)
}

export const isKnownFault = (fault: unknown) => known.has(fault as object)
