import { provider } from '../../container.ts'
import { FormatError } from '../../json.ts'
import { type Connectivity, connectivityProvider, isMetered } from '../../platform/connectivity.ts'
import { type Files, filesProvider } from '../../platform/files.ts'
import { oneAtATime } from '../../single-flight.ts'
import { OfflineWeightException } from '../weights/failure.ts'
import { type FileReceiver, fileReceiverProvider } from '../weights/file-receiver.ts'
import { JoinedRuns } from '../weights/joined-runs.ts'
import type { ReceiveOptions } from '../weights/receive-file.ts'
import { receiveOnce, practiceFolder as root } from '../weights/receive-once.ts'
import { AiPracticeResourceException } from './failure.ts'
import type { ModelRelease, ModelTransport } from './preparation.ts'

export type AiPracticeModelState = 'ready' | 'partial' | 'missing'

export interface DownloadOptions extends ReceiveOptions {
  readonly wifiOnly: boolean
}

function safeName(text: string, what: string): string {
  if (!/^[A-Za-z0-9._-]+$/.test(text) || text === '.' || text === '..') throw new FormatError(`Unsafe model ${what}`)
  return text
}

/** Names from outside become names of files: none of them leads out of the place for models. */
const practiceModelFile = ({ id, immutableObjectKey }: ModelRelease) =>
  `${root}/${safeName(id, 'release id')}/${safeName(immutableObjectKey.split('/').at(-1)!, 'object key')}`

/** The practice models on this device. */
export class PracticeModelStore {
  private readonly downloads = new JoinedRuns()
  private readonly users = new Map<string, number>()
  private readonly inTurn = oneAtATime()

  constructor(
    private readonly files: Files,
    private readonly receive: FileReceiver,
    private readonly connectivity: Connectivity,
  ) {}

  /** By its size alone; `verifiedModelPath` reads the whole file. */
  async modelFileState(release: ModelRelease): Promise<AiPracticeModelState> {
    const path = practiceModelFile(release)
    const size = await this.files.size(path)
    if (size !== undefined) return size === release.byteSize ? 'ready' : 'missing'
    return (await this.files.size(`${path}.part`)) === undefined ? 'missing' : 'partial'
  }

  /** Where a model lies that is exactly what was released. Engines open no other. */
  async verifiedModelPath(release: ModelRelease): Promise<string | undefined> {
    if ((await this.modelFileState(release)) !== 'ready') return undefined
    const path = practiceModelFile(release)
    const [content, { digestOf }] = await Promise.all([this.files.readBytes(path), import('../../digest.ts')])
    return content && digestOf(content) === release.checksumSha256 ? path : undefined
  }

  /** Makes the model ready, or throws an `AiPracticeResourceException`. */
  async downloadModelRelease(
    release: ModelRelease,
    transport: ModelTransport,
    options: DownloadOptions,
  ): Promise<void> {
    if (transport.modelReleaseId !== release.id) {
      throw new AiPracticeResourceException('corrupted', 'Model transport does not match the immutable release')
    }
    if (transport.expiresAt.getTime() < Date.now()) {
      throw new AiPracticeResourceException('network', 'Model transport has expired')
    }
    if (await this.verifiedModelPath(release)) return
    if (options.wifiOnly && isMetered(await this.connectivity.read())) {
      throw new AiPracticeResourceException('wifiRequired', 'An unmetered network is required')
    }
    const { id, byteSize, checksumSha256 } = release
    const wanted = { url: transport.downloadUrl, file: id, bytes: byteSize, sha256: checksumSha256 }
    const path = practiceModelFile(release)
    try {
      await this.downloads.join(path, options, (joined) => receiveOnce(this.files, this.receive, path, wanted, joined))
    } catch (error) {
      if (error instanceof OfflineWeightException) throw new AiPracticeResourceException(error.kind, error.message)
      if (options.signal?.aborted) throw new AiPracticeResourceException('network', String(error))
      throw error
    }
  }

  /** Keeps the model from being cleared away; returns what gives it free. */
  hold({ id }: ModelRelease): () => void {
    this.users.set(id, (this.users.get(id) ?? 0) + 1)
    return () => void this.users.set(id, this.users.get(id)! - 1)
  }

  /** Removes all but the newest models, the catalogue naming the oldest first. Those that are kept or in use stay. */
  enforcePracticeRetention(keep: ReadonlySet<string>, catalogue: readonly ModelRelease[], most = 2): Promise<void> {
    return this.inTurn(async () => {
      const present: ModelRelease[] = []
      for (const release of catalogue) {
        if ((await this.modelFileState(release)) !== 'missing') present.push(release)
      }
      let remaining = present.length
      for (const release of present) {
        if (remaining <= most) return
        if (keep.has(release.id) || this.users.get(release.id)) continue
        await this.files.remove(practiceModelFile(release))
        await this.files.remove(`${practiceModelFile(release)}.part`)
        remaining--
      }
    })
  }
}

export const practiceModelStoreProvider = provider(
  (get) => new PracticeModelStore(get(filesProvider), get(fileReceiverProvider), get(connectivityProvider)),
)
