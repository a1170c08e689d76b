import { observer } from 'mobx-react-lite'
import { useController } from '#ui/controller.ts'
import { Button } from '#ui/kit/button.tsx'
import { ActionBar, AppCard } from '#ui/kit/card.tsx'
import { LoadingState } from '#ui/kit/message.tsx'
import { Page } from '#ui/kit/page.tsx'
import { TwoStones } from '#ui/kit/stones.tsx'
import { useTexts } from '#ui/texts.ts'
import { GameChoices, RulesChoice } from '../home/choices.tsx'
import type { TrainingSnapshot } from '../play/launch.ts'
import { newAiGameSetup } from './ai-game-setup.ts'

interface AiGameSetupScreenProps {
  readonly onStart: (game: TrainingSnapshot) => void
}

/** Sets up a plain game against the engine of this device. */
export const AiGameSetupScreen = observer(function AiGameSetupScreen({ onStart }: AiGameSetupScreenProps) {
  const texts = useTexts()
  const setup = useController(newAiGameSetup)
  const { config, isLoading, choose, chooseRules } = setup
  return (
    <Page
      title={texts.playTheAi}
      back="/play"
      data-key="ai.setup"
      footer={
        !isLoading && (
          <ActionBar docked>
            <Button
              wide
              size="large"
              className="mx-auto max-w-132"
              icon={<TwoStones />}
              data-key="ai.setup.start"
              onClick={async () => onStart(await setup.begin())}
            >
              {texts.startGame}
            </Button>
          </ActionBar>
        )
      }
    >
      {isLoading ? (
        <LoadingState />
      ) : (
        <AppCard className="divide-y divide-line">
          <GameChoices config={config} onChoose={choose} levels={['beginner', 'intermediate', 'advanced']} />
          <RulesChoice value={config.rules} onChoose={chooseRules} />
        </AppCard>
      )}
    </Page>
  )
})
