import { useAnswer } from '#ui/answer.ts'
import { useDayText } from '#ui/day-text.ts'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { QuizHistoryView } from './quiz-history-view.tsx'
import { isSignInMissing } from './quiz-page.tsx'
import { quizServiceProvider } from './quiz-service.ts'

export default function QuizHistoryPage() {
  const texts = useTexts()
  const { moment } = useDayText()
  const service = useService(quizServiceProvider)
  const { data, state, error, refresh } = useAnswer(['quiz-attempts'], () => service.attempts())
  const failure = isSignInMissing(error) ? texts.signInBeforeSubmittingOrViewing : texts.failedToLoadQuizPleaseTry
  return (
    <QuizHistoryView
      attempts={(data ?? []).map((attempt) => ({
        ...attempt,
        attemptedAt: attempt.attemptedAt && moment(new Date(attempt.attemptedAt)),
      }))}
      loading={state === 'loading'}
      errorText={state === 'failed' ? failure : undefined}
      onRefresh={refresh}
    />
  )
}
