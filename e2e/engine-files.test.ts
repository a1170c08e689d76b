import { expect, test } from 'vitest'
import { readSettings } from '../server/settings.ts'
import { journeyApp, keyed } from './app.ts'
import { enter, newAccount } from './games.ts'

const app = journeyApp({ housePlayers: false, policyKey: readSettings(process.env).policyKey })

test('a device fetches what its engine plays with, keeps it when it is offered something false, and lets it go', async () => {
  const page = await app.openDevice()
  await enter(page, app.origin, await newAccount(app.server, 'Ann'), '/settings/ai-resources')
  const [status, prepare] = [keyed(page, 'aiPractice.resources.status'), keyed(page, 'aiPractice.resources.prepare')]
  await status.getByText('No resources are ready').waitFor()

  const isModel = (url: URL) => url.pathname.startsWith('/engine-weights/')
  await page.route(isModel, (route) => route.fulfill({ body: Buffer.alloc(2_000_000) }))
  await prepare.tap()
  await status.getByText(/did not arrive as it was made/).waitFor()
  await page.unroute(isModel)
  let fetched = 0
  await page.route(isModel, (route) => {
    fetched++
    return route.fallback()
  })
  await prepare.tap()
  await status.getByText('2 · 1.7 MB').waitFor()
  // Games and practice have one engine.
  expect(fetched).toBe(1)
  await status.getByText('Resources ready').waitFor()

  await page.route('**/graphql', async (route) => {
    const answer = await route.fetch()
    await route.fulfill({ response: answer, body: (await answer.text()).replaceAll('"visits":', '"visits":1') })
  })
  await prepare.tap()
  await status.getByText(/is not signed by us/).waitFor()
  expect(await status.innerText()).toContain('2 · 1.7 MB')

  await keyed(page, 'aiPractice.resources.auto').tap()
  // What the device is still trying out stays until then.
  const removeAll = async () => {
    await keyed(page, 'aiPractice.resources.cleanup').tap()
    return status.innerText()
  }
  await expect.poll(removeAll).toContain('No resources are ready')
})
