import { type Answer, useAnswer } from '#ui/answer.ts'
import { useService } from '#ui/services.ts'
import { useAppLocale, useTexts } from '#ui/texts.ts'
import type { LearnCourse } from './course.ts'
import { learnRepositoryProvider } from './learn-repository.ts'

/** The course, with what the server knows of the player. */
export function useCourse(): Answer<LearnCourse> {
  const texts = useTexts()
  const locale = useAppLocale()
  const learn = useService(learnRepositoryProvider)
  return useAnswer(['course', locale], (_, renew) => learn.loadCourse(locale, texts.course, renew))
}
