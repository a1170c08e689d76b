import { observer } from 'mobx-react-lite'
import { soundEffectsProvider } from '#core/platform/sound-effects.ts'
import { useController } from '#ui/controller.ts'
import { useConfirm } from '#ui/kit/overlay/confirm.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useAppLocale, useTexts } from '#ui/texts.ts'
import { contentLanguageOf, textIn } from '../content/lesson.ts'
import { useCourse } from '../data/use-course.ts'
import { LessonLoadErrorView, LessonLoadingView } from '../player/lesson-views.tsx'
import { newQuestionVoice } from '../player/question-voice.ts'
import type { LessonQuestionStatus } from '../question/question-header.tsx'
import { Exam } from './exam.ts'
import { ExamQuestion } from './exam-question.tsx'
import { lessonExamServiceProvider } from './exam-service.ts'
import { ExamAllAnswered, ExamBar, ExamFrame, ExamIntro, ExamResult } from './exam-views.tsx'

interface ExamPageProps {
  readonly slug: string
}

const statuses: Readonly<Record<string, LessonQuestionStatus>> = {
  judging: 'submitting',
  replying: 'submitting',
  solved: 'solved',
  failed: 'failed',
  broken: 'error',
}

/** The exam's own name, as the course tells it. */
function useTitle(slug: string): string {
  const texts = useTexts()
  const { data } = useCourse()
  return data?.lessons.find((lesson) => lesson.slug === slug)?.title ?? texts.exam
}

export default observer(function ExamPage({ slug }: ExamPageProps) {
  const texts = useTexts()
  const locale = useAppLocale()
  const navigation = useNavigation()
  const snackBars = useService(snackBarsProvider)
  const title = useTitle(slug)
  const [ask, question] = useConfirm()
  const exam = useController((get) => {
    const sounds = get(soundEffectsProvider)
    return new Exam(slug, locale, get(lessonExamServiceProvider), sounds, newQuestionVoice(get, 'learning', locale))
  }, `${slug} ${locale}`)
  const { summary, session, item, player, handing } = exam
  const isSubmitting = handing.isRunning
  const close = () => {
    exam.hush()
    navigation.back('/learn')
  }

  const handIn = async () => {
    const openCount = await exam.countOpen()
    const isSure =
      openCount === 0 ||
      (await ask({
        title: texts.handIn,
        message: texts.xQuestionsAreUnansweredAndWill(openCount),
        confirm: texts.handIn,
        confirmKey: 'lessonExam.confirmHandIn',
      }))
    if (isSure && !(await exam.handIn()) && handing.error !== undefined)
      snackBars.show('submitFailedPleaseTryAgainLater')
  }
  const isRunning = exam.state === 'ready' && session && !session.finished
  const bar = (
    <ExamBar
      title={title}
      onBack={close}
      {...(isRunning && { muted: exam.isMuted, onMute: exam.mute, onHandIn: handIn, submitting: isSubmitting })}
    />
  )
  if (isRunning && item && player) {
    const { board, question: asked, body, correctText, wrongText } = item.segment
    const language = contentLanguageOf(locale)
    const place = session.items.findIndex(({ itemNo }) => itemNo === item.itemNo) + 1
    const hasFailed = player.state === 'solving' && player.message === 'couldNotSubmitTryAgain'
    return (
      <>
        <ExamQuestion
          bar={bar}
          question={{
            title: texts.questionXX(place, session.items.length),
            prompt: textIn(asked!.prompt, language) || textIn(body, language),
            status: hasFailed ? 'error' : (statuses[player.state] ?? 'ready'),
            showVerdict: true,
            solvedText: textIn(correctText, language),
            failedText: textIn(wrongText, language),
          }}
          board={{
            dataKey: 'lessonQuestion.board',
            id: item.segment.id,
            boardSize: board!.size,
            stones: player.stones,
            lastMove: player.lastMove ?? null,
            toPlay: player.toPlay,
            refusalAt: (column, row) => player.at.board.checkMoveLegality(column, row, player.player),
          }}
          onBoardTap={player.tap}
          onNext={exam.isJudged ? (exam.hasMore ? exam.next : handIn) : undefined}
          isLast={!exam.hasMore}
          submitting={isSubmitting}
        />
        {question}
      </>
    )
  }
  return (
    <ExamFrame bar={bar}>
      {exam.state === 'loading' ? (
        <LessonLoadingView />
      ) : exam.state === 'failed' ? (
        <LessonLoadErrorView onRetry={exam.load} />
      ) : session?.finished ? (
        <ExamResult
          score={session.score ?? 0}
          passScore={session.passScore}
          passed={session.passed ?? false}
          answers={session.items.map(({ correct }) => correct === true)}
          onRetake={exam.begin}
          onClose={close}
        />
      ) : session ? (
        <ExamAllAnswered count={session.items.length} submitting={isSubmitting} onHandIn={handIn} />
      ) : (
        <ExamIntro summary={{ title, ...summary! }} onStart={exam.begin} />
      )}
      {question}
    </ExamFrame>
  )
})
