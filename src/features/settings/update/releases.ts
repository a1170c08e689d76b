import { hexadecimal, randomBytes } from '#core/ids.ts'
import {
  FormatError,
  type JsonMap,
  jsonMapOrEmpty,
  optionalInt,
  optionalTextForm,
  readInt,
  readText,
  trimmedText,
} from '#core/json.ts'
import type { ApiClient } from '#core/net/api-client.ts'
import { gql } from '#core/net/document.ts'
import { parseUrl } from '#core/net/hosts.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { webDomainFromApiOrigin } from '#core/net/web-origin.ts'
import type { DistributionInfo } from '#core/platform/distribution.ts'

/** A package on the service's website, for installations that came from there. */
export interface DirectRelease {
  readonly releaseId: string
  readonly versionName: string
  readonly versionCode: number
  readonly isForced: boolean
  readonly autoDownload: boolean
  readonly downloadUrl: string
  /** The package's name on the device. */
  readonly file: string
  readonly byteSize: number
  /** In upper-case hexadecimal, as the next. */
  readonly checksumSha256: string
  readonly signingCertSha256: string
  readonly releaseNotes: string
}

/** What the backend knows of a newer release in a store. */
export interface StoreRelease {
  readonly isAvailable: boolean
  readonly isForced: boolean
  readonly releaseId?: string | undefined
  readonly versionName?: string | undefined
  readonly versionCode?: number | undefined
  readonly releaseNotes?: string | undefined
  readonly storeUrl?: string | undefined
  readonly appStoreId?: string | undefined
}

const noStoreRelease: StoreRelease = { isAvailable: false, isForced: false }

const checkAppUpdate = gql`
  query checkAppUpdate($input: AppUpdateCheckInput!) {
    checkAppUpdate(input: $input) {
      available releaseId versionName versionCode updateType autoDownload downloadUrl byteSize checksumSha256
      signingCertSha256 releaseNotes
    }
  }`
const checkStoreAppUpdate = gql`
  query checkStoreAppUpdate($input: AppUpdateCheckInput!) {
    checkStoreAppUpdate: checkAppUpdate(input: $input) {
      available releaseId versionName versionCode updateType releaseNotes delivery storeUrl appStoreId
    }
  }`

/** Packages come from the service's own domain only, however the address leads there. */
export function packageAddresses(apiOrigin: string): RegExp {
  const domain = webDomainFromApiOrigin(apiOrigin).replaceAll('.', '\\.')
  return domain ? new RegExp(`^https://([\\w-]+\\.)*${domain}/downloads/android/releases/[^?#]*$`) : /^(?!)/
}

export function parseDirectRelease(answer: JsonMap, apiOrigin: string): DirectRelease {
  const url = parseUrl(readText(answer.downloadUrl, 'downloadUrl'))
  if (!url || !packageAddresses(apiOrigin).test(url.href)) throw new FormatError('Untrusted app update URL')
  const release = {
    releaseId: readText(answer.releaseId, 'releaseId'),
    versionName: readText(answer.versionName, 'versionName'),
    versionCode: readInt(answer.versionCode, 'versionCode'),
    isForced: answer.updateType === 'FORCE',
    autoDownload: answer.autoDownload === true,
    downloadUrl: url.href,
    file: url.pathname.split('/').at(-1)!,
    byteSize: readInt(answer.byteSize, 'byteSize'),
    checksumSha256: readText(answer.checksumSha256, 'checksumSha256').toUpperCase(),
    signingCertSha256: readText(answer.signingCertSha256, 'signingCertSha256').replaceAll(':', '').toUpperCase(),
    releaseNotes: readText(answer.releaseNotes, 'releaseNotes'),
  }
  const isDigest = (text: string) => /^[0-9A-F]{64}$/.test(text)
  const isSound =
    release.releaseId !== '' &&
    release.versionCode > 0 &&
    release.byteSize > 0 &&
    isDigest(release.checksumSha256) &&
    isDigest(release.signingCertSha256) &&
    /^[\w-][\w.-]*$/.test(release.file)
  if (!isSound) throw new FormatError('Invalid app update metadata')
  return release
}

