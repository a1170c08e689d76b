import { Lightbulb, RotateCcw, Volume2, VolumeX } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import type { StoneColor } from '#core/go/stone.ts'
import type { CoachAudioStatus } from '#features/coach/speech/speech-controller.ts'
import { MiniBoard } from '#ui/board/mini-board.tsx'
import { AppBar } from '#ui/kit/app-bar.tsx'
import { Button, IconButton } from '#ui/kit/button.tsx'
import { classNames } from '#ui/kit/class-names.ts'
import { CoachFigure } from '#ui/kit/coach/coach-figure.tsx'
import type { CoachFigureEntry } from '#ui/kit/coach/coach-portrait.tsx'
import { SpeechBubble } from '#ui/kit/coach/speech-bubble.tsx'
import { MoveSteps } from '#ui/kit/game/move-steps.tsx'
import { PageBackground } from '#ui/kit/page.tsx'
import { Stone } from '#ui/kit/stones.tsx'
import { useScreenLayout } from '#ui/layout.ts'
import { useTexts } from '#ui/texts.ts'
import { ReviewLayout } from '../workspace/review-layout.tsx'
import { GuideSteps, type GuideStop } from './guide-steps.tsx'
import type { ReviewCoachPhase } from './session.ts'

export interface GuideCoach {
  readonly figure: CoachFigureEntry
  readonly name: string
  readonly expression?: string
  /** Another id for each thing said. */
  readonly line?: { readonly id: number; readonly text: string } | undefined
  readonly isTalking: boolean
  readonly sound: CoachAudioStatus
  /** Somebody has lent the coach a voice. */
  readonly isRecorded: boolean
  /** What they have said last can be heard again. */
  readonly canReplay: boolean
  readonly isMuted: boolean
}

export interface GuidedReviewProps {
  readonly onBack: () => void
  readonly coach: GuideCoach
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
  readonly onReplay: () => void
  readonly onSound: () => void
  /** Somebody else shall lead. */
  readonly onCoach: () => void
}

/** The coach goes through the game with the player: looks, asks, lets them try, shows, and sums up. */
export function GuidedReview(props: GuidedReviewProps) {
  const { onBack, coach, phase, task, stops, board, boardSize } = props
  const texts = useTexts()
  const [isOpen, setOpen] = useState(false)
  return (
    <PageBackground className="h-full" data-key="review_guide.page">
      <ReviewLayout
        topIsTall
        bar={<AppBar title={texts.gameReview} onBack={onBack} />}
        top={<Voice coach={coach} task={task} onReplay={props.onReplay} onCoach={props.onCoach} />}
        board={board}
        map={
          <div className={classNames('guide-panel', phase === 'summary' && 'min-h-0!')}>
            <Progress {...props} />
            <Actions {...props} />
            <Audio {...props} />
          </div>
        }
        drawer={phase === 'summary' ? <Lessons stops={stops} boardSize={boardSize} /> : undefined}
        isDrawerOpen={isOpen}
        onDrawer={setOpen}
      />
    </PageBackground>
  )
}

interface VoiceProps {
  readonly coach: GuideCoach
  readonly task: string
  readonly onReplay: () => void
  readonly onCoach: () => void
}

