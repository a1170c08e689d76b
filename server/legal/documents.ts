import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'

export const legalLocales = ['zh-TW', 'zh-CN', 'ja', 'ko', 'en'] as const

export interface LegalDocument {
  readonly id: string
  readonly documentType: string
  readonly locale: string
  readonly version: string
  readonly title: string
  readonly summary: string
  readonly body: string
  /** Of the body, so that the app can tell whether it got what was published. */
  readonly checksum: string
  readonly requiresConsent: boolean
  /** Counts up when what people agreed to before is no longer enough. The app asks only those who register. */
  readonly consentRevision: number
  readonly status: string
  readonly effectiveAt: string
  readonly publishedAt: string
}

type Edition = Pick<
  LegalDocument,
  'documentType' | 'version' | 'requiresConsent' | 'consentRevision' | 'effectiveAt' | 'publishedAt'
> & { readonly name: string }

const folder = new URL('../../content/legal/', import.meta.url)

/** A text file holds the title, a summary and, after a blank line, the body. */
function readDocument({ name, ...edition }: Edition, locale: string): LegalDocument {
  const text = readFileSync(new URL(`${name}.${locale}.txt`, folder), 'utf8')
  const [title = '', summary = '', , ...lines] = text.trim().split('\n')
  const body = lines.join('\n')
  return {
    ...edition,
    id: `${name}-${edition.version}-${locale}`,
    locale,
    title,
    summary,
    body,
    checksum: createHash('sha256').update(body).digest('hex'),
    status: 'PUBLISHED',
  }
}

const editions = JSON.parse(readFileSync(new URL('editions.json', folder), 'utf8')) as readonly Edition[]
const documents = new Map(
  legalLocales.map((locale) => [locale as string, editions.map((edition) => readDocument(edition, locale))]),
)

export function legalDocuments(locale: string): readonly LegalDocument[] {
  return documents.get(locale) ?? documents.get('en')!
}