const storeOrigins = ['https://play.google.com/', 'https://apps.apple.com/', 'https://apps.microsoft.com/']

export function parseStoreRelease(answer: JsonMap, channel: string): StoreRelease {
  if (answer.delivery != null && answer.delivery !== channel) return noStoreRelease
  const versionCode = optionalInt(answer.versionCode)
  const storeUrl = parseUrl(optionalTextForm(answer.storeUrl) ?? '')
  const isStore = storeUrl && !storeUrl.username && storeOrigins.some((origin) => storeUrl.href.startsWith(origin))
  const appStoreId = optionalTextForm(answer.appStoreId) ?? ''
  return {
    isAvailable: answer.available === true && versionCode !== undefined && versionCode >= 1,
    isForced: answer.updateType === 'FORCE',
    releaseId: optionalTextForm(answer.releaseId),
    versionName: optionalTextForm(answer.versionName),
    versionCode,
    releaseNotes: trimmedText(answer.releaseNotes),
    storeUrl: isStore ? storeUrl.href : undefined,
    appStoreId: /^[1-9]\d{0,15}$/.test(appStoreId) ? appStoreId : undefined,
  }
}

export const storePlatforms: Readonly<Record<string, string>> = {
  GOOGLE_PLAY: 'ANDROID',
  APP_STORE: 'IOS',
  MICROSOFT_STORE: 'WINDOWS',
}

/** Packages of these come by their own way, also when the app says that it came from the website. */
const stores = [
  'com.android.vending',
  'com.huawei.appmarket',
  'com.xiaomi.market',
  'com.oppo.market',
  'com.heytap.market',
  'com.bbk.appstore',
  'com.tencent.android.qqdownloader',
  'com.sec.android.app.samsungapps',
]

export function isWebsiteInstall({
  channel,
  installerPackageName = '',
  initiatingPackageName = '',
}: DistributionInfo): boolean {
  return channel === 'WEBSITE' && !stores.includes(installerPackageName) && !stores.includes(initiatingPackageName)
}

const abis: Readonly<Record<string, string>> = {
  'arm64-v8a': 'ARM64_V8A',
  'armeabi-v7a': 'ARMEABI_V7A',
  x86_64: 'X86_64',
}

/** Asks the backend for newer releases. Nobody has to be signed in, and no lasting name is told. */
export class ReleaseService {
  private readonly deviceId = hexadecimal(randomBytes(16))

  constructor(private readonly api: ApiClient) {}

  async direct({ versionCode, supportedAbis }: DistributionInfo): Promise<DirectRelease | undefined> {
    const androidAbi = supportedAbis.map((abi) => abis[abi.toLowerCase()]).find(Boolean)
    const { deviceId } = this
    const input = { platform: 'ANDROID', channel: 'WEBSITE', versionCode, deviceId, ...(androidAbi && { androidAbi }) }
    return runGraphQlRequest(this.api, checkAppUpdate, {
      variables: { input },
      auth: false,
      parse: (value) => {
        const answer = jsonMapOrEmpty(value)
        return answer.available === true ? parseDirectRelease(answer, this.api.region.value.apiOrigin) : undefined
      },
    })
  }

  async store({ channel, versionCode }: DistributionInfo, locale: string): Promise<StoreRelease> {
    const platform = storePlatforms[channel]
    if (!platform || versionCode < 1) return noStoreRelease
    const { deviceId } = this
    const input = { platform, channel, versionCode, deviceId, ...(locale && { locale }) }
    return runGraphQlRequest(this.api, checkStoreAppUpdate, {
      variables: { input },
      auth: false,
      parse: (value) => parseStoreRelease(jsonMapOrEmpty(value), channel),
    })
  }
}
