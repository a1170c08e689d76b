import { reaction } from 'mobx'
import { observer } from 'mobx-react-lite'
import { type ReactNode, useEffect } from 'react'
import { formatPointLabel } from '#core/go/notation.ts'
import { type BoardPoint, lastStoneMove } from '#core/go/stone.ts'
import { soundEffectsProvider } from '#core/platform/sound-effects.ts'
import { SquarePlace } from '#ui/board/board-screen-layout.tsx'
import type { BoardMark } from '#ui/board/board-view.tsx'
import { PlayableBoard } from '#ui/board/playable-board.tsx'
import { useController } from '#ui/controller.ts'
import { AppBar } from '#ui/kit/app-bar.tsx'
import { Button } from '#ui/kit/button.tsx'
import { MoveSteps } from '#ui/kit/game/move-steps.tsx'
import { PracticeStage } from '#ui/kit/game/practice-stage.tsx'
import { EmptyState, FormError } from '#ui/kit/message.tsx'
import { Page } from '#ui/kit/page.tsx'
import { Stone, StonesTurning } from '#ui/kit/stones.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useOwnTexts, useTexts } from '#ui/texts.ts'
import { trainingStoresProvider } from '../data/training-store.ts'
import { openTrainingSessionProvider, TrainingEngine } from '../engine/training-engine.ts'
import { playLine } from '../review/review-board.ts'
import { trainingTexts } from '../texts.ts'
import { useTrainee, useTrainingPath } from '../trainee.ts'
import { Challenge, type ChallengeLaunch } from './challenge.ts'

/** Positions in which the player once went wrong. */
const ChallengePage = observer(function ChallengePage({ launch }: { launch: ChallengeLaunch }) {
  const trainee = useTrainee()
  return trainee && <Round key={trainee.id} userId={trainee.id} launch={launch} />
})

export default ChallengePage

const Round = observer(function Round({ userId, launch }: { userId: string; launch: ChallengeLaunch }) {
  const texts = useTexts()
  const navigation = useNavigation()
  const home = useTrainingPath()
  const challenge = useController(
    (get) =>
      new Challenge(
        launch,
        new TrainingEngine(get(openTrainingSessionProvider)),
        get(trainingStoresProvider).of(userId),
      ),
  )
  const { item, items, rightCount } = challenge
  useVerdictSound(challenge)
  if (!item) {
    return (
      <Page title={texts.mistakePractice} back={home} data-key="training.challenge_done">
        <EmptyState
          feeling="resting"
          title={texts.roundDoneXOfXCorrect(rightCount, items.length)}
          action={
            <Button data-key="training.challenge_close" onClick={() => navigation.back(home)}>
              {texts.done}
            </Button>
          }
        />
      </Page>
    )
  }
  return (
    <PracticeStage
      top={<AppBar title={texts.mistakePractice} back={home} />}
      strip={
        <p className="text-center text-sm text-muted" data-key="training.challenge">
          {texts.problemXOfX(challenge.index + 1, items.length)} ·{' '}
          {texts.gameMoveXLossX(item.number, (100 * item.actualLoss).toFixed(0))}
        </p>
      }
      board={<Board challenge={challenge} />}
      verdict={challenge.verdict}
      bottom={
        <div className="flex min-h-30 flex-col items-center justify-end gap-2 px-4 pb-4">
          <Answers challenge={challenge} />
        </div>
      }
    >
      <Prompt challenge={challenge} />
    </PracticeStage>
  )
})

function useVerdictSound(challenge: Challenge) {
  const sounds = useService(soundEffectsProvider)
  useEffect(
    () =>
      reaction(
        () => challenge.verdict?.key,
        () => challenge.verdict && void sounds.play(challenge.verdict.isRight ? 'correct' : 'wrong'),
      ),
    [challenge, sounds],
  )
}

const Board = observer(function Board({ challenge }: { challenge: Challenge }) {
  const { item, game, phase, line, step, tapped } = challenge
  if (!item || !game) return null
  const shown = playLine(game.board, item.color, line.slice(0, step))
  const marks: BoardMark[] = []
  if (phase === 'choice') {
    for (const label of ['A', 'B'] as const) marks.push({ ...challenge.pointOf(label)!, type: 'label', label })
  }
  if (phase === 'judging' && tapped) marks.push({ ...tapped, type: 'circle' })
  const lastMove = lastStoneMove(game.moves)?.point ?? null
  return (
    <SquarePlace>
      <PlayableBoard
        dataKey="training.challenge_board"
        boardSize={item.size}
        stones={shown.stones}
        lastMove={step ? null : lastMove}
        marks={marks}
        {...(step > 0 && { moveNumbers: shown.numbers })}
        toPlay={phase === 'free' ? item.color : null}
        onPlay={challenge.play}
      />
    </SquarePlace>
  )
})

/** What is asked, or how the answer was. */
const Prompt = observer(function Prompt({ challenge }: { challenge: Challenge }) {
  const texts = useTexts()
  const own = useOwnTexts(trainingTexts)
  const { phase, item, answer, isRepeated, hasFailed, rightLetter } = challenge
  if (!item || phase === 'done') return null
  const label = ({ column, row }: BoardPoint) => formatPointLabel(item.size, column, row)
  const prompts: Readonly<Record<Exclude<typeof phase, 'done'>, () => ReactNode>> = {
    free: () => (
      <>
        <Stone black={item.color === 'black'} className="me-2 align-[-0.15em]" />
        <span className="sr-only">{texts[item.color]}. </span>
        {texts.yourMoveWhereShouldYouPlay}
      </>
    ),
    judging: () => texts.practiceChecking,
    choice: () => (
      <>
        {isRepeated ? own.repeatedMistake : own.losesTooMuch}
        <br />
        {texts.oneOfAAndBIs}
      </>
    ),
    demo: () => {
      if (answer?.isRight) return texts.practiceCorrect
      if (answer?.isChoiceRight) return texts.correctXIsTheAIsChoice(rightLetter)
      return texts.xIsTheGameMoveThe(label(item.actual), label(item.best))
    },
  }
  return (
    <>
      <p
        role="status"
        data-key="training.challenge_prompt"
        className="pt-2 text-center font-display text-lg font-semibold text-balance"
      >
        {prompts[phase]()}
      </p>
      {hasFailed && <FormError>{own.couldNotJudge}</FormError>}
    </>
  )
})

const Answers = observer(function Answers({ challenge }: { challenge: Challenge }) {
  const texts = useTexts()
  const { phase, step, line } = challenge
  if (phase === 'judging') return <StonesTurning className="text-[32px]" />
  if (phase === 'free') {
    return (
      <Button kind="quiet" data-key="training.challenge_skip" onClick={challenge.next}>
        {texts.skip}
      </Button>
    )
  }
  if (phase === 'choice') {
    return (
      <div className="flex w-full gap-3 *:flex-1">
        <Button kind="soft" size="large" data-key="training.choice_a" onClick={() => challenge.choose('A')}>
          A
        </Button>
        <Button kind="soft" size="large" data-key="training.choice_b" onClick={() => challenge.choose('B')}>
          B
        </Button>
      </div>
    )
  }
  return (
    <>
      <MoveSteps name="training.challenge_line" at={step} first={1} last={line.length} onGo={challenge.goTo} />
      <Button wide data-key="training.challenge_next" onClick={challenge.next}>
        {texts.next}
      </Button>
    </>
  )
})
