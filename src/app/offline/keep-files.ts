import { Capacitor } from '@capacitor/core'

/** Keeps the app's own files on the device, so that it opens without a network. The phone app brings them along. */
export function keepAppFiles(): void {
  if (!import.meta.env.PROD || Capacitor.isNativePlatform()) return
  const { serviceWorker } = navigator
  // Browsers offer it on secure addresses only.
  if (!serviceWorker) return
  if (!serviceWorker.controller) keepFirstPictures(serviceWorker)
  serviceWorker.register('/offline.js').catch((error) => console.warn(`No files for later: ${error}`))
}

/** The very first pages are there before the worker. What they show is taken from the browser once more, to be kept. */
function keepFirstPictures(serviceWorker: ServiceWorkerContainer) {
  const pictures = new Set<string>()
  const observer = new PerformanceObserver((seen) => {
    for (const { name, initiatorType } of seen.getEntries() as PerformanceResourceTiming[]) {
      if (name.startsWith(`${location.origin}/assets/`) && initiatorType !== 'audio') pictures.add(name)
    }
  })
  observer.observe({ type: 'resource', buffered: true })
  const keep = async () => {
    observer.disconnect()
    // One after the other: somebody is using the app.
    for (const picture of pictures) await fetch(picture, { cache: 'force-cache' }).catch(() => {})
  }
  serviceWorker.addEventListener('controllerchange', keep, { once: true })
}
