import { Crown, Leaf, Mountain, Puzzle, Sprout } from 'lucide-react'
import { use } from 'react'
import type { AppLocalizations } from '#core/l10n/table.ts'
import type { GradeLevel } from '#core/problems/lists.ts'
import { type Answer, SessionScope, useAnswer, useSnapshot } from '#ui/answer.ts'
import { AccentProgressBar } from '#ui/kit/accent.tsx'
import { classNames } from '#ui/kit/class-names.ts'
import { PressableSurface } from '#ui/kit/pressable.tsx'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { gradeLevelLabel, isDanLevel, type LevelBand, levelBandOf } from './cards/grades.ts'
import { gradeSnapshotsProvider, usualGradeLevels } from './grade-levels.ts'
import { problemServiceProvider } from './service.ts'

const gradesKey = 'problem-grades'

/** The grades as they were last seen, at once, and as they are now as soon as the server has answered. */
export function useGradeLevels(): Answer<readonly GradeLevel[]> {
  const problems = useService(problemServiceProvider)
  const snapshots = useService(gradeSnapshotsProvider)
  const scope = use(SessionScope)
  const known = useSnapshot(snapshots) ?? usualGradeLevels
  const load = async () => {
    const levels = await problems.fetchGradeLevels()
    if (levels.length === 0) return known
    void snapshots.write(scope, levels)
    return levels
  }
  return useAnswer([gradesKey], load, { placeholder: known })
}

const bands: Readonly<Record<LevelBand, { icon: typeof Leaf; name: (texts: AppLocalizations) => string }>> = {
  beginner: { icon: Sprout, name: (texts) => texts.beginner },
  elementary: { icon: Leaf, name: (texts) => texts.elementary },
  intermediate: { icon: Mountain, name: (texts) => texts.intermediate },
  dan: { icon: Crown, name: (texts) => texts.dan },
  other: { icon: Puzzle, name: (texts) => texts.other },
}

/** Neighbours of one band, in the order that the server gives. */
function groupByBand(levels: readonly GradeLevel[]) {
  const groups: { readonly band: LevelBand; readonly levels: GradeLevel[] }[] = []
  for (const level of levels) {
    const band = levelBandOf(level.level)
    const last = groups.at(-1)
    if (last?.band === band) last.levels.push(level)
    else groups.push({ band, levels: [level] })
  }
  return groups
}

export function GradeList({
  levels,
  onChoose,
}: {
  levels: readonly GradeLevel[]
  onChoose: (level: GradeLevel, label: string) => void
}) {
  const texts = useTexts()
  const labelOf = ({ level, label }: GradeLevel) => gradeLevelLabel(texts, level, label)
  // A last grade "4–6 dan" ends a range at 6 dan.
  const endOf = ({ level, label }: GradeLevel) => gradeLevelLabel(texts, level.replace(/^\d+-/, ''), label)
  return groupByBand(levels).map(({ band, levels: group }) => {
    const { icon: Icon, name } = bands[band]
    const total = group.reduce((sum, { totalCount }) => sum + totalCount, 0)
    const range = group.length > 1 && texts.rangeXX(labelOf(group[0]!), endOf(group.at(-1)!))
    return (
      <section key={`${band} ${group[0]!.level}`} data-accent="problems">
        <header className="flex items-center gap-2 pb-2">
          <Icon aria-hidden className="size-5 flex-none text-accent" />
          <div>
            <h2 className="font-display text-lg font-semibold">{name(texts)}</h2>
            <p className="text-sm text-muted">{[range, texts.xProblems(total)].filter(Boolean).join(' · ')}</p>
          </div>
        </header>
        <div className="grid grid-cols-[repeat(auto-fill,minmax(150px,1fr))] gap-2">
          {group.map((level) => (
            <GradeTile key={level.level} level={level} label={labelOf(level)} onChoose={onChoose} />
          ))}
        </div>
      </section>
    )
  })
}

function GradeTile({
  level,
  label,
  onChoose,
}: {
  level: GradeLevel
  label: string
  onChoose: (level: GradeLevel, label: string) => void
}) {
  const texts = useTexts()
  const { totalCount, solvedCount, remainingCount, progressKnown } = level
  const count = texts.xProblems(totalCount)
  const progress = progressKnown ? texts.solvedXRemainingX(solvedCount, remainingCount) : undefined
  return (
    <PressableSurface
      data-key={`problems.grade.${level.level}`}
      aria-label={[label, count, progress].filter(Boolean).join(', ')}
      className={classNames(
        'raised mb-1 flex min-h-18 flex-col justify-center rounded-md px-3 py-2',
        isDanLevel(level.level) && '[--edge:var(--accent-soft)] [--fill:var(--accent-tint)]',
      )}
      onTap={() => onChoose(level, label)}
    >
      <span className="font-semibold tabular-nums">{label}</span>
      <span className="text-sm text-muted">{count}</span>
      {progress && totalCount > 0 && (
        <span className="mt-1.5 block">
          <AccentProgressBar value={solvedCount / totalCount} height={4} label={progress} />
        </span>
      )}
    </PressableSurface>
  )
}
