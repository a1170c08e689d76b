import { readFileSync } from 'node:fs'

const folder = new URL('../../content/engine/', import.meta.url)

/** The weights file in use, for tests and measurements. */
export function currentWeights(): Uint8Array<ArrayBuffer> {
  const { grades } = JSON.parse(readFileSync(new URL('weights.json', folder), 'utf8'))
  return new Uint8Array(readFileSync(new URL(grades[0].file, folder)))
}
