import { Download, GraduationCap, Play, RotateCcw, Trash2 } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type ReactNode, useRef } from 'react'
import { trainingModelsProvider } from '#core/engine/weights/training-model.ts'
import { weightsFilesProvider } from '#core/engine/weights/weights-files.ts'
import { boardText } from '#core/go/notation.ts'
import { defaultKomiFor, gameRules } from '#core/go/rules.ts'
import { ruleNames } from '#core/l10n/rule-names.ts'
import type { PlainTextId } from '#core/l10n/table.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { byteSizeText } from '#features/settings/ai-resources.ts'
import { MiniBoard } from '#ui/board/mini-board.tsx'
import { useController } from '#ui/controller.ts'
import { AccentProgressBar } from '#ui/kit/accent.tsx'
import { Button } from '#ui/kit/button.tsx'
import { ActionBar, AppCard } from '#ui/kit/card.tsx'
import { type Choice, ChoiceChips, SegmentedControl } from '#ui/kit/fields/choice.tsx'
import { SelectRow } from '#ui/kit/fields/select-row.tsx'
import { SwitchRow } from '#ui/kit/fields/switch-row.tsx'
import { ListRow } from '#ui/kit/list.tsx'
import { CenteredMessage, FormError, LoadingState } from '#ui/kit/message.tsx'
import { useConfirm } from '#ui/kit/overlay/confirm.tsx'
import { Page } from '#ui/kit/page.tsx'
import { Stone, TwoStones } from '#ui/kit/stones.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { usePageReturn } from '#ui/page-element.ts'
import { useService } from '#ui/services.ts'
import { useOwnTexts, useTexts } from '#ui/texts.ts'
import {
  suddenDeathLimit,
  type TrainingLevel,
  type TrainingMistakeMode,
  type TrainingSide,
  type TrainingStyle,
  trainingHandicaps,
  trainingLevels,
  trainingSizes,
  trainingStyles,
  warningLimit,
} from '../data/config.ts'
import type { SavedTrainingGame } from '../data/stored-game.ts'
import { TrainingGame } from '../data/training-game.ts'
import { trainingStoresProvider } from '../data/training-store.ts'
import { trainingTexts } from '../texts.ts'
import { useTrainee, useTrainingPath } from '../trainee.ts'
import { TrainingHome } from './training-home.ts'

/** Games against the engine: another account finds its own here. */
const TrainingHomePage = observer(function TrainingHomePage() {
  const trainee = useTrainee()
  return trainee && <Home key={trainee.id} userId={trainee.id} />
})

export default TrainingHomePage

const Home = observer(function Home({ userId }: { userId: string }) {
  const texts = useTexts()
  const navigation = useNavigation()
  const path = useTrainingPath()
  const [ask, question] = useConfirm()
  const home = useController(
    (get) =>
      new TrainingHome(get(trainingStoresProvider).of(userId), get(trainingModelsProvider), get(weightsFilesProvider)),
  )
  const top = useRef<HTMLParagraphElement>(null)
  usePageReturn(() => {
    void home.reload()
    // What waits for the player stands there.
    top.current?.scrollIntoView({ block: 'end' })
  })
  const begin = async () => {
    const { startANewGame: title, yourUnfinishedLastGameWillBe: message, startGame: confirm } = texts
    if (home.saved && !(await ask({ title, message, confirm }))) return
    navigation.push(`${path}/play`, await home.begin())
  }
  return (
    <Page
      title={texts.aiTraining}
      back="/play"
      data-key="training.home"
      footer={
        !home.isLoading && (
          <ActionBar docked>
            <Button
              wide
              size="large"
              className="mx-auto max-w-132"
              data-key="training.start"
              icon={<TwoStones />}
              disabled={!home.canPlay}
              onClick={begin}
            >
              {texts.startGame}
            </Button>
          </ActionBar>
        )
      }
    >
      {home.isLoading ? (
        <LoadingState />
      ) : (
        <>
          <p ref={top} className="text-muted">
            {texts.practiceWithAiOnThisDevice}
          </p>
          <GoOn home={home} />
          <Model home={home} />
          <Setup home={home} />
          {question}
        </>
      )}
    </Page>
  )
})

