import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex } from '@noble/hashes/utils.js'
import { base64Of } from '#core/base64.ts'
import type { FileReceiver } from '#core/engine/weights/file-receiver.ts'
import { FormatError, jsonMapOrEmpty, optionalInt, optionalTextForm } from '#core/json.ts'
import type { NativeChannel } from '#core/platform/channels.ts'
import type { Files } from '#core/platform/files.ts'
import type { DirectRelease } from './releases.ts'

const folder = 'temporary/app_updates'
const pathOf = ({ file }: DirectRelease) => `${folder}/${file}`
const pieceBytes = 1 << 20
const silenceLimit = 600_000

async function* piecesOf(file: Blob) {
  for (let at = 0; at < file.size; at += pieceBytes) {
    yield { at, bytes: new Uint8Array(await file.slice(at, at + pieceBytes).arrayBuffer()) }
  }
}

/** The system does not yet let the app install packages. */
export class InstallPermissionRequired extends Error {
  override name = 'InstallPermissionRequired'
}

/** Packages from the service's website: fetched, proved and handed to the system's installer. */
export class PackageFiles {
  constructor(
    private readonly files: Files,
    private readonly receive: FileReceiver,
    private readonly installer: NativeChannel,
  ) {}

  /** Makes the package ready; one that broke off goes on from there. */
  async fetch(release: DirectRelease, from: RegExp, onProgress: (share: number) => void): Promise<void> {
    const path = pathOf(release)
    if (await this.isWhole(release)) return onProgress(1)
    const { downloadUrl: url, file, byteSize: bytes, checksumSha256 } = release
    const wanted = { url, file, bytes, sha256: checksumSha256.toLowerCase(), from, silenceLimit }
    await this.receive(`${path}.part`, wanted, { onProgress })
    await this.files.remove(path)
    await this.files.rename(`${path}.part`, path)
  }

  private async isWhole(release: DirectRelease): Promise<boolean> {
    const file = await this.files.open(pathOf(release))
    if (file?.size !== release.byteSize) return false
    const hash = sha256.create()
    for await (const { bytes } of piecesOf(file)) hash.update(bytes)
    return bytesToHex(hash.digest()).toUpperCase() === release.checksumSha256
  }

  async remove(release: DirectRelease): Promise<void> {
    await this.files.remove(pathOf(release)).catch(() => {})
  }

  /** Installs the package if the system finds in it what the release promises. */
  async install(release: DirectRelease): Promise<void> {
    const path = pathOf(release)
    await this.handOver(path)
    const found = jsonMapOrEmpty(await this.installer.invoke('validateApk', { path }))
    if (found.valid !== true) {
      throw new FormatError(`APK validation failed: ${optionalTextForm(found.code) ?? 'UNKNOWN'}`)
    }
    if (optionalInt(found.versionCode) !== release.versionCode || found.versionName !== release.versionName) {
      throw new FormatError('APK version does not match the published release metadata')
    }
    const signers = (optionalTextForm(found.signingCertSha256) ?? '').split(',')
    if (!signers.includes(release.signingCertSha256)) {
      throw new FormatError('APK signer does not match release metadata')
    }
    if ((await this.installer.invoke('canRequestPackageInstalls')) !== true) {
      await this.installer.invoke('openUnknownSourcesSettings')
      throw new InstallPermissionRequired()
    }
    await this.installer.invoke('installApk', { path })
  }
  /** The system's installer cannot look into the page's own files. */
  private async handOver(path: string): Promise<void> {
    const file = await this.files.open(path)
    if (!file) throw new FormatError('The package is gone')
    for await (const { at, bytes } of piecesOf(file)) {
      await this.installer.invoke('receiveApk', { path, at, base64: base64Of(bytes) })
    }
  }
}
