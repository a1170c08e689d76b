import { Check, CircleCheckBig } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { use, useEffect } from 'react'
import { ProblemPreviewBoard } from '#features/problems/board/problem-preview.tsx'
import { difficultyLabel } from '#features/problems/cards/grades.ts'
import { AccentChip, AccentProgressBar } from '#ui/kit/accent.tsx'
import { Page } from '#ui/kit/page.tsx'
import { PressableSurface } from '#ui/kit/pressable.tsx'
import { SkeletonTiles } from '#ui/kit/skeleton.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { Services } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { useDailyEdition } from './daily-edition.ts'
import { DailyFailure } from './daily-failure.tsx'
import type { DailyProblemSet, DailyProblemSlot } from './daily-problems.ts'

/** Today's eight problems. */
const DailyProblemsPage = observer(function DailyProblemsPage() {
  const texts = useTexts()
  const { data, state, error, refresh } = useDailyEdition(use(Services)!.get)
  useEffect(() => {
    import('./daily-slot-page.tsx').catch(() => {})
  }, [])
  return (
    <Page title={texts.dailyPuzzles} width="wide" onRefresh={refresh}>
      {data ? (
        <Edition edition={data} />
      ) : state === 'failed' ? (
        <DailyFailure error={error} onRetry={refresh} />
      ) : (
        <SkeletonTiles tiles={8} />
      )}
    </Page>
  )
})

function Edition({ edition }: { edition: DailyProblemSet }) {
  const texts = useTexts()
  const { personalized, progress, slots } = edition
  return (
    <>
      <p className="text-sm text-muted">
        {personalized ? texts.recommendedForYourCurrentRankFrom : texts.todaysRecommendationSignInAndSet}
      </p>
      <div className="flex items-center gap-3">
        <AccentProgressBar value={progress.solvedCount / 8} height={8} label={texts.dailyPuzzles} />
        <AccentChip accent="problems">{texts.xXCompleted(progress.solvedCount, 8)}</AccentChip>
      </div>
      {progress.completed && (
        <p
          data-accent="progress"
          className="flex items-center gap-3 rounded-lg border border-accent-soft bg-accent-tint p-4 font-semibold text-accent-deep"
        >
          <CircleCheckBig aria-hidden className="size-6 flex-none" />
          {texts.youCompletedAllEightProblemsToday}
        </p>
      )}
      <div className="abreast gap-3 sm:[--abreast:4]">
        {slots.map((slot) => (
          <DailySlotTile key={slot.slotNo} slot={slot} />
        ))}
      </div>
    </>
  )
}

function DailySlotTile({ slot }: { slot: DailyProblemSlot }) {
  const texts = useTexts()
  const navigation = useNavigation()
  const { slotNo, solved, difficultyCode, preview } = slot
  return (
    <PressableSurface
      hapticOnTap
      data-key={`daily.slot.${slotNo}`}
      data-accent="progress"
      className={`raised mb-1 flex flex-col gap-2 rounded-md p-2 ${solved ? '[--edge:var(--accent-soft)]' : ''}`}
      onTap={() => navigation.push(`/problems/daily/${slotNo}`)}
    >
      <span className="pointer-events-none relative block">
        <ProblemPreviewBoard preview={preview} />
        {solved && (
          <span className="absolute top-1 right-1 rounded-full bg-accent-tint px-2 py-1 text-accent-deep">
            <Check aria-label={texts.solved} className="size-4" />
          </span>
        )}
      </span>
      <span className="font-semibold">{texts.problemX(slotNo + 1)}</span>
      <span className="text-sm text-muted">{difficultyLabel(texts, difficultyCode)}</span>
    </PressableSurface>
  )
}

export default DailyProblemsPage
