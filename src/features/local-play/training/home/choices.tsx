import type { ReactNode } from 'react'
import { defaultKomiFor, type GameRule, gameRules } from '#core/go/rules.ts'
import { ruleNames } from '#core/l10n/rule-names.ts'
import { type Choice, FaceChoice, SegmentedControl } from '#ui/kit/fields/choice.tsx'
import { SelectRow } from '#ui/kit/fields/select-row.tsx'
import { PlayerAvatar } from '#ui/kit/picture/avatar.tsx'
import { Stone } from '#ui/kit/stones.tsx'
import { useTexts } from '#ui/texts.ts'
import {
  type TrainingConfig,
  type TrainingLevel,
  type TrainingSide,
  trainingLevels,
  trainingSizes,
} from '../data/config.ts'
import { levelNames, opponentAt } from '../data/opponents.ts'

export function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <div className="flex flex-col gap-2 p-4">
      <h2 className="font-semibold">{title}</h2>
      {children}
    </div>
  )
}

interface ChoicesProps {
  readonly config: TrainingConfig
  readonly onChoose: (changes: Partial<TrainingConfig>) => void
  readonly levels?: readonly TrainingLevel[]
}

/** The board, the player's colour, and who sits opposite. */
export function GameChoices({ config, onChoose, levels = trainingLevels }: ChoicesProps) {
  const texts = useTexts()
  const sides: readonly Choice<TrainingSide>[] = [
    { value: 'random', label: texts.random },
    { value: 'black', label: texts.black, icon: <Stone black /> },
    { value: 'white', label: texts.white, icon: <Stone black={false} /> },
  ]
  return (
    <>
      <Section title={texts.board}>
        <SegmentedControl
          label={texts.board}
          data-key="training.board_size"
          value={config.boardSize}
          onValueChange={(boardSize) => onChoose({ boardSize })}
          choices={trainingSizes.map((value) => ({ value, label: texts.boardSizeX(value) }))}
        />
      </Section>
      <Section title={texts.yourColor}>
        <SegmentedControl
          label={texts.yourColor}
          data-key="training.side"
          value={config.side}
          onValueChange={(side) => onChoose({ side })}
          choices={sides}
        />
      </Section>
      <Section title={texts.opponentLevel}>
        <FaceChoice
          label={texts.opponentLevel}
          data-key="training.level"
          value={config.level}
          onValueChange={(level) => onChoose({ level })}
          choices={levels.map((value) => ({
            value,
            label: texts[levelNames[value]],
            icon: <PlayerAvatar asset={opponentAt(value).asset} size={60} />,
          }))}
        />
      </Section>
    </>
  )
}

/** Each set of rules with the komi that comes with it. */
export function RulesChoice({ value, onChoose }: { value: GameRule; onChoose: (rules: GameRule) => void }) {
  const texts = useTexts()
  return (
    <SelectRow
      title={texts.rules}
      data-key="training.rules"
      value={value}
      onValueChange={onChoose}
      choices={gameRules.map((value) => ({
        value,
        label: `${texts[ruleNames[value]]} · ${defaultKomiFor(value).toFixed(1)}`,
      }))}
    />
  )
}
