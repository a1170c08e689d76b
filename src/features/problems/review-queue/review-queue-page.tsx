import { useQueryClient } from '@tanstack/react-query'
import { Eraser, ScrollText } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { appUiLocales } from '#core/l10n/locale.ts'
import { joinSentences } from '#core/l10n/say.ts'
import type { PlainTextId } from '#core/l10n/table.ts'
import { currentBusinessDay } from '#core/net/business-day.ts'
import type { ReviewProblemItem, TagCount } from '#core/problems/lists.ts'
import { Task } from '#core/task.ts'
import { outdate, useAnswer } from '#ui/answer.ts'
import { useController } from '#ui/controller.ts'
import { Button } from '#ui/kit/button.tsx'
import { AppCard } from '#ui/kit/card.tsx'
import { Facts } from '#ui/kit/facts.tsx'
import { ChoiceChips } from '#ui/kit/fields/choice.tsx'
import { EmptyState } from '#ui/kit/message.tsx'
import { MenuButton } from '#ui/kit/overlay/menu.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { Page, SectionTitle } from '#ui/kit/page.tsx'
import { usePagedList } from '#ui/kit/paged-list.ts'
import { PagedList } from '#ui/kit/paged-list-view.tsx'
import { SkeletonTiles } from '#ui/kit/skeleton.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useAppLocale, useOwnTexts, useTexts } from '#ui/texts.ts'
import { ProblemCard, ProblemGrid } from '../cards/problem-card.tsx'
import { problemServiceProvider } from '../service.ts'
import { problemTexts } from '../texts.ts'
import { groupReviewItemsByDay, type ReviewDay, reviewDayOf } from './review-days.ts'

const days: Readonly<Record<ReviewDay, PlainTextId>> = {
  today: 'today',
  yesterday: 'yesterday',
  week: 'thisWeek',
  earlier: 'earlier',
}

/** Problems about no idea in particular. */
const untagged = '_untagged'
/** Today's mistakes are counted up to here. */
const mostToday = 200

