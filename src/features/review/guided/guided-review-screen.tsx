import { observer } from 'mobx-react-lite'
import { isMistake } from '#core/engine/judged-move.ts'
import { numbersOf, positionsOf } from '#core/go/game-position.ts'
import { boardText, formatPointLabel } from '#core/go/notation.ts'
import type { BoardMark } from '#ui/board/board-view.tsx'
import { PlayableBoard } from '#ui/board/playable-board.tsx'
import { useController } from '#ui/controller.ts'
import { useOwnTexts, useTexts } from '#ui/texts.ts'
import { useReviewPhrases } from '../phrases.ts'
import { betterColor } from '../workspace/analysis-board.tsx'
import { newReviewGuide, type ReviewGuide } from './guide.ts'
import { GameBoard, GuideFrame } from './guide-frame.tsx'
import { GuidedReview } from './guided-review.tsx'
import type { GuidedGame, ReviewStop } from './plan.ts'
import type { ReviewCoach } from './review-coach.ts'
import type { GuidedReviewSession } from './session.ts'
import { guideTexts } from './texts.ts'

interface GuidedReviewScreenProps {
  readonly game: GuidedGame
  readonly coach: ReviewCoach
  readonly onShare?: (() => void) | undefined
}

/** A finished game with a coach who leads through it. */
export const GuidedReviewScreen = observer(function GuidedReviewScreen(props: GuidedReviewScreenProps) {
  const { game, coach, onShare } = props
  const texts = useTexts()
  // An analysis that comes meanwhile and finds other mistakes makes another review.
  const mistakes = game.moves.filter(isMistake).map(({ moveNumber }) => moveNumber)
  const guide = useController((get) => newReviewGuide(get, game, coach), `${mistakes}`)
  if (guide.session) return <Session guide={guide} session={guide.session} onBack={coach.close} onShare={onShare} />
  return (
    <GuideFrame
      speech={coach.speech}
      task={texts.coachReviewPhase('loading')}
      onBack={coach.close}
      board={<GameBoard position={positionsOf(game.record).at(-1)!} />}
      panel={<div className="guide-panel" />}
    />
  )
})

interface SessionProps {
  readonly guide: ReviewGuide
  readonly session: GuidedReviewSession
  readonly onBack: () => void
  readonly onShare: (() => void) | undefined
}

const Session = observer(function Session({ guide, session, onBack, onShare }: SessionProps) {
  const texts = useTexts()
  const own = useOwnTexts(guideTexts)
  const { speech } = guide
  const { phase, stops, solved, shown, instruction, line, step } = session
  const phrases = useReviewPhrases()
  const lessonOf = ({ best, why, position }: ReviewStop) => {
    const [point] = best?.points ?? []
    if (!point) return undefined
    const better = formatPointLabel(position.board.size, point.column, point.row)
    return phrases.why({ reason: why.reason, count: why.count, better, own: true })
  }
  /** A cheer tells nobody what the right move is worth. */
  const taskOf = (step: string) => {
    if (step === 'worse' || step === 'noTryLeft') return own[step]
    const task = texts.coachReviewPhase(step)
    const points = Math.round(session.stop?.move.scoreLoss ?? 0)
    return step === 'correct' && points > 0 ? `${task} ${phrases.gain(points)}` : task
  }
  const isSteppable = (phase === 'solution' || phase === 'paused') && line.length > 1
  return (
    <GuidedReview
      onBack={onBack}
      onShare={onShare}
      speech={speech}
      phase={phase}
      task={taskOf(instruction)}
      isChoosingSide={instruction === 'chooseSide'}
      primary={session.primary}
      side={session.side ?? 'black'}
      stops={stops.map((stop, index) => ({
        moveNumber: stop.move.moveNumber,
        outcome: solved.includes(index) ? 'found' : shown.includes(index) ? 'shown' : 'open',
        lesson: lessonOf(stop),
        cells: boardText(stop.position.board),
      }))}
      current={Math.max(session.index, 0)}
      boardSize={session.position.board.size}
      board={<Board guide={guide} session={session} />}
      steps={
        isSteppable
          ? { at: step, last: line.length - 1, first: phase === 'solution' ? 1 : 0, onStep: session.stepTo }
          : undefined
      }
      canShowSolution={session.canShowSolution}
      onSide={session.chooseSide}
      onPrimary={session.advance}
      onHint={session.hint}
      onSolution={session.reveal}
      onTakeaway={session.canRecap ? session.recap : undefined}
      onFinish={phase === 'summary' ? onBack : undefined}
      onFree={['idle', 'paused', 'summary'].includes(phase) ? undefined : session.pause}
      onPick={(moveNumber) => session.goTo(stops.findIndex(({ move }) => move.moveNumber === moveNumber))}
      onRestart={session.restart}
      onSound={guide.toggleSound}
    />
  )
})

/** The position, with the stones that the coach speaks of, and in the end the two moves to compare. */
const Board = observer(function Board({ guide, session }: Pick<SessionProps, 'guide' | 'session'>) {
  const { phase, position, line, step, stop, takesMoves } = session
  const pointedAt = guide.speech.currentItem?.stones ?? []
  const inView = session.isHinted && stop && !pointedAt.length ? stop.near : pointedAt
  const marks: BoardMark[] = inView.map((point) => ({ ...point, type: 'circle' }))
  if (phase === 'takeaway' && stop) {
    const [best] = stop.best?.points ?? []
    if (best) marks.push({ ...best, type: 'label', label: 'A', color: betterColor })
    if (stop.move.point) marks.push({ ...stop.move.point, type: 'cross' })
  }
  return (
    <PlayableBoard
      dataKey="review_guide.board"
      boardSize={position.board.size}
      stones={position.stones}
      lastMove={phase === 'solution' ? null : (position.move?.point ?? null)}
      marks={marks}
      {...(phase === 'solution' && { moveNumbers: numbersOf(line.slice(1, step + 1).map(({ move }) => move!)) })}
      placementAnimation={['challenging', 'judged', 'solution', 'paused'].includes(phase) ? 'drop' : 'current'}
      focusZoom
      toPlay={takesMoves ? position.toPlay : null}
      refusalAt={(column, row) => position.board.checkMoveLegality(column, row, position.toPlay)}
      onPlay={(column, row) => session.play({ column, row })}
    />
  )
})
