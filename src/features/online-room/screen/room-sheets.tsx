import { Clock, Grid3x3, Scale, ScrollText, Trophy } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { ruleNames } from '#core/l10n/rule-names.ts'
import { useBoardShop } from '#features/gold/themes/board-shop.tsx'
import { boardAppearanceProvider } from '#features/settings/board-appearance.ts'
import { onlineGamePreferencesProvider } from '#features/settings/online-game-preferences.ts'
import { BoardAppearancePanel } from '#ui/board/board-appearance-panel.tsx'
import { ListRow } from '#ui/kit/list.tsx'
import { Sheet } from '#ui/kit/overlay/dialog.tsx'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import type { PlacingChoice } from '../controller/placing-choice.ts'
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

/** How the board looks and takes moves; every choice holds for the next games as well. */
export const BoardSettingsSheet = observer(function BoardSettingsSheet({
  room,
  placing,
  open,
  onClose,
}: RoomSheetProps & { placing: PlacingChoice }) {
  const texts = useTexts()
  const preferences = useService(onlineGamePreferencesProvider)
  const appearance = useService(boardAppearanceProvider)
  const [shop, purchase] = useBoardShop()
  const { placement } = room
  return (
    <Sheet resizes open={open} onClose={onClose} title={texts.boardSettings} data-key="online.board_settings">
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
        onPlacementModeChange={(mode) => {
          placing.choose(mode)
          onClose()
        }}
        offsetLoupe={preferences.moveOffsetLoupe}
        {...(placement.mode !== 'confirm' && { onOffsetLoupeChange: preferences.setMoveOffsetLoupe })}
        onAppearanceChange={appearance.updateBoardAppearance}
        shop={shop}
      />
      {purchase}
    </Sheet>
  )
})
