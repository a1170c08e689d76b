/** What a weights file holds: how a grade searches. */
export interface Weights {
  readonly grade: string
  readonly settings: Settings
}

export interface Settings {
  /** How many playouts stand for one of the caller's visits. */
  readonly playoutsPerVisit: number
}

const FORMAT = 'kaloran-engine-1'

/** Reads a weights file: gzipped JSON. Throws an error that says what is wrong with it. */
export async function readWeights(file: Uint8Array): Promise<Weights> {
  let text: string
  try {
    const unpacked = new Blob([file as Uint8Array<ArrayBuffer>]).stream().pipeThrough(new DecompressionStream('gzip'))
    text = await new Response(unpacked).text()
  } catch {
    throw new Error('The weights file is damaged: it cannot be unpacked')
  }
  let content: { format?: unknown } & Weights
  try {
    content = JSON.parse(text)
  } catch {
    throw new Error('The weights file is damaged: its text is broken')
  }
  if (content?.format !== FORMAT) throw new Error('The file holds no weights of this engine')
  if (!(content.settings?.playoutsPerVisit > 0)) throw new Error('The weights file lacks its settings')
  return content
}
