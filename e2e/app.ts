import { type Browser, type BrowserContextOptions, chromium, type Page } from 'playwright-core'
import { afterAll, beforeAll, onTestFinished } from 'vitest'
import type { Settings } from '../server/settings.ts'
import { testPlayer } from '../server/test-player.ts'
import { testServer } from '../server/testing/test-server.ts'
import { findBrowser } from '../tools/browser.mjs'

const phone = { viewport: { width: 412, height: 915 }, deviceScaleFactor: 2, hasTouch: true, isMobile: true }

/** Who works beside others builds the app into a folder of their own and names it in `APP_FOLDER`. */
export const built = process.env.APP_FOLDER ? { appFolder: process.env.APP_FOLDER } : {}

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
    async openDevice(options: BrowserContextOptions = {}): Promise<Page> {
      const context = await browser!.newContext({ locale: 'en-US', ...phone, ...options })
      // Many tests at once make a slow machine.
      context.setDefaultTimeout(25_000)
      const page = await context.newPage()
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

/** Finds what carries a key, on the page in front: one that is still leaving may have the same. */
export const keyed = (page: Page, key: string) => page.locator(`[data-key="${key}"]:visible:not(.page-frame[inert] *)`)

/** Fills in the sign-in page that stands. */
export async function signIn(page: Page, { email, password }: { email: string; password: string } = testPlayer) {
  // One that was left a moment ago may still be moving out.
  const front = page.locator('.page-frame:not([inert])')
  await front.getByLabel('Email', { exact: true }).fill(email)
  await front.getByLabel('Password', { exact: true }).fill(password)
  await keyed(page, 'login.submit').tap()
}

/** Looks around without an account. Who had to wait too long for it is told so, and asks again. */
export async function enterAsGuest(page: Page) {
  const enter = keyed(page, 'login.continue_as_guest')
  await enter.tap()
  const refused = page.getByText("Can't connect.").waitFor()
  void refused.then(() => enter.tap()).catch(() => {})
  await page.waitForURL('**/home')
}

/** New players are asked how strong they are: not at all yet. */
export async function chooseRank(page: Page) {
  await keyed(page, 'onboarding.rank.beginner').tap()
  await keyed(page, 'onboarding.rank.continue').tap()
  await keyed(page, 'onboarding.rank.confirm').tap()
}
