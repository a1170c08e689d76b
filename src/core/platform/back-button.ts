import { App } from '@capacitor/app'
import { Capacitor } from '@capacitor/core'
import { provider } from '../container.ts'

/** The phone's own back button or gesture. In a browser the history answers it already. */
export interface BackButton {
  listen(handler: () => void): () => void
  leaveApp(): void
}

const shellBackButton: BackButton = {
  listen(handler) {
    const listening = App.addListener('backButton', handler)
    return () => void listening.then((listener) => listener.remove())
  },
  leaveApp: () => void App.exitApp().catch(() => {}),
}

const noBackButton: BackButton = { listen: () => () => {}, leaveApp: () => {} }

export const backButtonProvider = provider(() => (Capacitor.isNativePlatform() ? shellBackButton : noBackButton))
