import { RotateCcw, ScanSearch, X } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { formatPointLabel } from '#core/go/notation.ts'
import type { PlainTextId } from '#core/l10n/table.ts'
import { Button, IconButton } from '#ui/kit/button.tsx'
import { Celebration } from '#ui/kit/game/celebration.tsx'
import { type DrawnStone, SmallBoard } from '#ui/kit/game/small-board.tsx'
import { Verdict } from '#ui/kit/game/verdict.tsx'
import { Dialog } from '#ui/kit/overlay/dialog.tsx'
import { useTexts } from '#ui/texts.ts'
import { suddenDeathLimit } from '../data/config.ts'
import type { TrainingGame } from '../data/training-game.ts'
import type { TrainingGameController } from './training-play.ts'

export type Outcome = 'win' | 'loss' | 'draw' | 'invalid'

/** A game of ten moves or fewer is none, however it ended. */
export function outcomeOf({ moves, end, human }: Pick<TrainingGame, 'moves' | 'end' | 'human'>): Outcome {
  if (end.endedBy !== 'suddenDeath' && moves.length <= 10) return 'invalid'
  if (!end.winner) return 'draw'
  return end.winner === human ? 'win' : 'loss'
}

export const outcomeTitles: Readonly<Record<Outcome, PlainTextId>> = {
  win: 'youWin',
  loss: 'youLose',
  draw: 'draw',
  invalid: 'gameInvalid',
}

interface EndDialogProps {
  readonly play: TrainingGameController
  readonly onReview: () => void
}

/** How the game ended, and the way on from there. */
export const ResultDialog = observer(function ResultDialog({ play, onReview }: EndDialogProps) {
  const texts = useTexts()
  const { game, isEndSeen, suddenDeath } = play
  const { end, moves, human } = game
  const outcome = outcomeOf(game)
  const reason = {
    resign: end.winner === human ? texts.opponentResigned : texts.aPlayerResigned,
    score: texts.scoredUnderTheGameRules,
    suddenDeath: undefined,
  }[end.endedBy ?? 'suddenDeath']
  const review = () => {
    play.seeEnd()
    onReview()
  }
  const restart = (
    <Button
      kind={moves.length ? 'secondary' : 'primary'}
      icon={<RotateCcw />}
      data-key={moves.length ? 'local_ai_result.restart' : 'local_ai_result.primary'}
      onClick={play.restart}
    >
      {texts.playAgain}
    </Button>
  )
  return (
    <Dialog
      open={game.isOver && !isEndSeen && !suddenDeath}
      onClose={play.seeEnd}
      title={
        <span className="flex items-center justify-between">
          <Verdict data-key="local_ai_result.title" winner={outcome === 'invalid' ? undefined : end.winner}>
            {texts[outcomeTitles[outcome]]}
          </Verdict>
          <IconButton label={texts.close} data-key="local_ai_result.close" onClick={play.seeEnd}>
            <X />
          </IconButton>
        </span>
      }
      actions={
        <>
          {restart}
          {moves.length > 0 && (
            <Button icon={<ScanSearch />} data-key="local_ai_result.primary" onClick={review}>
              {texts.review}
            </Button>
          )}
        </>
      }
    >
      <div className="relative flex flex-col items-center gap-2 text-center">
        <SmallBoard lines={4} corner stones={facesFor(outcome, human === 'black')} className="w-32" />
        {outcome === 'invalid' ? <p>{texts.invalidGame10MovesOrFewer}</p> : reason && <p>{reason}</p>}
        {end.black !== undefined && end.white !== undefined && (
          <p className="font-semibold">{texts.roughScoreBlackXWhiteX(end.black.toFixed(1), end.white.toFixed(1))}</p>
        )}
        {outcome === 'win' && <Celebration outcome="win" resultId="training" label={texts.youWin} />}
      </div>
    </Dialog>
  )
})

/** The player's own stone is glad or puzzled; the engine's keeps its calm. */
function facesFor(outcome: Outcome, isBlack: boolean): DrawnStone[] {
  const mood = { win: 'glad', loss: 'puzzled', draw: 'calm', invalid: 'asleep' } as const
  return [
    { column: 0.95, row: 1.9, black: isBlack, mood: mood[outcome], look: [0.6, -0.3] },
    { column: 2.2, row: 2.15, black: !isBlack, mood: outcome === 'loss' ? 'glad' : 'calm', look: [-0.6, -0.3] },
  ]
}

/** One move has ended the game; the player may take it back and practise on. */
export const SuddenDeathDialog = observer(function SuddenDeathDialog({ play, onReview }: EndDialogProps) {
  const texts = useTexts()
  const { game, isEndSeen, suddenDeath } = play
  if (!suddenDeath) return null
  const { moveNumber, pointsLost = 0, better } = suddenDeath
  const { boardSize, mistakeMode } = game.config
  const limit = suddenDeathLimit(mistakeMode, boardSize)
  const review = () => {
    play.seeEnd()
    onReview()
  }
  return (
    <Dialog
      open={!isEndSeen}
      onClose={review}
      title={texts.gameOverTitle}
      data-key="training.sudden_death"
      actions={
        <>
          <Button kind="secondary" data-key="training.sudden_review" onClick={review}>
            {texts.review}
          </Button>
          <Button icon={<RotateCcw />} data-key="training.sudden_retry" onClick={play.retryAfterSuddenDeath}>
            {texts.retryThisMove}
          </Button>
        </>
      }
    >
      <p>{texts.moveXLostXPointsMore(moveNumber, pointsLost.toFixed(1), limit)}</p>
      {better && <p className="pt-2">{texts.theAiSuggestsX(formatPointLabel(boardSize, better.column, better.row))}</p>}
    </Dialog>
  )
})
