import { Grid3x3, ScrollText, Trophy } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { defaultKomiFor, type GameRule, gameRules, gameRulesWireName } from '#core/go/rules.ts'
import { ruleNames } from '#core/l10n/rule-names.ts'
import type { AppLocalizations, PlainTextId } from '#core/l10n/table.ts'
import { hapticsProvider } from '#core/platform/haptics.ts'
import { Button } from '#ui/kit/button.tsx'
import { AppCard } from '#ui/kit/card.tsx'
import { SelectRow } from '#ui/kit/fields/select-row.tsx'
import { TwoStones } from '#ui/kit/stones.tsx'
import { useService } from '#ui/services.ts'
import { useOwnTexts, useTexts } from '#ui/texts.ts'
import { playTexts } from '../texts.ts'
import { onlineBoardSizes, type PlayHub, type PlayLobbyEntry } from './play-hub.ts'

interface EntryTexts {
  readonly name: PlainTextId
  readonly start: PlainTextId
  readonly starting: PlainTextId
}

const entryTexts: Readonly<Record<PlayLobbyEntry, EntryTexts>> = {
  ranked: { name: 'rankedMatch', start: 'startMatching', starting: 'matching' },
  quick: { name: 'quickGame', start: 'playNow', starting: 'starting' },
  friend: { name: 'playWithFriends', start: 'createRoom', starting: 'starting' },
}

/** Time control, and whether the game counts. */
function termsOf(texts: AppLocalizations, rated: string, { entry, boardSize }: PlayHub): string {
  const time = boardSize === 19 ? texts.n10Min330SByo : texts.n5Min320SByo
  const isRated = entry === 'ranked' && boardSize === 19
  return `${time} · ${isRated ? rated : texts.unrated}`
}

/** What is to be played, and the button that begins it. */
export const SetupCard = observer(function SetupCard({ hub }: { hub: PlayHub }) {
  const texts = useTexts()
  const own = useOwnTexts(playTexts)
  const haptics = useService(hapticsProvider)
  const { entry, boardSize, rules, isLocked } = hub
  const { name, start, starting } = entryTexts[entry]
  // Small boards find an opponent in the same way, but the game doesn't count.
  const match = texts[boardSize === 19 ? 'rankedMatch' : 'onlinePlay']
  return (
    <section data-key="play.setup" className="flex flex-col gap-4">
      <AppCard className="divide-y divide-line">
        <SelectRow<PlayLobbyEntry>
          data-key="play.entry_selector"
          icon={<Trophy />}
          title={texts.gameType}
          shown={entry === 'ranked' ? match : texts[name]}
          value={entry}
          disabled={isLocked}
          onValueChange={hub.choose}
          choices={[
            {
              key: 'play.ranked',
              value: 'ranked',
              label: match,
              subtitle: (
                <>
                  {texts.sameRankFirstUpTo2}
                  <br />
                  {texts.only1919RankedAndMatch}
                </>
              ),
            },
            {
              key: 'play.quick',
              value: 'quick',
              label: texts.quickGame,
              subtitle: texts.startRightAwayAgainstAnAssigned,
            },
          ]}
        />
        <SelectRow
          data-key="play.board_selector"
          icon={<Grid3x3 />}
          title={texts.board}
          value={boardSize}
          disabled={isLocked}
          onValueChange={hub.setBoardSize}
          choices={onlineBoardSizes.map((size) => ({
            key: `play.board_${size}`,
            value: size,
            label: texts.boardSizeX(size),
          }))}
        />
        <SelectRow<GameRule>
          data-key="play.rules"
          icon={<ScrollText />}
          title={texts[ruleNames[rules]]}
          subtitle={termsOf(texts, own.rated, hub)}
          shown=""
          value={rules}
          disabled={isLocked}
          onValueChange={hub.setRules}
          choices={gameRules.map((rule) => ({
            key: `play.rule_${gameRulesWireName(rule)}`,
            value: rule,
            label: `${texts[ruleNames[rule]]} · ${texts.komiX(`${defaultKomiFor(rule)}`)}`,
          }))}
        />
      </AppCard>
      <Button
        wide
        size="large"
        data-key="play.start"
        busy={hub.starting.isRunning}
        disabled={isLocked || !hub.isOpen}
        icon={<TwoStones />}
        onClick={() => {
          haptics.play('selection')
          void hub.startSelected()
        }}
      >
        {texts[isLocked ? starting : start]}
      </Button>
    </section>
  )
})
