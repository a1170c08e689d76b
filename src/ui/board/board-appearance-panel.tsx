import type { ReactNode } from 'react'
import { hapticsProvider } from '#core/platform/haptics.ts'
import { ChoiceChips, RadioRows, SegmentedControl } from '../kit/fields/choice.tsx'
import { SwitchRow } from '../kit/fields/switch-row.tsx'
import { useService } from '../services.ts'
import { useTexts } from '../texts.ts'
import { type BoardAppearance, shopItems, useBoardAppearance } from './appearance.ts'
import { BoardThemePreview } from './board-theme-preview.tsx'
import { type BoardTheme, boardThemes, type StoneStyleName, stoneStyles } from './painting/style.ts'
import type { MovePlacementMode } from './touch/placement-gesture.ts'

type MatchBoardLayout = 'auto' | 'compact' | 'max'
type MatchMoveNumberMode = 'lastRed' | 'all' | 'lastNumber'

/** What the gold shop says about boards and stones. */
export interface BoardShop {
  /** Null until it is known: nothing is locked then. */
  readonly ownedItems: ReadonlySet<string> | null
  /** By item; what has no price cannot be bought now. */
  readonly prices: ReadonlyMap<string, number>
  /** Answers whether it is the player's now. */
  readonly buy: (itemId: string, name: string) => Promise<boolean>
}

interface BoardAppearancePanelProps {
  readonly layout: MatchBoardLayout
  readonly onLayoutChange: (layout: MatchBoardLayout) => void
  readonly moveNumberMode: MatchMoveNumberMode
  readonly onMoveNumberModeChange: (mode: MatchMoveNumberMode) => void
  readonly placementMode: MovePlacementMode
  readonly onPlacementModeChange: (mode: MovePlacementMode) => void
  readonly offsetLoupe?: boolean
  /** Absent: there is no such switch. */
  readonly onOffsetLoupeChange?: (on: boolean) => void
  /** Saves what is given; every board follows. */
  readonly onAppearanceChange: (change: Partial<BoardAppearance>) => void
  readonly shop: BoardShop
}

/** Some boards bring their stones along. */
const matchingStones: Readonly<Record<string, StoneStyleName>> = { inkJade: 'jade', galaxy: 'amber' }

