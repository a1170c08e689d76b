import { readFileSync } from 'node:fs'

/** Describes one weights file, as the engine's tools leave it beside the files. */
interface Grade {
  readonly level: string
  readonly elo: number
  readonly visits: number
  readonly file: string
  readonly bytes: number
  readonly sha256: string
}

export const engineWeightsFolder = new URL('../content/engine/', import.meta.url)

export const engineWeights = JSON.parse(readFileSync(new URL('weights.json', engineWeightsFolder), 'utf8')) as {
  readonly version: string
  readonly grades: readonly Grade[]
}

/** The path of a weights file on every region. It changes with the content, so that no cache gives an old one. */
export const engineWeightsPath = ({ file, sha256 }: Grade) => `/engine-weights/${sha256.slice(0, 12)}/${file}`
