import { expect, test } from 'vitest'
import { journeyApp, keyed } from './app.ts'
import { pretendShell } from './shell.ts'

const release = { releaseId: 's70', versionName: '1.3.0', versionCode: 70, releaseNotes: { en: 'Quieter stones' } }
const app = journeyApp({ housePlayers: false, leastBuild: 66, releases: { GOOGLE_PLAY: release } })

const phoneApp = (versionCode: number) => ({
  'net.kaloran.app/update': { getDistributionInfo: { channel: 'GOOGLE_PLAY', versionCode, versionName: '1.2.50' } },
  'net.kaloran.app/store_update': {
    getUpdateInfo: { updateAvailability: 'UPDATE_AVAILABLE', availableVersionCode: 70, flexibleAllowed: true },
    startFlexible: 'ACCEPTED',
    openStorePage: null,
  },
})

test('a build that the server no longer understands has to be updated', async () => {
  const page = await app.openDevice()
  await page.goto(app.origin)
  const question = keyed(page, 'app_update.upgrade_required')
  await question.getByText('Update to build 66 or newer').waitFor()
  await page.keyboard.press('Escape')
  await page.touchscreen.tap(10, 10)
  await question.waitFor()
  await Promise.all([page.waitForEvent('load'), keyed(page, 'app_update.upgrade').tap()])

  const phone = await app.openDevice()
  const { called } = await pretendShell(phone, phoneApp(65))
  await phone.goto(app.origin)
  await keyed(phone, 'app_update.store').getByText('Update required').waitFor()
  await keyed(phone, 'app_update.store_action').tap()
  await expect.poll(() => called).toContain('net.kaloran.app/store_update.openStorePage')
})

test('a newer release is offered, and put off for a day', async () => {
  const phone = await app.openDevice()
  await pretendShell(phone, phoneApp(66))
  await phone.goto(app.origin)
  await keyed(phone, 'app_update.store').getByText('Quieter stones').waitFor()
  await keyed(phone, 'app_update.later').tap()
  await keyed(phone, 'app_update.store').waitFor({ state: 'hidden' })
  const looked = phone.waitForResponse((answer) => /checkStoreAppUpdate/.test(answer.request().postData() ?? ''))
  await phone.reload()
  await (await looked).finished()
  await keyed(phone, 'login.submit').waitFor()
  expect(await keyed(phone, 'app_update.store').count()).toBe(0)
})
