import { observer } from 'mobx-react-lite'
import { use } from 'react'
import { problemKey } from '#core/problems/problem.ts'
import { SessionScope, useAnswer, useSnapshot } from '#ui/answer.ts'
import { AccentProgressBar } from '#ui/kit/accent.tsx'
import { Answered } from '#ui/kit/answered.tsx'
import { Button } from '#ui/kit/button.tsx'
import { AppCard } from '#ui/kit/card.tsx'
import { ListGroup, ListRow } from '#ui/kit/list.tsx'
import { Page, SectionTitle } from '#ui/kit/page.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { usePageReturn } from '#ui/page-element.ts'
import { useService } from '#ui/services.ts'
import { useSay, useTexts } from '#ui/texts.ts'
import { difficultyLabel } from '../cards/grades.ts'
import { problemTexts } from '../texts.ts'
import { progressServiceProvider } from './progress-service.ts'
import { progressSnapshotsProvider } from './snapshots.ts'
import type { ProgressSummary } from './summary.ts'

const halfAnHour = 30 * 60_000

const shareOf = (solved: number, total: number) => (total > 0 ? solved / total : 0)

/** How far the player has come with problems. */
export default function ProgressPage() {
  const texts = useTexts()
  const service = useService(progressServiceProvider)
  const snapshots = useService(progressSnapshotsProvider)
  const scope = use(SessionScope)
  const load = async () => {
    const summary = await service.fetch()
    void snapshots.write(scope, summary)
    return summary
  }
  const progress = useAnswer(['progress'], load, {
    placeholder: useSnapshot(snapshots),
    again: () => halfAnHour,
  })
  usePageReturn(() => void progress.refresh())
  return (
    <Page title={texts.trainingProgress} onRefresh={progress.refresh} className="gap-5">
      <Answered answer={progress} failure={texts.failedToLoadProgressPleaseTry}>
        {(summary) => <ProgressSummaryView summary={summary} />}
      </Answered>
    </Page>
  )
}

const ProgressSummaryView = observer(function ProgressSummaryView({ summary }: { summary: ProgressSummary }) {
  const texts = useTexts()
  const say = useSay()
  const navigation = useNavigation()
  const { rank, totalSolved, totalAttempted, currentStreak, totalProblems, difficultyProgress, recentSolved } = summary
  const share = shareOf(totalSolved, totalProblems)
  const cells = [
    [say(problemTexts.rankByProblems), rank ? difficultyLabel(texts, rank) : '—'],
    [texts.solved, totalSolved],
    [texts.attempted, totalAttempted ?? '—'],
    [texts.streak, currentStreak],
  ]
  return (
    <>
      <p className="text-sm text-muted">{texts.trackSolvedCountCompletionRateActive}</p>
      <div className="grid grid-cols-2 gap-3 sm:grid-cols-4">
        {cells.map(([label, value]) => (
          <AppCard key={label} className="flex flex-col gap-1 p-4 sm:px-3">
            <span className="text-sm text-muted">{label}</span>
            <span className="font-display text-2xl font-semibold whitespace-nowrap">{value}</span>
          </AppCard>
        ))}
      </div>
      <section className="flex flex-col gap-2">
        <SectionTitle>{texts.overallCompletion}</SectionTitle>
        <AccentProgressBar value={share} label={texts.overallCompletion} />
        <p className="text-sm text-muted">
          {texts.solvedXXProblemsXComplete(totalSolved, totalProblems, Math.round(share * 100))}
        </p>
      </section>
      <section className="flex flex-col gap-4">
        <SectionTitle>{texts.difficultyProgress}</SectionTitle>
        {difficultyProgress.length === 0 && <p className="text-muted">{texts.noProblemsAvailable}</p>}
        {difficultyProgress.map(({ difficulty, solved, total }) => (
          <div key={difficulty} className="flex flex-col gap-1">
            <p className="flex justify-between text-sm">
              <span>{difficultyLabel(texts, difficulty)}</span>
              <span className="text-muted tabular-nums">{`${solved} / ${total}`}</span>
            </p>
            <AccentProgressBar value={shareOf(solved, total)} height={6} label={difficultyLabel(texts, difficulty)} />
          </div>
        ))}
      </section>
      {recentSolved.length > 0 ? (
        <ListGroup title={texts.recentlySolved}>
          {recentSolved.map((problem) => (
            <ListRow
              key={problem.id}
              title={problem.title}
              subtitle={`${texts.boardSizeName(problem.boardSize)} · ${difficultyLabel(texts, problem.difficulty)}`}
              onClick={() => navigation.push(`/problems/${encodeURIComponent(problemKey(problem))}`)}
            />
          ))}
        </ListGroup>
      ) : (
        <p className="text-muted">{texts.noCompletedProblemsYet}</p>
      )}
      <Button wide onClick={() => navigation.push('/problems')}>
        {texts.backToProblems}
      </Button>
    </>
  )
})
