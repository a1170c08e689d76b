import { useQueryClient } from '@tanstack/react-query'
import { StarOff } from 'lucide-react'
import { use } from 'react'
import type { ProblemSummary } from '#core/problems/lists.ts'
import { problemKey } from '#core/problems/problem.ts'
import { SessionScope, useAnswer } from '#ui/answer.ts'
import { Answered } from '#ui/kit/answered.tsx'
import { Button, IconButton } from '#ui/kit/button.tsx'
import { EmptyState } from '#ui/kit/message.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { Page } from '#ui/kit/page.tsx'
import { SkeletonTiles } from '#ui/kit/skeleton.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { ProblemCard } from '../cards/problem-card.tsx'
import { problemServiceProvider } from '../service.ts'

/** Puts a problem back where it was, unless it is there again by now. */
function putBack(list: readonly ProblemSummary[], problem: ProblemSummary, index: number) {
  return list.some(({ id }) => id === problem.id) ? list : list.toSpliced(Math.max(index, 0), 0, problem)
}

export default function FavoriteProblemsPage() {
  const texts = useTexts()
  const navigation = useNavigation()
  const problems = useService(problemServiceProvider)
  const snackBars = useService(snackBarsProvider)
  const client = useQueryClient()
  const scope = use(SessionScope)
  const favourites = useAnswer(['favourites'], () => problems.fetchFavoriteProblems())
  const change = (how: (list: readonly ProblemSummary[]) => readonly ProblemSummary[]) =>
    client.setQueryData<readonly ProblemSummary[]>([scope, 'favourites'], (list) => how(list ?? []))
  const tellFailure = () => snackBars.show('favoriteUpdateFailed')

  const remove = async (problem: ProblemSummary, index: number) => {
    const undo = async () => {
      await problems.addFavorite(problem.id)
      change((list) => putBack(list, problem, index))
    }
    try {
      await problems.removeFavorite(problem.id)
      change((list) => list.filter(({ id }) => id !== problem.id))
      snackBars.show('favoriteRemoved', () => void undo().catch(tellFailure), 'undoChange')
    } catch {
      tellFailure()
    }
  }
  return (
    <Page title={texts.favorites} back="/more" onRefresh={favourites.refresh}>
      <Answered
        answer={favourites}
        loading={<SkeletonTiles tiles={5} />}
        failure={texts.failedToLoadFavoritesPleaseTry}
        empty={
          <EmptyState
            title={texts.noFavoriteProblemsYet}
            text={texts.problemsYouFavoriteDuringPracticeWill}
            action={<Button onClick={() => navigation.push('/problems')}>{texts.problems}</Button>}
          />
        }
      >
        {(list) => (
          <>
            <div className="flex flex-col gap-2">
              <h2 className="font-display text-2xl font-semibold">{texts.favorites}</h2>
              <p>{texts.problemsYouFavoriteDuringPracticeWill}</p>
            </div>
            <div className="grid grid-cols-2 gap-3 *:aspect-3/5">
              {list.map((problem, index) => (
                <ProblemCard
                  key={problem.id}
                  problem={problem}
                  onOpen={() => navigation.push(`/problems/${encodeURIComponent(problemKey(problem))}`)}
                  end={
                    <IconButton label={texts.removeFavorite} onClick={() => remove(problem, index)}>
                      <StarOff />
                    </IconButton>
                  }
                />
              ))}
            </div>
          </>
        )}
      </Answered>
    </Page>
  )
}
