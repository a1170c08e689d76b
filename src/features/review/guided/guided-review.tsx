import { Lightbulb, RotateCcw, Volume2, VolumeX } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import type { StoneColor } from '#core/go/stone.ts'
import { nameOfCoach } from '#features/coach/catalogue/coach.ts'
import type { CoachSpeechController } from '#features/coach/speech/speech-controller.ts'
import { MiniBoard } from '#ui/board/mini-board.tsx'
import { Button, IconButton } from '#ui/kit/button.tsx'
import { classNames } from '#ui/kit/class-names.ts'
import { MoveSteps } from '#ui/kit/game/move-steps.tsx'
import { Stone } from '#ui/kit/stones.tsx'
import { useRest } from '#ui/kit/taps.ts'
import { useAppLocale, useTexts } from '#ui/texts.ts'
import { GuideFrame } from './guide-frame.tsx'
import { GuideSteps, type GuideStop, StepStone } from './guide-steps.tsx'
import type { ReviewCoachPhase } from './session.ts'

export interface GuidedReviewProps {
  readonly onBack: () => void
  readonly onShare?: (() => void) | undefined
  readonly speech: CoachSpeechController
  readonly phase: ReviewCoachPhase
  /** What there is to do, in words. */
  readonly task: string
  readonly isChoosingSide: boolean
  /** What comes next: "tryMove", "solution", "next". */
  readonly primary?: string | undefined
  /** Whose moves it is about. */
  readonly side: StoneColor
  readonly stops: readonly GuideStop[]
  readonly current: number
  readonly boardSize: number
  readonly board: ReactNode
  /** The better line, as far as it is played out. */
  readonly steps?:
    | { readonly at: number; readonly first: number; readonly last: number; readonly onStep: (step: number) => void }
    | undefined
  readonly canShowSolution: boolean
  readonly onSide: (color: StoneColor) => void
  readonly onPrimary: () => void
  readonly onHint: () => void
  readonly onSolution: () => void
  readonly onTakeaway?: (() => void) | undefined
  readonly onFinish?: (() => void) | undefined
  readonly onFree?: (() => void) | undefined
  readonly onPick: (moveNumber: number) => void
  readonly onRestart: () => void
  readonly onSound: () => void
}

/** The coach goes through the game with the player: looks, asks, lets them try, shows, and sums up. */
export function GuidedReview(props: GuidedReviewProps) {
  const { phase, current, stops, boardSize, speech, onSound, onRestart } = props
  return (
    <GuideFrame
      {...props}
      step={`${current} ${phase}`}
      panel={
        <div
          // The coach may come by themselves, under a finger that meant the review.
          ref={useRest()}
          data-step={`${current} ${phase}`}
          className={classNames('guide-panel', phase === 'summary' && 'min-h-0!')}
        >
          <Progress {...props} />
          <Actions {...props} />
          <Audio speech={speech} onSound={onSound} onRestart={onRestart} />
        </div>
      }
      drawer={phase === 'summary' && <Lessons stops={stops} boardSize={boardSize} />}
    />
  )
}

/** Where in the game one is, and how far through it. */
const Progress = observer(function Progress(props: GuidedReviewProps) {
  const { speech, phase, side, stops, current, steps, onPick } = props
  const texts = useTexts()
  const locale = useAppLocale()
  const isSummary = phase === 'summary'
  const stop = phase === 'idle' || phase === 'opening' ? undefined : stops[current]
  const before = stop && texts.beforeMoveX(stop.moveNumber)
  // Who looks around may be anywhere.
  const place = phase === 'paused' && steps ? texts.moveX(steps.at) : before
  const lesson = phase === 'takeaway' ? stop?.lesson : undefined
  const title = isSummary ? texts.reviewSummary : (lesson ?? place)
  const number = Math.min(current + 1, stops.length)
  const found = stops.filter(({ outcome }) => outcome === 'found').length
  const reviewed = stops.filter(({ outcome }) => outcome !== 'open').length
  return (
    <>
      <div className="flex min-h-16 items-center gap-3 [@media(max-height:46rem)]:min-h-12">
        <div className="min-w-0 flex-1">
          {(lesson || stops.length > 1) && (
            <p className="truncate text-xs font-medium text-muted" data-key="review_guide.progress">
              {lesson
                ? before
                : [nameOfCoach(speech.profile, locale), texts[side], texts.stopXX(number, stops.length)].join(' · ')}
            </p>
          )}
          {title && (
            <h2
              className={classNames(
                'font-display font-semibold',
                // What hangs below the last line is not to be cut.
                lesson
                  ? '-mb-1 line-clamp-2 pb-1 text-base/6 [@media(max-height:46rem)]:text-sm/4'
                  : 'truncate text-lg',
              )}
            >
              {title}
            </h2>
          )}
        </div>
        {stops.length > 1 && <GuideSteps stops={stops} current={isSummary ? -1 : current} onPick={onPick} />}
      </div>
      {isSummary && (
        <p className="pb-2 text-sm text-muted">{texts.reviewedXPositionsFoundTheRecommendation(reviewed, found)}</p>
      )}
    </>
  )
})

