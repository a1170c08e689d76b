import { inTime } from '#core/alarm.ts'
import { provider } from '#core/container.ts'
import { isJsonMap, readMap, readText, trimmedText } from '#core/json.ts'
import { type AppUiLocale, appUiLocales } from '#core/l10n/locale.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql } from '#core/net/document.ts'
import { defaultRegionEndpoints } from '#core/net/endpoints.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { handoffPath, resolveWebOrigin } from '#core/net/web-origin.ts'
import { type OpenOutside, openOutsideProvider } from '#core/platform/outside.ts'
import type { AppHandoff } from '../auth-repository.ts'

const beginAppHandoff = gql`mutation beginAppHandoff($path: String!) { beginAppHandoff(path: $path) { token } }`

const appHandoff = gql`query appHandoff($input: AppHandoffInput!) { appHandoff(input: $input) { displayName email } }`

/** Whoever wants a page does not wait longer for being signed in there, in milliseconds. */
const codeLimit = 4000

/** Whose session a code from the app would open. */
export interface Newcomer {
  readonly name: string
  readonly email: string | undefined
}

/** The pages that the app opens in the device's browser, where a signed-in player need not sign in again. */
export class Website {
  constructor(
    private readonly api: ApiClient,
    private readonly openOutside: OpenOutside,
    private readonly origin = resolveWebOrigin(defaultRegionEndpoints.apiOrigin),
  ) {}

  /** Opens a page in a language; answers whether the browser took it. */
  async openWebPath(path: string, locale: AppUiLocale): Promise<boolean> {
    const next = `/${appUiLocales[locale].tag}${path}`
    const token = await inTime(codeLimit, this.codeFor(next))
    // Tokens of the session itself never stand in an address: those are kept and passed on.
    const query = token && new URLSearchParams({ token, next })
    const isOpen = this.openOutside(this.origin + (query ? `${handoffPath}?${query}` : next))
    if (!isOpen) console.warn(`WebNav.openUri failed: ${this.origin}${next}`)
    return isOpen
  }

  /** Asked in the browser: who comes with this code? Nobody when it is no longer good. */
  newcomer(handoff: AppHandoff): Promise<Newcomer | null> {
    return runGraphQlRequest(this.api, appHandoff, {
      variables: { input: handoff },
      auth: false,
      parse: (value) => {
        if (!isJsonMap(value)) return null
        const email = trimmedText(value.email)
        return { name: trimmedText(value.displayName) ?? email ?? '', email }
      },
    })
  }

  private async codeFor(path: string): Promise<string | undefined> {
    const { tokens } = this.api
    if (!(await tokens.readAccessToken()) && !(await tokens.readRefreshToken())) return undefined
    return runGraphQlRequest(this.api, beginAppHandoff, {
      variables: { path },
      parse: (value) => readText(readMap(value, 'beginAppHandoff').token, 'token'),
    }).catch(() => undefined)
  }
}

export const websiteProvider = provider((get) => new Website(get(apiClientProvider), get(openOutsideProvider)))
