import { Play } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#ui/kit/button.tsx'
import { ChoiceChips, SegmentedControl } from '#ui/kit/fields/choice.tsx'
import { Page, SectionTitle } from '#ui/kit/page.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useTexts } from '#ui/texts.ts'
import { difficultyLabel } from '../cards/grades.ts'
import type { ProblemSetSettings } from '../payloads.ts'
import { setRanks } from './problem-set.ts'

const noLimit = 0

/** What, how many and for how long. */
export default function ProblemSetSetupPage() {
  const texts = useTexts()
  const navigation = useNavigation()
  const [rank, setRank] = useState<string>('10k')
  const [problemCount, setProblemCount] = useState(10)
  const [timeLimit, setTimeLimit] = useState(600)

  const start = () => {
    const title = texts.xTimedSet(difficultyLabel(texts, rank))
    const settings: ProblemSetSettings = { title, problemCount, rank, timeLimit: timeLimit || undefined }
    navigation.push('/problems/set/play', settings)
  }
  return (
    <Page title={texts.timedSet} back="/problems">
      <h2 className="font-display text-2xl font-semibold">{texts.timedSet}</h2>
      <p className="text-muted">{texts.pickACountAndOptionalTimer}</p>
      <SectionTitle>{texts.difficulty}</SectionTitle>
      <ChoiceChips
        className="grid! grid-cols-[repeat(auto-fill,minmax(6rem,1fr))] *:justify-center"
        label={texts.difficulty}
        value={rank}
        onValueChange={setRank}
        choices={setRanks.map((value) => ({ value, label: difficultyLabel(texts, value) }))}
      />
      <SectionTitle>{texts.setProblemCount}</SectionTitle>
      <SegmentedControl
        label={texts.setProblemCount}
        value={problemCount}
        onValueChange={setProblemCount}
        choices={[10, 20].map((value) => ({ value, label: texts.problemCountX(value) }))}
      />
      <SectionTitle>{texts.timeLimit}</SectionTitle>
      <ChoiceChips
        className="grid! grid-cols-4 *:justify-center *:px-1"
        label={texts.timeLimit}
        value={timeLimit}
        onValueChange={setTimeLimit}
        choices={[noLimit, 300, 600, 900].map((value) => ({
          value,
          label: value === noLimit ? texts.noLimit : texts.xMin(value / 60),
        }))}
      />
      <Button wide size="large" icon={<Play />} className="mt-4" data-key="problem_set.start" onClick={start}>
        {texts.startSet}
      </Button>
    </Page>
  )
}
