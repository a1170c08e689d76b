import { Play } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useController } from '#ui/controller.ts'
import { Button } from '#ui/kit/button.tsx'
import { ChoiceChips, SegmentedControl } from '#ui/kit/fields/choice.tsx'
import { Page, SectionTitle } from '#ui/kit/page.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useTexts } from '#ui/texts.ts'
import { difficultyLabel } from '../cards/grades.ts'
import { newProblemSetSetup, noLimit, problemCounts, setRanks, timeLimits } from './problem-set-setup.ts'

/** What, how many and for how long. */
const ProblemSetSetupPage = observer(function ProblemSetSetupPage() {
  const texts = useTexts()
  const navigation = useNavigation()
  const { isLoading, choice, choose, begin } = useController(newProblemSetSetup)
  const { rank, problemCount, timeLimit } = choice

  const start = () => navigation.push('/problems/set/play', begin(texts.xTimedSet(difficultyLabel(texts, rank))))
  return (
    <Page title={texts.timedSet} back="/problems" className={isLoading ? 'invisible' : undefined}>
      <h2 className="font-display text-2xl font-semibold">{texts.timedSet}</h2>
      <p className="text-muted">{texts.pickACountAndOptionalTimer}</p>
      <SectionTitle>{texts.difficulty}</SectionTitle>
      <ChoiceChips
        className="grid! grid-cols-[repeat(auto-fill,minmax(6rem,1fr))] *:justify-center"
        label={texts.difficulty}
        value={rank}
        onValueChange={(value) => choose({ rank: value })}
        choices={setRanks.map((value) => ({ value, label: difficultyLabel(texts, value) }))}
      />
      <SectionTitle>{texts.setProblemCount}</SectionTitle>
      <SegmentedControl
        label={texts.setProblemCount}
        value={problemCount}
        onValueChange={(value) => choose({ problemCount: value })}
        choices={problemCounts.map((value) => ({ value, label: texts.problemCountX(value) }))}
      />
      <SectionTitle>{texts.timeLimit}</SectionTitle>
      <ChoiceChips
        className="grid! grid-cols-4 *:justify-center *:px-1"
        label={texts.timeLimit}
        value={timeLimit}
        onValueChange={(value) => choose({ timeLimit: value })}
        choices={timeLimits.map((value) => ({
          value,
          label: value === noLimit ? texts.noLimit : texts.xMin(value / 60),
        }))}
      />
      <Button wide size="large" icon={<Play />} className="mt-4" data-key="problem_set.start" onClick={start}>
        {texts.startSet}
      </Button>
    </Page>
  )
})

export default ProblemSetSetupPage
