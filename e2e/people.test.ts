import sharp from 'sharp'
import { expect, test } from 'vitest'
import { roomsOf } from '../server/rooms/all.ts'
import { withSeat } from '../server/rooms/game/room.ts'
import { startGame } from '../server/rooms/game/seats.ts'
import { beginGame } from '../server/testing/players.ts'
import { journeyApp, keyed } from './app.ts'
import { type Account, enter, newAccount, play, resign } from './games.ts'
import { reach } from './ways.ts'

const app = journeyApp({ housePlayers: false })

/**
 * Two accounts at a board of 9 lines, with so many stones that the game will have a record. Those are played without the
 * app: once a phone has opened the game, nobody else may play for its owner.
 */
async function sitDown(names: readonly [string, string]) {
  const [black, white] = await Promise.all([newAccount(app.server, names[0]), newAccount(app.server, names[1])])
  const roomId = await beginGame(black, white)
  await roomsOf(app.server.home).change(roomId, startGame)
  for (const [index, vertex] of 'C3 G7 G3 C7 E5 E7 E3 C5 G5 D6 F4'.split(' ').entries()) {
    expect((await [black, white][index % 2]!.play(roomId, vertex)).code).toBeUndefined()
  }
  return { black, white, roomId }
}

async function open(account: Account, path: string) {
  const page = await app.openDevice()
  await enter(page, app.origin, account, path)
  return page
}

test('two players talk during a game, one mutes and reports the other, and they follow each other', async () => {
  const { black, white, roomId } = await sitDown(['Ann', 'Bo'])
  const [ann, bo] = await Promise.all([black, white].map((account) => open(account, `/play/${roomId}`)))
  await keyed(ann!, 'online.chat').tap()
  await keyed(ann!, 'game_chat.HELLO').tap()
  await bo!.locator('[data-key^="game_chat.bubble"]').getByText('Hi, have a good game').waitFor()
  await keyed(bo!, 'online.chat-badge').getByText('1').waitFor()

  await keyed(bo!, `match.player.${black.id}`).tap()
  await keyed(bo!, 'opponent_profile').getByText('First meeting').waitFor()
  await keyed(bo!, 'opponent_profile.mute_btn').tap()
  await keyed(bo!, 'opponent_profile.mute_btn').getByText('Messages muted').waitFor()
  await keyed(bo!, 'opponent_profile.report_btn').tap()
  await keyed(bo!, 'game_result.report_detail').fill('Says hello too often')
  await keyed(bo!, 'game_result.report_submit').tap()
  await keyed(bo!, 'opponent_profile.report_btn').getByText('Reported').waitFor()
  await keyed(bo!, 'opponent_profile.follow_btn').tap()
  await keyed(bo!, 'opponent_profile.follow_btn').getByText('Following').waitFor()
  await keyed(bo!, 'opponent_profile').getByRole('button', { name: 'Close' }).tap()

  // Ann is not told, and speaks to nobody.
  await keyed(ann!, 'online.chat').tap()
  await keyed(ann!, 'game_chat.GOOD_MOVE').tap()
  await ann!.locator('[data-key^="game_chat.bubble"]').getByText('Nice move').waitFor()
  await play(bo!, 'F6', 9)
  await keyed(bo!, 'online.chat').tap()
  await keyed(bo!, 'game-chat-sheet').getByText("You've muted your opponent.").waitFor()
  expect(await keyed(bo!, 'game_chat.history').getByText('Nice move').count()).toBe(0)
  await keyed(bo!, 'game_chat.GOOD_GAME').tap()

  await resign(bo!)
  await keyed(bo!, 'game_result.feedback_given').getByText('Report received').waitFor()
  await keyed(ann!, 'game_result.praise').tap()
  await keyed(ann!, 'game_result.feedback_given').getByText('Opponent praised').waitFor()
  await keyed(ann!, 'game_result.profile').tap()
  await keyed(ann!, 'public_profile.follow').tap()
  await keyed(ann!, 'public_profile.follow').getByText('Unfollow').waitFor()
  await keyed(ann!, 'app_bar.back').tap()
  await ann!.getByText('Back to lobby').tap()
  await reach(ann!, '/settings/social')
  await ann!.getByText('Mutual').waitFor()
})

