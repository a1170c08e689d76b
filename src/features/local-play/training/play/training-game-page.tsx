import { CircleSlash2, Flag, Map as MapIcon, Pin, Play, RotateCcw, ScanSearch, Settings, Undo2 } from 'lucide-react'
import { reaction } from 'mobx'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { lastStoneMove, opponentOf, samePoint } from '#core/go/stone.ts'
import { ulid } from '#core/ids.ts'
import type { PlainTextId } from '#core/l10n/table.ts'
import { hapticsProvider } from '#core/platform/haptics.ts'
import { soundEffectsProvider } from '#core/platform/sound-effects.ts'
import { PositionEstimatePage } from '#features/estimate/position-estimate-page.tsx'
import { ImmersiveToggleButton } from '#features/settings/immersive-toggle.tsx'
import { onlineGamePreferencesProvider } from '#features/settings/online-game-preferences.ts'
import { BoardScreenLayout, SquarePlace } from '#ui/board/board-screen-layout.tsx'
import type { BoardMark } from '#ui/board/board-view.tsx'
import { PlacementConfirmationBar } from '#ui/board/placement-confirmation-bar.tsx'
import { PlayableBoard } from '#ui/board/playable-board.tsx'
import { useController } from '#ui/controller.ts'
import { AppBar } from '#ui/kit/app-bar.tsx'
import { IconButton } from '#ui/kit/button.tsx'
import { SwitchRow } from '#ui/kit/fields/switch-row.tsx'
import { ToolButton } from '#ui/kit/game/practice-stage.tsx'
import { type Question, useConfirm } from '#ui/kit/overlay/confirm.tsx'
import { Sheet } from '#ui/kit/overlay/dialog.tsx'
import { PageBackground } from '#ui/kit/page.tsx'
import { useHoldBack, useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useOwnTexts, useTexts } from '#ui/texts.ts'
import { countedBoard } from '../../counted-board.ts'
import { localEstimateState } from '../../estimate-state.ts'
import { useStoneSounds } from '../../stone-sounds.ts'
import { suddenDeathLimit } from '../data/config.ts'
import type { SavedTrainingGame } from '../data/stored-game.ts'
import { trainingStoresProvider } from '../data/training-store.ts'
import { openTrainingSessionProvider, TrainingEngine } from '../engine/training-engine.ts'
import { PinnedMistakes } from '../review/pinned-mistakes.tsx'
import { trainingTexts } from '../texts.ts'
import { useTrainee, useTrainingPath } from '../trainee.ts'
import { outcomeOf, outcomeTitles, ResultDialog, SuddenDeathDialog } from './end-dialogs.tsx'
import type { TrainingSnapshot } from './launch.ts'
import { MistakeAlertPanel, PassPanel, RetryPanel } from './play-panels.tsx'
import { PlaySettings } from './play-settings.ts'
import type { TrainingStanding } from './standing.ts'
import { TrainingGameController } from './training-play.ts'

/** A game against the engine of this device. */
const TrainingGamePage = observer(function TrainingGamePage({ launch }: { launch: TrainingSnapshot }) {
  const trainee = useTrainee()
  const [other, openInstead] = useState<SavedTrainingGame>()
  if (!trainee) return null
  const key = `${trainee.id}:${other?.savedAt.getTime()}`
  return <Game key={key} userId={trainee.id} launch={other ?? launch} openInstead={openInstead} />
})

export default TrainingGamePage

interface GameProps {
  readonly userId: string
  readonly launch: TrainingSnapshot
  readonly openInstead: (game: SavedTrainingGame) => void
}

