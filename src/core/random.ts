/** 32 random bits at a time, the same ones in every run. */
export function randomBitsFrom(seed: number): () => number {
  let state = seed
  return () => {
    state = (state + 0x9e3779b9) | 0
    let bits = Math.imul(state ^ (state >>> 16), 0x21f0aaad)
    bits = Math.imul(bits ^ (bits >>> 15), 0x735a2d97)
    return bits ^ (bits >>> 15)
  }
}

/** Numbers from 0 to 1, the same ones in every run. */
export function randomFrom(seed: number): () => number {
  const nextBits = randomBitsFrom(seed)
  return () => (nextBits() >>> 0) / 2 ** 32
}
