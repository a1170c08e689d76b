import { observer } from 'mobx-react-lite'
import { bestPointOf, isMistake, type JudgedMove } from '#core/engine/judged-move.ts'
import { formatPointLabel } from '#core/go/notation.ts'
import { MistakeBoard } from '#features/review/mistake-board.tsx'
import { useReviewPhrases } from '#features/review/phrases.ts'
import { rankTexts } from '#features/review/rank-texts.ts'
import { whySentence } from '#features/review/remarks.ts'
import { trainingTiers } from '#features/review/summary.ts'
import { SharePicture } from '#ui/kit/picture/share-picture.tsx'
import { useTexts } from '#ui/texts.ts'
import { gameResultText } from './cloud-recheck.ts'
import { percentText, qualityTexts } from './summary-card.tsx'
import type { TrainingReviewController } from './training-review.ts'

interface ShareReviewProps {
  readonly review: TrainingReviewController
  readonly open: boolean
  readonly onClose: () => void
}

/** A card of the reviewed game, to be shared as a picture. */
export function ShareReview({ review, open, onClose }: ShareReviewProps) {
  const texts = useTexts()
  return (
    <SharePicture
      open={open}
      onClose={onClose}
      title={texts.shareReview}
      fileName={() => `review-${Date.now()}.png`}
      shareKey="training.share_send"
    >
      <ReviewCard review={review} />
    </SharePicture>
  )
}

/** The move that the card shows: the one that lost the game, else the player's worst. */
export function posterKeyMove({ analysis, summary, input }: TrainingReviewController): JudgedMove | undefined {
  const deciding = summary?.decidingMove && analysis?.moves[summary.decidingMove - 1]
  if (deciding) return deciding
  const [worst] = (analysis?.moves ?? [])
    .filter((move) => move.color === input.human && move.point && isMistake(move))
    .sort((a, b) => (b.scoreLoss ?? 0) - (a.scoreLoss ?? 0) || b.winrateLoss - a.winrateLoss)
  return worst
}

const dateText = (date: Date) =>
  [date.getFullYear(), date.getMonth() + 1, date.getDate()].map((part) => `${part}`.padStart(2, '0')).join('-')

const ReviewCard = observer(function ReviewCard({ review }: Pick<ShareReviewProps, 'review'>) {
  const texts = useTexts()
  const phrases = useReviewPhrases()
  const { input, summary, positions, details } = review
  if (!summary) return null
  const { boardSize } = input.config
  const side = summary[input.human]
  const move = posterKeyMove(review)
  const before = move && positions[move.moveNumber - 1]
  const best = move && bestPointOf(move)
  const label = (point: JudgedMove['point']) => (point ? formatPointLabel(boardSize, point.column, point.row) : '—')
  const countsOf = (from: number, to: number): readonly [string, string] => {
    const part = trainingTiers.slice(from, to)
    return [
      part.map((quality) => texts[qualityTexts[quality]]).join(' / '),
      part.map((quality) => side.counts[quality]).join(' / '),
    ]
  }
  const [find] = side.finds
  const rows: readonly (readonly [string, string])[] = [
    [texts.accuracy, side.accuracy === undefined ? '—' : `${side.accuracy.toFixed(1)}%`],
    [texts.aiMatch, percentText(side.matchRate)],
    countsOf(0, 3),
    countsOf(3, 6),
    ...(side.rank ? [[texts.strengthEst, texts[rankTexts[side.rank]]] as const] : []),
    ...(find ? [[texts.foundTheKeyPoint, label(input.moves[find.moveNumber - 1]?.point)] as const] : []),
  ]
  const why =
    move && before && whySentence({ move, before, detail: details.get(move.moveNumber), viewer: input.human }, phrases)
  return (
    <div className="page-background flex h-full flex-col items-center px-5 py-4 text-center">
      <h2 className="font-display text-lg leading-tight font-semibold">{texts.kaloranAiGameReview}</h2>
      <p className="text-xs text-muted">
        {texts.xXXYouPlayedX(boardSize, texts[input.human], gameResultText(input.end), dateText(new Date()))}
      </p>
      {move?.point && before && (
        <MistakeBoard
          boardSize={boardSize}
          stones={before.listPlacedStones()}
          actual={move.point}
          best={best}
          className="my-2 size-45"
        />
      )}
      <p className="text-sm leading-snug font-semibold">
        {move
          ? texts.moveXPlayedXAiSuggests(
              move.moveNumber,
              label(move.point),
              label(best),
              move.scoreLoss?.toFixed(1) ?? '—',
              (100 * move.winrateLoss).toFixed(0),
            )
          : texts.noClearMistakeInThisGame}
      </p>
      {why && <p className="text-xs text-balance text-muted">{why}</p>}
      <dl className="mt-auto w-full text-xs">
        {rows.map(([name, value]) => (
          <div key={name} className="flex justify-between gap-2 border-line border-t py-0.5">
            <dt className="truncate text-muted">{name}</dt>
            <dd className="font-semibold tabular-nums">{value}</dd>
          </div>
        ))}
      </dl>
      <p className="pt-1 text-[10px] text-muted">{texts.aiResultsAreEstimatesKaloran}</p>
    </div>
  )
})