const Game = observer(function Game({ userId, launch, openInstead }: GameProps) {
  const texts = useTexts()
  const navigation = useNavigation()
  const home = useTrainingPath()
  const [ask, question] = useConfirm()
  const [gameId] = useState(() => `training-${ulid()}`)
  const [isEstimating, setEstimating] = useState(false)
  const [isLeaving, setLeaving] = useState(false)
  const play = useController(
    (get) =>
      new TrainingGameController(
        launch,
        new TrainingEngine(get(openTrainingSessionProvider)),
        get(trainingStoresProvider).of(userId),
        openInstead,
      ),
  )
  const settings = useController(
    (get) =>
      new PlaySettings(
        play,
        get(trainingStoresProvider).of(userId),
        get(onlineGamePreferencesProvider),
        get(hapticsProvider),
      ),
  )
  const { placement } = settings
  useStoneSounds(play.game)
  useAlertSound(play)

  const endEstimate = () => {
    setEstimating(false)
    play.goOn()
  }
  useHoldBack(isEstimating, endEstimate)
  const mustAsk = play.isFromReview && play.isInProgress
  useHoldBack(!isEstimating && !isLeaving && (placement.pending !== null || mustAsk), async () => {
    if (placement.pending) return placement.cancelPending()
    const { leaveThisGame: title, thisGameIsntFinishedAndWont: message, leave: confirm } = texts
    if (!(await ask({ title, message, confirm }))) return
    play.leave()
    setLeaving(true)
  })
  // Only once nothing holds the page any more.
  useEffect(() => {
    if (isLeaving) navigation.back(home)
  }, [isLeaving, navigation, home])

  if (isEstimating) {
    return <PositionEstimatePage state={localEstimateState(gameId, play.game.local)} onBack={endEstimate} />
  }
  const estimate = async () => {
    await play.stopEngine()
    setEstimating(true)
  }
  const review = async () => {
    await play.stopEngine()
    navigation.push(`${home}/review`, { input: play.game.reviewInput })
  }
  const back = () => navigation.back(home)
  return (
    <PageBackground className="h-full" data-key="training.game">
      <BoardScreenLayout
        bar={<AppBar title={texts.aiTraining} back={home} actions={<BarActions settings={settings} />} />}
        top={<Status play={play} />}
        board={<Board play={play} settings={settings} />}
        bottom={
          <div className="flex min-h-19 items-center px-2">
            <PlacementConfirmationBar placement={placement} boardSize={play.game.board.size}>
              <Tools play={play} ask={ask} onEstimate={estimate} onReview={review} onBack={back} />
            </PlacementConfirmationBar>
          </div>
        }
        drawer={<Below play={play} onBack={back} />}
      />
      {question}
      <ResultDialog play={play} onReview={review} />
      <SuddenDeathDialog play={play} onReview={review} />
    </PageBackground>
  )
})

function useAlertSound(play: TrainingGameController) {
  const sounds = useService(soundEffectsProvider)
  useEffect(
    () =>
      reaction(
        () => play.mistake ?? play.suddenDeath,
        (report) => report && void sounds.play('blunderAlert'),
      ),
    [play, sounds],
  )
}

const BarActions = observer(function BarActions({ settings }: { settings: PlaySettings }) {
  const texts = useTexts()
  const [open, setOpen] = useState<'pins' | 'settings'>()
  const close = () => setOpen(undefined)
  const { pins, canPlayDirectly, isDirect, boardSize } = settings
  return (
    <>
      <ImmersiveToggleButton />
      {pins.length > 0 && (
        <IconButton
          label={`${texts.aNoteForYourNextGame} (${pins.length})`}
          data-key="training.pins"
          onClick={() => setOpen('pins')}
        >
          <Pin />
        </IconButton>
      )}
      {canPlayDirectly && (
        <IconButton label={texts.settings} data-key="training.settings" onClick={() => setOpen('settings')}>
          <Settings />
        </IconButton>
      )}
      <Sheet open={open === 'pins'} onClose={close} title={texts.aNoteForYourNextGame}>
        <PinnedMistakes pins={pins} />
      </Sheet>
      <Sheet open={open === 'settings'} onClose={close} title={texts.settings}>
        <SwitchRow
          title={texts.directPlayOnXX(boardSize)}
          subtitle={texts.oneTapPlaysTheMoveNo}
          data-key="training.direct_play"
          checked={isDirect}
          onCheckedChange={settings.setDirect}
        />
      </Sheet>
    </>
  )
})

