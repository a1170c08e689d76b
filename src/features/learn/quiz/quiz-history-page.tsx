import { useAnswer } from '#ui/answer.ts'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { QuizHistoryView } from './quiz-history-view.tsx'
import { isSignInMissing } from './quiz-page.tsx'
import { quizServiceProvider } from './quiz-service.ts'

export default function QuizHistoryPage() {
  const texts = useTexts()
  const service = useService(quizServiceProvider)
  const attempts = useAnswer(['quiz-attempts'], () => service.attempts())
  const isGuest = isSignInMissing(attempts.error)
  return (
    <QuizHistoryView
      attempts={attempts}
      failure={isGuest ? texts.signInBeforeSubmittingOrViewing : texts.failedToLoadQuizPleaseTry}
    />
  )
}