/** The coach beside what there is to do and what they say of it; on a tablet they stand above it. */
function Voice({ coach, task, onReplay, onCoach }: VoiceProps) {
  const texts = useTexts()
  const { height, isTabletLandscape } = useScreenLayout()
  const { figure, name, expression, line, isTalking } = coach
  const person = (
    <CoachFigure
      coach={figure}
      expression={expression ?? 'idle'}
      talking={isTalking}
      count={line?.id ?? 0}
      full={isTabletLandscape}
      size={isTabletLandscape ? Math.min(280, height - 500) : height < 736 ? 64 : 88}
      {...(!isTabletLandscape && { className: 'rounded-full' })}
    />
  )
  const portrait = (
    <button type="button" data-key="coach.avatar_button" aria-label={texts.changeCoach} onClick={onCoach}>
      {person}
    </button>
  )
  const instruction = (
    <p
      data-key="review-guide-instruction"
      aria-live="polite"
      className="flex-none px-1 text-sm text-muted [@media(max-height:46rem)]:text-xs"
    >
      {task}
    </p>
  )
  const says = line && line.text !== task && (
    <SpeechBubble id={`guide-${line.id}`} title={name} onTap={onReplay} below={isTabletLandscape}>
      <span className="line-clamp-3">{line.text}</span>
    </SpeechBubble>
  )
  if (isTabletLandscape) {
    return (
      <div className="flex flex-col items-center gap-3 text-center">
        {portrait}
        {instruction}
        {says && <div className="w-full text-start">{says}</div>}
      </div>
    )
  }
  return (
    <div className="guide-voice">
      {says && instruction}
      <div className="mt-auto flex items-end gap-2">
        {portrait}
        <div className="min-w-0 flex-1">{says || instruction}</div>
      </div>
    </div>
  )
}

/** Where in the game one is, and how far through it. */
function Progress({ coach, phase, side, stops, current, onPick }: GuidedReviewProps) {
  const texts = useTexts()
  const isSummary = phase === 'summary'
  const stop = phase === 'idle' || phase === 'opening' ? undefined : stops[current]
  const before = stop && texts.beforeMoveX(stop.moveNumber)
  const lesson = phase === 'takeaway' ? stop?.lesson : undefined
  const number = Math.min(current + 1, stops.length)
  const found = stops.filter(({ outcome }) => outcome === 'found').length
  const reviewed = stops.filter(({ outcome }) => outcome !== 'open').length
  return (
    <>
      <div className="flex min-h-16 items-center gap-3 [@media(max-height:46rem)]:min-h-12">
        <div className="min-w-0 flex-1">
          {(lesson || stops.length > 1) && (
            <p className="truncate text-xs font-medium text-muted" data-key="review_guide.progress">
              {lesson ? before : [coach.name, texts[side], texts.stopXX(number, stops.length)].join(' · ')}
            </p>
          )}
          <h2
            className={classNames(
              'font-display font-semibold',
              lesson ? 'line-clamp-2 text-base/6 [@media(max-height:46rem)]:text-sm/4' : 'truncate text-lg',
            )}
          >
            {isSummary ? texts.reviewSummary : (lesson ?? before)}
          </h2>
        </div>
        {stops.length > 1 && <GuideSteps stops={stops} current={isSummary ? -1 : current} onPick={onPick} />}
      </div>
      {isSummary && (
        <p className="pb-2 text-sm text-muted">{texts.reviewedXPositionsFoundTheRecommendation(reviewed, found)}</p>
      )}
    </>
  )
}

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
            {texts.coachReviewStep('finish')}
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
function Audio({ coach, onSound, onReplay, onRestart }: GuidedReviewProps) {
  const texts = useTexts()
  const { isMuted, sound, isRecorded, canReplay } = coach
  const restart = (
    <IconButton label={texts.restart} data-key="review_guide.restart" className="[&>svg]:size-5" onClick={onRestart}>
      <RotateCcw />
    </IconButton>
  )
  if (!isRecorded) return <div className="flex justify-end">{restart}</div>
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
      <span className="line-clamp-2 min-w-0 flex-1">{texts.coachAudioState(isMuted ? 'muted' : sound)}</span>
      <Button
        kind="quiet"
        size="small"
        className="px-3!"
        data-key="review_guide.replay"
        disabled={!canReplay}
        onClick={onReplay}
      >
        {texts.coachReviewStep('replay')}
      </Button>
      {restart}
    </div>
  )
}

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
              {outcome !== 'open' && <Stone black={outcome === 'found'} className="text-[14px]" />}
              {texts.moveX(moveNumber)}
            </p>
            <p className="line-clamp-3 text-base/6 font-semibold">{lesson}</p>
          </div>
        </li>
      ))}
    </ul>
  )
}
