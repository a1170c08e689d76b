import type { DialogProps } from './dialog.tsx'
import type { HintViewProps } from './hint.tsx'
import { LateCode } from './late-view.tsx'
import type { MenuViewProps } from './menu.tsx'

export const dialogView = new LateCode<DialogProps>(() => import('./dialog-view.tsx'))
export const sheetView = new LateCode<DialogProps>(() => import('./sheet-view.tsx'))
export const menuView = new LateCode<MenuViewProps>(() => import('./menu-view.tsx'))
export const hintView = new LateCode<HintViewProps>(() => import('./hint-view.tsx'))
