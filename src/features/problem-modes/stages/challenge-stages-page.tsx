import { CircleCheckBig, Flag, Frown, Trophy, X } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { clamp } from '#core/clamp.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { useSignInQuestion } from '#features/account/sign-in/sign-in-question.tsx'
import { difficultyLabel } from '#features/problems/cards/grades.ts'
import { ProblemPlayerView } from '#features/problems/player/problem-player-view.tsx'
import { outdate, useAnswer } from '#ui/answer.ts'
import { useController } from '#ui/controller.ts'
import { Button, IconButton } from '#ui/kit/button.tsx'
import { ListGroup, ListRow } from '#ui/kit/list.tsx'
import { EmptyState, ErrorState, FormError } from '#ui/kit/message.tsx'
import { Page } from '#ui/kit/page.tsx'
import { SkeletonRows } from '#ui/kit/skeleton.tsx'
import { StonesTurning } from '#ui/kit/stones.tsx'
import { queryClientProvider } from '#ui/query-client.ts'
import { useService } from '#ui/services.ts'
import { useSay, useTexts } from '#ui/texts.ts'
import { type ChallengeStage, challengeModeServiceProvider } from '../challenge-modes.ts'
import { livesOf, StagePlay } from './stage-play.ts'

const row = (full: string, empty: string, count: number, most: number) => {
  const filled = clamp(count, 0, most)
  return full.repeat(filled) + empty.repeat(most - filled)
}
const starsText = (count: number) => row('★', '☆', count, 3)
const livesText = (lives: number, most: number) => row('♥', '♡', lives, most)

/** Series of problems with lives and stars. */
const ChallengeStagesPage = observer(function ChallengeStagesPage() {
  const play = useController(
    (get) =>
      new StagePlay(get(challengeModeServiceProvider), get(sessionControllerProvider), () =>
        outdate(get(queryClientProvider), 'challenge-stages'),
      ),
  )
  if (play.phase === 'playing') return <Playing play={play} />
  return play.phase === 'select' ? <StageList play={play} /> : <Result play={play} />
})

const StageList = observer(function StageList({ play }: { play: StagePlay }) {
  const texts = useTexts()
  const say = useSay()
  const modes = useService(challengeModeServiceProvider)
  const [askToSignIn, question] = useSignInQuestion()
  const { data, state, refresh } = useAnswer(['challenge-stages'], () => modes.fetchChallengeStages())

  const open = (stage: ChallengeStage) =>
    play.needsAccount(stage)
      ? askToSignIn({
          title: texts.signInToTrackYourProgress,
          message: texts.signingInKeepsYourRankGame,
          cancel: texts.maybeLater,
        })
      : play.play(stage)
  return (
    <Page title={texts.stageChallenge} back="/challenge" onRefresh={refresh}>
      <p className="text-sm text-muted">{texts.pickAStageSolveASequence}</p>
      {play.failure && <FormError>{say(play.failure)}</FormError>}
      {data?.length ? (
        <ListGroup>
          {data.map((stage) => (
            <ListRow
              key={stage.id}
              data-key={`stages.${stage.id}`}
              icon={stage.passed ? <CircleCheckBig /> : <Flag />}
              title={stage.title}
              subtitle={texts.xProblemsXLivesX(
                stage.problemCount,
                livesOf(stage),
                difficultyLabel(texts, stage.difficultyFilter),
              )}
              end={
                // As wide either way, or the row would jump under the finger.
                <span className="flex min-w-12 justify-end">
                  {play.loading.running === `${stage.id}` ? (
                    <StonesTurning />
                  ) : (
                    <span role="img" aria-label={`${stage.bestStars}/3`} className="text-amber">
                      {starsText(stage.bestStars)}
                    </span>
                  )}
                </span>
              }
              disabled={play.loading.isRunning}
              onClick={() => open(stage)}
            />
          ))}
        </ListGroup>
      ) : data ? (
        <EmptyState title={texts.noStagesAvailable} />
      ) : state === 'failed' ? (
        <ErrorState onRetry={refresh} />
      ) : (
        <SkeletonRows />
      )}
      {question}
    </Page>
  )
})

const Playing = observer(function Playing({ play }: { play: StagePlay }) {
  const texts = useTexts()
  const { stage, problem, index, problems, lives, solvedCount } = play
  if (!stage || !problem) return null
  return (
    <ProblemPlayerView
      data-key="challenge_stages.problem_player_slot"
      attempt={index}
      problem={problem}
      host={play}
      isCounted
      header={
        <header className="flex min-h-14 items-center gap-1 px-2">
          <IconButton label={texts.close} data-key="stages.close" onClick={play.backToStages}>
            <X />
          </IconButton>
          <div className="min-w-0 flex-1">
            <h1 className="truncate font-display text-lg font-semibold">{stage.title}</h1>
            <p className="text-sm text-muted tabular-nums">{texts.solvedFraction(index + 1, problems.length)}</p>
          </div>
          <p data-key="stages.lives" className="pr-2 text-lg font-semibold whitespace-nowrap text-red">
            <span role="img" aria-label={`${lives}/${livesOf(stage)}`}>
              {livesText(lives, livesOf(stage))}
            </span>
            <span className="ml-2 text-ink">{solvedCount}</span>
          </p>
        </header>
      }
    />
  )
})

const Result = observer(function Result({ play }: { play: StagePlay }) {
  const texts = useTexts()
  const { phase, stage, stars, solvedCount, problems, coins, loading } = play
  const isCleared = phase === 'cleared'
  const Icon = isCleared ? Trophy : Frown
  return (
    <Page title={texts.stageChallenge} onBack={play.backToStages} className="items-center justify-center text-center">
      <Icon aria-hidden className={`size-18 ${isCleared ? 'text-primary' : 'text-muted'}`} />
      <h2 data-key={`stages.${phase}`} className="font-display text-3xl font-semibold">
        {isCleared ? texts.stageCleared : texts.stageFailed}
      </h2>
      <p className="text-lg">
        {isCleared && (
          <span role="img" aria-label={`${stars}/3`} className="text-amber">
            {`${starsText(stars)} · `}
          </span>
        )}
        {texts.solvedXX(solvedCount, problems.length)}
      </p>
      {coins > 0 && <p className="font-semibold text-primary">{texts.coinsGained(coins)}</p>}
      <div className="mt-4 flex w-full max-w-100 gap-3">
        <Button kind="secondary" className="flex-1" onClick={play.backToStages}>
          {texts.backToStages}
        </Button>
        <Button className="flex-1" busy={loading.isRunning} onClick={() => stage && play.play(stage)}>
          {texts.onceMore}
        </Button>
      </div>
    </Page>
  )
})

export default ChallengeStagesPage
