import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { Button } from '#ui/kit/button.tsx'
import { MoveSteps } from '#ui/kit/game/move-steps.tsx'
import { useTexts } from '#ui/texts.ts'
import type { GameAnalysis } from '../workspace/game-analysis.ts'
import type { ReviewController } from '../workspace/review-controller.ts'
import { GameBoard, GuideFrame } from './guide-frame.tsx'
import type { ReviewCoach } from './review-coach.ts'

interface BeforeAnalysisProps {
  readonly review: ReviewController
  readonly analysis: GameAnalysis
  readonly coach: ReviewCoach
  readonly onAnalyse: () => void
}

/** The coach has nothing to lead through, or not yet. The game can be looked at meanwhile. */
export const BeforeAnalysis = observer(function BeforeAnalysis(props: BeforeAnalysisProps) {
  const { review, analysis, coach, onAnalyse } = props
  const texts = useTexts()
  const { position, at, last } = review
  // The steps lead through the game itself.
  useEffect(review.leaveTries, [])
  if (!position) return null
  const status = statusOf(analysis)
  const isWanting = analysis.canRequest && ['noAnalysis', 'failed', 'unsupported'].includes(status)
  return (
    <GuideFrame
      speech={coach.speech}
      task={texts.coachReviewPhase(status)}
      onBack={coach.close}
      board={<GameBoard position={position} />}
      panel={
        <div className="guide-panel">
          <div className="flex min-h-16 flex-none items-center">
            <MoveSteps name="review_guide.game" isGame isMain at={at} last={last} onGo={review.go} />
          </div>
          {isWanting && (
            <Button wide data-key="review-guide-primary" onClick={onAnalyse}>
              {texts.coachReviewStep('analyze')}
            </Button>
          )}
        </div>
      }
    />
  )
})

/** Names what there is to wait for, as the texts do. */
function statusOf({ state, found }: GameAnalysis): string {
  switch (state) {
    case 'idle':
      return 'noAnalysis'
    case 'lookingUp':
      return 'lookup'
    case 'requesting':
      return 'queued'
    case 'error':
      return 'failed'
    case 'ready':
      return found?.isUnguided ? 'unsupported' : 'empty'
    default:
      return state
  }
}
