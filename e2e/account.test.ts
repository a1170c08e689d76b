import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { ask } from '../server/testing/server.ts'
import { journeyApp, keyed, signIn } from './app.ts'
import { reach } from './ways.ts'

const app = journeyApp()

const email = 'haruka@kaloran.test'

/** Makes a new account on a device that signs out again. */
async function register(password: string) {
  const { home } = app.server
  const { data } = await ask(
    home,
    'mutation register($input: RegisterInput!) { register(input: $input) { accessToken } }',
    { input: { email, password } },
  )
  await ask(home, 'mutation logout { logout { ok } }', {}, { token: data.accessToken })
}

/** Draws a finger over a row, from its end towards its start. */
async function swipe(page: Page, row: ReturnType<typeof keyed>) {
  await row.tap({ trial: true })
  const { x, y, width, height } = (await row.boundingBox())!
  const touch = await page.context().newCDPSession(page)
  const at = (share: number) => [{ x: x + width * share, y: y + height / 2 }]
  await touch.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: at(0.7) })
  for (const share of [0.6, 0.4, 0.2, 0.1]) {
    await touch.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: at(share) })
    await page.waitForTimeout(20)
  }
  // The finger comes to rest: after a flick the browser takes the next tap for one that stops the page from gliding on.
  await page.waitForTimeout(100)
  await touch.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: at(0.1) })
  await touch.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
}

test('a new player starts, looks after the account on two devices, and leaves with everything deleted', async () => {
  await register('first-password')
  const phone = await app.openDevice()
  await phone.goto(`${app.origin}/settings/social`)
  await signIn(phone, { email, password: 'first-password' })

  await phone.waitForURL('**/onboarding/profile?from=%2Fsettings%2Fsocial')
  await keyed(phone, 'onboarding.profile.displayName').fill('   ')
  await phone.keyboard.press('Enter')
  await phone.getByText('Enter a display name with 1–24 characters').waitFor()
  await keyed(phone, 'onboarding.profile.displayName').fill('Haruka')
  await phone.keyboard.press('Enter')

  await phone.waitForURL('**/onboarding/rank?from=%2Fsettings%2Fsocial')
  await keyed(phone, 'onboarding.rank.known').tap()
  expect(await keyed(phone, 'onboarding.rank.continue').isDisabled()).toBe(true)
  await keyed(phone, 'onboarding.rank.selector').tap()
  await phone.getByText('18 kyu', { exact: true }).tap()
  await phone.getByText('Recommended board: 13×13').last().waitFor()
  await keyed(phone, 'onboarding.rank.continue').tap()
  await phone.getByText('You selected 18 kyu.').waitFor()
  await keyed(phone, 'onboarding.rank.confirm').tap()
  await phone.waitForURL(`${app.origin}/settings/social`)

  const tablet = await app.openDevice({ viewport: { width: 1180, height: 820 }, isMobile: false })
  await tablet.goto(app.origin)
  await signIn(tablet, { email, password: 'first-password' })
  await tablet.waitForURL('**/home')

  await reach(phone, '/settings/devices')
  const rows = phone.locator('[data-key^="login_devices.session."]')
  await rows.nth(1).waitFor()
  expect(await rows.count()).toBe(2)
  await swipe(phone, rows.nth(1))
  await keyed(phone, 'confirm.accept').tap()
  await expect.poll(() => rows.count()).toBe(1)

  await keyed(tablet, 'tab.more').tap()
  await tablet.waitForURL('**/login?reason=session-revoked')
  await tablet.getByText("This device's sign-in is no longer valid. Sign in again.").waitFor()

  await reach(phone, '/settings/change-password')
  await phone.getByLabel('Current password').fill('first-password')
  await phone.getByLabel('New password', { exact: true }).fill('second-password')
  await phone.getByLabel('Confirm new password').fill('second-password')
  await phone.keyboard.press('Enter')
  await phone.getByText('Password changed').waitFor()
  await phone.waitForURL('**/more')

  await reach(phone, '/settings/delete-account')
  await keyed(phone, 'account_delete.accept').tap()
  await keyed(phone, 'account_delete.password').fill('first-password')
  await keyed(phone, 'account_delete.submit').tap()
  await keyed(phone, 'account_delete.dialog_confirm').tap()
  await phone.getByText('That password is not correct. Try again.').waitFor()
  await keyed(phone, 'account_delete.password').fill('second-password')
  await keyed(phone, 'account_delete.submit').tap()
  await keyed(phone, 'account_delete.dialog_confirm').tap()
  await phone.getByText('Your account has been deleted.').waitFor()
  await phone.waitForURL(`${app.origin}/login`)

  await signIn(phone, { email, password: 'second-password' })
  await phone.getByText('The email or password is not correct').waitFor()
})
