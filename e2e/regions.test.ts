import type { Page, Request } from 'playwright-core'
import { expect, test } from 'vitest'
import { testPlayer } from '../server/test-player.ts'
import { journeyApp, keyed, signIn } from './app.ts'

const app = journeyApp()

async function openSignedIn() {
  const page = await app.openDevice()
  await page.goto(app.origin)
  await signIn(page)
  await page.waitForURL('**/home')
  return page
}

/** Keeps one operation from getting through, as a slow connection does, until the returned function is called. */
async function holdBack(page: Page, operation: string) {
  const isHeld = (request: Request) => request.postData()?.includes(`"operationName":"${operation}"`) === true
  let letThrough = () => {}
  const released = new Promise<void>((resolve) => {
    letThrough = resolve
  })
  // The route stays: taking it away while a page loads can lose what is on its way.
  await page.route('**/graphql', async (route) => {
    if (isHeld(route.request())) await released
    // A request of a page that has been left can't go on.
    await route.fallback().catch(() => {})
  })
  return { asked: page.waitForRequest(isHeld), letThrough }
}

test('an account moves to another region, over a restart of the app, and its other devices learn of it', async () => {
  const [page, other] = await Promise.all([openSignedIn(), openSignedIn()])

  for (const device of [page, other]) {
    await keyed(device, 'tab.more').tap()
    await keyed(device, 'more.service_region').tap()
  }
  const [source, target] = app.server.regions.map(({ id }) => page.locator(`[data-key="service_region.${id}"]`))
  await source!.getByText(/^\d+ ms$/).waitFor()
  await source!.getByText('Current').waitFor()
  await target!.getByText(/^\d+ ms$/).waitFor()

  await target!.getByText('Move here').tap()
  await keyed(page, 'region_transfer.accept').tap()
  await keyed(page, 'region_transfer.password').fill('not this one')
  await keyed(page, 'region_transfer.submit').tap()
  await page.getByText('That password is not correct. Try again.').waitFor()

  const status = await holdBack(page, 'regionTransferStatus')
  await keyed(page, 'region_transfer.password').fill(testPlayer.password)
  await keyed(page, 'region_transfer.submit').tap()
  await page.waitForURL('**/account-transferring')
  await page.getByText('Accepted. Starting in a moment.').waitFor()
  const arrival = await holdBack(page, 'completeRegionTransfer')
  status.letThrough()

  // The app is closed twice: while the account is on its way, and just before the player is signed in again.
  await page.goto(`${app.origin}/rating`)
  await arrival.asked
  await page.goto(`${app.origin}/rating`)
  arrival.letThrough()
  await page.waitForURL('**/home')

  const isHere = async () => {
    await keyed(page, 'tab.more').tap()
    await keyed(page, 'more.edit_profile').getByText(testPlayer.name, { exact: true }).waitFor()
    await keyed(page, 'more.service_region').tap()
    await target!.getByText('Current').waitFor()
  }
  await isHere()
  await page.goto(app.origin)
  await isHere()
  const players = await app.server.regions[1]!.database.query(
    'select display_name, go_rank, state from players where email is not null',
  )
  expect(players).toEqual([{ display_name: testPlayer.name, go_rank: '12k', state: 'ACTIVE' }])

  // With whatever it asks next, also by itself.
  const change = keyed(other, `service_region.change.${app.server.regions[1]!.id}`)
  await Promise.race([change.tap(), other.waitForURL('**/login**')])
  await other.waitForURL('**/login?reason=session-revoked')
  await keyed(other, 'login.session_revoked').waitFor()
  await signIn(other)
  await other.waitForURL('**/home')
})
