import { observer } from 'mobx-react-lite'
import { sgfResult } from '#core/go/sgf-text.ts'
import type { AppUiLocale } from '#core/l10n/locale.ts'
import { SayableError } from '#core/net/explain.ts'
import { builtInProfileOrDefault, nameOfCoach } from '#features/coach/catalogue/coach.ts'
import { useShareReview } from '#features/records/share-review.tsx'
import type { GameToReview } from '#features/review/reviewed-game.ts'
import { ReviewPage } from '#features/review/workspace/review-page.tsx'
import { useAppLocale, useTexts } from '#ui/texts.ts'
import { mistakePractice } from '../training/review/keep-mistake.ts'
import { useTrainee } from '../training/trainee.ts'
import { useGameScope } from './game-scope.ts'
import { teachingJournalProvider } from './teaching-journal.ts'
import { gameOf, type TeachingRecord } from './teaching-record.ts'
import { hintMoveNumbers, writeTeachingSgf } from './teaching-report.ts'

/** The review of a finished game against a coach. The device does it, so it needs no network. */
const CoachReviewPage = observer(function CoachReviewPage({ gameId }: { gameId: string }) {
  const scope = useGameScope()
  const trainee = useTrainee()
  const locale = useAppLocale()
  const { thisGameIsNoLongerAvailable } = useTexts()
  const [share, shareView] = useShareReview()
  if (!scope || !trainee) return null
  return (
    <>
      <ReviewPage
        key={scope}
        isKept={false}
        shelf={(get) => get(teachingJournalProvider).reviewShelf(scope, gameId)}
        back="/coach/play"
        missing={thisGameIsNoLongerAvailable}
        load={async (get) => {
          const record = await get(teachingJournalProvider).findTeachingRecord(scope, gameId)
          if (!record) throw new SayableError('thisGameIsNoLongerAvailable')
          return gameToReview(record, trainee.name, locale)
        }}
        keeper={(get) => mistakePractice(get, trainee.id)}
        onShare={share}
      />
      {shareView}
    </>
  )
})

export default CoachReviewPage

export function gameToReview(
  record: TeachingRecord,
  playerName: string | undefined,
  locale: AppUiLocale,
): GameToReview {
  const { id, playerColor } = record
  const { winner, points, resignedBy } = gameOf(record)
  const coach = nameOfCoach(builtInProfileOrDefault(record.coach), locale)
  const isBlack = playerColor === 'black'
  return {
    id: `local-coach:${id}`,
    sgf: writeTeachingSgf(record),
    names: { black: isBlack ? playerName : coach, white: isBlack ? coach : playerName },
    // Whoever gives up at once has lost nothing, and nobody has drawn.
    ...((winner || points) && {
      result: sgfResult(winner, resignedBy ? 'R' : points && Math.abs(points.black - points.white)),
    }),
    viewer: playerColor,
    coach: record.coach,
    assistedMoves: hintMoveNumbers(record),
  }
}
