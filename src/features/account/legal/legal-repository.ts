import { provider } from '#core/container.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { type Preferences, preferencesProvider } from '#core/platform/preferences.ts'
import { type LegalDocumentsState, legalDocumentFields, parseLegalDocuments } from './legal-documents.ts'

const legalDocumentsOperation = gql`query legalDocuments($locale: String!) {
  legalDocuments(locale: $locale) { ready documents { ${legalDocumentFields} } }
}`

const legalConsentStatusOperation = gql`query legalConsentStatus($locale: String!) {
  legalConsentStatus(locale: $locale) { ready pendingIds documents { ${legalDocumentFields} } }
}`

const acceptLegalDocumentsOperation = gql`mutation acceptLegalDocuments($locale: String!, $documentIds: [ID!]!) {
  acceptLegalDocuments(locale: $locale, documentIds: $documentIds) {
    ready pendingIds documents { ${legalDocumentFields} }
  }
}`

/**
 * The terms and the privacy policy, in the language of a tag such as "zh-TW". Who registers agrees before there is an
 * account; that is remembered here until the new account can say so itself.
 */
export class LegalRepository {
  private readonly pendingConsent = new Map<string, readonly string[]>()

  constructor(
    private readonly api: ApiClient,
    private readonly preferences: Preferences,
  ) {}

  /** Each region may have documents of its own. */
  legalCacheKey(locale: string): string {
    return `legal.documents.v1:${this.api.region.value.apiOrigin}:${locale}`
  }

  async legalDocuments(locale: string, allowCached = false): Promise<LegalDocumentsState> {
    const key = this.legalCacheKey(locale)
    try {
      const { answer, state } = await runGraphQlRequest(this.api, legalDocumentsOperation, {
        variables: { locale },
        parse: (answer) => ({ answer, state: parseLegalDocuments(answer) }),
        auth: false,
      })
      if (state.ready) await this.preferences.write(key, JSON.stringify(answer)).catch(() => {})
      return state
    } catch (error) {
      const kept = allowCached ? await this.preferences.readText(key) : undefined
      if (kept === undefined) throw error
      return parseLegalDocuments(JSON.parse(kept), true)
    }
  }

  recordPendingConsent(locale: string, state: LegalDocumentsState) {
    demandFresh(state)
    this.pendingConsent.set(
      this.legalCacheKey(locale),
      state.documents.map(({ id }) => id),
    )
  }

  /** Also hands in what was agreed to before the account was there, when it covers all that is asked now. */
  async legalConsentStatus(locale: string): Promise<LegalDocumentsState> {
    const state = await runGraphQlRequest(this.api, legalConsentStatusOperation, {
      variables: { locale },
      parse: parseLegalDocuments,
    })
    const key = this.legalCacheKey(locale)
    const agreed = this.pendingConsent.get(key)
    this.pendingConsent.delete(key)
    const coversAll =
      agreed?.length === state.documents.length && state.documents.every(({ id }) => agreed.includes(id))
    return state.ready && state.pendingIds.length > 0 && coversAll ? this.acceptLegalDocuments(locale, state) : state
  }

  async acceptLegalDocuments(locale: string, state: LegalDocumentsState): Promise<LegalDocumentsState> {
    demandFresh(state)
    return runGraphQlRequest(this.api, acceptLegalDocumentsOperation, {
      variables: { locale, documentIds: state.documents.map(({ id }) => id) },
      parse: parseLegalDocuments,
    })
  }
}

function demandFresh({ ready, fromCache }: LegalDocumentsState) {
  if (!ready || fromCache) throw new Error('Fresh documents required')
}

export const legalRepositoryProvider = provider(
  (get) => new LegalRepository(get(apiClientProvider), get(preferencesProvider)),
)
