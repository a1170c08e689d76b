import { expect, test } from 'vitest'
import { testPlayer } from '../server/test-player.ts'
import { builtFileOf, enterAsGuest, journeyApp, keyed, signIn } from './app.ts'

const app = journeyApp()

test('a guest looks around, signs in, and finds everything again after a reload', async () => {
  const page = await app.openDevice({ seesLaunch: true })
  await page.goto(app.origin)
  await enterAsGuest(page)

  await keyed(page, 'tab.more').tap()
  await keyed(page, 'more.edit_profile').tap()
  await signIn(page)
  await page.waitForURL('**/home')

  for (const tab of ['play', 'puzzle-path', 'learn', 'more']) {
    await keyed(page, `tab.${tab}`).tap()
    await page.waitForURL(`**/${tab}`)
  }
  await page.getByText(testPlayer.email).waitFor()
  await page.getByText('Dark', { exact: true }).tap()
  await keyed(page, 'settings.language').tap()
  await page.getByText('日本語').tap()
  await keyed(page, 'tab.more').getByText('その他').waitFor()

  await keyed(page, 'more.settings').tap()
  await page.waitForURL('**/settings/preferences')
  await page.reload()
  await page.locator('[data-page="/settings/preferences"]').waitFor()
  expect(page.url()).toBe(`${app.origin}/settings/preferences`)
  expect(await page.locator('html').getAttribute('data-scheme')).toBe('dark')
  expect(await page.locator('html').getAttribute('lang')).toBe('ja')

  await page.goBack()
  await page.waitForURL('**/more')
  await page.getByText(testPlayer.email).waitFor()
})

test('a link to an inner page leads there after signing in', async () => {
  const page = await app.openDevice()
  await page.goto(`${app.origin}/rating/leaderboard`)
  await page.waitForURL('**/login?from=%2Frating%2Fleaderboard')
  await signIn(page)
  await page.waitForURL('**/rating/leaderboard')
})

test('somebody who loses the network is told, and goes on when it is back', async () => {
  const page = await app.openDevice()
  // Dialogs come last: by then everything that is always on is there.
  const dialogFile = `**/static/${builtFileOf('dialog-view.tsx')}`
  const lastFiles = page.waitForResponse(dialogFile)
  await page.goto(app.origin)
  await (await lastFiles).finished()
  await page.context().setOffline(true)
  await signIn(page)
  await page.getByText("Can't connect. Check your connection and try again.").waitFor()

  await page.context().setOffline(false)
  await keyed(page, 'login.submit').tap()
  await page.waitForURL('**/home')

  // What tells of a lost connection has to be there before.
  const dialogs = page.waitForResponse(dialogFile)
  await page.goto(`${app.origin}/settings/change-password`)
  const fields = page.locator('[type=password]')
  for (const [index, text] of [testPlayer.password, 'other-stones', 'other-stones'].entries()) {
    await fields.nth(index).fill(text)
  }
  await (await dialogs).finished()
  await page.context().setOffline(true)
  await page.keyboard.press('Enter')
  await page.getByRole('dialog').waitFor()
})
