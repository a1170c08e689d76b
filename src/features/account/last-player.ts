import { provider } from '#core/container.ts'
import { type SecureStore, secureStoreProvider } from '#core/platform/secure-store.ts'
import { parseViewer, type Viewer } from './viewer.ts'

const key = 'app.last_player.v1'

/** Remembers who is signed in on this device, for a start at which the backend cannot be asked. */
export class LastPlayer {
  constructor(private readonly secrets: SecureStore) {}

  async read(): Promise<Viewer | undefined> {
    const stored = await this.secrets.read(key)
    return stored === undefined ? undefined : parseViewer(JSON.parse(stored))
  }

  async keep(viewer: Viewer | undefined): Promise<void> {
    if (!viewer) return this.secrets.remove(key)
    await this.secrets.write(key, JSON.stringify({ ...viewer, internalCapabilities: [...viewer.internalCapabilities] }))
  }
}

export const lastPlayerProvider = provider((get) => new LastPlayer(get(secureStoreProvider)))
