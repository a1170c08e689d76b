import type { Files } from '../../platform/files.ts'
import { OfflineWeightException } from './failure.ts'
import type { FileReceiver } from './file-receiver.ts'
import type { ReceiveOptions, WantedFile } from './receive-file.ts'

export const weightsFolder = 'support/katago/models'
export const practiceFolder = 'support/ai_practice/models'

/** Makes a file for an engine ready. What the device has, or is just getting, under another name is copied. */
export function receiveOnce(
  files: Files,
  receive: FileReceiver,
  path: string,
  wanted: WantedFile,
  options: ReceiveOptions,
): Promise<void> {
  return files.inTurn(wanted.sha256, async () => {
    const part = `${path}.part`
    try {
      const twin = await findTwin(files, wanted)
      await (twin ? files.write(part, twin) : receive(part, wanted, options))
      await files.rename(part, path)
    } catch (error) {
      if (error instanceof OfflineWeightException && error.kind === 'corrupted') await files.remove(part)
      throw error
    }
  })
}

async function findTwin(files: Files, { bytes, sha256 }: WantedFile) {
  for (const folder of [weightsFolder, practiceFolder]) {
    for await (const path of pathsIn(files, folder)) {
      if ((await files.size(path)) !== bytes) continue
      const [content, { digestOf }] = await Promise.all([files.readBytes(path), import('../../digest.ts')])
      if (content && digestOf(content) === sha256) return content
    }
  }
  return undefined
}

async function* pathsIn(files: Files, folder: string): AsyncGenerator<string> {
  for (const name of await files.list(folder)) {
    const path = `${folder}/${name}`
    if ((await files.size(path)) === undefined) yield* pathsIn(files, path)
    else yield path
  }
}
