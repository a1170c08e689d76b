import { Capacitor } from '@capacitor/core'
import { Network } from '@capacitor/network'
import { provider } from '../container.ts'

export type ConnectivityKind = 'wifi' | 'ethernet' | 'mobile' | 'none'

export interface Connectivity {
  read(): Promise<ConnectivityKind>
  /** Listens to changes; returns what ends the listening. */
  listen(listener: (kind: ConnectivityKind) => void): () => void
}

/** Whether a large download may cost extra. */
export const isMetered = (kind: ConnectivityKind) => kind === 'mobile'

const kinds: Readonly<Record<string, ConnectivityKind>> = {
  wifi: 'wifi',
  ethernet: 'ethernet',
  cellular: 'mobile',
  none: 'none',
}

type Connection = EventTarget & { readonly type?: string }

const connection = () => (navigator as Navigator & { readonly connection?: Connection }).connection

/** Few browsers name the kind, iPhones' never: only one that says mobile counts as such. */
function readBrowser(): ConnectivityKind {
  if (!navigator.onLine) return 'none'
  return kinds[connection()?.type ?? ''] ?? 'wifi'
}

const browserConnectivity: Connectivity = {
  read: async () => readBrowser(),
  listen(listener) {
    const tell = () => listener(readBrowser())
    const sources: readonly (readonly [EventTarget | undefined, string])[] = [
      [window, 'online'],
      [window, 'offline'],
      [connection(), 'change'],
    ]
    for (const [source, event] of sources) source?.addEventListener(event, tell)
    return () => {
      for (const [source, event] of sources) source?.removeEventListener(event, tell)
    }
  },
}

const nativeConnectivity: Connectivity = {
  read: async () => kinds[(await Network.getStatus()).connectionType] ?? 'mobile',
  listen(listener) {
    const handle = Network.addListener('networkStatusChange', (status) =>
      listener(kinds[status.connectionType] ?? 'mobile'),
    )
    return () => void handle.then((listening) => listening.remove())
  },
}

export const connectivityProvider = provider<Connectivity>(() =>
  Capacitor.isNativePlatform() ? nativeConnectivity : browserConnectivity,
)