const standingTexts: Readonly<Record<TrainingStanding, PlainTextId>> = {
  collapse: 'collapsing',
  behind: 'behind',
  even: 'even',
  ahead: 'slightlyAhead',
  big: 'wellAhead',
  peak: 'dominant',
}

const standingColors: Readonly<Record<TrainingStanding, string>> = {
  collapse: 'text-red',
  behind: 'text-red',
  even: 'text-ink',
  ahead: 'text-primary',
  big: 'text-primary',
  peak: 'text-primary',
}

function trainingStatusText({ phase, game, passWarning, mistake }: TrainingGameController): PlainTextId {
  if (phase === 'engineFailed') return 'theOpponentCantKeepThinkingRight'
  if (game.isOver) {
    const outcome = outcomeOf(game)
    return outcome === 'invalid' ? 'invalidGame10MovesOrFewer' : outcomeTitles[outcome]
  }
  if (phase === 'loading') return 'gettingReady'
  if (phase === 'aiThinking') return 'aiThinking'
  // The player decides now, not the engine.
  if (mistake) return 'paused'
  if (phase === 'checking') return !passWarning && game.isHumansTurn ? 'checkingThePosition' : 'checkingThatMove'
  return game.isHumansTurn ? 'yourMove' : 'waitingForAi'
}

/** Whose turn it is, and how the game stands. */
const Status = observer(function Status({ play }: { play: TrainingGameController }) {
  const texts = useTexts()
  const own = useOwnTexts(trainingTexts)
  const { phase, game, canMove, standing, standingWanted } = play
  const lastMove = game.moves.at(-1)
  // Nothing on the board would tell.
  const hasAiPassed = canMove && lastMove && !lastMove.point
  const tone = phase === 'engineFailed' ? 'text-red' : canMove ? 'text-primary' : 'text-muted'
  return (
    <div className="flex flex-col items-center gap-0.5 px-4 pb-2 text-center">
      <p role="status" data-key="training.status" className={`font-semibold ${tone}`}>
        {hasAiPassed && `${own.aiPassed} · `}
        {texts[trainingStatusText(play)]}
      </p>
      {standingWanted && (
        <p data-key="training.standing" className={`text-sm ${standing ? standingColors[standing] : 'text-muted'}`}>
          {texts.positionEstX(standing ? texts[standingTexts[standing]] : '—')}
        </p>
      )}
    </div>
  )
})

const Board = observer(function Board({ play, settings }: { play: TrainingGameController; settings: PlaySettings }) {
  const { game, canMove, mistake, passWarning, isSuggestionShown } = play
  const { board, local, human } = game
  const suggested = mistake ? mistake.better : isSuggestionShown ? passWarning?.suggestion : undefined
  const marks: BoardMark[] =
    suggested && !board.stoneAt(suggested.column, suggested.row) ? [{ ...suggested, type: 'label', label: 'AI' }] : []
  const lastMove = lastStoneMove(game.moves)?.point ?? null
  return (
    <SquarePlace>
      <PlayableBoard
        dataKey="training.board"
        boardSize={board.size}
        stones={board.listPlacedStones()}
        lastMove={lastMove}
        {...countedBoard(local)}
        marks={marks}
        placementAnimation="drop"
        removalAnimation="burst"
        toPlay={canMove ? human : null}
        canPlay={(column, row) => !local.board.checkMoveLegality(column, row, human)}
        placement={settings.placement}
        loupe={settings.offersLoupe}
      />
    </SquarePlace>
  )
})

interface ToolsProps {
  readonly play: TrainingGameController
  readonly ask: (question: Question) => Promise<boolean>
  readonly onEstimate: () => void
  readonly onReview: () => void
  readonly onBack: () => void
}