/** The one thing to do now, and what helps with it. */
function Actions(props: GuidedReviewProps) {
  const { phase, isChoosingSide, primary, steps, canShowSolution, onSide, onPrimary, onHint, onFinish } = props
  const { onSolution, onTakeaway, onFree } = props
  const texts = useTexts()
  const quiet = (step: string, onTap: () => void) => (
    <Button
      kind="quiet"
      size="small"
      className="min-w-0 px-2! py-0! leading-tight text-balance"
      data-key={`review_guide.${step}`}
      onClick={onTap}
    >
      {texts.coachReviewStep(step)}
    </Button>
  )
  return (
    <>
      <div className="flex min-h-12 items-center gap-2">
        {steps && (
          <span className="flex flex-none">
            <MoveSteps name="review_guide.line" {...steps} onGo={steps.onStep}>
              {''}
            </MoveSteps>
          </span>
        )}
        {isChoosingSide &&
          (['black', 'white'] as const).map((color) => (
            <Button
              key={color}
              kind="secondary"
              className="flex-1"
              icon={<Stone black={color === 'black'} className="text-xl" />}
              data-key={`review_guide.side.${color}`}
              onClick={() => onSide(color)}
            >
              {texts[color]}
            </Button>
          ))}
        {primary && (
          <Button className="flex-1" data-key="review-guide-primary" onClick={onPrimary}>
            {texts.coachReviewStep(primary)}
          </Button>
        )}
        {phase === 'challenging' && (
          <Button kind="soft" className="flex-1" icon={<Lightbulb />} data-key="review_guide.hint" onClick={onHint}>
            {texts.coachHint}
          </Button>
        )}
        {phase === 'summary' && onFinish && (
          <Button className="flex-1" data-key="review_guide.finish" onClick={onFinish}>
            {texts.done}
          </Button>
        )}
      </div>
      <div className="flex min-h-11 items-center justify-center gap-2 empty:hidden">
        {canShowSolution && primary !== 'solution' && quiet('solution', onSolution)}
        {onTakeaway && primary !== 'takeaway' && quiet('takeaway', onTakeaway)}
        {onFree && quiet('free', onFree)}
      </div>
    </>
  )
}

/** The voice, and the way back to the beginning. */
const Audio = observer(function Audio({
  speech,
  onSound,
  onRestart,
}: Pick<GuidedReviewProps, 'speech' | 'onSound' | 'onRestart'>) {
  const texts = useTexts()
  const { textOnlyMode: isMuted, audioStatus, canReplay, replay } = speech
  return (
    <div className="flex items-center text-xs text-muted" data-key="review_guide.audio">
      <IconButton
        label={texts.coachReviewStep('sound')}
        aria-pressed={!isMuted}
        data-key="review_guide.sound"
        className="[&>svg]:size-5"
        onClick={onSound}
      >
        {isMuted ? <VolumeX /> : <Volume2 />}
      </IconButton>
      <span className="line-clamp-2 min-w-0 flex-1">{texts.coachAudioState(isMuted ? 'muted' : audioStatus)}</span>
      <Button
        kind="quiet"
        size="small"
        className="px-3!"
        data-key="review_guide.replay"
        disabled={!canReplay}
        onClick={replay}
      >
        {texts.coachReviewStep('replay')}
      </Button>
      <IconButton label={texts.restart} data-key="review_guide.restart" className="[&>svg]:size-5" onClick={onRestart}>
        <RotateCcw />
      </IconButton>
    </div>
  )
})

/** What to remember, with the positions it comes from. */
function Lessons({ stops, boardSize }: { stops: readonly GuideStop[]; boardSize: number }) {
  const texts = useTexts()
  return (
    <ul className="flex flex-col gap-4 px-4 pb-5" data-key="review_guide.summary">
      {stops.map(({ moveNumber, lesson, cells, outcome }) => (
        <li key={moveNumber} className="flex items-center gap-4">
          {cells && <MiniBoard boardSize={boardSize} cells={cells} className="w-16 flex-none" />}
          <div className="min-w-0">
            <p className="flex items-center gap-2 text-sm text-muted">
              <StepStone outcome={outcome} />
              {texts.moveX(moveNumber)}
            </p>
            <p className="line-clamp-3 text-base/6 font-semibold">{lesson}</p>
          </div>
        </li>
      ))}
    </ul>
  )
}
