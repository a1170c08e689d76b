import { Flame, Infinity as InfinityIcon, type LucideIcon, Play, X, Zap } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { PlainTextId } from '#core/l10n/table.ts'
import { hapticsProvider } from '#core/platform/haptics.ts'
import { difficultyLabel } from '#features/problems/cards/grades.ts'
import { ProblemPlayerView } from '#features/problems/player/problem-player-view.tsx'
import { useController } from '#ui/controller.ts'
import { AppBar } from '#ui/kit/app-bar.tsx'
import { Button, IconButton } from '#ui/kit/button.tsx'
import { ErrorState, LoadingState } from '#ui/kit/message.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { PageBackground } from '#ui/kit/page.tsx'
import { TintedFooter, TintedHeader } from '#ui/kit/tinted-bars.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useSay, useTexts } from '#ui/texts.ts'
import { challengeModeServiceProvider } from '../challenge-modes.ts'
import { formatRunClock, ProblemRun, type RunMode } from './problem-run.ts'

const modes: Readonly<Record<RunMode, { icon: LucideIcon; sign: string; title: PlainTextId }>> = {
  blitz: { icon: Zap, sign: '⚡', title: 'blitz' },
  endless: { icon: InfinityIcon, sign: '∞', title: 'endless' },
}

/** A run of problems against the clock, or until the first mistake. */
const ProblemRunPage = observer(function ProblemRunPage({ mode }: { mode: RunMode }) {
  const texts = useTexts()
  const run = useController(
    (get) =>
      new ProblemRun(mode, {
        modes: get(challengeModeServiceProvider),
        haptics: get(hapticsProvider),
        tellFailure: (retry) =>
          get(snackBarsProvider).show(texts.couldntSendTryAgainLater, { label: texts.retry, run: retry }),
      }),
  )
  if (run.state === 'running') return <Running run={run} />
  return (
    <PageBackground className="flex h-full flex-col">
      <AppBar title={texts[modes[mode].title]} back="/challenge" />
      {run.state === 'opening' ? <LoadingState /> : <Notice run={run} />}
    </PageBackground>
  )
})

/** Before a blitz, and after every run. */
const Notice = observer(function Notice({ run }: { run: ProblemRun }) {
  const texts = useTexts()
  const { icon: Icon, title } = modes[run.mode]
  const isOver = run.state === 'finished'
  const best = run.isNewRecord ? texts.newRecord : run.bestScore > 0 ? texts.bestScoreX(run.bestScore) : undefined
  return (
    <main className="mx-auto flex max-w-100 flex-1 flex-col items-center justify-center p-6 text-center">
      <Icon aria-hidden className="size-18 text-primary" />
      {isOver ? (
        <p data-key="run.score" className="mt-4 font-display text-3xl font-semibold">
          {texts.solvedXProblems(run.score)}
        </p>
      ) : (
        <h2 className="mt-4 font-display text-2xl font-semibold">{texts[title]}</h2>
      )}
      <p className="mt-2 text-balance text-muted">
        {isOver ? texts.highestX(difficultyLabel(texts, run.highestDifficulty)) : texts.n60SecondsOnTheClockCorrect}
      </p>
      {best && <p className="mt-2 font-semibold text-primary">{best}</p>}
      <Button size="large" icon={<Play />} className="mt-6" data-key="run.start" onClick={run.begin}>
        {isOver ? texts.onceMore : texts.start}
      </Button>
    </main>
  )
})

const night = '#1c1917'

const Running = observer(function Running({ run }: { run: ProblemRun }) {
  const texts = useTexts()
  const say = useSay()
  const navigation = useNavigation()
  const { sign, title } = modes[run.mode]
  const header = (
    <div className="bg-[#1c1917]">
      <TintedHeader
        tint={night}
        title={`${sign} ${texts[title]}`}
        subtitle={difficultyLabel(texts, run.difficulty)}
        leading={
          <IconButton label={texts.close} onClick={() => navigation.back('/challenge')}>
            <X />
          </IconButton>
        }
      />
    </div>
  )
  const { problem, failure } = run
  return (
    <div className="h-full bg-[#1c1917]">
      {problem && !failure ? (
        <ProblemPlayerView
          data-key="challenge_mode.problem_player_slot"
          attempt={run.round}
          problem={problem}
          host={run}
          isCounted
          header={header}
          footer={<Status run={run} />}
        />
      ) : (
        <PageBackground className="flex h-full flex-col">
          {header}
          {failure ? <ErrorState text={say(failure)} onRetry={run.fetch} /> : <LoadingState />}
          <Status run={run} />
        </PageBackground>
      )}
    </div>
  )
})

/** The clock and the score, or the one life and the score. */
const Status = observer(function Status({ run }: { run: ProblemRun }) {
  const isBlitz = run.mode === 'blitz'
  const isLate = isBlitz && run.remainingMs < 10_000
  return (
    <div className="bg-[#1c1917]">
      <TintedFooter>
        <div className="flex gap-2 text-sm font-semibold text-[#fffaf0] tabular-nums">
          <span className="flex h-8 items-center gap-1 rounded-full border border-white/20 px-3">
            <Flame aria-hidden className={`size-4 ${isLate ? 'text-[#ff8a80]' : 'text-[#4fc3f7]'}`} />
            {isBlitz ? run.streak : run.score}
          </span>
          <span
            data-key="run.status"
            className={`grid h-8 flex-1 place-items-center rounded-full border bg-black/35 ${
              isLate ? 'border-red text-[#ffcdd2]' : 'border-white/20'
            }`}
          >
            {isBlitz ? `${formatRunClock(run.remainingMs)}  ·  ${run.score}` : `♥  ${run.score}`}
          </span>
        </div>
      </TintedFooter>
    </div>
  )
})

export default ProblemRunPage