const Tools = observer(function Tools({ play, ask, onEstimate, onReview, onBack }: ToolsProps) {
  const texts = useTexts()
  const { phase, game, canMove, canUndo, isFromReview, isInProgress } = play
  const resign = async () => {
    const { resignAsk: title, thisWillEndTheGame: message, resign: confirm } = texts
    if (await ask({ title, message, confirm, danger: true, confirmKey: 'training.resign_confirm' })) play.resign()
  }
  const restart = async () => {
    const { startANewGame: title, yourUnfinishedLastGameWillBe: message, restart: confirm } = texts
    if (!isInProgress || (await ask({ title, message, confirm }))) play.restart()
  }
  return (
    <>
      {phase === 'engineFailed' && (
        <ToolButton
          main
          icon={<Play />}
          label={texts.retry}
          data-key="training.retry_engine"
          onClick={play.startEngine}
        />
      )}
      {game.isOver ? (
        <ToolButton
          main
          icon={<ScanSearch />}
          label={texts.review}
          data-key="training.review"
          onClick={game.moves.length ? onReview : undefined}
        />
      ) : (
        <>
          <ToolButton
            icon={<CircleSlash2 />}
            label={texts.pass}
            data-key="training.pass"
            onClick={canMove ? play.pass : undefined}
          />
          <ToolButton
            icon={<Undo2 />}
            label={texts.undo}
            data-key="training.undo"
            onClick={canUndo ? play.undo : undefined}
          />
          <ToolButton icon={<Flag />} label={texts.resign} data-key="training.resign" onClick={resign} />
        </>
      )}
      <ToolButton
        icon={<MapIcon />}
        label={texts.estimateButton}
        data-key="training.estimate"
        onClick={phase === 'idle' && game.moves.length ? onEstimate : undefined}
      />
      {isFromReview ? (
        <ToolButton icon={<Undo2 />} label={texts.backToTheReview} data-key="training.back" onClick={onBack} />
      ) : (
        <ToolButton icon={<RotateCcw />} label={texts.restart} data-key="training.new_game" onClick={restart} />
      )}
    </>
  )
})

/**
 * Below the board: what the player has to decide, else how this game is played. Where there is room for both, the board
 * keeps its place when a question comes.
 */
const Below = observer(function Below({ play, onBack }: { play: TrainingGameController; onBack: () => void }) {
  const hasQuestion = play.mistake || play.passWarning || play.isRetryShown
  return (
    <div className="px-3 pt-1 pb-3 [@media(height>=720px)]:min-h-46">
      <PassPanel play={play} />
      <RetryPanel play={play} onBack={onBack} />
      <MistakeAlertPanel play={play} />
      {!hasQuestion && <Details play={play} />}
    </div>
  )
})

const Details = observer(function Details({ play }: { play: TrainingGameController }) {
  const texts = useTexts()
  const { game, movesUntilCheck, isFromReview } = play
  const { config, human, local, end, practice } = game
  const [you, ai] = human === 'black' ? [texts.black, texts.white] : [texts.white, texts.black]
  const capturedBy = (color: 'black' | 'white') =>
    game.moves.reduce(
      (sum, { color: mover, captured, point }) =>
        mover === color && !captured.some((stone) => point && samePoint(stone, point)) ? sum + captured.length : sum,
      0,
    )
  const limit = suddenDeathLimit(config.mistakeMode, config.boardSize)
  return (
    <div className="flex flex-col items-center gap-1 text-center text-sm">
      <p className="font-semibold">{texts.xXYouXAiX(local.settings.size, you, ai)}</p>
      <p>{texts.xMovesYouCapturedXAi(game.moves.length, capturedBy(human), capturedBy(opponentOf(human)))}</p>
      {end.black !== undefined && end.white !== undefined && (
        <p className="font-semibold">{texts.roughScoreBlackXWhiteX(end.black.toFixed(1), end.white.toFixed(1))}</p>
      )}
      {limit > 0 && <p>{practice ? texts.practiceGameSuddenDeathIsOff : texts.suddenDeathLosingXPointsIn(limit)}</p>}
      {isFromReview && <p>{texts.practiceFromTheReviewNotCounted}</p>}
      {movesUntilCheck !== undefined && (
        <p data-key="training.retry_active" className="font-semibold text-primary">
          {texts.yourTurnAgainScoredInX(movesUntilCheck)}
        </p>
      )}
      <p className="text-muted">{texts.practiceGameNotRated}</p>
    </div>
  )
})
