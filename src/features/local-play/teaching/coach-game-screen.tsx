import { Pause, Volume2, VolumeX } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { newCoachSpeechController } from '#features/coach/speech/scenes.ts'
import type { CoachSpeechController } from '#features/coach/speech/speech-controller.ts'
import { PositionEstimatePage } from '#features/estimate/position-estimate-page.tsx'
import { ImmersiveToggleButton } from '#features/settings/immersive-toggle.tsx'
import { BoardScreenLayout, SquarePlace } from '#ui/board/board-screen-layout.tsx'
import type { BoardMark } from '#ui/board/board-view.tsx'
import { PlayableBoard } from '#ui/board/playable-board.tsx'
import { useController } from '#ui/controller.ts'
import { AppBar } from '#ui/kit/app-bar.tsx'
import { IconButton } from '#ui/kit/button.tsx'
import { Celebration } from '#ui/kit/game/celebration.tsx'
import { ErrorState, LoadingState } from '#ui/kit/message.tsx'
import { Page, PageBackground } from '#ui/kit/page.tsx'
import { useHoldBack } from '#ui/navigation.ts'
import { useTexts } from '#ui/texts.ts'
import { countedBoard } from '../counted-board.ts'
import { localEstimateState } from '../estimate-state.ts'
import { useStoneSounds } from '../stone-sounds.ts'
import { newCoachPlay, newStoredGame } from './coach-game.ts'
import { CoachGameActions } from './coach-game-actions.tsx'
import { CoachGameDetails } from './coach-game-details.tsx'
import { CoachPlace } from './coach-place.tsx'
import type { CoachPlayController } from './coach-play-controller.ts'
import type { HintCandidate } from './hints.ts'
import type { TeachingRecord } from './teaching-record.ts'
import { VariationScreen } from './variation-screen.tsx'

/** Opens a game as it lies on the device. */
export const CoachGameScreen = observer(function CoachGameScreen({ scope, id }: { scope: string; id: string }) {
  const texts = useTexts()
  const stored = useController((get) => newStoredGame(get, scope, id))
  const { record } = stored
  if (record) return <CoachGame key={record.revision} stored={record} openAnew={stored.load} />
  return (
    <Page title={texts.playWithACoach} back="/coach/play">
      {stored.loading.error === undefined ? (
        <LoadingState />
      ) : (
        <ErrorState text={texts.couldntSaveOrLoadTheGame} onRetry={stored.load} />
      )}
    </Page>
  )
})

interface CoachGameProps {
  readonly stored: TeachingRecord
  readonly openAnew: () => void
}

const CoachGame = observer(function CoachGame({ stored, openAnew }: CoachGameProps) {
  const texts = useTexts()
  const speech = useController((get) => newCoachSpeechController(get, { scene: 'aiGame', coach: stored.coach }))
  const play = useController((get) => newCoachPlay(get, stored, speech, openAnew))
  useStoneSounds(play.game)
  const [above, setAbove] = useState<'estimate' | HintCandidate>()
  const close = () => setAbove(undefined)
  useHoldBack(above !== undefined, close)
  const estimate = async () => {
    await play.lendEngine()
    setAbove('estimate')
  }
  const { game } = play
  const [wasOver] = useState(game.isFinished)
  if (above === 'estimate') return <PositionEstimatePage state={localEstimateState(stored.id, game)} onBack={close} />
  if (above) {
    return <VariationScreen board={game.board} color={game.toPlay} candidate={above} speech={speech} onClose={close} />
  }
  return (
    <PageBackground className="h-full" data-key="coach_play.game">
      <BoardScreenLayout
        bar={
          <AppBar
            title={texts.playWithACoach}
            back="/coach/play"
            actions={<BarActions play={play} speech={speech} />}
          />
        }
        top={
          <>
            <CoachPlace speech={speech} />
            <CoachGameStatus play={play} />
          </>
        }
        board={<CoachGameBoard play={play} speech={speech} />}
        bottom={<CoachGameActions play={play} onEstimate={estimate} />}
        drawer={<CoachGameDetails play={play} speech={speech} onVariation={setAbove} />}
      />
      {!wasOver && game.winner === stored.playerColor && (
        <Celebration outcome="win" resultId={stored.id} label={texts.youWin} />
      )}
    </PageBackground>
  )
})

const BarActions = observer(function BarActions({
  play,
  speech,
}: {
  play: CoachPlayController
  speech: CoachSpeechController
}) {
  const texts = useTexts()
  const { textOnlyMode } = speech
  return (
    <>
      <ImmersiveToggleButton />
      {speech.isRecorded && (
        <IconButton label={texts.mute} aria-pressed={textOnlyMode} onClick={() => speech.setMuted(!textOnlyMode)}>
          {textOnlyMode ? <VolumeX /> : <Volume2 />}
        </IconButton>
      )}
      {!play.isPaused && !play.game.isFinished && (
        <IconButton label={texts.pause} data-key="coach_play.pause" onClick={play.pauseByPlayer}>
          <Pause />
        </IconButton>
      )}
    </>
  )
})

/** Whose turn it is. */
const CoachGameStatus = observer(function CoachGameStatus({ play }: { play: CoachPlayController }) {
  const texts = useTexts()
  const { game, busy, isPaused, canPlayerMove } = play
  const state = game.isFinished
    ? texts.gameOverTitle
    : canPlayerMove
      ? texts.yourTurn
      : busy
        ? isPaused
          ? texts.gettingReady
          : texts.aiThinking
        : texts.paused
  return (
    <p
      role="status"
      data-key="coach_play.status"
      data-moves={game.moves.length}
      className={`px-4 py-1.5 text-center font-semibold ${canPlayerMove ? 'text-primary' : 'text-muted'}`}
    >
      {state}
    </p>
  )
})

const CoachGameBoard = observer(function CoachGameBoard({
  play,
  speech,
}: {
  play: CoachPlayController
  speech: CoachSpeechController
}) {
  const { game, record, canPlayerMove, coach, hint } = play
  const marks: BoardMark[] = [
    ...(speech.currentItem?.stones ?? []).map((point) => ({ ...point, type: 'circle' as const })),
    ...coach.pointedStones.map((point) => ({ ...point, type: 'triangle' as const })),
    ...hint.shown.flatMap(({ point }, index) =>
      point ? { ...point, type: 'label' as const, label: `${index + 1}` } : [],
    ),
  ]
  return (
    <SquarePlace>
      <PlayableBoard
        dataKey="coach_play.board"
        boardSize={game.settings.size}
        stones={game.board.listPlacedStones()}
        lastMove={game.lastMove?.point ?? null}
        {...countedBoard(game)}
        marks={marks}
        placementAnimation="drop"
        removalAnimation="burst"
        toPlay={canPlayerMove ? record.playerColor : null}
        onPlay={play.playStone}
      />
    </SquarePlace>
  )
})
