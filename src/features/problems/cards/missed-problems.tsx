import type { Problem } from '#core/problems/problem.ts'
import { PressableSurface } from '#ui/kit/pressable.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useOwnTexts } from '#ui/texts.ts'
import { ProblemPreviewBoard } from '../board/problem-preview.tsx'
import { problemTexts } from '../texts.ts'

/** What went wrong in a series, to be looked at once more. */
export function MissedProblems({ problems }: { problems: readonly Problem[] }) {
  const { lookAgain } = useOwnTexts(problemTexts)
  const navigation = useNavigation()
  if (problems.length === 0) return null
  return (
    <section className="flex flex-col gap-2 self-stretch" data-key="series.missed">
      <h3 className="text-sm text-muted">{lookAgain}</h3>
      <div className="flex justify-center-safe gap-3 overflow-x-auto pb-1 [scrollbar-width:none]">
        {problems.map(({ id, title, boardSize: size, initialStones: stones, focusRegion }, index) => (
          <PressableSurface
            key={id}
            hapticOnTap
            aria-label={title}
            data-key={`series.missed.${index}`}
            className="w-24 flex-none rounded-md"
            onTap={() => navigation.push(`/problems/${encodeURIComponent(id)}`)}
          >
            <span className="pointer-events-none block">
              <ProblemPreviewBoard preview={{ size, stones, focusRegion }} />
            </span>
          </PressableSurface>
        ))}
      </div>
    </section>
  )
}
