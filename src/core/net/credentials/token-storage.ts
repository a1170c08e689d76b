import type { SecureStore } from '../../platform/secure-store.ts'
import { oneAtATime } from '../../single-flight.ts'
import { isOlderToken } from './access-token.ts'

const accessKey = 'access_token'
const refreshKey = 'refresh_token'

/**
 * The tokens of the signed-in session. Nothing is kept in memory: another window of the app may have refreshed them
 * or signed out. No two operations overlap, so each may look before it writes.
 */
export class TokenStorage {
  private readonly runExclusive = oneAtATime()

  constructor(private readonly store: SecureStore) {}

  readAccessToken(): Promise<string | undefined> {
    return this.runExclusive(() => this.store.read(accessKey))
  }

  readRefreshToken(): Promise<string | undefined> {
    return this.runExclusive(() => this.store.read(refreshKey))
  }

  saveTokens(accessToken: string, refreshToken: string): Promise<void> {
    return this.runExclusive(() => this.write(accessToken, refreshToken))
  }

  /** Stores what a refresh brought, unless another sign-in or refresh was faster; answers whether it did. */
  replaceTokensAfterRefresh(accessToken: string, sentRefreshToken: string, refreshToken: string): Promise<boolean> {
    return this.runExclusive(async () => {
      if ((await this.store.read(refreshKey)) !== sentRefreshToken) return false
      const stored = await this.store.read(accessKey)
      await this.write(stored && isOlderToken(accessToken, stored) ? stored : accessToken, refreshToken)
      return true
    })
  }

  /** Stores tokens that came with an ordinary answer, unless the stored ones are as new; answers whether it did. */
  replaceTokensIfNewer(expected: string, accessToken: string, refreshToken: string): Promise<boolean> {
    return this.runExclusive(async () => {
      const stored = await this.store.read(accessKey)
      if (stored !== expected && !(stored && isOlderToken(stored, accessToken))) return false
      await this.write(accessToken, refreshToken)
      return true
    })
  }

  clearAccessToken(): Promise<void> {
    return this.runExclusive(() => this.store.remove(accessKey))
  }

  clearTokens(): Promise<void> {
    return this.runExclusive(() => this.clear())
  }

  /** Clears the session that the given tokens belong to; a newer one stays. Answers whether it cleared. */
  clearTokensIfCurrent(accessToken?: string, refreshToken?: string): Promise<boolean> {
    return this.runExclusive(async () => {
      if (accessToken === undefined && refreshToken === undefined) return false
      if (accessToken !== undefined && accessToken !== (await this.store.read(accessKey))) return false
      if (refreshToken !== undefined && refreshToken !== (await this.store.read(refreshKey))) return false
      await this.clear()
      return true
    })
  }

  private async write(accessToken: string, refreshToken: string) {
    await this.store.write(accessKey, accessToken)
    await this.store.write(refreshKey, refreshToken)
  }

  private async clear() {
    await Promise.all([this.store.remove(accessKey), this.store.remove(refreshKey)])
  }
}
