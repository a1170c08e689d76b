import { Flag, Lightbulb, Timer, TriangleAlert } from 'lucide-react'
import { useEffect } from 'react'
import type { Sayable } from '#core/l10n/say.ts'
import type { GradeLevel } from '#core/problems/lists.ts'
import { AccentCard, AccentIconBadge, type AccentKind } from '#ui/kit/accent.tsx'
import { Answered } from '#ui/kit/answered.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { Page } from '#ui/kit/page.tsx'
import { SkeletonTiles } from '#ui/kit/skeleton.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { usePageReturn } from '#ui/page-element.ts'
import { useService } from '#ui/services.ts'
import { useSay, useTexts } from '#ui/texts.ts'
import { GradeList, useGradeLevels } from './grade-list.tsx'
import { problemTexts } from './texts.ts'

interface WayIn {
  readonly path: string
  readonly label: Sayable
  readonly icon: typeof Timer
  readonly accent: AccentKind
}

const waysIn: readonly WayIn[] = [
  { path: '/review/queue', label: 'mistakeReview', icon: TriangleAlert, accent: 'review' },
  { path: '/problems/knowledge-map', label: 'practiceByTopic', icon: Lightbulb, accent: 'learn' },
  { path: '/problems/set', label: 'timedSet', icon: Timer, accent: 'progress' },
  { path: '/challenge', label: problemTexts.challenges, icon: Flag, accent: 'challenge' },
]

/** All problems by grade, and the other ways to practise. */
export default function ProblemCatalogPage() {
  const texts = useTexts()
  const say = useSay()
  const navigation = useNavigation()
  const snackBars = useService(snackBarsProvider)
  const grades = useGradeLevels()
  usePageReturn(() => void grades.refresh())

  // Whoever comes here is about to solve something: the first problem shall not wait for its page.
  useEffect(() => {
    import('./solve/problem-page.tsx').catch(() => {})
  }, [])

  const practise = ({ level }: GradeLevel, label: string) => {
    const query = { startPractice: 'true', difficulty: level, pool: 'GRADE', excludeSequence: 'true' }
    navigation.push(`/problems/practice?${new URLSearchParams({ ...query, sessionTitle: label })}`)
  }
  const reload = async () => {
    if (!(await grades.refresh())) snackBars.show('failedToLoadProblems')
  }
  return (
    <Page title={texts.problems} width="wide" onRefresh={reload} className="gap-5">
      <nav className="abreast gap-2 sm:[--abreast:4]">
        {waysIn.map(({ path, label, icon: Icon, accent }) => (
          <AccentCard
            key={path}
            accent={accent}
            data-key={`problems.way${path.replaceAll('/', '.')}`}
            className="flex items-center gap-2 px-2.5 py-3"
            onTap={() => navigation.push(path)}
          >
            <AccentIconBadge accent={accent} icon={<Icon />} size={36} />
            <span className="text-sm font-semibold text-balance">{say(label)}</span>
          </AccentCard>
        ))}
      </nav>
      <Answered answer={grades} loading={<SkeletonTiles tiles={12} />} failure={texts.failedToLoadProblems}>
        {(levels) => <GradeList levels={levels} onChoose={practise} />}
      </Answered>
    </Page>
  )
}
