import { makeAutoObservable, runInAction } from 'mobx'
import { provider } from '#core/container.ts'
import { isJsonMap, trimmedText } from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { parseRegionEndpoints, type RegionEndpoints } from '#core/net/endpoints.ts'
import { type SecureStore, secureStoreProvider } from '#core/platform/secure-store.ts'

const key = 'app.region_transfer.pending.v1'

/** The account's move to another region, kept over restarts. */
export class PendingRegionTransfer {
  /** Follows the move; whoever holds it can end up signed in, so it is stored as a secret. */
  statusToken: string | undefined
  target: RegionEndpoints | undefined
  /** The backend refused a request because of a move that this device knows nothing about. */
  accountTransferring = false

  constructor(
    private readonly secrets: SecureStore,
    private readonly api: Pick<ApiClient, 'accountTransferring'>,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  get isActive(): boolean {
    return this.statusToken !== undefined || this.accountTransferring
  }

  start(): () => void {
    return this.api.accountTransferring.listen(this.markAccountTransferring)
  }

  async restorePendingTransfer() {
    try {
      const stored: unknown = JSON.parse((await this.secrets.read(key)) ?? 'null')
      if (!isJsonMap(stored)) return
      runInAction(() => {
        this.statusToken = trimmedText(stored.statusToken)
        this.target = parseRegionEndpoints(stored.target)
      })
    } catch {
      // What cannot be read is no move.
    }
  }

  markAccountTransferring() {
    if (this.statusToken === undefined) this.accountTransferring = true
  }

  async savePendingTransfer(statusToken: string, target: RegionEndpoints, transferId: string) {
    this.statusToken = statusToken
    this.target = target
    this.accountTransferring = false
    await this.secrets.write(key, JSON.stringify({ transferId, statusToken, target })).catch(() => {})
  }

  async clearPendingTransfer() {
    if (!this.isActive) return
    this.statusToken = undefined
    this.target = undefined
    this.accountTransferring = false
    await this.secrets.remove(key).catch(() => {})
  }
}

export const pendingRegionTransferProvider = provider(
  (get) => new PendingRegionTransfer(get(secureStoreProvider), get(apiClientProvider)),
)
