import { provider } from '../../container.ts'
import { digestOf } from '../../digest.ts'
import { type SecureStore, secureStoreProvider } from '../../platform/secure-store.ts'
import { type AiPracticePreparation, parseAiPracticePreparation } from './preparation.ts'

const currentKey = 'ai_practice.preparation.current.v1'
const keyOf = (userId: string) => `ai_practice.preparation.v1.${digestOf(userId)}`

/** What each player of this device was last told to prepare, as long as it was to be believed. */
export class KeptPreparations {
  constructor(private readonly store: SecureStore) {}

  async keep(userId: string, preparation: AiPracticePreparation): Promise<void> {
    await this.store.write(keyOf(userId), JSON.stringify(preparation))
    await this.store.write(currentKey, userId)
  }

  async readCachedPreparation(userId: string): Promise<AiPracticePreparation | undefined> {
    const text = await this.store.read(keyOf(userId))
    if (!text) return undefined
    try {
      return parseAiPracticePreparation(JSON.parse(text))
    } catch {
      await this.clearCachedPreparation(userId)
      return undefined
    }
  }

  async clearCachedPreparation(userId: string): Promise<void> {
    await this.store.remove(keyOf(userId))
    if ((await this.store.read(currentKey)) === userId) await this.store.remove(currentKey)
  }

  /** What holds for whoever was prepared for last. */
  async readCurrentCachedPreparation(): Promise<AiPracticePreparation | undefined> {
    const userId = await this.store.read(currentKey)
    const preparation = userId ? await this.readCachedPreparation(userId) : undefined
    if (!preparation) await this.store.remove(currentKey)
    return preparation
  }
}

export const keptPreparationsProvider = provider((get) => new KeptPreparations(get(secureStoreProvider)))
