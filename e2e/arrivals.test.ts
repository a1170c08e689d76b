import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { beginGame } from '../server/testing/players.ts'
import { chooseRank, journeyApp, keyed, signIn } from './app.ts'
import { type Account, newAccount } from './games.ts'
import { type NativeAnswers, pretendShell } from './shell.ts'
import { reach } from './ways.ts'

const app = journeyApp({ housePlayers: false })

/** Somebody who sits at a game, and has still to say how strong they are when `isNew`. */
async function playerInRoom({ isNew = false } = {}) {
  const [player, friend] = [await newAccount(app.server, 'Ann'), await newAccount(app.server, 'Bo')]
  const roomId = await beginGame(player, friend)
  if (isNew)
    await app.server.home.database.query('update players set rank_version = 0, go_rank = null where id = $1', [
      player.id,
    ])
  return { player, roomId }
}

/** Signs in on a device that then holds the session. */
async function signInAtHome(page: Page, player: Account) {
  await page.goto(app.origin)
  await signIn(page, player)
  await page.waitForURL('**/home')
}

test('a link to a room leads there: signed out, signed in, and in the middle of choosing a rank', async () => {
  const { player, roomId } = await playerInRoom()
  const page = await app.openDevice()
  const link = `${app.origin}/play/${roomId}`
  await page.goto(link)
  await signIn(page, player)
  await page.waitForURL(link)
  await page.goto(`${app.origin}/home`)
  await page.goto(link)
  await keyed(page, 'online.game_board').waitFor()

  const newcomer = await playerInRoom({ isNew: true })
  const phone = await app.openDevice()
  await phone.goto(`${app.origin}/play/${newcomer.roomId}`)
  await signIn(phone, newcomer.player)
  await phone.waitForURL('**/onboarding/rank*')
  await chooseRank(phone)
  await phone.waitForURL(`**/play/${newcomer.roomId}`)
})

test('a guest goes on to what a link leads to, or reads that it needs an account', async () => {
  const { player, roomId } = await playerInRoom()
  const page = await app.openDevice()
  await page.goto(`${app.origin}/joseki`)
  await keyed(page, 'login.continue_as_guest').tap()
  await page.waitForURL('**/joseki')

  const other = await app.openDevice()
  await other.goto(`${app.origin}/play/${roomId}`)
  await keyed(other, 'login.continue_as_guest').tap()
  await other.waitForURL('**/home')
  await keyed(other, 'snack_bar').getByRole('button', { name: 'Sign in' }).tap()
  await signIn(other, player)
  await other.waitForURL(`**/play/${roomId}`)
})

const tapped = (type: string, entityId: string): NativeAnswers => ({
  'net.kaloran.app/push': { getState: { supported: false }, takePendingAction: { type, entityId } },
})

test('a tapped notification leads to its subject: signed out, signed in, and in the middle of choosing a rank', async () => {
  const { player, roomId } = await playerInRoom()
  const phone = await app.openDevice()
  await pretendShell(phone, tapped('OPEN_MATCH', roomId))
  await phone.goto(app.origin)
  await signIn(phone, player)
  await phone.waitForURL(`**/play/${roomId}`)

  const { player: reader } = await playerInRoom()
  const other = await app.openDevice()
  await signInAtHome(other, reader)
  await pretendShell(other, tapped('OPEN_NOTIFICATIONS', ''))
  await other.goto(`${app.origin}/more`)
  await other.waitForURL('**/notifications')

  const newcomer = await playerInRoom({ isNew: true })
  const third = await app.openDevice()
  await pretendShell(third, tapped('OPEN_MATCH', newcomer.roomId))
  await third.goto(app.origin)
  await signIn(third, newcomer.player)
  await chooseRank(third)
  await third.waitForURL(`**/play/${newcomer.roomId}`)
})

test('an invitation waits until there is an account for it', async () => {
  const friend = await newAccount(app.server, 'Ann')
  const { data } = await friend.ask('query myInvite { myInvite { link code } }')
  const page = await app.openDevice()
  await page.goto(data.link)
  await page.waitForURL('**/register')

  await page.goto(app.origin)
  await signIn(page, await newAccount(app.server, 'Bo'))
  await page.waitForURL(`**/invite?claim=${data.code}`)
})

test('a phone that allows notifications tells the server how to reach it', async () => {
  const player = await newAccount(app.server, 'Ann')
  const page = await app.openDevice()
  const state = { supported: true, authorizationStatus: 'AUTHORIZED', token: 'token-of-this-phone' }
  await pretendShell(page, { 'net.kaloran.app/push': { getState: state, takePendingAction: null } })
  await signInAtHome(page, player)
  await reach(page, '/settings/preferences')
  await keyed(page, 'settings.notifications').getByText('Push registered').waitFor()
  const devices = await app.server.home.database.query('select token from push_devices where player_id = $1', [
    player.id,
  ])
  expect(devices).toEqual([{ token: 'token-of-this-phone' }])
})
