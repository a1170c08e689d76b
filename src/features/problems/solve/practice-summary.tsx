import { Check, X } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { Button } from '#ui/kit/button.tsx'
import { Starburst } from '#ui/kit/game/celebration.tsx'
import { Page } from '#ui/kit/page.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useSay, useTexts } from '#ui/texts.ts'
import type { PracticeSession } from './practice-session.ts'

/** How a series of problems went, and what comes next. */
export const PracticeSummary = observer(function PracticeSummary({
  session,
  title,
}: {
  session: PracticeSession
  title: string | undefined
}) {
  const texts = useTexts()
  const say = useSay()
  const navigation = useNavigation()
  const { results, count, failure, loading } = session
  const right = results.filter((isRight) => isRight).length
  const wrong = results.filter((isRight) => isRight === false).length
  const isReview = session.player?.problem.sessionPosition?.sessionKind === 'REVIEW'
  return (
    <Page title={title || texts.problems} back="/problems" className="items-center justify-center text-center">
      <div className="relative">
        {right === count && <Starburst />}
        <h2 data-key="practice.summary" className="font-display text-3xl font-semibold">
          {right === count ? texts.allXProblemsSolved(count) : texts.solvedXX(right, count)}
        </h2>
      </div>
      <ol className="my-4 flex max-w-56 flex-wrap justify-center gap-2" aria-hidden>
        {Array.from({ length: count }, (_, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a problem is its place in the session
          <Result key={index} isRight={results[index]} />
        ))}
      </ol>
      <div className="mt-2 flex w-full max-w-100 flex-col gap-3">
        {wrong > 0 && (
          <Button wide data-key="practice.mistakes" onClick={() => navigation.go('/review/queue')}>
            {texts.practiceMistakes(wrong)}
          </Button>
        )}
        {!isReview && (
          <Button
            wide
            kind={wrong > 0 ? 'secondary' : 'primary'}
            data-key="practice.again"
            busy={loading.isRunning}
            onClick={session.again}
          >
            {texts.practiceAgain}
          </Button>
        )}
        <Button wide kind={isReview && wrong === 0 ? 'primary' : 'quiet'} onClick={() => navigation.back('/problems')}>
          {texts.backToProblems}
        </Button>
      </div>
      {failure && <p role="alert">{say(failure)}</p>}
    </Page>
  )
})

function Result({ isRight }: { isRight: boolean | undefined }) {
  const look =
    isRight === undefined ? 'border-2 border-line' : isRight ? 'bg-green text-on-green' : 'bg-red text-on-red'
  return (
    <li className={`grid size-9 place-items-center rounded-full ${look}`}>
      {isRight === true && <Check className="size-5" />}
      {isRight === false && <X className="size-5" />}
    </li>
  )
}
