import { expect, test } from 'vitest'
import { journeyApp, keyed } from './app.ts'
import { enter, newAccount } from './games.ts'

const app = journeyApp({ housePlayers: false })

test('what is set on one device holds on another', async () => {
  const player = await newAccount(app.server, 'Ann')
  const [phone, tablet] = [await app.openDevice(), await app.openDevice()]
  for (const page of [phone, tablet]) await enter(page, app.origin, player, '/settings/preferences')
  const rules = keyed(phone, 'settings.rule_preference')
  await rules.getByText('AGA rules').waitFor()
  await rules.tap()
  await phone.getByText('Japanese rules · 6.5').tap()
  await rules.getByText('Japanese rules · 6.5').waitFor()

  // A tablet that still shows the old rules hears of the new ones when it changes them.
  await keyed(tablet, 'settings.rule_preference').tap()
  await tablet.getByText('Ing rules · 8.0').tap()
  await tablet.getByText('Unable to save settings.').waitFor()
  await keyed(tablet, 'settings.rule_preference').getByText('Japanese rules · 6.5').waitFor()

  await keyed(phone, 'settings.language').tap()
  await phone.getByText('简体中文').tap()
  await keyed(phone, 'settings.rule_preference').getByText('日本规则 · 6.5').waitFor()
  // The screen changes at once; the row waits until the account knows it.
  await keyed(phone, 'settings.language').and(phone.locator(':enabled')).waitFor()
  await tablet.reload()
  await keyed(tablet, 'settings.language').getByText('简体中文').waitFor()
})

test('a report of a problem arrives, and can be spoken of', async () => {
  const player = await newAccount(app.server, 'Ann')
  const page = await app.openDevice()
  await enter(page, app.origin, player, '/settings/report-error')
  await keyed(page, 'report_error.note').fill('The stones are too loud')
  await page.getByText('Characters left: 477').waitFor()
  await keyed(page, 'report_error.submit').tap()
  const told = await page.getByText(/^Submitted\. Reference \w{6}$/).innerText()
  const reports = await app.server.home.database.query<{ id: string }>(
    'select id from client_errors where user_note = $1',
    ['The stones are too loud'],
  )
  expect(reports.map(({ id }) => id.slice(-6).toUpperCase())).toEqual([told.slice(-6)])
  expect(await keyed(page, 'report_error.note').inputValue()).toBe('')
})
