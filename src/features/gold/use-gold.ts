import { sessionControllerProvider } from '#features/account/session.ts'
import { type Answer, useAnswer } from '#ui/answer.ts'
import { useService } from '#ui/services.ts'
import { type GoldFeatures, goldServiceProvider, type LearningDays } from './gold-service.ts'

const nothing: GoldFeatures = { goldWallet: false, streakFreeze: false, boardThemeShop: false }

/** For views that observe: what may be shown of gold. Nothing to guests, or while the backend does not say. */
export function useGoldFeatures(): GoldFeatures {
  return useFeatures().data ?? nothing
}

function useFeatures(): Partial<Answer<GoldFeatures>> {
  const gold = useService(goldServiceProvider)
  const { viewer } = useService(sessionControllerProvider)
  const features = useAnswer(['gold-features'], () => gold.features(), { enabled: viewer !== undefined })
  return viewer ? features : {}
}

/** For views that observe: the coins in the player's wallet. */
export function useGoldBalance(): Answer<number> {
  const gold = useService(goldServiceProvider)
  const { goldWallet } = useGoldFeatures()
  return useAnswer(['gold'], () => gold.balance(), { enabled: goldWallet })
}

/** For views that observe: the days on which the player has learned, and what covers the others. */
export function useLearningDays(): Answer<LearningDays> {
  const gold = useService(goldServiceProvider)
  const { state = 'loading', data = nothing } = useFeatures()
  // A backend without cards would refuse the whole question.
  const { streakFreeze } = data
  return useAnswer(['learning-days', streakFreeze], () => gold.learningDays(streakFreeze), {
    enabled: state !== 'loading',
  })
}
