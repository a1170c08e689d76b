import { Shuffle } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { clamp } from '#core/clamp.ts'
import { appUiLocales } from '#core/l10n/locale.ts'
import type { KnowledgePracticeTag } from '#core/problems/lists.ts'
import { Task } from '#core/task.ts'
import { useAnswer } from '#ui/answer.ts'
import { useController } from '#ui/controller.ts'
import { Answered } from '#ui/kit/answered.tsx'
import { Button } from '#ui/kit/button.tsx'
import { ListGroup, ListRow } from '#ui/kit/list.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { Page } from '#ui/kit/page.tsx'
import { StonesTurning } from '#ui/kit/stones.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useAppLocale, useTexts } from '#ui/texts.ts'
import { problemServiceProvider } from './service.ts'

/** The ideas that go wrong at all, those tried more often first. */
function weakestTags(tags: readonly KnowledgePracticeTag[]): readonly KnowledgePracticeTag[] {
  return tags
    .filter(({ recentAccuracy }) => recentAccuracy !== undefined && recentAccuracy < 1)
    .sort(
      (a, b) =>
        a.recentAccuracy! - b.recentAccuracy! ||
        b.recentAttemptCount - a.recentAttemptCount ||
        (a.slug < b.slug ? -1 : 1),
    )
    .slice(0, 3)
}

/** Practice of one idea, or of everything mixed. */
const ProblemKnowledgeMapPage = observer(function ProblemKnowledgeMapPage() {
  const texts = useTexts()
  const locale = useAppLocale()
  const navigation = useNavigation()
  const problems = useService(problemServiceProvider)
  const snackBars = useService(snackBarsProvider)
  const starting = useController(() => new Task<string>())
  const { wireValue } = appUiLocales[locale]
  const catalogue = useAnswer(['knowledge-tags', wireValue], () => problems.fetchKnowledgePracticeCatalog(wireValue))

  const practise = async (tag?: KnowledgePracticeTag) => {
    const sessionTitle = tag ? texts.practiceX(tag.name) : texts.mixedPractice
    const isStarted = await starting.run(async () => {
      const problem = await problems.fetchNextPracticeProblem({ knowledgeTag: tag?.slug })
      if (!problem) {
        snackBars.show('nothingToPractise')
        return false
      }
      const query = new URLSearchParams({ ...(tag && { knowledgeTag: tag.slug }), sessionTitle })
      navigation.push(`/problems/${encodeURIComponent(problem.id)}?${query}`, problem)
    }, tag?.slug ?? 'mixed')
    if (!isStarted && starting.error !== undefined) snackBars.show('actionFailedTryAgain')
  }
  const row = (place: 'weak' | 'tag') => (tag: KnowledgePracticeTag) => {
    const { slug, name, practiceProblemCount, recentAccuracy } = tag
    const percent = recentAccuracy === undefined ? undefined : Math.round(clamp(recentAccuracy) * 100)
    return (
      <ListRow
        key={slug}
        data-key={`knowledge.${place}.${slug}`}
        title={name}
        subtitle={[texts.xProblems(practiceProblemCount), percent !== undefined && texts.percentCorrect(percent)]
          .filter(Boolean)
          .join('  ·  ')}
        end={starting.running === slug && <StonesTurning />}
        disabled={starting.isRunning}
        onClick={() => practise(tag)}
      />
    )
  }
  return (
    <Page title={texts.practiceByTopic} back="/problems" onRefresh={catalogue.refresh}>
      <Answered answer={catalogue} failure={texts.couldNotLoadTheKnowledgeMap}>
        {({ tags, windowDays, minAttemptsForAccuracy }) => {
          const weak = weakestTags(tags)
          return (
            <>
              <Button
                icon={<Shuffle />}
                wide
                data-key="knowledge.random"
                busy={starting.running === 'mixed'}
                disabled={starting.isRunning}
                onClick={() => practise()}
              >
                {texts.mixedPractice}
              </Button>
              {weak.length > 0 && (
                <ListGroup title={texts.needsWorkLastXDays(windowDays)}>{weak.map(row('weak'))}</ListGroup>
              )}
              {tags.every(({ recentAccuracy }) => recentAccuracy === undefined) && (
                <p data-key="knowledge.weak_empty" className="text-sm text-muted">
                  {texts.onceYouAnswerXProblemsIn(minAttemptsForAccuracy)}
                </p>
              )}
              {tags.length > 0 ? (
                <ListGroup title={texts.byTopic}>{tags.map(row('tag'))}</ListGroup>
              ) : (
                <p className="text-muted">{texts.noKnowledgeTagProgressYet}</p>
              )}
            </>
          )
        }}
      </Answered>
    </Page>
  )
})

export default ProblemKnowledgeMapPage
