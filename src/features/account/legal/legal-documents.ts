import { digestOf } from '#core/digest.ts'
import { FormatError, optionalList, parseIsoDate, readList, readMap, readText, textForm } from '#core/json.ts'

export interface LegalDocument {
  readonly id: string
  readonly title: string
  readonly summary: string
  readonly body: string
  readonly version: string
  readonly effectiveAt: Date | undefined
}

export interface LegalDocumentsState {
  /** The server has published its documents in this language. */
  readonly ready: boolean
  readonly documents: readonly LegalDocument[]
  /** What the account has yet to agree to. */
  readonly pendingIds: readonly string[]
  /** Read from the device: good for reading, not for agreeing. */
  readonly fromCache: boolean
}

export const legalDocumentFields = `id
documentType
locale
version
title
body
checksum
summary
requiresConsent
consentRevision
status
effectiveAt
publishedAt
`

export function parseLegalDocuments(value: unknown, fromCache = false): LegalDocumentsState {
  const { ready, documents, pendingIds } = readMap(value)
  return {
    ready: ready === true,
    documents: readList(documents, 'documents').map(parseLegalDocument),
    pendingIds: optionalList(pendingIds, 'pendingIds')?.map(textForm) ?? [],
    fromCache,
  }
}

function parseLegalDocument(value: unknown): LegalDocument {
  const document = readMap(value)
  const text = (member: string) => readText(document[member], member)
  const body = text('body')
  if (digestOf(body) !== document.checksum) {
    throw new FormatError('Legal document checksum mismatch')
  }
  return {
    id: text('id'),
    title: text('title'),
    summary: text('summary'),
    body,
    version: text('version'),
    effectiveAt: parseIsoDate(document.effectiveAt),
  }
}

/** A server without any documents asks for no more than the tick. */
export function isUsableForConsent({ ready, documents, pendingIds, fromCache }: LegalDocumentsState): boolean {
  return !fromCache && (ready || (documents.length === 0 && pendingIds.length === 0))
}

export function haveSameDocuments(a: LegalDocumentsState, b: LegalDocumentsState): boolean {
  const ids = new Set(a.documents.map(({ id }) => id))
  return a.ready === b.ready && a.documents.length === b.documents.length && b.documents.every(({ id }) => ids.has(id))
}
