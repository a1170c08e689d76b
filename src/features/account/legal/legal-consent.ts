import { makeAutoObservable, runInAction } from 'mobx'
import type { PlainTextId } from '#core/l10n/table.ts'
import { haveSameDocuments, isUsableForConsent, type LegalDocumentsState } from './legal-documents.ts'
import type { LegalRepository } from './legal-repository.ts'

interface Shown {
  /** The region and language they belong to. */
  readonly key: string
  readonly documents: LegalDocumentsState
}

/** The tick under a registration, and the very documents that it stands for. */
export class LegalConsent {
  isLoading = false
  error: PlainTextId | undefined

  private isTicked = false
  private shown: Shown | undefined

  constructor(
    private readonly legal: Pick<LegalRepository, 'legalCacheKey' | 'legalDocuments' | 'recordPendingConsent'>,
    private locale: string,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  /** Falls with a change of language or region, which brings other documents. */
  get isGiven(): boolean {
    return this.isTicked && this.shown?.key === this.key
  }

  private get key(): string {
    return this.legal.legalCacheKey(this.locale)
  }

  /** Fetches the documents ahead, so that the tick comes at once. */
  async setLocale(locale: string) {
    this.locale = locale
    await this.load().catch(() => {})
  }

  async toggle() {
    if (this.isLoading) return
    if (this.isGiven) {
      this.isTicked = false
      return
    }
    this.error = undefined
    try {
      if (this.shown?.key !== this.key) {
        this.isLoading = true
        await this.load()
      }
      runInAction(() => {
        this.isTicked = true
      })
    } catch {
      this.withdraw('documentsAreUnavailableConnectAndRetry')
    } finally {
      runInAction(() => {
        this.isLoading = false
      })
    }
  }

  demand(): boolean {
    if (!this.isGiven) this.error = 'pleaseReadAndAcceptTheTerms'
    return this.isGiven
  }

  /** Right before the account is made: what was agreed to must still be what is published. */
  async confirm(): Promise<boolean> {
    const { shown } = this
    try {
      const fresh = await this.legal.legalDocuments(this.locale)
      if (shown?.key !== this.key || !isUsableForConsent(fresh) || !haveSameDocuments(shown.documents, fresh)) {
        this.withdraw('confirmationFailedOrTheDocumentsChanged')
        return false
      }
      if (fresh.ready) this.legal.recordPendingConsent(this.locale, fresh)
      return true
    } catch {
      this.withdraw('documentsAreUnavailableConnectAndRetry')
      return false
    }
  }

  /** Google and Apple also let people in who have an account already, so nobody has to tick for them. */
  recordIfGiven() {
    if (this.isGiven && this.shown?.documents.ready) {
      this.legal.recordPendingConsent(this.locale, this.shown.documents)
    }
  }

  private async load() {
    const { key } = this
    const documents = await this.legal.legalDocuments(this.locale)
    if (key !== this.key || !isUsableForConsent(documents)) throw new Error('Fresh documents required')
    runInAction(() => {
      if (this.shown?.key !== key) this.isTicked = false
      this.shown = { key, documents }
    })
  }

  private withdraw(error: PlainTextId) {
    this.isTicked = false
    this.shown = undefined
    this.error = error
  }
}
