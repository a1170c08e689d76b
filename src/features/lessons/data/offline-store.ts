import { provider } from '#core/container.ts'
import { digestOf } from '#core/digest.ts'
import { isJsonMap, type JsonMap, jsonMapOrEmpty, optionalTextForm } from '#core/json.ts'
import { currentRegionEndpoints } from '#core/net/endpoints.ts'
import { isIpAddress, parseUrl } from '#core/net/hosts.ts'
import { webDomainFromApiOrigin } from '#core/net/web-origin.ts'
import { type Files, filesProvider } from '#core/platform/files.ts'

export type OfflineKind = 'course' | 'knowledge-map' | 'knowledge-maps' | 'lesson'

const folder = 'support/learn_offline'
const manifestFile = `${folder}/manifest.json`
const schemaVersion = 1
const locales: readonly unknown[] = ['ZH_CN', 'EN']

interface Sealed {
  readonly slug: string
  readonly locale: string
  readonly revision: number
  readonly checksum: string
}

/** What tells one edition of a document from all others; undefined for one that lacks it. */
function sealOf(kind: OfflineKind, payload: JsonMap): Sealed | undefined {
  const revision = kind === 'lesson' ? payload.revisionNo : payload.contentRevision
  const slug = optionalTextForm(payload.slug) ?? ''
  const locale = optionalTextForm(payload.resolvedContentLocale) ?? ''
  const checksum = (optionalTextForm(payload.checksumSha256) ?? '').toLowerCase()
  const isWhole = slug && locales.includes(locale) && /^[0-9a-f]{64}$/.test(checksum)
  return isWhole && Number.isInteger(revision) && (revision as number) > 0
    ? { slug, locale, revision: revision as number, checksum }
    : undefined
}

/**
 * Keeps courses, maps and lessons on the device, the last edition of each in both languages. Only what the manifest names
 * counts, and only when it is still what the manifest says.
 */
export class LearnOfflineStore {
  constructor(
    private readonly files: Files,
    private readonly apiOrigin: () => string,
  ) {}

  /** Answers false for a document that does not say which edition it is. */
  async store(kind: OfflineKind, payload: JsonMap): Promise<boolean> {
    const seal = sealOf(kind, payload)
    if (!seal) return false
    const { slug, locale, revision, checksum } = seal
    const key = `${kind}\0${slug}\0${locale}`
    const file = `${kind}-${digestOf(key)}-r${revision}-${checksum.slice(0, 12)}.json`
    await this.files.inTurn(manifestFile, async () => {
      const manifest = await this.manifest()
      const content = jsonMapOrEmpty(manifest.content)
      const before = jsonMapOrEmpty(content[key]).file
      const entry = { kind, slug, contentLocale: locale, revision, checksumSha256: checksum, file }
      await this.files.write(`${folder}/json/${file}`, JSON.stringify(payload))
      const updatedAtUtc = new Date().toISOString()
      const changed = { ...manifest, content: { ...content, [key]: { ...entry, updatedAtUtc } } }
      await this.files.write(manifestFile, JSON.stringify(changed))
      if (typeof before === 'string' && before !== file) await this.files.remove(`${folder}/json/${before}`)
    })
    return true
  }

  async read(kind: OfflineKind, slug: string, locale: string): Promise<JsonMap | undefined> {
    const entry = jsonMapOrEmpty(jsonMapOrEmpty((await this.manifest()).content)[`${kind}\0${slug}\0${locale}`])
    const { file } = entry
    if (typeof file !== 'string' || !/^[a-z0-9-]+\.json$/.test(file)) return undefined
    const payload = await this.readJson(`${folder}/json/${file}`)
    const seal = payload && sealOf(kind, payload)
    const isIt =
      seal?.slug === slug &&
      seal.locale === locale &&
      seal.revision === entry.revision &&
      seal.checksum === entry.checksumSha256
    return isIt ? payload : undefined
  }

  /** Where a recording lies on the device, if it does. */
  async findAsset(address: string): Promise<Blob | undefined> {
    const url = parseUrl(address)
    if (!url || !this.isOwn(url)) return undefined
    url.hash = ''
    const { file } = jsonMapOrEmpty(jsonMapOrEmpty((await this.manifest()).assets)[digestOf(url.href)])
    return typeof file === 'string' && /^[0-9a-f]{64}$/.test(file)
      ? this.files.open(`${folder}/assets/${file}`)
      : undefined
  }

  /** Only what our own servers say is kept. */
  private isOwn({ protocol, hostname, username, password, port }: URL): boolean {
    if (protocol !== 'https:' || !hostname || username || password || port || isIpAddress(hostname)) return false
    const origin = this.apiOrigin()
    const domain = webDomainFromApiOrigin(origin)
    return hostname === parseUrl(origin)?.hostname || (domain !== '' && `.${hostname}`.endsWith(`.${domain}`))
  }

  private async manifest(): Promise<JsonMap> {
    const manifest = await this.readJson(manifestFile)
    return manifest?.schemaVersion === schemaVersion ? manifest : { schemaVersion, content: {}, assets: {} }
  }

  private async readJson(path: string): Promise<JsonMap | undefined> {
    try {
      const value: unknown = JSON.parse((await this.files.readText(path)) ?? 'null')
      return isJsonMap(value) ? value : undefined
    } catch {
      return undefined
    }
  }
}

export const learnOfflineStoreProvider = provider(
  (get) => new LearnOfflineStore(get(filesProvider), () => get(currentRegionEndpoints).value.apiOrigin),
)
