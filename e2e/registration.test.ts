import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { chooseRank, journeyApp, keyed } from './app.ts'

const app = journeyApp({ emailCodeFirst: true })

/** The code in the newest mail to an address. */
async function mailedCode(email: string): Promise<string> {
  const answer = await fetch(`${app.origin}/dev/mails.json`)
  const mails = (await answer.json()) as readonly { to: string; text: string }[]
  const text = mails.find(({ to }) => to === email)?.text ?? ''
  return /\b\d{6}\b/.exec(text)?.[0] ?? ''
}

async function register(page: Page, email: string, password: string) {
  await keyed(page, 'login.register').tap()
  await keyed(page, 'register.email').fill(email)
  await keyed(page, 'register.password').fill(password)
  await keyed(page, 'register.displayName').fill('Mei')
  await keyed(page, 'register.sendCode').tap()
  await keyed(page, 'register.sendCode')
    .getByText(/^\d+s$/)
    .waitFor()
  await keyed(page, 'register.verificationCode').fill(await mailedCode(email))
  await keyed(page, 'register.legalConsent').tap()
  await keyed(page, 'register.submit').tap()
  await page.waitForURL('**/onboarding/rank*')
}

test('a new player registers, loses the password, and follows a link with another one', async () => {
  const page = await app.openDevice()
  const email = 'mei@example.org'
  await page.goto(app.origin)
  await register(page, email, 'secret-stones')
  await page.getByRole('button', { name: 'Sign out' }).tap()
  await keyed(page, 'login.submit').waitFor()
  await page.goto(`${app.origin}/rating/leaderboard`)

  await page.getByLabel('Email', { exact: true }).fill(email)
  await page.getByText('Forgot password?').tap()
  await keyed(page, 'forgot_password.submit').tap()
  await page.waitForURL('**/reset-password*')
  await keyed(page, 'reset_password.code').fill(await mailedCode(email))
  await keyed(page, 'reset_password.newPassword').fill('other-stones')
  await keyed(page, 'reset_password.confirmation').fill('other-stones')
  await page.keyboard.press('Enter')
  await keyed(page, 'reset_password.sign_in').tap()

  await page.getByLabel('Password', { exact: true }).fill('secret-stones')
  await keyed(page, 'login.submit').tap()
  await page.getByText('The email or password is not correct').waitFor()
  await page.getByLabel('Password', { exact: true }).fill('other-stones')
  await keyed(page, 'login.submit').tap()
  await chooseRank(page)
  await page.waitForURL('**/rating/leaderboard')
})

test('somebody who follows a link and registers on the way arrives where it leads', async () => {
  const page = await app.openDevice()
  await page.goto(`${app.origin}/rating/leaderboard`)
  await register(page, 'jun@example.org', 'secret-stones')
  expect(new URL(page.url()).searchParams.get('from')).toBe('/rating/leaderboard')
  await chooseRank(page)
  await page.waitForURL('**/rating/leaderboard')
})
