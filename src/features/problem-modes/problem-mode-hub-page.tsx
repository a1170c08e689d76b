import { ChevronRight, Flag, Infinity as InfinityIcon, type LucideIcon, Mountain, Zap } from 'lucide-react'
import type { PlainTextId } from '#core/l10n/table.ts'
import { problemTexts } from '#features/problems/texts.ts'
import { AccentCard, AccentIconBadge, type AccentKind } from '#ui/kit/accent.tsx'
import { Page } from '#ui/kit/page.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useOwnTexts, useTexts } from '#ui/texts.ts'

interface Mode {
  readonly path: string
  readonly icon: LucideIcon
  readonly accent: AccentKind
  readonly title: PlainTextId
  readonly text: PlainTextId
}

const modes: readonly Mode[] = [
  { path: '/ladder', icon: Mountain, accent: 'ladder', title: 'puzzleClimb', text: 'solveProblemsGroupByGroupAnd' },
  {
    path: '/challenge/stages',
    icon: Flag,
    accent: 'progress',
    title: 'modeStages',
    text: 'solveLifeAndDeathProblemsStage',
  },
  {
    path: '/challenge/endless',
    icon: InfinityIcon,
    accent: 'problems',
    title: 'endless',
    text: 'keepSolvingIncreasinglyDifficultProblemsUntil',
  },
  { path: '/challenge/blitz', icon: Zap, accent: 'challenge', title: 'blitz', text: 'n60SecondsOnTheClockCorrect' },
]

/** Four ways to solve problems under pressure. */
export default function ProblemModeHubPage() {
  const texts = useTexts()
  const { challenges } = useOwnTexts(problemTexts)
  const navigation = useNavigation()
  return (
    <Page title={challenges}>
      <p className="text-sm text-muted">{texts.choosePuzzleClimbStagesEndlessOr}</p>
      {modes.map(({ path, icon: Icon, accent, title, text }) => (
        <AccentCard
          key={path}
          accent={accent}
          data-key={`hub${path.replaceAll('/', '.')}`}
          className="flex items-center gap-4 p-4"
          onTap={() => navigation.push(path)}
        >
          <AccentIconBadge accent={accent} icon={<Icon />} size={48} />
          <span className="min-w-0 flex-1">
            <span className="block font-semibold">{texts[title]}</span>
            <span className="block text-sm text-muted">{texts[text]}</span>
          </span>
          <ChevronRight aria-hidden className="size-5 text-muted" />
        </AccentCard>
      ))}
    </Page>
  )
}
