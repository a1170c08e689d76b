import { provider } from '../container.ts'
import { openDatabase } from './database.ts'

/** One text for each key, encrypted on the device. A value that can no longer be decrypted is deleted and absent. */
export interface SecureStore {
  read(key: string): Promise<string | undefined>
  write(key: string, value: string): Promise<void>
  remove(key: string): Promise<void>
}

/** Keeps secrets until the page closes: for tests, and where the browser has no place for them. */
export function memorySecureStore(initial: Readonly<Record<string, string>> = {}): SecureStore {
  const values = new Map(Object.entries(initial))
  return {
    read: async (key) => values.get(key),
    write: async (key, value) => void values.set(key, value),
    remove: async (key) => void values.delete(key),
  }
}

interface SealedValue {
  readonly iv: Uint8Array<ArrayBuffer>
  readonly box: ArrayBuffer
}

/** Encrypts with a key that this browser can use but nobody can read out. */
async function openIndexedDbStore(): Promise<SecureStore> {
  const ask = await openDatabase('secrets', ['keys', 'values'])
  const loadKey = (): Promise<CryptoKey | undefined> => ask('keys', 'readonly', (keys) => keys.get('main'))
  let key = await loadKey()
  if (!key) {
    const made = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt'])
    // `add` loses against a key that another window has put there in the meantime.
    await ask('keys', 'readwrite', (keys) => keys.add(made, 'main')).catch(() => {})
    key = await loadKey()
    // An iPhone keeps what opens the key in its keychain, and a backup may bring back one without the other.
    if (!key) {
      await ask('keys', 'readwrite', (keys) => keys.put(made, 'main'))
      key = made
    }
  }
  const mainKey = key

  const remove = async (name: string) => ask('values', 'readwrite', (values) => values.delete(name))
  return {
    async read(name) {
      const sealed = (await ask('values', 'readonly', (values) => values.get(name))) as SealedValue | undefined
      if (!sealed) return undefined
      try {
        const bytes = await crypto.subtle.decrypt({ name: 'AES-GCM', iv: sealed.iv }, mainKey, sealed.box)
        return new TextDecoder().decode(bytes)
      } catch {
        await remove(name)
        return undefined
      }
    },
    async write(name, text) {
      const iv = crypto.getRandomValues(new Uint8Array(12))
      const box = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, mainKey, new TextEncoder().encode(text))
      await ask('values', 'readwrite', (values) => values.put({ iv, box } satisfies SealedValue, name))
    },
    remove,
  }
}

/** Opens the device's store on first use, and again when the browser has dropped the connection to it. */
class BrowserSecureStore implements SecureStore {
  private opened: Promise<SecureStore> | undefined

  read(key: string) {
    return this.use((store) => store.read(key))
  }

  write(key: string, value: string) {
    return this.use((store) => store.write(key, value))
  }

  remove(key: string) {
    return this.use((store) => store.remove(key))
  }

  private async use<T>(action: (store: SecureStore) => Promise<T>): Promise<T> {
    try {
      return await action(await this.open())
    } catch {
      this.opened = undefined
      return action(await this.open())
    }
  }

  private open(): Promise<SecureStore> {
    this.opened ??= openIndexedDbStore().catch(() => memorySecureStore())
    return this.opened
  }
}

export const secureStoreProvider = provider<SecureStore>(() => new BrowserSecureStore())
