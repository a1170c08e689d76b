import { observer } from 'mobx-react-lite'
import { type ReactNode, useRef } from 'react'
import { clamp } from '#core/clamp.ts'
import type { Sayable } from '#core/l10n/say.ts'
import { CoachAvatarHeight } from '#features/coach/speech-panel.tsx'
import { useBox, type ViewBox } from '#ui/board/shape/use-box.ts'
import { PracticeStage } from '#ui/kit/game/practice-stage.tsx'
import { useRest } from '#ui/kit/taps.ts'
import { AiSolvePanel } from '../ai-solve/ai-solve-panel.tsx'
import { ObjectiveStrip } from '../board/objective-strip.tsx'
import { ProblemDialogue } from '../board/problem-dialogue.tsx'
import { SolutionControls } from '../board/solution-controls.tsx'
import { PlayerBoard, type PlayerBoardProps } from './player-board.tsx'

export interface ProblemStageProps extends PlayerBoardProps {
  readonly top?: ReactNode
  readonly bottom?: ReactNode
  /** Stands above the question. */
  readonly aboveStrip?: ReactNode
  readonly stripKey?: string
  /** What else stands beside the question. */
  readonly strip?: ReactNode
  /** In place of the player's own. */
  readonly message?: Sayable | undefined
  /** The message tells of something else than the last move. */
  readonly isNotice?: boolean
  readonly messageKey?: string
  readonly coachKey?: string
  /** What there is to do about the last move. */
  readonly action?: ReactNode
}

/** Beside a wide board there is room for all of the coach, unless it is a phone that lies on its side. */
function coachHeightIn({ width, height }: ViewBox): number | undefined {
  if (width <= height || height < 700) return undefined
  const panel = Math.min(400, 0.42 * width)
  return Math.min(clamp(0.44 * height, 160, 320), Math.max(160, (panel - 24) * wholeCoach), height - besideCoach)
}

/** What else may stand above and below them: the question, a hint, an answer to buy, their words and the tools. */
const besideCoach = 510

/** The height of a figure by its width. */
const wholeCoach = 28 / 13

/** A problem that is being solved, with all that belongs to it but the tools. */
export const ProblemStage = observer(function ProblemStage(props: ProblemStageProps) {
  const {
    top,
    bottom,
    aboveStrip,
    stripKey,
    strip,
    message = props.player.message,
    isNotice,
    messageKey,
    coachKey,
    action,
    ...board
  } = props
  const { player } = board
  const { problem, shownAnswer, state, tryPlay, replay, ai, line } = player
  // Whoever is shown an answer has nothing else to do.
  const answer = ai?.isOpen ? (
    <AiSolvePanel ai={ai} moves={line} boardSize={problem.boardSize} />
  ) : (
    replay && !tryPlay && <SolutionControls player={player} replay={replay} />
  )
  // The big tick or cross over the board says it already.
  const isSaid = player.verdict?.title === message
  const isWrong = shownAnswer.wrong || (state === 'mistaken' && !tryPlay)
  const tools = useRest(problem.id)
  const place = useRef<HTMLDivElement>(null)
  const coachHeight = coachHeightIn(useBox(place))
  return (
    <div ref={place} className="h-full">
      <CoachAvatarHeight value={coachHeight}>
        <PracticeStage
          top={top}
          strip={
            <div className="flex flex-col gap-1" data-key={stripKey}>
              {aboveStrip}
              <ObjectiveStrip problem={problem} tries={tryPlay?.toPlay}>
                {strip}
              </ObjectiveStrip>
            </div>
          }
          board={<PlayerBoard {...board} />}
          verdict={player.verdict}
          bottom={
            // The next problem may come by itself: its tools take no tap that was meant for the last one.
            <div ref={tools} data-step={problem.id}>
              {bottom}
            </div>
          }
        >
          <ProblemDialogue
            problem={problem}
            message={message}
            messageKey={messageKey}
            coachKey={coachKey}
            isSaid={isSaid}
            isShowing={Boolean(answer)}
            tone={isNotice || player.isInVain ? 'plain' : shownAnswer.solved ? 'right' : isWrong ? 'wrong' : 'plain'}
            action={answer || action}
          />
        </PracticeStage>
      </CoachAvatarHeight>
    </div>
  )
})