/** Problems that went wrong, until they are solved again. */
const ReviewQueuePage = observer(function ReviewQueuePage() {
  const texts = useTexts()
  const { mistakesStay } = useOwnTexts(problemTexts)
  const locale = useAppLocale()
  const navigation = useNavigation()
  const client = useQueryClient()
  const problems = useService(problemServiceProvider)
  const snackBars = useService(snackBarsProvider)
  const starting = useController(() => new Task())
  const [tag, setTag] = useState('')
  const { value: day } = useService(currentBusinessDay)
  // Any moment of the present day does.
  const now = day ? day.nextResetAt.getTime() - 1 : Date.now()
  const { wireValue } = appUiLocales[locale]

  const list = usePagedList<ReviewProblemItem>({
    key: ['review-problems', tag],
    load: async (cursor) => {
      const { items, hasNextPage, endCursor } = await problems.fetchReviewProblemPage(tag, cursor)
      return { items, next: hasNextPage ? endCursor : undefined }
    },
    keyOf: ({ id }) => id,
  })
  const counts = useAnswer(['review-stats'], () => problems.fetchReviewStats())
  const topics = useAnswer(['knowledge-tags', wireValue], () => problems.fetchKnowledgePracticeCatalog(wireValue))
  // What stands above the cards comes with them, so that none moves away under a finger.
  const isComing = [counts, topics].some((answer) => answer.state === 'loading')
  const stats = isComing ? undefined : counts.data
  const catalogue = topics.data
  const { items, state, hasMore, more, loadMore } = list

  // How many there are of today is known once an earlier one has come.
  const isTodayOpen =
    !tag && hasMore && items.length < mostToday && reviewDayOf(items.at(-1)?.lastWrongAtEpochMs ?? now, now) === 'today'
  useEffect(() => {
    if (isTodayOpen && more === 'idle') loadMore()
  })

  const labelOf = (slug: string) => {
    if (slug === '' || slug === untagged) return texts.mistakeReview
    const known = catalogue?.tags.find((each) => each.slug === slug)?.name
    if (known || (!catalogue && !locale.startsWith('zh'))) return known ?? '…'
    return stats?.byTag.find((each) => each.tagSlug === slug)?.tagNameZh ?? slug
  }
  const review = async () => {
    const knowledgeTag = tag && tag !== untagged ? tag : undefined
    const isStarted = await starting.run(async () => {
      const problem = await problems.startReviewSession({ knowledgeTag })
      const sessionTitle = knowledgeTag ? texts.xDrill(labelOf(tag)) : texts.mistakeReview
      const query = new URLSearchParams({ reviewSession: '1', sessionTitle, ...(knowledgeTag && { knowledgeTag }) })
      navigation.push(`/problems/${encodeURIComponent(problem.sessionPosition!.sessionId)}?${query}`, problem)
    })
    if (!isStarted && starting.error !== undefined) snackBars.show('actionFailedTryAgain')
  }
  const dismiss = async ({ id }: ReviewProblemItem) => {
    try {
      await problems.dismissReviewProblem(id)
      snackBars.show('removedFromReviewQueue')
    } catch {
      snackBars.show('couldNotRemoveTryAgainLater')
    }
  }
  const openGame = ({ sourceGameRecordId, sourceMoveNumber }: ReviewProblemItem) => {
    const query = new URLSearchParams({ focus: 'analysis' })
    if (sourceMoveNumber !== undefined) query.set('move', `${sourceMoveNumber}`)
    navigation.push(`/game-records/${encodeURIComponent(sourceGameRecordId!)}?${query}`)
  }
  const refresh = async () => (await Promise.all([list.refresh(), outdate(client, 'review-stats')]))[0]
  const card = (item: ReviewProblemItem) => (
    <ProblemCard
      key={item.id}
      problem={item}
      wrongCount={item.wrongCount}
      onOpen={() => {
        const query = new URLSearchParams({ sessionTitle: texts.mistakeReview })
        navigation.push(`/problems/${encodeURIComponent(item.id)}?${query}`)
      }}
      end={
        <MenuButton
          items={[
            ...(item.sourceGameRecordId
              ? [{ label: texts.viewOriginalGame, icon: <ScrollText />, onSelect: () => openGame(item) }]
              : []),
            { label: texts.removeFromReview, icon: <Eraser />, onSelect: () => dismiss(item) },
          ]}
        />
      }
    />
  )

  const todayCount = items.filter((item) => reviewDayOf(item.lastWrongAtEpochMs, now) === 'today').length
  return (
    <Page
      title={texts.mistakeReview}
      back="/problems"
      width="wide"
      onRefresh={refresh}
      actions={
        items.length > 0 && (
          <Button size="small" busy={starting.isRunning} data-key="review.start" onClick={review}>
            {tag ? texts.strengthen : texts.startReview}
          </Button>
        )
      }
    >
      <AppCard className="flex flex-col gap-3 p-4">
        <p className="text-sm text-muted">{joinSentences(texts.problemsYouMissOftenLandHere, mistakesStay)}</p>
        {/* Today's mistakes may rest until tomorrow: of an empty list "0 wrong today" would be untrue. */}
        {stats && stats.activeCount > 0 && (
          <p data-key="review.stats" className="font-semibold">
            <Facts>
              {[
                texts.xMistakesXWrongAnswersIn(stats.activeCount, stats.totalWrongCount),
                !tag && state === 'ready' && !isTodayOpen && texts.xWrongToday(todayCount),
              ]
                .filter(Boolean)
                .join(' · ')}
            </Facts>
          </p>
        )}
        {stats && stats.byTag.length > 0 && (
          <ChoiceChips
            label={texts.byTopic}
            value={tag}
            onValueChange={setTag}
            choices={[
              { value: '', label: texts.allX(stats.activeCount) },
              ...stats.byTag.map(({ tagSlug, count }: TagCount) => ({
                value: tagSlug,
                label: `${labelOf(tagSlug)} (${count})`,
              })),
            ]}
          />
        )}
      </AppCard>
      <PagedList
        list={isComing ? { ...list, state: 'loading' } : list}
        className="gap-4"
        placeholder={<SkeletonTiles />}
        failure={texts.couldNotLoadTheReviewQueue}
        empty={
          <EmptyState
            title={texts.noProblemsWaitingForReview}
            action={<Button onClick={() => navigation.push('/problems')}>{texts.problems}</Button>}
          />
        }
        nearEnd={false}
        moreButton={{ kind: 'secondary', 'data-key': 'review.load_more' }}
      >
        {(loaded) =>
          groupReviewItemsByDay(loaded, now).map((group) => (
            <section key={`${group.day} ${group.items[0]!.id}`} className="flex flex-col gap-3">
              <SectionTitle data-key={`review.day.${group.day}`}>{texts[days[group.day]]}</SectionTitle>
              <ProblemGrid>{group.items.map(card)}</ProblemGrid>
            </section>
          ))
        }
      </PagedList>
    </Page>
  )
})

export default ReviewQueuePage
