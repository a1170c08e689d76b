import { Capacitor } from '@capacitor/core'
import { provider } from '#core/container.ts'
import { FormatError, jsonMapOrEmpty, trimmedText } from '#core/json.ts'
import { buildSettings } from '#core/net/build-settings.ts'
import { ChannelFailure, type NativeChannel, nativeChannelsProvider } from '#core/platform/channels.ts'
import { type AuthProvider, type AuthRepository, authRepositoryProvider } from '../auth-repository.ts'

/** A provider's word for who somebody is. */
export interface ProviderCredential {
  readonly token: string
  /** The backend's own, which the provider has signed. */
  readonly nonce: string
  readonly displayName?: string | undefined
  readonly authorizationCode?: string | undefined
}

type Accounts = Pick<AuthRepository, 'beginProviderAuth' | 'isProviderEnabled'>

export interface SignInSource {
  isAvailable(): Promise<boolean>
  /**
   * Lets the person choose an account; undefined when they would rather not. `reauth`: the signed-in player proves
   * again who they are.
   */
  signIn(reauth?: boolean): Promise<ProviderCredential | undefined>
}

export class GoogleSignInSource implements SignInSource {
  constructor(
    private readonly accounts: Accounts,
    private readonly native: NativeChannel,
    private readonly serverClientId: string,
  ) {}

  async isAvailable(): Promise<boolean> {
    if (!this.serverClientId || (await this.native.invoke('isAvailable')) !== true) return false
    return this.accounts.isProviderEnabled('GOOGLE')
  }

  async signIn(reauth = false): Promise<ProviderCredential | undefined> {
    const nonce = await this.accounts.beginProviderAuth('GOOGLE', reauth)
    const answer = await askNative(this.native, { serverClientId: this.serverClientId, nonce })
    if (!answer) return undefined
    const token = trimmedText(answer.idToken)
    if (!token) throw new FormatError('Missing Google ID token')
    return { token, nonce, displayName: trimmedText(answer.displayName) }
  }
}

export class AppleSignInSource implements SignInSource {
  constructor(
    private readonly accounts: Accounts,
    private readonly native: NativeChannel,
    private readonly platform: string,
  ) {}

  async isAvailable(): Promise<boolean> {
    return this.platform === 'ios' && this.accounts.isProviderEnabled('APPLE')
  }

  async signIn(reauth = false): Promise<ProviderCredential | undefined> {
    const nonce = await this.accounts.beginProviderAuth('APPLE', reauth)
    const { digestOf } = await import('#core/digest.ts')
    // Apple signs what it is given, in the open; the backend compares the digest.
    const answer = await askNative(this.native, { nonce: digestOf(nonce) })
    if (!answer) return undefined
    const token = trimmedText(answer.identityToken)
    if (!token) throw new FormatError('Missing Apple identity token')
    return {
      token,
      nonce,
      displayName: trimmedText(answer.displayName),
      authorizationCode: trimmedText(answer.authorizationCode),
    }
  }
}

async function askNative(native: NativeChannel, payload: object) {
  try {
    return jsonMapOrEmpty(await native.invoke('signIn', payload))
  } catch (error) {
    if (error instanceof ChannelFailure && error.code === 'CANCELED') return undefined
    throw error
  }
}

export const signInSourcesProvider = provider<Readonly<Record<AuthProvider, SignInSource>>>((get) => {
  const accounts = get(authRepositoryProvider)
  const channels = get(nativeChannelsProvider)
  return {
    GOOGLE: new GoogleSignInSource(
      accounts,
      channels.channel('net.kaloran.app/google_login'),
      buildSettings.googleServerClientId,
    ),
    APPLE: new AppleSignInSource(accounts, channels.channel('net.kaloran.app/apple_login'), Capacitor.getPlatform()),
  }
})
