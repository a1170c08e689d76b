import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import type { Plugin } from 'vite'

/**
 * Of the pictures and letters under their own names, those that the first view shows, and two that say something on pages
 * without a network. The others come as they are seen.
 */
const firstSeen = [
  'assets/icon/app_icon.svg',
  'assets/icon/coin.svg',
  'assets/icon/streak_protection.webp',
  ...readdirSync('public/assets/type').map((name) => `assets/type/${name}`),
]

/** Builds the worker that keeps the app's files on the device, and tells it which those are. */
export function offlineFiles(): Plugin {
  return {
    name: 'offline-files',
    apply: 'build',
    buildStart() {
      this.emitFile({ type: 'chunk', id: 'src/app/offline/worker.ts', fileName: 'offline.js' })
    },
    generateBundle: {
      // Files of styles alone have lost their scripts by then.
      order: 'post',
      handler(_, bundle) {
        const worker = bundle['offline.js']
        if (worker?.type !== 'chunk') throw new Error('The worker for the offline files was not built')
        const files = Object.keys(bundle)
          .filter((name) => name.startsWith('static/') && !name.endsWith('.map'))
          .concat(firstSeen)
          .sort()
          .map((name) => `/${name}`)
        const version = createHash('sha256')
          .update(files.join())
          .update(readFileSync('public/look.js'))
          .digest('hex')
          .slice(0, 12)
        worker.code = worker.code
          .replaceAll('__APP_FILES__', JSON.stringify(files))
          .replaceAll('__APP_VERSION__', JSON.stringify(version))
      },
    },
  }
}
