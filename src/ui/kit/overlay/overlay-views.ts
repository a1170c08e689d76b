import type { DialogProps, SheetProps } from './dialog.tsx'
import type { HintViewProps } from './hint.tsx'
import { LateCode } from './late-view.tsx'
import type { MenuViewProps } from './menu.tsx'

export const dialogView = new LateCode<DialogProps>(() => import('./dialog-view.tsx'))
export const sheetView = new LateCode<SheetProps>(() => import('./sheet-view.tsx'))
export const menuView = new LateCode<MenuViewProps>(() => import('./menu-view.tsx'))
export const hintView = new LateCode<HintViewProps>(() => import('./hint-view.tsx'))
