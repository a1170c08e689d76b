import type { KnowledgeMap } from '#features/lessons/data/knowledge-map.ts'
import { learnRepositoryProvider } from '#features/lessons/data/learn-repository.ts'
import { type Answer, useAnswer } from '#ui/answer.ts'
import { useService } from '#ui/services.ts'
import { useAppLocale } from '#ui/texts.ts'

/** The maps that the path leads along, with what the server knows of the player. */
export function usePublishedMaps(): Answer<readonly KnowledgeMap[]> {
  const learn = useService(learnRepositoryProvider)
  const locale = useAppLocale()
  return useAnswer(['knowledge-maps', locale], (_, renew) => learn.loadKnowledgeMaps(locale, renew))
}
