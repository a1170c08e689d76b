import { provider } from '#core/container.ts'
import { Events } from '#core/events.ts'
import { FormatError, optional, readFlag, readInt, readList, readMap, readText } from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { type Files, filesProvider } from '#core/platform/files.ts'
import { type Preferences, preferencesProvider } from '#core/platform/preferences.ts'
import type { SpeechScene } from './speech-context.ts'
import type { PackageHead } from './speech-desk.ts'
import { type FarDesk, speechDeskProvider } from './speech-worker.ts'

const manifestOperation = gql`
  query featureSpeechManifest($scene: String!) {
    featureSpeechManifest(
      scene: $scene
      extractor: "go-basic-rules/2"
      matcher: "runtime-feature-matcher/1"
      policy: "runtime-rule-evidence/1"
      packageSchemas: ["feature-speech-package/1", "feature-speech-package/2"]
    ) {
      epoch compatible revokedHashes
      active { packageKey revision contentSha256 }
    }
  }`

const packageOperation = gql`
  query featureSpeechPackage($packageKey: String!, $revision: Int!, $contentSha256: String!) {
    featureSpeechPackage(packageKey: $packageKey, revision: $revision, contentSha256: $contentSha256)
  }`

type PackageName = Pick<PackageHead, 'packageKey' | 'revision' | 'contentSha256'>

interface Manifest {
  /** Grows with every change; 0 as long as the server has nothing to say. */
  readonly epoch: number
  readonly compatible: boolean
  readonly revokedHashes: readonly string[]
  readonly active?: PackageName | undefined
}

const digest = /^[a-f0-9]{64}$/

function readDigests(value: unknown): readonly string[] {
  const digests = readList(value).map((entry) => readText(entry))
  if (!digests.every((entry) => digest.test(entry))) throw new FormatError('Invalid revocations')
  return digests
}

const readName = (value: unknown): PackageName => {
  const json = readMap(value, 'active')
  return {
    packageKey: readText(json.packageKey, 'packageKey'),
    revision: readInt(json.revision, 'revision'),
    contentSha256: readText(json.contentSha256, 'contentSha256'),
  }
}

function readManifest(value: unknown): Manifest {
  const json = readMap(value)
  return {
    epoch: readInt(json.epoch, 'epoch'),
    compatible: readFlag(json.compatible, 'compatible'),
    revokedHashes: readDigests(json.revokedHashes),
    active: optional(readName)(json.active),
  }
}

/** What the coaches say in one scene, and up to when the server has spoken of it. */
interface SceneState {
  epoch: number
  installed?: PackageHead | undefined
}

const keyPrefix = 'coach.features.v1.'
const revocationsKey = `${keyPrefix}_revocations`
const fileOf = (contentSha256: string) => `support/coach/${contentSha256}.json`

interface Services {
  readonly api: ApiClient
  readonly files: Pick<Files, 'readText' | 'write' | 'remove'>
  readonly preferences: Preferences
  readonly desk: FarDesk
  /** The text of the package that comes with the app. */
  readonly loadBundled: () => Promise<string>
}

const isSame = (a: PackageName | undefined, b: PackageName) =>
  a?.packageKey === b.packageKey && a.revision === b.revision && a.contentSha256 === b.contentSha256

/**
 * Keeps the packages of lines about the stones on the board. The newest one that the server names is fetched and checked;
 * until the server has named one, the app's own speaks. A server can take a package back for good.
 */
export class FeatureSpeechPackageService {
  /** Something may no longer be said. */
  readonly revocations = new Events<void>()

  private readonly scenes = new Map<SpeechScene, SceneState>()
  private readonly revoked = new Set<string>()
  private readonly loads = new Map<SpeechScene, Promise<void>>()
  private readonly refreshes = new Map<SpeechScene, Promise<void>>()

  constructor(private readonly services: Services) {}

  activePackageFor(scene: SpeechScene): PackageHead | undefined {
    const installed = this.scenes.get(scene)?.installed
    return installed && !this.isRevokedHash(installed.contentSha256) ? installed : undefined
  }

  isRevokedHash(contentSha256: string): boolean {
    return this.revoked.has(contentSha256)
  }

  /** Brings what is on the device; once is enough. */
  loadStoredPackage(scene: SpeechScene): Promise<void> {
    const load = this.loads.get(scene) ?? this.load(scene).catch(() => {})
    this.loads.set(scene, load)
    return load
  }

