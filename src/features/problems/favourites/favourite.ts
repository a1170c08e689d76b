import { useState } from 'react'
import type { Sayable } from '#core/l10n/say.ts'
import { hapticsProvider } from '#core/platform/haptics.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { useAnswer } from '#ui/answer.ts'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { useService } from '#ui/services.ts'
import { problemServiceProvider } from '../service.ts'

export interface Favourite {
  /** Guests have no favourites. */
  readonly isPossible: boolean
  readonly isOn: boolean
  readonly isBusy: boolean
  readonly hasFailed: boolean
  /** Adds the problem or takes it off; after a failed load it asks again. */
  toggle(): Promise<void>
}

/** Whether a problem is among the player's favourites; everything that shows it changes together. */
export function useFavourite(problemId: string): Favourite {
  const problems = useService(problemServiceProvider)
  const session = useService(sessionControllerProvider)
  const snackBars = useService(snackBarsProvider)
  const haptics = useService(hapticsProvider)
  const [isChanging, setChanging] = useState(false)
  const isPossible = Boolean(session.viewer && problemId)
  const list = useAnswer(['favourites'], () => problems.fetchFavoriteProblems(), { enabled: isPossible })
  const isOn = list.data?.some(({ id, slug }) => id === problemId || slug === problemId) ?? false
  return {
    isPossible,
    isOn,
    isBusy: isChanging || list.state === 'loading',
    hasFailed: list.state === 'failed',
    async toggle() {
      if (list.state === 'failed') {
        await list.refresh()
        return
      }
      const { id } = session.viewer!
      haptics.play('selection')
      setChanging(true)
      const change = isOn ? problems.removeFavorite(problemId) : problems.addFavorite(problemId)
      const message = await change.then(
        (): Sayable => (isOn ? 'favoriteRemoved' : 'addedToFavorites'),
        (): Sayable => 'favoriteUpdateFailed',
      )
      if (session.viewer?.id === id) {
        await list.refresh()
        snackBars.show(message)
      }
      setChanging(false)
    },
  }
}
