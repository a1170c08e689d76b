import { Clock, Grid3x3, Scale, ScrollText, Trophy } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { ruleNames } from '#core/l10n/rule-names.ts'
import { boardAppearanceProvider } from '#features/settings/board-appearance.ts'
import { onlineGamePreferencesProvider } from '#features/settings/online-game-preferences.ts'
import { userSettingsServiceProvider } from '#features/settings/user-settings.ts'
import { BoardAppearancePanel } from '#ui/board/board-appearance-panel.tsx'
import type { MovePlacementMode } from '#ui/board/move-placement.ts'
import { ListRow } from '#ui/kit/list.tsx'
import { Sheet } from '#ui/kit/overlay/dialog.tsx'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import type { RoomController } from '../controller/room.ts'

interface RoomSheetProps {
  room: RoomController
  open: boolean
  onClose: () => void
}

/** What is being played, and for what. */
export const GameInfoSheet = observer(function GameInfoSheet({ room, open, onClose }: RoomSheetProps) {
  const texts = useTexts()
  const { session } = room
  if (!session) return null
  const { clock, boardSize, rules, komi } = session
  const time =
    clock &&
    texts.xMinXSecX(
      Math.round(clock.setting.mainMs / 60_000),
      Math.round(clock.periodLengthMs / 1000),
      clock.setting.periods,
    )
  return (
    <Sheet open={open} onClose={onClose} title={texts.gameInformation} data-key="online.game_info_sheet">
      <div className="divide-y divide-line">
        <ListRow icon={<Grid3x3 />} title={texts.board} value={texts.boardSizeX(boardSize)} />
        {rules && <ListRow icon={<ScrollText />} title={texts.rules} value={texts[ruleNames[rules]]} />}
        <ListRow icon={<Scale />} title={texts.komi} value={`${komi}`} />
        {time && <ListRow icon={<Clock />} title={texts.timeControl} value={time} />}
        <ListRow icon={<Trophy />} title={session.ratingEligible ? texts.thisGameIsRated : texts.thisGameIsUnrated} />
      </div>
    </Sheet>
  )
})

const placementWords: Readonly<Record<MovePlacementMode, string>> = {
  doubleTap: 'DOUBLE_TAP',
  swipe: 'SWIPE',
  confirm: 'CONFIRM',
}

const freeShop = { ownedItems: null, prices: new Map<string, number>(), buy() {} }

/** How the board looks and takes moves; every choice holds for the next games as well. */
export const BoardSettingsSheet = observer(function BoardSettingsSheet({ room, open, onClose }: RoomSheetProps) {
  const texts = useTexts()
  const preferences = useService(onlineGamePreferencesProvider)
  const appearance = useService(boardAppearanceProvider)
  const settings = useService(userSettingsServiceProvider)
  const { placement } = room
  const choosePlacement = (mode: MovePlacementMode) => {
    placement.setMode(mode)
    void preferences.setMovePlacementMode(mode)
    void settings.update({ onlineMovePlacementMode: placementWords[mode] }).catch(() => {})
    onClose()
  }
  return (
    <Sheet open={open} onClose={onClose} title={texts.boardSettings} data-key="online.board_settings">
      <BoardAppearancePanel
        layout={preferences.boardLayout}
        onLayoutChange={(layout) => {
          void preferences.setBoardLayout(layout)
          onClose()
        }}
        moveNumberMode={room.moveNumberMode}
        onMoveNumberModeChange={(mode) => {
          room.setMoveNumberMode(mode)
          onClose()
        }}
        placementMode={placement.mode ?? 'confirm'}
        onPlacementModeChange={choosePlacement}
        offsetLoupe={preferences.moveOffsetLoupe}
        {...(placement.mode !== 'confirm' && { onOffsetLoupeChange: preferences.setMoveOffsetLoupe })}
        onAppearanceChange={appearance.updateBoardAppearance}
        shop={freeShop}
      />
    </Sheet>
  )
})
