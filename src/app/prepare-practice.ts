import { reaction } from 'mobx'
import type { Get } from '#core/container.ts'
import { sessionControllerProvider } from '#features/account/session.ts'

const quietMs = 20_000

/** Gets whoever signs in the models to practise with, once the app has come to rest. */
export function preparePractice(get: Get): () => void {
  const session = get(sessionControllerProvider)
  let timer: ReturnType<typeof setTimeout> | undefined
  const prepare = async (playerId: string) => {
    const { practiceResourcesProvider } = await import('#core/engine/practice/resources.ts')
    await get(practiceResourcesProvider).prepareAiPracticeResources(playerId)
  }
  const stop = reaction(
    () => session.viewer?.id,
    (playerId) => {
      clearTimeout(timer)
      // Without a network it is for the next time.
      if (playerId) timer = setTimeout(() => void prepare(playerId).catch(() => {}), quietMs)
    },
    { fireImmediately: true },
  )
  return () => {
    clearTimeout(timer)
    stop()
  }
}
