import { observer } from 'mobx-react-lite'
import { ApiRequestError } from '#core/net/failure.ts'
import { useController } from '#ui/controller.ts'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { noFilter, Quiz } from './quiz.ts'
import { QuizListView } from './quiz-list-view.tsx'
import { type QuizQuestionType, type QuizQuestionViewProps, quizTypeLabels } from './quiz-question-view.tsx'
import { quizServiceProvider } from './quiz-service.ts'

const types = Object.keys(quizTypeLabels) as readonly QuizQuestionType[]

/** Somebody has to be here for an answer to count. */
export const isSignInMissing = (error: unknown) => error instanceof ApiRequestError && error.response?.status === 401

export default observer(function QuizPage() {
  const texts = useTexts()
  const navigation = useNavigation()
  const snackBars = useService(snackBarsProvider)
  const quiz = useController((get) => new Quiz(get(quizServiceProvider), texts.timeIsUp))
  const { filters, run, questions } = quiz

  const labelled = (value: string) => ({ value, label: value === noFilter ? texts.all : value })
  const ask = async (asking: Promise<boolean>) => {
    if (!(await asking)) snackBars.show('failedToLoadQuizPleaseTry')
  }
  return (
    <QuizListView
      filters={[
        {
          label: texts.category,
          value: filters.category,
          choices: quiz.choicesFor('category').map(labelled),
          onChange: (value) => quiz.choose('category', value),
        },
        {
          label: texts.difficulty,
          value: filters.difficulty,
          choices: quiz.choicesFor('difficulty').map(labelled),
          onChange: (value) => quiz.choose('difficulty', value),
        },
        {
          label: texts.type,
          value: filters.type,
          choices: [labelled(noFilter), ...types.map((type) => ({ value: type, label: texts[quizTypeLabels[type]] }))],
          onChange: (value) => quiz.choose('type', value),
        },
      ]}
      questionCount={questions.length}
      listLoading={quiz.listLoading}
      questionLoading={quiz.questionLoading}
      hasFailed={quiz.hasFailed}
      question={useQuestion(quiz, ask)}
      onStart={() => void ask(quiz.begin())}
      onReset={run.length > 0 ? quiz.end : undefined}
      onHistory={() => navigation.push('/quiz/history')}
      onRefresh={quiz.loadQuestions}
    />
  )
})

function useQuestion(quiz: Quiz, ask: (asking: Promise<boolean>) => void): QuizQuestionViewProps | undefined {
  const snackBars = useService(snackBarsProvider)
  const { asked, index, run } = quiz
  if (!asked) return undefined
  const { submitting, isOver, canSubmit } = asked
  const submit = async () => {
    try {
      await asked.submit()
    } catch (error) {
      snackBars.show(isSignInMissing(error) ? 'signInBeforeSubmittingOrViewing' : 'submitFailedPleaseTryAgainLater')
    }
  }
  return {
    question: asked.question,
    index,
    count: run.length,
    selectedOptionIds: asked.selectedOptionIds,
    elapsedMs: asked.elapsedMs,
    remainingMs: asked.remainingMs,
    loadingDraft: asked.loadingDraft,
    submitting,
    result: asked.result,
    onSelect: isOver || submitting ? undefined : asked.select,
    onPrevious: index > 0 && !submitting ? () => ask(quiz.ask(index - 1)) : undefined,
    onSubmit: canSubmit ? submit : undefined,
    onNext: asked.result && (index < run.length - 1 ? () => ask(quiz.ask(index + 1)) : quiz.end),
  }
}
