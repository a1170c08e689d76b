import { CircleSlash2, Flag, Lightbulb, Map as MapIcon, Play, RotateCcw, ScanSearch, Undo2, X } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { PlainTextId } from '#core/l10n/table.ts'
import { Button } from '#ui/kit/button.tsx'
import { ToolButton } from '#ui/kit/game/practice-stage.tsx'
import { useConfirm } from '#ui/kit/overlay/confirm.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useTexts } from '#ui/texts.ts'
import type { CoachPlayController, CoachPlayFailure } from './coach-play-controller.ts'
import { reviewLaunchOf } from './review-launch.ts'

const failureTexts: Readonly<Record<CoachPlayFailure, PlainTextId>> = {
  engine: 'theAiIsntAvailableRightNow',
  storage: 'couldntSaveOrLoadTheGame',
  analysis: 'noSuggestionRightNowYourGame',
}

interface CoachGameActionsProps {
  play: CoachPlayController
  onEstimate: () => void
}

/** What the player can do beside placing stones; a game that rests or is over offers the way on. */
export const CoachGameActions = observer(function CoachGameActions(props: CoachGameActionsProps) {
  const texts = useTexts()
  const { busy, failure, isPaused, game, startOrResume } = props.play
  if (game.isFinished && !failure) return <AfterGame play={props.play} />
  if (isPaused && !busy) {
    return (
      <div className="flex min-h-19 flex-col justify-center gap-2 px-3 py-2">
        {failure && (
          <p role="alert" data-key="coach_play.failure" className="text-sm font-semibold text-red">
            {texts[failureTexts[failure]]}
          </p>
        )}
        <Button wide data-key="coach_play.resume" icon={<Play />} onClick={startOrResume}>
          {failure ? texts.retry : texts.resume}
        </Button>
      </div>
    )
  }
  return <Tools {...props} />
})

/** The review wants the engine, which the coach has until then. */
const AfterGame = observer(function AfterGame({ play }: { play: CoachPlayController }) {
  const texts = useTexts()
  const navigation = useNavigation()
  const { record, game, busy } = play
  const review = async () => {
    await play.lendEngine()
    navigation.push('/ai/training/review', reviewLaunchOf(record, game))
  }
  return (
    <div className="flex min-h-19 items-center gap-3 px-3 *:px-3">
      <Button
        wide
        kind="secondary"
        data-key="coach_play.again"
        icon={<RotateCcw />}
        onClick={() => navigation.back('/coach/play')}
      >
        {texts.playAgain}
      </Button>
      {game.moves.length > 0 && (
        <Button wide data-key="coach_play.review" icon={<ScanSearch />} disabled={busy} onClick={review}>
          {texts.review}
        </Button>
      )}
    </div>
  )
})

const Tools = observer(function Tools({ play, onEstimate }: CoachGameActionsProps) {
  const texts = useTexts()
  const [ask, question] = useConfirm()
  const { canPlayerMove, canUndo } = play
  const resign = async () => {
    const { resign: title, thisWillEndTheGame: message } = texts
    if (await ask({ title, message, confirm: title, danger: true, confirmKey: 'coach_play.resign.confirm' })) {
      await play.resign()
    }
  }
  const whenFree = (act: () => void) => (canPlayerMove ? act : undefined)
  return (
    <div className="flex min-h-19 items-center px-2">
      <HintTool play={play} />
      <ToolButton
        icon={<Undo2 />}
        label={texts.undo}
        data-key="coach_play.undo"
        onClick={canUndo ? play.undoLastMove : undefined}
      />
      <ToolButton
        icon={<CircleSlash2 />}
        label={texts.pass}
        data-key="coach_play.pass"
        onClick={whenFree(play.playPass)}
      />
      <ToolButton
        icon={<MapIcon />}
        label={texts.estimateButton}
        data-key="coach_play.estimate"
        onClick={whenFree(onEstimate)}
      />
      <ToolButton icon={<Flag />} label={texts.resign} data-key="coach_play.resign" onClick={whenFree(resign)} />
      {question}
    </div>
  )
})

/** The coach looks for good moves, which can be given up. */
const HintTool = observer(function HintTool({ play }: { play: CoachPlayController }) {
  const texts = useTexts()
  const { hint, hintsEnabled, canPlayerMove } = play
  if (!hintsEnabled) return null
  if (hint.stage === 'running') {
    return <ToolButton icon={<X />} label={texts.cancel} data-key="coach_play.hint_cancel" onClick={hint.cancel} />
  }
  const mayAsk = canPlayerMove && hint.stage === 'none'
  return (
    <ToolButton
      icon={<Lightbulb />}
      label={texts.coachHint}
      data-key="coach_play.hint"
      onClick={mayAsk ? play.prepareHint : undefined}
    />
  )
})
