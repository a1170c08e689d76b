import { useState } from 'react'
import { worstMistakes } from '#core/engine/judged-move.ts'
import { writeReviewSgf } from '#core/go/sgf-writer.ts'
import type { StoneColor } from '#core/go/stone.ts'
import { defaultRegionEndpoints } from '#core/net/endpoints.ts'
import { defaultWebHost, resolveWebOrigin } from '#core/net/web-origin.ts'
import { shareSheetProvider } from '#core/platform/share.ts'
import { curvePoints, type ReviewAnalysis } from '#features/review/analysis.ts'
import type { ReviewedGame } from '#features/review/reviewed-game.ts'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { codeOf } from './poster-link.ts'
import { type ReviewSharePosterProps, ShareReviewPoster } from './review-poster.tsx'
import { type ReviewShareChoice, ReviewShareSheet } from './review-share-sheet.tsx'
import { ShareGame } from './share-game.tsx'

/** For a page with a review: what its share button does, and the view that belongs to it. */
export function useShareReview(recordId?: string) {
  const [shared, setShared] = useState<Pick<ShareReviewProps, 'game' | 'analysis'>>()
  const [isOpen, setOpen] = useState(false)
  const share = (game: ReviewedGame, analysis: ReviewAnalysis) => {
    setShared({ game, analysis })
    setOpen(true)
  }
  const view = shared && <ShareReview {...shared} recordId={recordId} open={isOpen} onClose={() => setOpen(false)} />
  return [share, view] as const
}

interface ShareReviewProps {
  readonly game: ReviewedGame
  readonly analysis: ReviewAnalysis
  /** Missing for a game that lies on this device only: nobody else can be shown it. */
  readonly recordId: string | undefined
  readonly open: boolean
  readonly onClose: () => void
}

/** Offers what can be sent of a reviewed game: two pictures, or the record with the engine's lines. */
function ShareReview({ game, analysis, recordId, open, onClose }: ShareReviewProps) {
  const texts = useTexts()
  const shareSheet = useService(shareSheetProvider)
  const snackBars = useService(snackBarsProvider)
  const [picture, setPicture] = useState<'poster' | 'resultPoster'>()
  const shown = posterOf(game, analysis)
  const fileName = `kaloran-review-${game.id.replace(/[^\w-]/g, '')}`
  const choose = async (choice: ReviewShareChoice) => {
    onClose()
    if (choice !== 'sgf') return setPicture(choice)
    const { record, names, result } = game
    // What a page knows of a game may be missing in its text.
    const { blackPlayer = names.black, whitePlayer = names.white } = record
    const whole = { ...record, blackPlayer, whitePlayer, result: record.result ?? result }
    const sgf = writeReviewSgf(analysis.keyMoves, texts, whole)
    const file = new File([sgf], `${fileName}.sgf`, { type: 'application/x-go-sgf' })
    const outcome = await shareSheet.share({ title: texts.kaloranAnnotatedReviewSgf, files: [file] })
    if (outcome === 'failed') snackBars.show('actionFailedTryAgain')
  }
  return (
    <>
      <ReviewShareSheet
        open={open}
        onClose={onClose}
        hasResult={recordId !== undefined}
        onChoose={(choice) => void choose(choice)}
        boardSize={shown.boardSize}
        cells={cellsOf(game, shown.moment?.moveNumber)}
      />
      <ShareReviewPoster
        open={picture === 'poster'}
        onClose={() => setPicture(undefined)}
        fileName={`${fileName}.png`}
        {...shown}
      />
      {recordId !== undefined && (
        <ShareGame recordId={recordId} open={picture === 'resultPoster'} onClose={() => setPicture(undefined)} />
      )}
    </>
  )
}

/** The game at the move that lost it, else at the one that cost the most. */
function posterOf(
  { record, names, positions }: ReviewedGame,
  { curve, keyMoves, summary }: ReviewAnalysis,
): ReviewSharePosterProps {
  const worst =
    keyMoves.find(({ moveNumber }) => moveNumber === summary.decidingMove) ??
    worstMistakes(keyMoves)[0] ??
    keyMoves.toSorted((a, b) => b.winrateLoss - a.winrateLoss)[0]
  const last = positions.length - 1
  const position = positions[worst?.moveNumber ?? last]!
  const playerOf = (color: StoneColor) => ({
    name: names[color],
    rank: record[`${color}Rank`],
    accuracy: summary[color].accuracy,
  })
  return {
    players: { black: playerOf('black'), white: playerOf('white') },
    boardSize: record.size,
    curve: curvePoints(curve),
    last,
    moment: worst && { moveNumber: worst.moveNumber, winrateLoss: worst.winrateLoss },
    marks: keyMoves.map(({ moveNumber, grade }) => ({ move: moveNumber, quality: grade })),
    stones: position.stones,
    lastMove: position.move?.point,
    code: codeOf(`${resolveWebOrigin(defaultRegionEndpoints.apiOrigin)}/`),
    host: defaultWebHost().replace(/^www\./, ''),
  }
}

/** A character for each point of the position that the poster shows. */
const cellsOf = ({ positions }: ReviewedGame, moveNumber = positions.length - 1) =>
  Array.from(positions[moveNumber]!.board.copyCells(), (cell) => '.BW'[cell]).join('')
