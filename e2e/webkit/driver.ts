import { type ChildProcess, execFileSync, spawn } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { pause } from '#core/alarm.ts'
import { parsePointLabel } from '#core/go/notation.ts'
import { boardGeometry, placeOf } from '#ui/board/shape/geometry.ts'
import { freePort } from '../../server/testing/postgres.ts'

const libraries = '/usr/lib'
const patience = 30_000
/** How the protocol names an element. */
const elementKey = 'element-6066-11e4-a52e-4f735466cecf'

/** The window that WebKitGTK brings along to be driven. */
function findWindow(): string {
  for (const machine of readdirSync(libraries)) {
    for (const version of ['webkitgtk-6.0', 'webkit2gtk-4.1', 'webkit2gtk-4.0']) {
      const file = `${libraries}/${machine}/${version}/MiniBrowser`
      if (existsSync(file)) return file
    }
  }
  throw new Error('WebKit is missing: apt-get install webkit2gtk-driver xvfb')
}

/** Its buttons would keep the window wider than a phone. */
const smallButtons = '* { min-width: 0; padding: 0; font-size: 1px }'

export type WebKitPage = Awaited<ReturnType<typeof openWebKit>>

/** WebKit at a phone's size, driven by the standard protocol for browsers. Each has its own storage. */
export async function openWebKit(width = 412, height = 915) {
  const driverPort = await freePort()
  const binary = findWindow()
  execFileSync('which', ['WebKitWebDriver'])
  const settings = mkdtempSync(path.join(tmpdir(), 'webkit-'))
  mkdirSync(path.join(settings, 'gtk-3.0'))
  writeFileSync(path.join(settings, 'gtk-3.0/gtk.css'), smallButtons)
  const env = { ...process.env, XDG_CONFIG_HOME: settings }
  const driver: ChildProcess = spawn('WebKitWebDriver', [`--port=${driverPort}`], { stdio: 'ignore', env })
  const base = `http://127.0.0.1:${driverPort}/session`

  async function send<T>(method: string, path: string, body?: object): Promise<T> {
    const response = await fetch(base + path, { method, ...(body && { body: JSON.stringify(body) }) })
    const { value } = (await response.json()) as { value: T & { error?: string; message?: string } }
    if (!response.ok) throw new Error(`${path}: ${value.error} ${value.message}`)
    return value
  }
  const options = { binary, args: ['--automation'] }
  const capabilities = { alwaysMatch: { 'webkitgtk:browserOptions': options } }
  let session: { sessionId: string } | undefined
  for (let attempt = 0; !session; attempt++) {
    session = await send<{ sessionId: string }>('POST', '', { capabilities }).catch((error) => {
      if (attempt > 20) throw error
      return pause(250).then(() => undefined)
    })
  }
  const here = `/${session.sessionId}`
  await send('POST', `${here}/window/rect`, { width, height }).catch(() => {})

  const run = <T>(script: string, ...args: unknown[]) => send<T>('POST', `${here}/execute/sync`, { script, args })

  /** Waits for what the script answers: an element, or anything else that is true. */
  async function wait<T>(what: string, script: string, ...args: unknown[]): Promise<T> {
    const end = Date.now() + patience
    for (;;) {
      const found = await run<T>(script, ...args).catch(() => undefined)
      if (found) return found
      if (Date.now() > end) throw new Error(`WebKit never showed ${what}`)
      await pause(100)
    }
  }
  const keyed = (key: string) =>
    wait<Record<string, string>>(
      key,
      `return [...document.querySelectorAll('[data-key="' + arguments[0] + '"]')].find((element) =>
         element.getClientRects().length && !element.closest('[inert]') && !element.disabled &&
         !document.querySelector('.launch')?.getClientRects().length)`,
      key,
    )

  /** A sheet or a page may still be on its way to its place, and takes no taps yet. */
  const stand = (element: object) =>
    wait(
      'it in its place',
      `return !document.getAnimations().some(({ playState, effect }) => playState === 'running' &&
         effect.getComputedTiming().endTime !== Infinity && effect.target?.contains(arguments[0]))`,
      element,
    )

  async function click(x: number, y: number, times = 1) {
    const once = [
      { type: 'pointerDown', button: 0 },
      { type: 'pause', duration: 30 },
      { type: 'pointerUp', button: 0 },
      { type: 'pause', duration: 100 },
    ]
    const actions = [
      { type: 'pointerMove', duration: 0, x: Math.round(x), y: Math.round(y) },
      ...Array(times).fill(once).flat(),
      // What is tapped next may lie in the same place.
      { type: 'pause', duration: 300 },
    ]
    await send('POST', `${here}/actions`, { actions: [{ type: 'pointer', id: 'finger', actions }] })
  }
  const boxOf = (element: object) =>
    run<{ x: number; y: number; width: number; height: number }>(
      'return arguments[0].getBoundingClientRect().toJSON()',
      element,
    )

  return {
    run,
    goto: (url: string) => send('POST', `${here}/url`, { url }),
    address: () => send<string>('GET', `${here}/url`),
    async tap(key: string, times = 1) {
      const element = await keyed(key)
      await stand(element)
      const { x, y, width: w, height: h } = await boxOf(element)
      await click(x + w / 2, y + h / 2, times)
    },
    async tapBoard(key: string, label: string, size: number, margin?: number) {
      const { column, row } = parsePointLabel(size, label)!
      const board = await keyed(key)
      await stand(board)
      const { x, y, width: side } = await boxOf(board)
      const whole = { top: 0, left: 0, bottom: size - 1, right: size - 1 }
      const place = placeOf(boardGeometry(side, size, whole, 0, margin), column, row)
      await click(x + place.x, y + place.y)
    },
    /** Fills in the field that stands under these words. */
    async type(label: string, text: string) {
      const element = await wait<Record<string, string>>(
        `the field "${label}"`,
        `return [...document.querySelectorAll('input')].find((field) =>
           field.labels?.[0]?.innerText.trim() === arguments[0] && !field.closest('[inert]'))`,
        label,
      )
      await send('POST', `${here}/element/${element[elementKey]}/value`, { text })
    },
    see: (text: string) =>
      wait(
        `"${text}"`,
        `return [...document.querySelectorAll('.page-frame:not([inert]), [role=dialog], [data-key=snack_bar]')]
           .some((part) => part.innerText.includes(arguments[0]))`,
        text,
      ),
    wait,
    screenshot: async () => Buffer.from(await send<string>('GET', `${here}/screenshot`), 'base64'),
    async close() {
      await send('DELETE', here).catch(() => {})
      driver.kill()
      rmSync(settings, { recursive: true, force: true })
    },
  }
}
