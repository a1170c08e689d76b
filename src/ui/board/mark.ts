import type { BoardPoint } from '#core/go/stone.ts'

export type BoardMarkupType = 'circle' | 'cross' | 'label' | 'ring' | 'square' | 'triangle'

export interface BoardMark extends BoardPoint {
  readonly type: BoardMarkupType
  readonly label?: string
  readonly color?: string
}
