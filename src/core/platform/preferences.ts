import { Capacitor } from '@capacitor/core'
import { Preferences as NativePreferences } from '@capacitor/preferences'
import { provider } from '../container.ts'

export type PreferenceValue = string | number | boolean | readonly string[]

/** Small values that stay on the device. A value of another type than the reader asks for counts as absent. */
export interface Preferences {
  readText(key: string): Promise<string | undefined>
  readNumber(key: string): Promise<number | undefined>
  readFlag(key: string): Promise<boolean | undefined>
  readTexts(key: string): Promise<readonly string[] | undefined>
  write(key: string, value: PreferenceValue): Promise<void>
  remove(key: string): Promise<void>
  keys(): Promise<readonly string[]>
}

/** Where a preference's JSON text lies. */
interface TextStore {
  get(key: string): Promise<string | null> | string | null
  set(key: string, text: string): Promise<void> | void
  remove(key: string): Promise<void> | void
  keys(): Promise<readonly string[]> | readonly string[]
}

class StoredPreferences implements Preferences {
  constructor(private readonly store: TextStore) {}

  private async read(key: string): Promise<unknown> {
    const text = await this.store.get(key)
    if (text === null) return undefined
    try {
      return JSON.parse(text)
    } catch {
      return undefined
    }
  }

  async readText(key: string) {
    const value = await this.read(key)
    return typeof value === 'string' ? value : undefined
  }

  async readNumber(key: string) {
    const value = await this.read(key)
    return typeof value === 'number' ? value : undefined
  }

  async readFlag(key: string) {
    const value = await this.read(key)
    return typeof value === 'boolean' ? value : undefined
  }

  async readTexts(key: string) {
    const value = await this.read(key)
    return Array.isArray(value) && value.every((item) => typeof item === 'string') ? value : undefined
  }

  async write(key: string, value: PreferenceValue) {
    await this.store.set(key, JSON.stringify(value))
  }

  async remove(key: string) {
    await this.store.remove(key)
  }

  async keys() {
    return await this.store.keys()
  }
}

/** Keeps preferences in memory: for tests, and where the browser forbids storage. */
export function memoryPreferences(initial: Readonly<Record<string, PreferenceValue>> = {}): Preferences {
  const texts = new Map(Object.entries(initial).map(([key, value]) => [key, JSON.stringify(value)]))
  return new StoredPreferences({
    get: (key) => texts.get(key) ?? null,
    set: (key, text) => void texts.set(key, text),
    remove: (key) => void texts.delete(key),
    keys: () => [...texts.keys()],
  })
}

const browserStore: TextStore = {
  get: (key) => localStorage.getItem(key),
  set: (key, text) => localStorage.setItem(key, text),
  remove: (key) => localStorage.removeItem(key),
  keys: () => Object.keys(localStorage),
}

/** A shell's own store; the system may clear what a web view keeps. */
const nativeStore: TextStore = {
  get: async (key) => (await NativePreferences.get({ key })).value,
  set: (key, value) => NativePreferences.set({ key, value }),
  remove: (key) => NativePreferences.remove({ key }),
  keys: async () => (await NativePreferences.keys()).keys,
}

/** Merely naming the storage fails where the person has forbidden it. */
function mayStore(): boolean {
  try {
    return Boolean(localStorage)
  } catch {
    return false
  }
}

export const preferencesProvider = provider<Preferences>(() => {
  if (Capacitor.isNativePlatform()) return new StoredPreferences(nativeStore)
  return mayStore() ? new StoredPreferences(browserStore) : memoryPreferences()
})
