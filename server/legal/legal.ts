import { type Context, known } from '../context.ts'
import { legalDocuments } from './documents.ts'

interface InLocale {
  readonly locale: string
}

/** Agreeing counts for the revision, whatever language it was read in. */
async function consentStatus({ locale }: InLocale, context: Context) {
  const accepted = await context.region.database.query<{ document_type: string; revision: number }>(
    'select document_type, revision from legal_acceptances where player_id = $1',
    [known(context).id],
  )
  const documents = legalDocuments(locale)
  const pending = documents.filter(
    ({ requiresConsent, documentType, consentRevision }) =>
      requiresConsent && !accepted.some((one) => one.document_type === documentType && one.revision >= consentRevision),
  )
  return { ready: true, documents, pendingIds: pending.map(({ id }) => id) }
}

export const queries = {
  legalDocuments: ({ locale }: InLocale) => ({ ready: true, documents: legalDocuments(locale), pendingIds: [] }),
  legalConsentStatus: consentStatus,
}

export const mutations = {
  async acceptLegalDocuments({ locale, documentIds }: InLocale & { documentIds: readonly string[] }, context: Context) {
    const { id: playerId } = known(context)
    for (const { id, documentType, consentRevision } of legalDocuments(locale)) {
      if (!documentIds.includes(id)) continue
      await context.region.database.query(
        `insert into legal_acceptances (player_id, document_type, revision, document_id) values ($1, $2, $3, $4)
         on conflict do nothing`,
        [playerId, documentType, consentRevision, id],
      )
    }
    return consentStatus({ locale }, context)
  },
}
