import { Sparkles } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { hapticsProvider } from '#core/platform/haptics.ts'
import { soundEffectsProvider } from '#core/platform/sound-effects.ts'
import type { Problem } from '#core/problems/problem.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { boardAppearanceProvider } from '#features/settings/board-appearance.ts'
import { userSettingsServiceProvider } from '#features/settings/user-settings.ts'
import { useBoardAppearance } from '#ui/board/appearance.ts'
import { useController } from '#ui/controller.ts'
import { AppBar } from '#ui/kit/app-bar.tsx'
import { RepeatCountBadge } from '#ui/kit/badges.tsx'
import { Button } from '#ui/kit/button.tsx'
import { EmptyState, ErrorState, LoadingState } from '#ui/kit/message.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { PageBackground } from '#ui/kit/page.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useSay, useTexts } from '#ui/texts.ts'
import { aiSolveOf } from '../ai-solve/ai-solve-tool.tsx'
import { FavouriteButton } from '../favourites/favourite-button.tsx'
import type { ProblemPlayer } from '../player/problem-player.ts'
import { ProblemStage } from '../player/problem-stage.tsx'
import { newPuzzleCoach, usePuzzleCoach } from '../player/puzzle-coach.ts'
import type { ProblemRequest } from '../problem-source.ts'
import { ProblemMenu } from '../report-sheet.tsx'
import { problemServiceProvider } from '../service.ts'
import { attemptsOf } from './attempt.ts'
import { PracticeSession } from './practice-session.ts'
import { PracticeSummary } from './practice-summary.tsx'
import { PracticeTools } from './practice-tools.tsx'
import { SolutionButton } from './standard-answer.tsx'

export interface ProblemPageProps extends ProblemRequest {
  readonly sessionTitle?: string | undefined
  /** The problem, where the page before had it already. */
  readonly handed?: Problem | undefined
}

/** Where problems are solved, one after another. */
const ProblemPage = observer(function ProblemPage({ sessionTitle, handed, ...request }: ProblemPageProps) {
  const texts = useTexts()
  const say = useSay()
  const navigation = useNavigation()
  usePuzzleCoach()
  const session = useController(
    (get) =>
      new PracticeSession(request, handed, {
        problems: get(problemServiceProvider),
        attempts: attemptsOf(get),
        settings: get(userSettingsServiceProvider),
        session: get(sessionControllerProvider),
        haptics: get(hapticsProvider),
        board: get(boardAppearanceProvider),
        sounds: get(soundEffectsProvider),
        coach: newPuzzleCoach(get),
        tell: get(snackBarsProvider).show,
        newAi: aiSolveOf(get),
      }),
  )
  const { player, failure, hasNoProblem } = session
  if (session.isEnded) return <PracticeSummary session={session} title={sessionTitle} />
  if (player) return <Solving session={session} player={player} sessionTitle={sessionTitle} />
  return (
    <PageBackground className="flex h-full flex-col">
      <AppBar title={sessionTitle || texts.problems} back="/problems" />
      {hasNoProblem ? (
        <EmptyState
          title={texts.noProblemsAreAvailableForThis}
          action={
            <>
              <Button onClick={session.load}>{texts.retry}</Button>
              <Button kind="quiet" onClick={() => navigation.back('/problems')}>
                {texts.backToProblems}
              </Button>
            </>
          }
        />
      ) : failure ? (
        <ErrorState text={say(failure)} onRetry={session.load} />
      ) : (
        <LoadingState />
      )}
    </PageBackground>
  )
})

const Solving = observer(function Solving({
  session,
  player,
  sessionTitle,
}: {
  session: PracticeSession
  player: ProblemPlayer
  sessionTitle: string | undefined
}) {
  const texts = useTexts()
  const { problem } = player
  const place = problem.sessionPosition
  const title = sessionTitle || problem.title
  const { board3d } = useBoardAppearance()
  return (
    <ProblemStage
      player={player}
      name="problems.solve"
      message={session.message}
      isNotice={session.notice !== undefined}
      placement={session.placement}
      quarterTurns={session.quarterTurns}
      top={
        <AppBar
          title={board3d && session.streak > 1 ? `${title} · ×${session.streak}` : title}
          back="/problems"
          actions={
            <>
              {!board3d && <RepeatCountBadge count={session.streak} />}
              <FavouriteButton problemId={problem.id} data-key="problems.favorite_button" />
              <ProblemMenu problem={problem} source={place?.sessionKind === 'REVIEW' ? 'REVIEW' : 'PRACTICE'} />
            </>
          }
        />
      }
      strip={
        place &&
        place.problemCount > 1 && (
          <span className="border-l border-outline/50 pl-2.5 text-muted tabular-nums">
            {texts.solvedFraction(place.positionNo + 1, place.problemCount)}
          </span>
        )
      }
      action={
        <div className="flex items-center justify-center gap-3">
          {session.isPerfect && (
            <span className="flex items-center gap-1.5 font-semibold text-green">
              <Sparkles aria-hidden className="size-5" />
              {texts.perfect}
            </span>
          )}
          <SolutionButton session={session} />
        </div>
      }
      bottom={<PracticeTools session={session} player={player} />}
    />
  )
})

export default ProblemPage
