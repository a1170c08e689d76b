import { observer } from 'mobx-react-lite'
import type { OfflineAiLevel } from '#core/engine/weights/grades.ts'
import { boardText } from '#core/go/notation.ts'
import { CoachSpeechPanel } from '#features/coach/speech-panel.tsx'
import { useCoachSpeech } from '#features/coach/use-coach-speech.ts'
import { MiniBoard } from '#ui/board/mini-board.tsx'
import { useController } from '#ui/controller.ts'
import { Button } from '#ui/kit/button.tsx'
import { ActionBar, AppCard } from '#ui/kit/card.tsx'
import { SegmentedControl } from '#ui/kit/fields/choice.tsx'
import { SwitchRow } from '#ui/kit/fields/switch-row.tsx'
import { ListGroup, ListRow } from '#ui/kit/list.tsx'
import { FormError } from '#ui/kit/message.tsx'
import { Page } from '#ui/kit/page.tsx'
import { Stone, TwoStones } from '#ui/kit/stones.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { usePageReturn } from '#ui/page-element.ts'
import { useSay, useTexts } from '#ui/texts.ts'
import type { ColorChoice } from './coach-game-service.ts'
import { type CoachGameSetup, newCoachGameSetup } from './coach-game-setup.ts'
import { gameOf, type TeachingRecord } from './teaching-record.ts'

const gamePath = (id: string) => `/coach/play?game=${id}`

/** Chooses a game against a coach, or goes on with one. */
export const CoachGameSetupScreen = observer(function CoachGameSetupScreen({ scope }: { scope: string }) {
  const texts = useTexts()
  const navigation = useNavigation()
  const speech = useCoachSpeech('aiGame')
  const setup = useController((get) => newCoachGameSetup(get, scope))
  usePageReturn(setup.list)
  const begin = async () => {
    const id = await setup.begin(speech.coach)
    if (id) navigation.push(gamePath(id))
  }
  return (
    <Page
      title={texts.playWithACoach}
      back="/play"
      data-key="coach_play.setup"
      footer={
        <ActionBar docked>
          <Button
            wide
            size="large"
            className="mx-auto max-w-132"
            data-key="coach_play.start"
            busy={setup.starting.isRunning}
            icon={<TwoStones />}
            onClick={begin}
          >
            {texts.startGame}
          </Button>
        </ActionBar>
      }
    >
      <CoachSpeechPanel speech={speech} avatarSize={96} introduction={texts.anUnratedTeachingGameWithHints} />
      <Choices setup={setup} />
      <Refusal setup={setup} />
      <SavedGames setup={setup} />
    </Page>
  )
})

const Choices = observer(function Choices({ setup }: { setup: CoachGameSetup }) {
  const texts = useTexts()
  const { level, color, reminders, starting } = setup
  const disabled = starting.isRunning
  return (
    <AppCard className="divide-y divide-line">
      <div className="flex flex-col gap-2 p-4">
        <h2 className="flex font-semibold">
          <span className="flex-1">{texts.difficulty}</span>
          <span className="text-sm font-normal text-muted">{texts.boardSizeX(9)}</span>
        </h2>
        <SegmentedControl<OfflineAiLevel>
          label={texts.difficulty}
          value={level}
          onValueChange={(level) => setup.choose({ level })}
          choices={[
            { value: 'beginner', label: texts.beginner, disabled },
            { value: 'intermediate', label: texts.intermediate, disabled },
            { value: 'advanced', label: texts.advanced, disabled },
          ]}
        />
      </div>
      <div className="flex flex-col gap-2 p-4">
        <h2 className="font-semibold">{texts.yourColor}</h2>
        <SegmentedControl<ColorChoice>
          label={texts.yourColor}
          value={color}
          onValueChange={(color) => setup.choose({ color })}
          choices={[
            { value: 'black', label: texts.black, icon: <Stone black />, disabled },
            { value: 'white', label: texts.white, icon: <Stone black={false} />, disabled },
            { value: 'random', label: texts.random, disabled },
          ]}
        />
      </div>
      <SwitchRow
        title={texts.occasionalReminders}
        subtitle={texts.turnOffToReceiveGuidanceOnly}
        checked={reminders}
        disabled={disabled}
        onCheckedChange={(reminders) => setup.choose({ reminders })}
      />
    </AppCard>
  )
})

const Refusal = observer(function Refusal({ setup }: { setup: CoachGameSetup }) {
  const texts = useTexts()
  const say = useSay()
  const navigation = useNavigation()
  if (!setup.refusal) return null
  return (
    <div className="flex flex-col items-start gap-3">
      <FormError data-key="coach_play.notice">{say(setup.refusal)}</FormError>
      {setup.isOutOfGames && (
        <Button kind="secondary" data-key="coach_play.plain_game" onClick={() => navigation.push('/ai/local/setup')}>
          {texts.playOnMyOwn}
        </Button>
      )}
    </div>
  )
})

const SavedGames = observer(function SavedGames({ setup }: { setup: CoachGameSetup }) {
  const texts = useTexts()
  const { records, isIncomplete, listing } = setup
  const hasFailed = isIncomplete || listing.error !== undefined
  return (
    <>
      {hasFailed && (
        <div className="flex flex-col items-start gap-3">
          <FormError>{texts.couldntSaveOrLoadTheGame}</FormError>
          <Button kind="secondary" onClick={setup.list}>
            {texts.retry}
          </Button>
        </div>
      )}
      {records.length > 0 && (
        <ListGroup title={texts.teachingGamesOnThisDevice} data-key="coach_play.saved">
          {records.map((record) => (
            <SavedGame key={record.id} record={record} />
          ))}
        </ListGroup>
      )}
    </>
  )
})

function SavedGame({ record }: { record: TeachingRecord }) {
  const texts = useTexts()
  const navigation = useNavigation()
  const { size } = record.settings
  const game = gameOf(record)
  return (
    <ListRow
      data-key={`coach_play.game.${record.id}`}
      icon={<MiniBoard boardSize={size} cells={boardText(game.board)} className="size-14!" />}
      title={`${texts.boardSizeX(size)} · ${texts.xMoves(record.moves.length)}`}
      subtitle={game.isFinished ? texts.gameOverTitle : texts.inProgress}
      onClick={() => navigation.push(gamePath(record.id))}
    />
  )
}
