import { ChevronRight } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type ReactNode, use, useCallback, useEffect, useRef } from 'react'
import type { Get } from '#core/container.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { nameOfCoach } from '#features/coach/catalogue/coach.ts'
import { useCoachSpeech } from '#features/coach/use-coach-speech.ts'
import { fill } from '#features/coach/words/fill.ts'
import { CourseProgress } from '#features/learn/tree/learning-tree.ts'
import { lessonRouteFor } from '#features/lessons/data/learn-repository.ts'
import { learningProgressProvider } from '#features/lessons/data/progress.ts'
import { useCourse } from '#features/lessons/data/use-course.ts'
import { teachingJournalProvider } from '#features/local-play/teaching/teaching-journal.ts'
import { gameOf } from '#features/local-play/teaching/teaching-record.ts'
import { trainingStoresProvider } from '#features/local-play/training/data/training-store.ts'
import { useTrainee } from '#features/local-play/training/trainee.ts'
import { keptGamesProvider } from '#features/records/kept-game.ts'
import { SessionScope, useAnswer } from '#ui/answer.ts'
import { classNames } from '#ui/kit/class-names.ts'
import { PressableSurface } from '#ui/kit/pressable.tsx'
import { useRest } from '#ui/kit/taps.ts'
import { useNavigation } from '#ui/navigation.ts'
import { usePageReturn, useReconnection } from '#ui/page-element.ts'
import { Services, useService } from '#ui/services.ts'
import { useAppLocale, useSay } from '#ui/texts.ts'
import { type FirstStep, firstLessons, nextFirstStep } from './first-step.ts'
import { firstStepSnapshotsProvider } from './first-step-snapshot.ts'
import Teacher from './teacher.tsx'
import { firstStepTexts } from './texts.ts'

interface FirstStepCardProps {
  /** Stands there until it is known what to say. Without it what stands below has made no room. */
  readonly place: ReactNode
  /** There is nothing left to lead to. */
  readonly onEnd: () => void
}

/** The coach takes somebody new by the hand: first lessons, then a game. */
const FirstStepCard = observer(function FirstStepCard({ place, onEnd }: FirstStepCardProps) {
  const say = useSay()
  const locale = useAppLocale()
  const navigation = useNavigation()
  const { get } = use(Services)!
  const { viewer } = useService(sessionControllerProvider)
  const { profile } = useCoachSpeech('home')
  const trainee = useTrainee()
  const course = useCourse()
  const records = useService(learningProgressProvider)
  const known = useAnswer(['first-days'], async () => {
    const [hasWonBefore] = await Promise.all([hasWonHere(get, trainee?.id ?? ''), records.reload()])
    return { hasWon: hasWonBefore || (viewer !== undefined && (await get(keptGamesProvider).hasWon(viewer.id))) }
  })
  // Another device may have gone on.
  const renew = () => void Promise.all([known.refresh(), course.refresh()])
  usePageReturn(renew)
  useReconnection(renew)

  const progress = course.data && new CourseProgress(course.data, records.of)
  const first = course.data?.lessons.slice(0, firstLessons) ?? []
  const lessons = first.filter((lesson) => progress?.isCompleted(lesson)).length
  const step = known.data && nextFirstStep({ lessons, ...known.data })
  const isOver = known.data !== undefined && !step
  const scope = use(SessionScope)
  const isLed = known.data && step !== undefined
  useEffect(() => {
    if (isOver) onEnd()
    if (isLed !== undefined) void get(firstStepSnapshotsProvider).write(scope, isLed)
  }, [isOver, onEnd, isLed, get, scope])
  const rest = useRest()
  const hadPlace = useRef(false)
  useEffect(() => {
    hadPlace.current = Boolean(place)
  })
  // Where it pushes down what stands, no tap shall meet something else.
  const come = useCallback(
    (card: HTMLElement | null) => rest(hadPlace.current ? null : (card?.parentElement ?? null)),
    [rest],
  )
  if (!progress || !step || !trainee) return !isOver && place

  const hasCoachGames = viewer?.internalTester === true
  const begin = {
    lesson() {
      const { focus } = progress
      if (focus) navigation.push(lessonRouteFor(focus), { title: focus.title || focus.slug })
      else navigation.go('/learn')
    },
    // As in the lessons.
    game: () => navigation.push(hasCoachGames ? '/coach/play' : `${trainee.path}?side=black`),
  } satisfies Record<FirstStep, () => void>
  const words =
    firstStepTexts[step === 'game' && hasCoachGames ? 'coachGame' : lessons && step === 'lesson' ? 'nextLesson' : step]
  return (
    <PressableSurface
      hapticOnTap
      data-key="home.first_step"
      data-step={step}
      ref={come}
      // The first time it comes once the device has told how far the player is: what stands already makes room.
      className={classNames(
        'raised flex flex-wrap items-center gap-4 rounded-lg p-3 pe-4 transition-[margin,opacity] duration-300 [--edge:var(--primary)] [--fill:var(--primary-soft)] [--ledge:var(--primary)] motion-reduce:transition-none starting:opacity-0',
        !place && 'starting:-mt-31.5',
      )}
      onTap={begin[step]}
    >
      <span aria-hidden className="size-21 flex-none overflow-hidden rounded-full">
        <Teacher />
      </span>
      {/* In large text it stands below the picture, before a word breaks. */}
      <span className="flex min-w-0 flex-1 basis-36 items-center gap-4">
        <span className="flex min-w-0 flex-1 flex-col gap-0.5">
          <span className="font-display text-xl/6 font-semibold text-balance">
            {say(fill(words.title, { coach: nameOfCoach(profile, locale) }))}
          </span>
          <span className="text-sm text-balance text-muted">{say(words.line)}</span>
        </span>
        <ChevronRight aria-hidden className="size-6 flex-none text-primary rtl:rotate-180" />
      </span>
    </PressableSurface>
  )
})

export default FirstStepCard

/** Guests' games are kept on the device alone, and others are there before the account has them. */
async function hasWonHere(get: Get, playerId: string): Promise<boolean> {
  if (await get(trainingStoresProvider).of(playerId).hasWon()) return true
  const { records } = await get(teachingJournalProvider).listTeachingRecords(`user:${playerId}`)
  return records.some((record) => gameOf(record).winner === record.playerColor)
}
