import { ChevronRight, RotateCcw } from 'lucide-react'
import { useEffect, useState } from 'react'
import { BoardPosition } from '#core/go/board-position.ts'
import { type BoardPoint, opponentOf, type StoneColor } from '#core/go/stone.ts'
import { ulid } from '#core/ids.ts'
import { CoachSpeechCoordinator } from '#features/coach/speech/coordinator.ts'
import { coachPlayInsight } from '#features/coach/speech/remark-context.ts'
import type { CoachSpeechController } from '#features/coach/speech/speech-controller.ts'
import { BoardScreenLayout, SquarePlace } from '#ui/board/board-screen-layout.tsx'
import { BoardView } from '#ui/board/board-view.tsx'
import { AppBar } from '#ui/kit/app-bar.tsx'
import { Button, IconButton } from '#ui/kit/button.tsx'
import { PageBackground } from '#ui/kit/page.tsx'
import { useTexts } from '#ui/texts.ts'
import { CoachPlace } from './coach-place.tsx'
import type { HintCandidate } from './hints.ts'

/** How a suggestion begins: with its own move, whatever the engine looked at after another one. */
function movesToStep({ point, variation }: HintCandidate): readonly (BoardPoint | undefined)[] {
  const [first] = variation
  const isItsOwn = variation.length > 0 && first?.column === point?.column && first?.row === point?.row
  return isItsOwn ? variation : [point]
}

interface VariationScreenProps {
  /** Stays as it is. */
  board: BoardPosition
  /** Who plays the first move. */
  color: StoneColor
  candidate: HintCandidate
  speech: CoachSpeechController
  onClose: () => void
}

/** Steps through a suggestion on a board of its own. */
export function VariationScreen({ board, color, candidate, speech, onClose }: VariationScreenProps) {
  const texts = useTexts()
  const moves = movesToStep(candidate)
  const [positions, setPositions] = useState([board])
  const [isStuck, setStuck] = useState(false)
  const step = positions.length - 1
  const next = () => {
    const after = BoardPosition.copyBoardFrom(positions[step]!)
    const point = moves[step]
    const mover = step % 2 ? opponentOf(color) : color
    if (!point) after.recordPass(mover)
    else if (!after.placeStoneCaptures(point.column, point.row, mover)) return setStuck(true)
    setPositions([...positions, after])
  }
  const restart = () => {
    setPositions([board])
    setStuck(false)
  }
  useEffect(() => {
    const coach = new CoachSpeechCoordinator(speech)
    coach.submitSpeechRequest({
      id: ulid(),
      event: 'hintRequested',
      evidenceSource: 'localEvaluation',
      scope: 'game',
      payload: coachPlayInsight('variation_open'),
    })
    return () => speech.stopSpeaking()
  }, [speech])
  return (
    <PageBackground className="h-full" data-key="coach_play.variation">
      <BoardScreenLayout
        bar={<AppBar title={texts.aiRecommendedVariation} onBack={onClose} />}
        top={<CoachPlace speech={speech} tappable={false} />}
        board={
          <SquarePlace>
            <BoardView
              dataKey="coach_play.variation_board"
              boardSize={board.size}
              stones={positions[step]!.listPlacedStones()}
              lastMove={step ? (moves[step - 1] ?? null) : null}
              placementAnimation="drop"
              removalAnimation="burst"
            />
          </SquarePlace>
        }
        bottom={
          <div className="flex flex-col items-center gap-2 px-4 py-3">
            {isStuck && <p role="alert">{texts.thisContinuationCannotBePlayedFurther}</p>}
            <div className="flex items-center gap-4">
              <IconButton kind="raised" label={texts.resetVariation} onClick={restart}>
                <RotateCcw />
              </IconButton>
              <b className="min-w-16 text-center text-lg tabular-nums">
                {step} / {moves.length}
              </b>
              <IconButton
                kind="raised"
                label={texts.aiRecommendedVariation}
                data-key="coach_play.variation_next"
                disabled={isStuck || step === moves.length}
                onClick={next}
              >
                <ChevronRight />
              </IconButton>
            </div>
            <Button kind="secondary" onClick={onClose}>
              {texts.returnToGame}
            </Button>
          </div>
        }
      />
    </PageBackground>
  )
}