/** How the board looks and takes moves, to change during a game. */
export function BoardAppearancePanel(props: BoardAppearancePanelProps) {
  const { shop, onAppearanceChange } = props
  const texts = useTexts()
  const haptics = useService(hapticsProvider)
  const appearance = useBoardAppearance()

  const themeNames: Record<BoardTheme, string> = {
    wood: texts.classic,
    paper: texts.paper,
    forest: texts.forest,
    midnight: texts.midnight,
    inkJade: texts.inkGold,
    galaxy: texts.galaxyAmber,
    cartoon: texts.cartoon,
    plain: texts.plain,
  }
  const stoneNames: Record<StoneStyleName, string> = {
    gradient: texts.classic,
    flat: texts.flat,
    shell: texts.shellJade,
    jade: texts.jadePearl,
    amber: texts.redAmberIvory,
  }

  const isLocked = (name: string) => name in shopItems && shop.ownedItems?.has(shopItems[name]!) === false
  const choiceOf = <Name extends string>(value: Name, name: string, icon: ReactNode) => {
    if (!isLocked(value)) return { value, label: name, icon }
    const price = shop.prices.get(shopItems[value]!)
    return price === undefined
      ? { value, label: `${name} · ${texts.appearanceLocked}`, icon, disabled: true }
      : { value, label: `${name} · ${price} ${texts.coins}`, icon }
  }
  const choose = async (value: string, name: string, change: Partial<BoardAppearance>) => {
    if (isLocked(value) && !(await shop.buy(shopItems[value]!, name))) return
    haptics.play('selection')
    onAppearanceChange(change)
  }
  /** The chosen one can be tapped again, and says so like the others. */
  const pick = <T extends string>(value: T, onPick: (value: T) => void) => ({
    value,
    onValueChange: onPick,
    onKeep: () => onPick(value),
  })
  const click =
    <T,>(onChange: (value: T) => void) =>
    (value: T) => {
      haptics.play('selection')
      onChange(value)
    }
  const chooseTheme = (theme: BoardTheme) => {
    const stones = matchingStones[theme]
    void choose(theme, themeNames[theme], {
      boardTexture: theme,
      ...(stones && !isLocked(stones) ? { stoneStyle: stones } : {}),
    })
  }

  return (
    <div data-key="match.board_settings.scroll" className="flex flex-col gap-4 px-5 pt-2 pb-6">
      <Rows>
        <SwitchRow
          title={texts.coordinates}
          checked={appearance.showCoordinates}
          onCheckedChange={(showCoordinates) => onAppearanceChange({ showCoordinates })}
        />
      </Rows>
      <Section title={texts.boardLayout}>
        <SegmentedControl
          label={texts.boardLayout}
          {...pick(props.layout, click(props.onLayoutChange))}
          choices={[
            { value: 'auto', label: texts.auto },
            { value: 'compact', label: texts.compact },
            { value: 'max', label: texts.maximum },
          ]}
        />
      </Section>
      <Section title={texts.moveDisplay}>
        <ChoiceChips
          label={texts.moveDisplay}
          {...pick(props.moveNumberMode, click(props.onMoveNumberModeChange))}
          choices={[
            { value: 'lastRed', label: texts.lastMoveMarker },
            { value: 'all', label: texts.allMoveNumbers },
            { value: 'lastNumber', label: texts.lastMoveNumber },
          ]}
        />
      </Section>
      <Section title={texts.movePlacement}>
        <Rows>
          <RadioRows
            label={texts.movePlacement}
            {...pick(props.placementMode, click(props.onPlacementModeChange))}
            choices={[
              { value: 'doubleTap', label: texts.doubleTap, subtitle: texts.selectAPointThenQuicklyTap },
              { value: 'swipe', label: texts.swipe, subtitle: texts.selectAPointSwipeDownTo },
              { value: 'confirm', label: texts.placeByConfirm, subtitle: texts.selectAPointThenUseThe },
            ]}
          />
        </Rows>
      </Section>
      {props.onOffsetLoupeChange && (
        <Rows>
          <SwitchRow
            title={texts.offsetLoupe}
            subtitle={texts.popUpAnOffsetLoupeWith}
            checked={props.offsetLoupe ?? false}
            onCheckedChange={props.onOffsetLoupeChange}
          />
        </Rows>
      )}
      <Section title={texts.themeBoard}>
        <ChoiceChips
          label={texts.themeBoard}
          {...pick(appearance.boardTexture, (theme) => chooseTheme(theme as BoardTheme))}
          choices={boardThemes.map((theme) =>
            choiceOf<string>(theme, themeNames[theme], <BoardThemePreview theme={theme} side={28} />),
          )}
        />
      </Section>
      <Section title={texts.stones}>
        <ChoiceChips
          label={texts.stones}
          {...pick(
            appearance.stoneStyle,
            (stoneStyle) => void choose(stoneStyle, stoneNames[stoneStyle as StoneStyleName], { stoneStyle }),
          )}
          choices={stoneStyles.map((name) =>
            choiceOf<string>(name, stoneNames[name], <BoardThemePreview stoneStyle={name} side={32} />),
          )}
        />
      </Section>
    </div>
  )
}

function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="flex flex-col gap-2 border-line border-t pt-4">
      <h3 className="font-semibold">{title}</h3>
      {children}
    </section>
  )
}

/** Rows bring their own margin; here their texts stand under the titles. */
function Rows({ children }: { children: ReactNode }) {
  return <div className="-mx-4">{children}</div>
}
