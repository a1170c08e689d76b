import { Capacitor } from '@capacitor/core'

/** Keeps the app's own files on the device, so that it opens without a network. The phone app brings them along. */
export function keepAppFiles(): void {
  if (!import.meta.env.PROD || Capacitor.isNativePlatform()) return
  // Browsers offer it on secure addresses only.
  navigator.serviceWorker?.register('/offline.js').catch((error) => console.warn(`No files for later: ${error}`))
}
