import { type ComponentType, lazy } from 'react'
import type { DialogProps } from './dialog.tsx'
import type { MenuViewProps } from './menu.tsx'

interface ViewModule<Props> {
  readonly default: ComponentType<Props>
}

const loads: (() => Promise<unknown>)[] = []

/** Keeps a view's code out of the first load. Should it not come, the app goes on without it: browsers never ask again. */
export function loadedLater<Props>(load: () => Promise<ViewModule<Props>>) {
  loads.push(load)
  return lazy(() =>
    load().catch((error): ViewModule<Props> => {
      reportError(error)
      return { default: () => null }
    }),
  )
}

export const DialogView = loadedLater<DialogProps>(() => import('./dialog-view.tsx'))
export const SheetView = loadedLater<DialogProps>(() => import('./sheet-view.tsx'))
export const MenuView = loadedLater<MenuViewProps>(() => import('./menu-view.tsx'))

/** To be called before the first one opens: that may be the dialog that tells of a lost connection. */
export function loadOverlays() {
  return Promise.allSettled(loads.map((load) => load()))
}
