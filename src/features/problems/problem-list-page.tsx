import { useEffect, useRef, useState } from 'react'
import { problemKey } from '#core/problems/problem.ts'
import { ranksBetween } from '#core/rating/ranks.ts'
import { useAnswer } from '#ui/answer.ts'
import { Answered } from '#ui/kit/answered.tsx'
import { ChoiceChips } from '#ui/kit/fields/choice.tsx'
import { EmptyState } from '#ui/kit/message.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { Page } from '#ui/kit/page.tsx'
import { SkeletonTiles } from '#ui/kit/skeleton.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { difficultyLabel } from './cards/grades.ts'
import { ProblemCard, ProblemGrid } from './cards/problem-card.tsx'
import { problemServiceProvider } from './service.ts'

export interface ProblemListPageProps {
  readonly collection?: string | undefined
  readonly difficulty?: string | undefined
  readonly knowledgeTag?: string | undefined
  readonly sessionTitle?: string | undefined
}

const grades = ranksBetween('20k', '5d')

/** The problems of one selection, grade by grade. */
export default function ProblemListPage({ collection, knowledgeTag, sessionTitle, ...asked }: ProblemListPageProps) {
  const texts = useTexts()
  const navigation = useNavigation()
  const problems = useService(problemServiceProvider)
  const snackBars = useService(snackBarsProvider)
  const [difficulty, setDifficulty] = useState(asked.difficulty ?? '')
  const filter = { collection, difficulty, knowledgeTag }
  const answer = useAnswer(['problems', filter], () => problems.fetchProblemList({ ...filter, reviewedOnly: true }))
  const chips = useRef<HTMLDivElement>(null)
  useEffect(() => {
    chips.current?.querySelector(':checked')?.parentElement?.scrollIntoView({ inline: 'center', block: 'nearest' })
  }, [])
  const offered = asked.difficulty && !grades.includes(asked.difficulty) ? [asked.difficulty, ...grades] : grades
  const reload = async () => {
    if (!(await answer.refresh())) snackBars.show('failedToLoadProblems')
  }
  const open = (key: string) => {
    const given = Object.entries({ ...filter, reviewedOnly: 'true', sessionTitle }).filter(([, value]) => value)
    navigation.push(`/problems/${encodeURIComponent(key)}?${new URLSearchParams(given as [string, string][])}`)
  }
  return (
    <Page title={sessionTitle || texts.problems} back="/problems" width="wide" onRefresh={reload}>
      <div ref={chips} className="-mx-4 flex-none overflow-x-auto px-4 pb-1">
        <ChoiceChips
          label={texts.difficulty}
          className="w-max flex-nowrap!"
          value={difficulty}
          onValueChange={setDifficulty}
          choices={['', ...offered].map((value) => ({
            value,
            label: value ? difficultyLabel(texts, value) : texts.all,
          }))}
        />
      </div>
      <Answered
        answer={answer}
        loading={<SkeletonTiles />}
        failure={texts.failedToLoadProblems}
        empty={<EmptyState title={texts.noProblemsAvailable} />}
      >
        {(list) => (
          <ProblemGrid>
            {list.map((problem) => (
              <ProblemCard key={problem.id} problem={problem} onOpen={() => open(problemKey(problem))} />
            ))}
          </ProblemGrid>
        )}
      </Answered>
    </Page>
  )
}
