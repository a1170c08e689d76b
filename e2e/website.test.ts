import { expect, test } from 'vitest'
import { journeyApp, keyed, signIn } from './app.ts'
import { newAccount } from './games.ts'
import { pretendShell } from './shell.ts'

const website = {
  releaseId: 'r-70',
  versionName: '1.3.0',
  versionCode: 70,
  downloadUrl: 'https://get.example.org/downloads/android/releases/kaloran-70.apk',
  byteSize: 34_000_000,
}
const app = journeyApp({ housePlayers: false, releases: { WEBSITE: website } })

test('a phone that must update leads to the download page, signed in there after a question', async () => {
  const phone = await app.openDevice()
  await pretendShell(phone, {
    'net.kaloran.app/update': { getDistributionInfo: { channel: 'INTERNAL', versionCode: 65, versionName: '1.2.50' } },
  })
  await phone.goto(app.origin)
  await signIn(phone, await newAccount(app.server, 'Yuki'))
  await phone.waitForURL('**/home')
  await phone.route('**/graphql', (route) =>
    route.request().postData()?.includes('"operationName":"regionDiscovery"')
      ? route.fulfill({
          json: { errors: [{ message: 'Too old', extensions: { code: 'CLIENT_UPGRADE_REQUIRED', httpStatus: 426 } }] },
        })
      : route.fallback(),
  )
  await phone.reload()
  const asked = phone.context().waitForEvent('request', (request) => request.url().includes('/api/auth/app-handoff'))
  await keyed(phone, 'app_update.upgrade').tap()
  const address = (await asked).url()

  const browser = await app.openDevice({ locale: 'ja-JP' })
  await browser.goto(address)
  await browser.getByText('Yuki').waitFor()
  await keyed(browser, 'app_handoff.sign_in').tap()
  await browser.waitForURL('**/en/download')
  const offer = keyed(browser, 'download.WEBSITE')
  await offer.getByText('Version 1.3.0').waitFor()
  expect(await offer.getAttribute('href')).toBe(website.downloadUrl)
  await browser.goto(`${app.origin}/more`)
  await browser.getByText('Yuki').waitFor()
})

test('a code that is no longer good leads to the same page, signed out', async () => {
  const page = await app.openDevice()
  await page.goto(`${app.origin}/api/auth/app-handoff?token=sg-main.old&next=%2Fen%2Fdownload`)
  await page.waitForURL('**/en/download')
  await keyed(page, 'download.play_here').tap()
  await keyed(page, 'login.submit').waitFor()
})