/** What waits from before: the game, its review, the mistakes. */
const GoOn = observer(function GoOn({ home }: { home: TrainingHome }) {
  const texts = useTexts()
  const navigation = useNavigation()
  const path = useTrainingPath()
  const { saved, latestReview, mistakes, canPlay } = home
  const due = home.dueNow()
  if (!saved && !latestReview && !mistakes.items.length) return null
  return (
    <AppCard className="divide-y divide-line">
      {saved && <SavedGame home={home} saved={saved} />}
      {mistakes.items.length > 0 && (
        <ListRow
          icon={<GraduationCap />}
          title={
            due.length
              ? texts.mistakePracticeXDue(mistakes.items.filter(({ dueMs }) => dueMs <= Date.now()).length)
              : texts.mistakeSetXNoneDueYet(mistakes.items.length)
          }
          data-key="training.mistakes"
          disabled={!canPlay || !due.length}
          onClick={() => navigation.push(`${path}/mistakes`, { items: due, writeBack: true })}
        />
      )}
      {latestReview && (
        <ListRow
          icon={<RotateCcw />}
          title={texts.continueLastReview}
          data-key="training.resume_review"
          disabled={!canPlay}
          onClick={() => navigation.push(`${path}/review`, latestReview)}
        />
      )}
    </AppCard>
  )
})

const SavedGame = observer(function SavedGame({ home, saved }: { home: TrainingHome; saved: SavedTrainingGame }) {
  const texts = useTexts()
  const navigation = useNavigation()
  const path = useTrainingPath()
  const [ask, question] = useConfirm()
  const { config, human, moves, copiedMoves } = saved
  const { board } = new TrainingGame(config, human, moves, copiedMoves)
  const discard = async () => {
    const { discardTheLastGame: title, theUnfinishedGameWillBeDeleted: message, discard: confirm } = texts
    if (await ask({ title, message, confirm, danger: true })) await home.discard()
  }
  return (
    <div className="flex items-center gap-3 p-3">
      <MiniBoard boardSize={board.size} cells={boardText(board)} className="size-20!" />
      <div className="flex min-w-0 flex-1 flex-col gap-2">
        <p className="font-semibold">{texts.continueLastGameXXMove(config.boardSize, moves.length)}</p>
        <div className="flex gap-2">
          <Button
            kind="soft"
            size="small"
            className="flex-1"
            icon={<Play />}
            data-key="training.resume_game"
            disabled={!home.canPlay}
            onClick={() => navigation.push(`${path}/play`, saved)}
          >
            {texts.continueGame}
          </Button>
          <Button
            kind="secondary"
            size="small"
            aria-label={texts.discard}
            data-key="training.drop_game"
            onClick={discard}
          >
            <Trash2 className="size-5" />
          </Button>
        </div>
      </div>
      {question}
    </div>
  )
})

function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <div className="flex flex-col gap-2 p-4">
      <h2 className="font-semibold">{title}</h2>
      {children}
    </div>
  )
}

const levelNames: Readonly<Record<TrainingLevel, PlainTextId>> = {
  beginner: 'beginner',
  elementary: 'elementary',
  intermediate: 'intermediate',
  advanced: 'advanced',
}

export const styleNames: Readonly<Record<TrainingStyle, PlainTextId>> = {
  standard: 'standard',
  sparring: 'sparring',
  fighting: 'closeFighting',
  territory: 'styleTerritory',
  center: 'center',
}

