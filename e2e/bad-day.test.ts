import { expect, test } from 'vitest'
import { testPlayer } from '../server/test-player.ts'
import { builtFileOf, journeyApp, keyed, loseNetwork, signIn } from './app.ts'

const app = journeyApp()

test('the app opens without a network, and its windows follow each other', async () => {
  const page = await app.openDevice()
  await page.goto(app.origin)
  await signIn(page)
  await page.waitForURL('**/home')

  // Going back closes what lies on top first.
  await keyed(page, 'tab.more').tap()
  await keyed(page, 'settings.language').tap()
  const sheet = page.getByRole('dialog')
  await sheet.waitFor()
  await page.goBack()
  await sheet.waitFor({ state: 'hidden' })
  expect(new URL(page.url()).pathname).toBe('/more')

  await loseNetwork(page)
  await page.reload()
  await page.getByText(testPlayer.email).waitFor()
  // A language that was never used is on the device as well.
  await keyed(page, 'settings.language').tap()
  await page.getByText('한국어').tap()
  await page.locator('html[lang=ko]').waitFor({ state: 'attached' })

  await page.context().setOffline(false)
  const other = await page.context().newPage()
  await other.goto(`${app.origin}/more`)
  await keyed(other, 'more.logout').tap()
  await other.getByRole('dialog').locator('button').last().tap()
  await other.waitForURL('**/login**')
  await page.waitForURL('**/login**')
})

test('a choice whose code did not come says so, and comes with the next tap', async () => {
  const page = await app.openDevice({ serviceWorkers: 'block' })
  let isLost = true
  await page.route(`**/static/${builtFileOf('sheet-view.tsx')}*`, (route) =>
    isLost ? route.abort() : route.fallback(),
  )
  await page.goto(app.origin)
  await signIn(page)
  await keyed(page, 'tab.more').tap()
  await keyed(page, 'settings.language').tap()
  await keyed(page, 'snack_bar').getByRole('button').waitFor()
  isLost = false
  await keyed(page, 'settings.language').tap()
  await page.getByRole('dialog').getByText('한국어').waitFor()
})

test('a page that was open while the browser deleted its data knows nobody when it is looked at again', async () => {
  const page = await app.openDevice()
  await page.goto(app.origin)
  await signIn(page)
  await keyed(page, 'tab.more').tap()
  await page.getByText(testPlayer.email).waitFor()

  const browser = await page.context().newCDPSession(page)
  await browser.send('Storage.clearDataForOrigin', { origin: app.origin, storageTypes: 'all' })
  // Pages are always in sight here, also behind another one.
  const turn = (visibilityState: string) =>
    page.evaluate((value) => {
      Object.defineProperty(document, 'visibilityState', { value, configurable: true })
      document.dispatchEvent(new Event('visibilitychange'))
    }, visibilityState)
  await expect
    .poll(async () => {
      await turn('hidden')
      await turn('visible')
      return keyed(page, 'login.submit').isVisible()
    })
    .toBe(true)
})