test('a portrait from the phone’s pictures sits at the next board, and a file that is none is refused in words', async () => {
  const [mei, kim] = [await newAccount(app.server, 'Mei'), await newAccount(app.server, 'Kim')]
  const page = await open(mei, '/settings/edit-profile')
  const bring = async (file: { name: string; mimeType: string; buffer: Buffer }) => {
    const [chooser] = await Promise.all([page.waitForEvent('filechooser'), keyed(page, 'avatar.upload').tap()])
    await chooser.setFiles(file)
  }
  await bring({ name: 'notes.png', mimeType: 'image/png', buffer: Buffer.from('no picture at all') })
  await page.getByText("This picture can't be read").waitFor()
  const photo = await sharp({ create: { width: 900, height: 700, channels: 3, background: '#2a7' } })
    .jpeg()
    .toBuffer()
  await bring({ name: 'me.jpg', mimeType: 'image/jpeg', buffer: photo })
  await page.getByText('Avatar uploaded successfully').waitFor()
  await keyed(page, 'edit_profile.display_name').fill('')
  await keyed(page, 'edit_profile.save').tap()
  await page.getByText('Enter a display name with 1–24 characters').waitFor()
  await keyed(page, 'edit_profile.display_name').fill('Mei Lin')
  await keyed(page, 'edit_profile.save').tap()
  await page.waitForURL((url) => url.pathname !== '/settings/edit-profile')
  await reach(page, '/more')
  await keyed(page, 'more.edit_profile').getByText('Mei Lin').waitFor()

  const roomId = await beginGame(mei, kim)
  const other = await open(kim, `/play/${roomId}`)
  const portrait = keyed(other, `match.player.${mei.id}`).locator('img')
  await portrait.waitFor()
  expect(await portrait.evaluate((image: HTMLImageElement) => image.decode().then(() => image.naturalWidth))).toBe(320)
})

test('who was away is led to the game that has ended meanwhile, and from there to the opponent', async () => {
  const { black, white, roomId } = await sitDown(['Ann', 'Bo'])
  await roomsOf(app.server.home).change(roomId, (room) => withSeat(room, 'black', { isOnline: false }))
  await white.send('resignGame', { roomId, expectedGameVersion: 1, clientCommandId: white.commandId() })
  const page = await open(black, '/home')
  await keyed(page, 'home.open_notifications').getByText('1').waitFor()
  await keyed(page, 'home.open_notifications').tap()
  await page.getByText('Your game with Bo is over').tap()
  await page.waitForURL(`**/game-records/${roomId}`)
  await keyed(page, 'players.white').tap()
  await keyed(page, 'public_profile.follow').tap()
  await keyed(page, 'public_profile.follow').getByText('Unfollow').waitFor()
  await reach(page, '/home')
  await keyed(page, 'home.open_notifications').waitFor()
  await expect.poll(() => keyed(page, 'home.open_notifications').innerText()).toBe('')
})

test('an invitation is claimed once', async () => {
  const [host, friend] = [await newAccount(app.server, 'Ann'), await newAccount(app.server, 'Bo')]
  const { data } = await host.ask('query myInvite { myInvite { code } }')
  const page = await open(friend, '/more')
  await keyed(page, 'more.invite').tap()
  await keyed(page, 'invite.claim').tap()
  await keyed(page, 'invite.claimField').fill(data.code.toLowerCase())
  await keyed(page, 'invite.claimSubmit').tap()
  await page.getByText('Invited by Ann').waitFor()
  expect(await keyed(page, 'invite.claim').count()).toBe(0)
  // The same link again offers nothing more.
  await page.goto(`${app.origin}/invite?claim=${data.code}`)
  await page.getByText('Invited by Ann').waitFor()
  expect(await keyed(page, 'invite.claimField').count()).toBe(0)

  const inviter = await open(host, '/invite')
  await inviter.getByText('Bo', { exact: true }).waitFor()
})

test('a player founds a club, and somebody else writes there', async () => {
  const [ann, bo] = [await newAccount(app.server, 'Ann'), await newAccount(app.server, 'Bo')]
  const page = await open(ann, '/groups')
  await keyed(page, 'groups.create').tap()
  await keyed(page, 'create_group').getByLabel('Club name').fill('Sunday stones')
  await keyed(page, 'create_group.submit').tap()
  await page.getByText('Sunday stones').waitFor()

  const other = await open(bo, '/groups')
  await other.getByText('Sunday stones').tap()
  await keyed(other, 'group.tab.news').tap()
  await keyed(other, 'group').getByLabel('Share an update...').fill('Who has time on Saturday?')
  await keyed(other, 'group.post').tap()
  await keyed(other, 'group').getByText('Who has time on Saturday?').waitFor()

  // Who leaves is told what goes with them.
  await reach(page, '/settings/delete-account')
  await keyed(page, 'account_delete.groups').getByText('created: 1').waitFor()
})
