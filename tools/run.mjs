// Does what `npm start`, `npm test` and the commands of the README promise, on a machine that has only Node.js.
import { spawn, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { ensureBrowser, howToInstallBrowser } from './browser.mjs'
import { ensurePolicyKey } from './policy-key.mjs'

process.chdir(path.join(import.meta.dirname, '..'))

const [task = 'start', ...rest] = process.argv.slice(2)
const tsx = ['--import', 'tsx']
const isWindows = process.platform === 'win32'
/** How a person ends it: by Ctrl+C, from outside, or with the terminal. */
const endings = /** @type {const} */ (['SIGINT', 'SIGTERM', 'SIGHUP'])

/** @param {string} file */
const bin = (file) => path.join('node_modules', '.bin', file)

const packagesStamp = 'node_modules/.installed'
/** Packages that may have come only in part: npm takes half of one for a whole one, and never mends it. */
const inDoubt = ''

/** The turn is a local socket, which ends with its process, however that ends. */
async function takeTurn() {
  // What one user has left behind no other can take away.
  const place = `${process.getuid?.()}:${process.cwd()}`
  const name = `kaloran-start-${createHash('sha256').update(place).digest('hex').slice(0, 16)}`
  const address = isWindows ? `\\\\.\\pipe\\${name}` : path.join(tmpdir(), `${name}.sock`)
  for (let waits = false; ; ) {
    const turn = createServer((socket) => socket.destroy())
    const fault = await new Promise((resolve) => turn.once('error', resolve).listen(address, () => resolve(undefined)))
    if (fault?.code !== 'EADDRINUSE') return turn
    let isTaken = false
    const other = connect(address, () => {
      isTaken = true
      if (!waits) console.log('Waiting for another start.')
      waits = true
    })
    // One that builds hangs up only when it is done.
    await new Promise((resolve) => other.on('error', () => {}).on('close', resolve))
    if (!isTaken) rmSync(address, { force: true })
    await pause(500)
  }
}

/**
 * Does what two starts at once would destroy for each other: the second waits, and finds it done.
 * @param {() => boolean} isDone @param {() => boolean | Promise<boolean>} work
 */
async function inTurn(isDone, work) {
  if (isDone()) return true
  const turn = await takeTurn()
  const done = isDone() || (await work())
  turn.close()
  return done
}

function installPackages() {
  const wanted = createHash('sha256').update(readFileSync('package-lock.json')).update(process.version).digest('hex')
  const readStamp = () => (existsSync(packagesStamp) ? readFileSync(packagesStamp, 'utf8') : undefined)
  const isDone = () => readStamp() === wanted && existsSync(bin('vite'))
  return inTurn(isDone, () => install(wanted, readStamp()))
}

/** @param {string} wanted @param {string | undefined} last */
async function install(wanted, last) {
  console.log('Installing packages. This takes a minute.')
  mkdirSync('node_modules', { recursive: true })
  writeFileSync(packagesStamp, inDoubt)
  if (last === inDoubt) {
    const packages = readdirSync('node_modules').filter((name) => name !== path.basename(packagesStamp))
    for (const name of packages)
      rmSync(path.join('node_modules', name), { recursive: true, force: true, maxRetries: 5 })
  }
  // "ci" would take away what a server at work here needs; in production npm leaves out what builds the app.
  const options = ['--no-save', '--include=dev', '--no-audit', '--no-fund', '--loglevel=warn']
  const npm = spawn('npm', ['install', ...options], { stdio: ['inherit', 'inherit', 'pipe'], shell: isWindows })
  let said = ''
  npm.stderr.setEncoding('utf8').on('data', (text) => {
    said += text
  })
  // Else it would go on for seconds after Ctrl+C, beside the next one.
  const stop = () => npm.kill('SIGKILL')
  for (const signal of endings) process.on(signal, stop)
  const code = await new Promise((resolve) => npm.on('error', resolve).on('close', resolve))
  for (const signal of endings) process.off(signal, stop)
  if (code === null || npm.killed) process.exit(1)
  const isFull = /ENOSPC|EDQUOT/.test(said)
  if (code === 0 && !isFull) {
    writeFileSync(packagesStamp, wanted)
    return true
  }
  if (isFull) console.error('The disk is full. Make room and start again.')
  else console.error(code instanceof Error ? code.message : said.replace(/^npm warn.*\n/gim, ''))
  // It may only warn of files that have no room, leave them empty, and call that a success.
  if (code === 0) process.exit(1)
  // Where it fails by itself, it puts back what was there.
  if (last === undefined) rmSync(packagesStamp)
  else writeFileSync(packagesStamp, last)
  process.exit(1)
}

/** @param {string} command @param {string[]} args */
function run(command, args, env = {}) {
  const options = /** @type {const} */ ({ stdio: 'inherit', shell: isWindows })
  const { status, error } = spawnSync(command, args, { ...options, env: { ...process.env, ...env } })
  if (error) console.error(error.message)
  return status === 0
}

/** What the built app is made of; the same sources with the same settings are not built twice. */
function sourcesStamp() {
  const settings = Object.entries(process.env).filter(([name]) => name.startsWith('VITE_'))
  const hash = createHash('sha256').update(JSON.stringify(settings.sort()))
  const folders = ['src', 'engine', 'public', 'content/problems']
  const tools = ['announced-files', 'first-texts', 'offline-files', 'problem-counts'].map((name) => `tools/${name}.ts`)
  const files = folders.flatMap((folder) =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((file) => path.join(folder, file)),
  )
  for (const file of [...files, 'index.html', 'vite.config.ts', ...tools, 'package-lock.json'].sort()) {
    const { mtimeMs, size } = statSync(file)
    hash.update(`${file}:${mtimeMs}:${size}\n`)
  }
  return hash.digest('hex')
}

/** The new app takes the old one's place once it is complete; servers find the files of both. */
function build() {
  const stamp = 'dist/.sources'
  const now = sourcesStamp()
  const isDone = () => existsSync(stamp) && readFileSync(stamp, 'utf8') === now
  return inTurn(isDone, () => {
    // A tool of which an empty file came does nothing, and calls that a success.
    if (!run(bin('vite'), ['build', '--logLevel', 'warn', '--outDir', 'dist-new']) || !existsSync('dist-new')) {
      console.error(
        'The app could not be built. If files in node_modules are missing or empty, delete it and start again.',
      )
      return false
    }
    rmSync('dist-old', { recursive: true, force: true })
    if (existsSync('dist')) renameSync('dist', 'dist-old')
    renameSync('dist-new', 'dist')
    writeFileSync(stamp, now)
    return true
  })
}

/** Runs until the person stops it, and hands the signal on. @param {string[]} args */
function stay(args, env = {}) {
  const child = spawn(process.execPath, args, { stdio: 'inherit', env: { ...process.env, ...env } })
  for (const signal of /** @type {const} */ (['SIGINT', 'SIGTERM'])) process.on(signal, () => child.kill(signal))
  // Without a code it was ended from outside: by the person, or for want of memory.
  child.on('exit', (code, signal) => process.exit(code ?? (signal === 'SIGINT' || signal === 'SIGTERM' ? 0 : 1)))
}

/** Every check; with names only the tests that have one of them in their path. @param {string[]} names */
async function test(names) {
  /** What passed and failed, by its name or by the file that tells it. @type {Map<string, { passed: number, failed: number }>} */
  const results = new Map()
  /** @param {string} name @param {boolean} passed */
  const count = (name, passed) => {
    results.set(name, { passed: Number(passed), failed: Number(!passed) })
    console.log(`${passed ? 'passed' : 'FAILED'}: ${name}`)
  }
  /** Answers with the files in which something failed. @param {string} name @param {string[]} options */
  const vitest = (name, options, env = {}) => {
    const report = `.cache/${name}.json`
    mkdirSync('.cache', { recursive: true })
    writeFileSync(report, '')
    const reporters = ['--reporter=default', '--reporter=json', `--outputFile.json=${report}`]
    const passed = run(bin('vitest'), ['run', ...options, ...reporters], env)
    const text = readFileSync(report, 'utf8')
    /** @type {{ name: string, status: string, assertionResults: { status: string }[] }[]} */
    const files = text ? JSON.parse(text).testResults : []
    for (const { name, status, assertionResults } of files) {
      const count = (/** @type {string} */ wanted) => assertionResults.filter(({ status }) => status === wanted).length
      results.set(name, { passed: count('passed'), failed: count('failed') || Number(status === 'failed') })
    }
    const failed = files.filter(({ status }) => status === 'failed').map(({ name }) => name)
    // It may also fail as a whole, or never come to its tests.
    results.set(name, { passed: 0, failed: Number(!passed && !failed.length) })
    return failed
  }
  const wanted = names.length ? ['--passWithNoTests', ...names] : []
  /** @param {string} name @param {string[]} options */
  const testPatiently = (name, options, env = {}) => {
    const failed = vitest(name, [...options, ...wanted], env)
    if (!failed.length) return
    console.log('Again, one by one: on a busy machine a test may miss what lasts for seconds only.')
    vitest(name, [...options, '--maxWorkers=1', ...failed], env)
  }
  if (!names.length) {
    count('format and lint', run(bin('biome'), ['check', '--error-on-warnings']))
    count('types', run(bin('tsc'), ['--noEmit']))
  }
  testPatiently('unit', [])
  if (!names.length || readdirSync('e2e').some((file) => names.some((name) => `e2e/${file}`.includes(name)))) {
    const isBuilt = await build()
    count('build', isBuilt)
    const browser = ensureBrowser()
    if (!browser) {
      count('journeys', false)
      console.log(howToInstallBrowser)
    } else if (isBuilt) testPatiently('journeys', ['--config', 'e2e/vitest.config.ts'], { CHROMIUM_PATH: browser })
  }
  const sum = (/** @type {'passed' | 'failed'} */ what) =>
    [...results.values()].reduce((total, result) => total + result[what], 0)
  console.log(`${sum('passed')} passed, ${sum('failed')} failed`)
  process.exit(sum('passed') && !sum('failed') ? 0 : 1)
}

await installPackages()
ensurePolicyKey()
if (task === 'start') {
  if (await build()) stay([...tsx, 'server/main.ts'])
  else process.exit(1)
} else if (task === 'dev') stay([...tsx, 'tools/dev.ts'])
else if (task === 'test') await test(rest)
else if (task === 'android' || task === 'ios') stay([...tsx, 'tools/shells/make.ts', task, ...rest])
else if (task === 'bench') {
  const browser = ensureBrowser()
  if (!browser) console.error(howToInstallBrowser)
  if (!(await build())) process.exit(1)
  stay([...tsx, 'tools/bench.ts', ...rest], browser ? { CHROMIUM_PATH: browser } : {})
} else if (task === 'webkit') {
  const walk = ['-a', bin('vitest'), 'run', '--config', 'e2e/webkit/vitest.config.ts', ...rest]
  process.exit((await build()) && run('xvfb-run', walk) ? 0 : 1)
} else {
  console.error(`Unknown task: ${task}`)
  process.exit(2)
}
