import { spawnSync } from 'node:child_process'
import { accessSync, constants } from 'node:fs'
import path from 'node:path'

const names = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome', 'microsoft-edge']
const install = ['apt-get', 'install', '-y', '--no-install-recommends', 'chromium']

/** @param {string} file */
function isProgram(file) {
  try {
    accessSync(file, constants.X_OK)
    return true
  } catch {
    return false
  }
}

/** The browser named by CHROMIUM_PATH, else the first one on the PATH. */
export function findBrowser() {
  const named = process.env.CHROMIUM_PATH
  if (named) return isProgram(named) ? named : undefined
  const folders = (process.env.PATH ?? '').split(path.delimiter)
  return names.flatMap((name) => folders.map((folder) => path.join(folder, name))).find(isProgram)
}

/** Finds a browser, or installs one where that is allowed. Without one it tells what to type. */
export function ensureBrowser() {
  const found = findBrowser()
  if (found) return found
  if (process.platform === 'linux' && process.getuid?.() === 0 && !process.env.CHROMIUM_PATH) {
    console.log('No browser found; installing Chromium.')
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
    spawnSync('apt-get', ['update'], { stdio: 'ignore', env })
    spawnSync('apt-get', install.slice(1), { stdio: ['ignore', 'ignore', 'inherit'], env })
  }
  return findBrowser()
}

export const howToInstallBrowser = `The journeys need Chromium. Install it ("sudo ${install.join(' ')}" on Debian), or name one in CHROMIUM_PATH.`
