// Does what `npm start`, `npm test` and the commands of the README promise, on a machine that has only Node.js.
import { spawn, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { ensureBrowser, howToInstallBrowser } from './browser.mjs'
import { installPackages } from './packages.mjs'
import { ensurePolicyKey } from './policy-key.mjs'
import { inTurn } from './turn.mjs'

process.chdir(path.join(import.meta.dirname, '..'))

const [task = 'start', ...rest] = process.argv.slice(2)
const tsx = ['--import', 'tsx']
const isWindows = process.platform === 'win32'

/** @param {string} file */
const bin = (file) => path.join('node_modules', '.bin', file)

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
