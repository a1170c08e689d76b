import { expect, test } from 'vitest'
import { appUiLocales } from '#core/l10n/locale.ts'
import { testBackend } from '#core/net/test-backend.ts'
import { CoachCatalogue } from '#features/coach/catalogue/catalogue.ts'
import { CoachPreferenceService } from '#features/coach/catalogue/coach-service.ts'
import { fillLineTemplate } from '#features/coach/speech/review-lines.ts'
import { coachEvents } from '#features/coach/speech/vocabulary.ts'
import { queries } from '#server/coaches/coaches.ts'

/** All that a review may know, so that a line which still cannot be said has a slip in it. */
const facts = { stoneCount: 7, libertyCount: 2, moveNumber: 34 }
const eventNames = ['maxim', ...Object.values(coachEvents).map(({ wireName }) => wireName)]

test.each(['zhTw', 'ja'] as const)('every line that the server has for %s can be said', async (locale) => {
  const { api } = testBackend(({ variables }) => {
    const { scene, appLocale } = variables as { scene: string; appLocale: string }
    return { data: { coaches: queries.coaches({ scene, appLocale }) } }
  })
  const catalogue = new CoachCatalogue()
  const service = new CoachPreferenceService(api, catalogue)
  for (const scene of ['aiGame', 'gameReview'] as const) {
    await service.fetchCoachCatalogue(scene, locale)
    const coaches = catalogue.availableCoaches(locale)
    expect(coaches, appUiLocales[locale].tag).toHaveLength(2)
    for (const { id } of coaches) {
      const lines = catalogue.sceneLines(scene, id, locale)!
      expect(lines.length).toBeGreaterThan(50)
      const faulty = lines.filter((line) => !eventNames.includes(line.event) || !fillLineTemplate(line, facts))
      expect(faulty).toEqual([])
    }
  }
})