const Setup = observer(function Setup({ home }: { home: TrainingHome }) {
  const { viewer } = useService(sessionControllerProvider)
  const texts = useTexts()
  const own = useOwnTexts(trainingTexts)
  const { config, preferences } = home
  const { boardSize } = config
  const sides: readonly Choice<TrainingSide>[] = [
    { value: 'random', label: texts.random },
    { value: 'black', label: texts.black, icon: <Stone black /> },
    { value: 'white', label: texts.white, icon: <Stone black={false} /> },
  ]
  const mistakeModes: readonly Choice<TrainingMistakeMode>[] = [
    { value: 0, label: texts.off },
    { value: 1, label: texts.mistakeAlertXPts(warningLimit(boardSize)) },
    ...([2, 3, 4, 5] as const).map((value) => ({
      value,
      label: texts.suddenDeathXPts(suddenDeathLimit(value, boardSize)),
    })),
  ]
  return (
    <>
      <AppCard className="divide-y divide-line">
        <Section title={texts.board}>
          <SegmentedControl
            label={texts.board}
            data-key="training.board_size"
            value={boardSize}
            onValueChange={(boardSize) => home.choose({ boardSize })}
            choices={trainingSizes.map((value) => ({ value, label: texts.boardSizeX(value) }))}
          />
        </Section>
        <Section title={texts.yourColor}>
          <SegmentedControl
            label={texts.yourColor}
            data-key="training.side"
            value={config.side}
            onValueChange={(side) => home.choose({ side })}
            choices={sides}
          />
        </Section>
        <Section title={texts.opponentLevel}>
          <ChoiceChips
            label={texts.opponentLevel}
            data-key="training.level"
            value={config.level}
            onValueChange={(level) => home.choose({ level })}
            choices={trainingLevels.map((value) => ({ value, label: texts[levelNames[value]] }))}
          />
        </Section>
        <Section title={texts.handicap}>
          <ChoiceChips
            label={texts.handicap}
            data-key="training.handicap"
            value={config.handicap}
            onValueChange={(handicap) => home.choose({ handicap })}
            choices={trainingHandicaps.map((value) => ({ value, label: value ? `${value}` : texts.none }))}
          />
        </Section>
      </AppCard>
      <AppCard className="divide-y divide-line">
        <SelectRow
          title={texts.mistakes}
          data-key={`training.mistake_mode.${boardSize}`}
          value={config.mistakeMode}
          onValueChange={(mistakeMode) => home.choose({ mistakeMode })}
          choices={mistakeModes}
        />
        <SelectRow
          title={texts.aiStyle}
          data-key="training.style"
          value={config.style}
          onValueChange={(style) => home.choose({ style })}
          choices={trainingStyles.map((value) => ({ value, label: texts[styleNames[value]] }))}
        />
        <SelectRow
          title={texts.rules}
          data-key="training.rules"
          value={config.rules}
          onValueChange={home.chooseRules}
          choices={gameRules.map((value) => ({
            value,
            label: `${texts[ruleNames[value]]} · ${defaultKomiFor(value).toFixed(1)}`,
          }))}
        />
        <SwitchRow
          title={texts.positionHint}
          data-key="training.standing_switch"
          checked={preferences.standingBar}
          onCheckedChange={home.showStanding}
        />
        {viewer && (
          <SwitchRow
            title={texts.cloudReview}
            subtitle={preferences.cloudConsent && own.cloudConsent}
            data-key="training.cloud_switch"
            checked={preferences.cloudConsent === true}
            onCheckedChange={home.allowCloud}
          />
        )}
      </AppCard>
    </>
  )
})

/** What the engine plays with has to be on the device. */
const Model = observer(function Model({ home }: { home: TrainingHome }) {
  const texts = useTexts()
  const { model, modelStatus, downloading, downloadFailure, progress } = home
  if (modelStatus === 'ready') return null
  if (!model || modelStatus === 'unavailable') {
    return <CenteredMessage>{texts.aiTrainingIsUnavailableRightNow}</CenteredMessage>
  }
  return (
    <AppCard className="flex flex-col gap-3 p-4">
      <p>
        {downloading.isRunning
          ? texts.preparingTrainingResourcesX(Math.floor(progress * 100))
          : texts.trainingResourcesAreNeededFirstX(byteSizeText(model.bytes))}
      </p>
      {downloading.isRunning && <AccentProgressBar value={progress} />}
      {downloadFailure && <FormError>{texts[downloadFailure]}</FormError>}
      {!downloading.isRunning && (
        <Button icon={<Download />} data-key="training.download" onClick={home.download}>
          {texts.getTrainingResources}
        </Button>
      )}
    </AppCard>
  )
})
