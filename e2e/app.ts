import { readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { type Browser, type BrowserContextOptions, chromium, type Locator, type Page } from 'playwright-core'
import { afterAll, beforeAll, onTestFinished } from 'vitest'
import { businessTimeZone } from '../server/business-day/business-day.ts'
import type { Settings } from '../server/settings.ts'
import { testPlayer } from '../server/test-player.ts'
import { testServer } from '../server/testing/test-server.ts'
import { findBrowser } from '../tools/browser.mjs'

const phone = {
  viewport: { width: 412, height: 915 },
  deviceScaleFactor: 2,
  hasTouch: true,
  isMobile: true,
  // Where the days of players and those of the server are the same.
  timezoneId: businessTimeZone,
}

/** Who works beside others builds the app into a folder of their own and names it in `APP_FOLDER`. */
export const built = process.env.APP_FOLDER ? { appFolder: process.env.APP_FOLDER } : {}

/** The script that holds a source file. Their names tell nothing. */
export function builtFileOf(source: string): string {
  const folder = path.join(process.env.APP_FOLDER ?? 'dist', 'static')
  const map = readdirSync(folder).find(
    (file) => file.endsWith('.map') && readFileSync(path.join(folder, file), 'utf8').includes(`/${source}"`),
  )
  if (!map) throw new Error(`${source} was not built`)
  return map.replace(/\.map$/, '')
}

/** The built app with a server of its own and a browser, for all journeys of one file. */
export function journeyApp(settings: Partial<Settings> = {}) {
  const server = testServer({ ...built, ...settings })
  let browser: Browser | undefined

  beforeAll(async () => {
    browser = await chromium.launch({ executablePath: findBrowser() })
  })
  afterAll(() => browser?.close())

  return {
    server,
    get origin() {
      return `http://localhost:${server.home.port}`
    },
    /** A device that has never seen the app. Anything the page itself complains of fails the journey. */
    async openDevice({ seesLaunch, ...options }: DeviceOptions = {}): Promise<Page> {
      const context = await browser!.newContext({ locale: 'en-US', ...phone, ...options })
      if (!seesLaunch) await context.addInitScript(hideLaunch)
      // Many tests at once make a slow machine.
      context.setDefaultTimeout(25_000)
      await context.addInitScript(restPlaces)
      const page = lookInFront(await context.newPage())
      const complaints: string[] = []
      const said: string[] = []
      page.on('console', (message) => said.push(`${message.type()}: ${message.text()}`))
      page.on('pageerror', (error) => complaints.push(error.stack ?? error.message))
      onTestFinished(async ({ task }) => {
        if (task.result?.state === 'fail') {
          console.log(`${task.name}: the page said\n${said.join('\n')}`)
          await page.screenshot({ path: `test-results/${task.name.replace(/\W+/g, '-')}.png` }).catch(() => {})
        }
        await context.close()
        if (complaints.length) throw new Error(`The page complained:\n${complaints.join('\n')}`)
      })
      return page
    },
  }
}

interface DeviceOptions extends BrowserContextOptions {
  /** The app starts as for people: its picture lies over the first page for two seconds, each time. */
  readonly seesLaunch?: boolean
}

function hideLaunch() {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync('.launch { display: none }')
  document.adoptedStyleSheets.push(sheet)
}

/** For something else in the same place a journey waits until a second tap counts, as people do who look first. */
function restPlaces() {
  const rest = ({ target, clientX, clientY }: MouseEvent) => {
    if ((target as Element).closest('[role="application"]')) return
    const place = document.documentElement.appendChild(document.createElement('i'))
    place.className = 'just-tapped'
    place.style.cssText = `position: fixed; inset: ${clientY - 24}px auto auto ${clientX - 24}px; padding: 24px; z-index: 99`
    setTimeout(() => place.remove(), 400)
  }
  addEventListener('click', rest, true)
}

/** What a finger can reach: neither on a page that lies under another one nor on one that is still moving out. */
const inFront = ':not(.page-frame[inert] *)'

/** Lets the page find texts, labels and roles in front only: a page that moves out may hold the same. */
function lookInFront(page: Page): Page {
  const reachable = page.locator(inFront)
  const { getByLabel, getByRole, getByText } = page
  return Object.assign(page, {
    getByLabel: (...what: Parameters<typeof getByLabel>) => getByLabel.apply(page, what).and(reachable),
    getByRole: (...what: Parameters<typeof getByRole>) => getByRole.apply(page, what).and(reachable),
    getByText: (...what: Parameters<typeof getByText>) => getByText.apply(page, what).and(reachable),
  })
}

/** Finds what carries a key. */
export const keyed = (page: Page, key: string) => page.locator(`[data-key="${key}"]:visible${inFront}`)

/** Two quick taps. The second one is none on what comes under the finger: nobody has read it yet. */
export async function tapTwice(element: Locator) {
  const page = element.page()
  await element.tap({ trial: true })
  const { x, y, width, height } = (await element.boundingBox())!
  const browser = await page.context().newCDPSession(page)
  // They tell their own time: a busy machine would make a slow tap of the second.
  const first = Date.now() / 1000
  for (const timestamp of [first, first + 0.15]) {
    await page.evaluate(() => document.querySelector('.just-tapped')?.remove())
    const touchPoints = [{ x: x + width / 2, y: y + height / 2 }]
    await browser.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints, timestamp })
    await browser.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [], timestamp: timestamp + 0.05 })
  }
  await page.waitForTimeout(250)
}

/** Takes the network away once the device holds the app's own files: nobody can use what never came. */
export async function loseNetwork(page: Page) {
  await page.evaluate(() => navigator.serviceWorker.ready.then(() => {}))
  await page.context().setOffline(true)
}

/** Fills in the sign-in page that stands. */
export async function signIn(page: Page, { email, password }: { email: string; password: string } = testPlayer) {
  await page.getByLabel('Email', { exact: true }).fill(email)
  await page.getByLabel('Password', { exact: true }).fill(password)
  await keyed(page, 'login.submit').tap()
}

/** Looks around without an account. */
export async function enterAsGuest(page: Page) {
  await keyed(page, 'login.continue_as_guest').tap()
  await page.waitForURL('**/home')
}

/** Makes an account, from the sign-in page that stands. */
export async function register(page: Page, name: string) {
  await keyed(page, 'login.register').tap()
  await keyed(page, 'register.email').fill(`${name.toLowerCase()}@example.org`)
  await keyed(page, 'register.password').fill('secret-stones')
  await keyed(page, 'register.displayName').fill(name)
  await keyed(page, 'register.legalConsent').tap()
  await keyed(page, 'register.submit').tap()
  await chooseRank(page)
}

/** New players are asked how strong they are: not at all yet. */
export async function chooseRank(page: Page) {
  await keyed(page, 'onboarding.rank.beginner').tap()
  await keyed(page, 'onboarding.rank.continue').tap()
  await keyed(page, 'onboarding.rank.confirm').tap()
}
