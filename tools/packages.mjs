import { fork } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { inTurn } from './turn.mjs'

const stamp = 'node_modules/.installed'
/** Packages that may have come only in part: npm takes half of one for a whole one, and never mends it. */
const inDoubt = ''

/** How a person ends it: by Ctrl+C, from outside, or with the terminal. */
const endings = /** @type {const} */ (['SIGINT', 'SIGTERM', 'SIGHUP'])

/** Installs what the project needs, where that is not here yet, whole and for this version of Node.js. */
export function installPackages() {
  const wanted = createHash('sha256').update(readFileSync('package-lock.json')).update(process.version).digest('hex')
  const readStamp = () => (existsSync(stamp) ? readFileSync(stamp, 'utf8') : undefined)
  const isDone = () => readStamp() === wanted && existsSync('node_modules/.bin/vite')
  return inTurn(isDone, () => install(wanted, readStamp()))
}

/** @param {string} wanted @param {string | undefined} last */
async function install(wanted, last) {
  console.log('Installing packages. This takes a minute.')
  mkdirSync('node_modules', { recursive: true })
  writeFileSync(stamp, inDoubt)
  if (last === inDoubt) {
    const packages = readdirSync('node_modules').filter((name) => name !== path.basename(stamp))
    for (const name of packages)
      rmSync(path.join('node_modules', name), { recursive: true, force: true, maxRetries: 5 })
  }
  // "ci" would take away what a server at work here needs; in production npm leaves out what builds the app.
  const options = ['--no-save', '--include=dev', '--no-audit', '--no-fund', '--loglevel=warn']
  const npm = fork('tools/npm.mjs', ['install', ...options], { stdio: ['inherit', 'inherit', 'pipe', 'ipc'] })
  let said = ''
  npm.stderr?.setEncoding('utf8').on('data', (text) => {
    said += text
  })
  let isStopped = false
  const stop = () => {
    isStopped = true
    if (npm.connected) npm.disconnect()
  }
  for (const signal of endings) process.on(signal, stop)
  const code = await new Promise((resolve) => npm.on('error', resolve).on('close', resolve))
  for (const signal of endings) process.off(signal, stop)
  if (code === null || isStopped) process.exit(1)
  const isFull = /ENOSPC|EDQUOT/.test(said)
  if (code === 0 && !isFull) {
    writeFileSync(stamp, wanted)
    return true
  }
  if (isFull) console.error('The disk is full. Make room and start again.')
  else console.error(code instanceof Error ? code.message : said.replace(/^npm warn.*\n/gim, ''))
  // It may only warn of files that have no room, leave them empty, and call that a success.
  if (code === 0) process.exit(1)
  // Where it fails by itself, it puts back what was there.
  if (last === undefined) rmSync(stamp)
  else writeFileSync(stamp, last)
  process.exit(1)
}