  /** Asks the server what the coaches shall say. Whatever fails, they go on with what they have. */
  refreshFromManifest(scene: SpeechScene): Promise<void> {
    const refresh =
      this.refreshes.get(scene) ??
      this.refresh(scene)
        .catch(() => {})
        .finally(() => this.refreshes.delete(scene))
    this.refreshes.set(scene, refresh)
    return refresh
  }

  private async load(scene: SpeechScene) {
    const { files, loadBundled } = this.services
    const state: SceneState = { epoch: 0 }
    this.scenes.set(scene, state)
    await this.loadRevocations()
    const stored = await this.readRecord(scene)
    state.epoch = stored?.epoch ?? 0
    // What the server has said holds, also that its own lines are taken back. They may only have been lost.
    const isSilenced = state.epoch > 0 && (!stored?.package || this.isRevokedHash(stored.package))
    if (stored?.package !== undefined) {
      const text = await files.readText(fileOf(stored.package)).catch(() => undefined)
      if (text !== undefined) await this.install(scene, text, stored.package).catch(() => {})
    }
    if (!state.installed && !isSilenced) await this.install(scene, await loadBundled())
  }

  private async loadRevocations() {
    const text = await this.services.preferences.readText(revocationsKey)
    try {
      for (const entry of readDigests(JSON.parse(text ?? '[]'))) this.revoked.add(entry)
    } catch {
      // Nobody can tell what was meant; the server says it again.
    }
  }

  private async readRecord(scene: SpeechScene) {
    const text = await this.services.preferences.readText(keyPrefix + scene)
    try {
      const json = readMap(JSON.parse(text ?? '{}'))
      return { epoch: readInt(json.epoch), package: optional(readText)(json.package) }
    } catch {
      return undefined
    }
  }

  /** `wanted` names the package, of which the text may hold something else by now. */
  private async install(scene: SpeechScene, text: string, wanted?: string) {
    const head = await this.services.desk.read(text)
    const { contentSha256, scenes } = head
    const isIt = contentSha256 === (wanted ?? contentSha256) && scenes.includes(scene)
    if (!isIt || this.isRevokedHash(contentSha256)) throw new FormatError('Manifest mismatch')
    this.scenes.get(scene)!.installed = head
  }

  private async refresh(scene: SpeechScene) {
    await this.loadStoredPackage(scene)
    const { api, preferences } = this.services
    const { epoch, compatible, revokedHashes, active } = await runGraphQlRequest(api, manifestOperation, {
      variables: { scene },
      parse: readManifest,
    })
    await this.revoke(revokedHashes)
    const state = this.scenes.get(scene)!
    if (epoch < state.epoch || !compatible || (epoch === 0 && !active)) return
    if (!active) state.installed = undefined
    else if (!isSame(state.installed, active)) await this.fetchPackage(scene, active)
    state.epoch = epoch
    await preferences.write(keyPrefix + scene, JSON.stringify({ epoch, package: active?.contentSha256 }))
  }

  private async revoke(digests: readonly string[]) {
    if (digests.every(this.isRevokedHash, this)) return
    for (const entry of digests) this.revoked.add(entry)
    this.revocations.emit()
    await this.services.preferences.write(revocationsKey, JSON.stringify([...this.revoked].sort()))
  }

  private async fetchPackage(scene: SpeechScene, active: PackageName) {
    const { api, files } = this.services
    const { packageKey, revision, contentSha256 } = this.scenes.get(scene)?.installed ?? {}
    // What differs has another number.
    if (packageKey === active.packageKey && revision === active.revision) {
      throw new FormatError('PACKAGE_REVISION_CONFLICT')
    }
    const text = await runGraphQlRequest(api, packageOperation, {
      variables: { ...active },
      parse: (value) => readText(value, 'Package'),
    })
    await this.install(scene, text, active.contentSha256)
    await files.write(fileOf(active.contentSha256), text)
    const isInUse = [...this.scenes.values()].some(({ installed }) => installed?.contentSha256 === contentSha256)
    if (contentSha256 && !isInUse) await files.remove(fileOf(contentSha256))
  }
}

export const speechPackagesProvider = provider(
  (get) =>
    new FeatureSpeechPackageService({
      api: get(apiClientProvider),
      files: get(filesProvider),
      preferences: get(preferencesProvider),
      desk: get(speechDeskProvider),
      async loadBundled() {
        const answer = await fetch('/assets/coach/feature_speech.json')
        if (!answer.ok) throw new Error(`The coaches' lines answered with status ${answer.status}`)
        return answer.text()
      },
    }),
)
