import { useState } from 'react'
import { BoardPosition } from '#core/go/board-position.ts'
import { opponentOf, type StoneColor } from '#core/go/stone.ts'
import { BoardView } from '#ui/board/board-view.tsx'

export default function BoardPage() {
  const [position] = useState(() => new BoardPosition(19))
  const [color, setColor] = useState<StoneColor>('black')
  return (
    <BoardView
      boardSize={19}
      stones={position.listPlacedStones()}
      onPointTap={(column, row) => position.tryPlayStone(column, row, color).captured && setColor(opponentOf(color))}
    />
  )
}
