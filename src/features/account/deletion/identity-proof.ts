import type { AuthProvider } from '../auth-repository.ts'
import type { ProviderCredential } from '../sign-in/provider-sources.ts'

/** Shows that it is really the player who asks for a grave change; travels inside the request for that change. */
export type IdentityProof =
  | { readonly password: string }
  | {
      readonly provider: AuthProvider
      /** The provider's identity token. */
      readonly proof: string
      readonly nonce: string
      readonly authorizationCode?: string
    }

export function providerProof(provider: AuthProvider, credential: ProviderCredential): IdentityProof {
  const { token: proof, nonce, authorizationCode } = credential
  return { provider, proof, nonce, ...(authorizationCode && { authorizationCode }) }
}
