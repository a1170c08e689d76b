import { Events } from '../../events.ts'
import { randomBytes } from '../../ids.ts'
import { jsonMapOrEmpty, optionalText, parseIsoDate } from '../../json.ts'
import type { SecureStore } from '../../platform/secure-store.ts'
import { oneAtATime } from '../../single-flight.ts'

export interface GuestCredentials {
  /** Names this installation for as long as it stands. */
  readonly installId: string
  readonly guestToken?: string
  readonly guestId?: string
  readonly expiresAt?: Date
  /** The person chose to go on as a guest; only then is the token sent. */
  readonly loginActive: boolean
}

const key = 'guest_credentials_v1'

export function isGuestTokenValid({ guestToken, expiresAt }: GuestCredentials): boolean {
  return Boolean(guestToken) && expiresAt !== undefined && expiresAt.getTime() > Date.now() + 60_000
}

function parseGuestCredentials(text: string): GuestCredentials | undefined {
  try {
    const json = jsonMapOrEmpty(JSON.parse(text))
    const guestToken = optionalText(json.guestToken)
    const guestId = optionalText(json.guestId)
    const expiresAt = parseIsoDate(json.expiresAt)
    return {
      installId: optionalText(json.installId) ?? '',
      ...(guestToken !== undefined && { guestToken }),
      ...(guestId !== undefined && { guestId }),
      ...(expiresAt && { expiresAt }),
      loginActive: json.loginActive === true,
    }
  } catch {
    return undefined
  }
}

function guestCredentialsText({ installId, guestToken, guestId, expiresAt, loginActive }: GuestCredentials): string {
  return JSON.stringify({
    version: 1,
    installId,
    guestToken,
    guestId,
    expiresAt,
    loginActive: loginActive || undefined,
  })
}

function newInstallId(): string {
  return btoa(String.fromCharCode(...randomBytes(16)))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
    .replaceAll('=', '')
}

export class GuestCredentialStore {
  /** Who the guest is by the newest token. Whose last one was a player's by now is somebody else. */
  readonly issued = new Events<string>()
  private firstGuest: string | undefined
  private readonly runExclusive = oneAtATime()

  constructor(private readonly store: SecureStore) {}

  loadGuestCredentials(): Promise<GuestCredentials | undefined> {
    return this.runExclusive(() => this.load())
  }

  /** Whom the device knew as its guest when the app was opened. Somebody else may be here by now. */
  async loadFirstGuest(): Promise<string | undefined> {
    await this.loadGuestCredentials()
    return this.firstGuest
  }

  getOrCreateInstallId(): Promise<string> {
    return this.runExclusive(async () => {
      const stored = (await this.load())?.installId
      if (stored) return stored
      const installId = newInstallId()
      await this.save({ installId, loginActive: false })
      return installId
    })
  }

  /** Keeps a newly issued token beside what is stored. */
  async saveGuestToken(token: Required<Omit<GuestCredentials, 'loginActive'>>): Promise<void> {
    await this.runExclusive(async () => {
      await this.save({ ...token, loginActive: (await this.load())?.loginActive ?? false })
    })
    this.issued.emit(token.guestId)
  }

  /** The guest has an account now: the next one here is somebody else, and gets a token of their own. */
  dropTokenOf(playerId: string): Promise<void> {
    return this.runExclusive(async () => {
      const stored = await this.load()
      if (!stored?.guestToken || stored.guestId !== playerId) return
      const { guestToken, expiresAt, ...rest } = stored
      await this.save(rest)
    })
  }

  setGuestLoginActive(loginActive: boolean): Promise<void> {
    return this.update((credentials) => ({ ...credentials, loginActive }))
  }

  /** The guest's token for requests: none before the person chose to go on as a guest. */
  async guestBearerToken(): Promise<string | undefined> {
    const credentials = await this.loadGuestCredentials()
    return (credentials?.loginActive && credentials.guestToken) || undefined
  }

  private update(change: (credentials: GuestCredentials) => GuestCredentials): Promise<void> {
    return this.runExclusive(async () => {
      const credentials = await this.load()
      if (credentials) await this.save(change(credentials))
    })
  }

  private async load(): Promise<GuestCredentials | undefined> {
    const text = await this.store.read(key)
    const credentials = text ? parseGuestCredentials(text) : undefined
    this.firstGuest ??= credentials?.guestId
    return credentials
  }

  private save(credentials: GuestCredentials): Promise<void> {
    return this.store.write(key, guestCredentialsText(credentials))
  }
}
