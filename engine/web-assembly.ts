/** Starts code that is kept as base64, and gives what it exports. */
export async function startCode<Exports>(code: string): Promise<Exports> {
  const { instance } = await WebAssembly.instantiate(Uint8Array.from(atob(code), (letter) => letter.charCodeAt(0)))
  return instance.exports as unknown as Exports
}

let isTold = false

/** What does the same in plain TypeScript takes several times as long; without a word nobody would find out why. */
export function tellSlowness(reason: unknown): void {
  if (!isTold) console.warn(`The engine is slow, for WebAssembly does not run: ${reason}`)
  isTold = true
}
