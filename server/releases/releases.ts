import type { AppUiLocale } from '#core/l10n/locale.ts'
import type { Client, Context } from '../context.ts'
import { localeOf } from '../languages.ts'
import { Refusal } from '../refusal.ts'
import type { Settings } from '../settings.ts'

/** A release that one kind of installation can get, as the operators describe it. */
export interface Release {
  readonly releaseId: string
  readonly versionName: string
  readonly versionCode: number
  readonly updateType?: 'OPTIONAL' | 'FORCE'
  /** By language; English speaks for those that are missing. */
  readonly releaseNotes?: Readonly<Partial<Record<AppUiLocale, string>>>
  readonly autoDownload?: boolean
  readonly downloadUrl?: string
  readonly byteSize?: number
  readonly checksumSha256?: string
  readonly signingCertSha256?: string
  readonly storeUrl?: string
  readonly appStoreId?: string
}

interface Check {
  readonly channel: string
  readonly versionCode: number
  readonly locale?: string
}

export const queries = {
  newestReleases: (_: unknown, { region }: Context) =>
    Object.entries(region.settings.releases ?? {}).map(([channel, release]) => ({ channel, ...release })),

  checkAppUpdate({ input }: { input: Check }, { region, client }: Context) {
    const { channel, versionCode, locale } = input
    const release = region.settings.releases?.[channel]
    if (!release) return { available: false }
    if (release.versionCode <= versionCode) {
      // A build that is refused all the same still finds its store.
      const { storeUrl, appStoreId } = release
      return { available: false, storeUrl, appStoreId }
    }
    const notes = release.releaseNotes ?? {}
    return {
      updateType: 'OPTIONAL',
      autoDownload: false,
      ...release,
      releaseNotes: notes[localeOf(locale ?? client.languages)] ?? notes.en ?? '',
      available: true,
      delivery: channel,
    }
  },
}

/** What an old build may still do: find its successor, on the website as who it is here, and tell what went wrong. */
const openToAll = ['checkAppUpdate', 'checkStoreAppUpdate', 'reportClientError', 'refreshSession', 'beginAppHandoff']

/** Sends builds away that no longer understand this server. */
export function refuseOldBuild({ leastBuild }: Settings, { version }: Client, operationName = ''): void {
  const build = Number(version?.split('+')[1])
  if (leastBuild === undefined || !(build < leastBuild) || openToAll.includes(operationName)) return
  throw new Refusal('CLIENT_UPGRADE_REQUIRED', 'This version of the app is too old', {
    httpStatus: 426,
    minBuildNumber: leastBuild,
    downloadPageKey: 'official-app-download',
  })
}
