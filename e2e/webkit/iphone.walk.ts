import { mkdirSync, writeFileSync } from 'node:fs'
import { expect, onTestFinished, test } from 'vitest'
import { pause } from '#core/alarm.ts'
import { paddingAround } from '#features/lessons/player/board-frame.ts'
import { wholeBoard } from '#ui/board/shape/extent.ts'
import { testServer } from '../../server/testing/test-server.ts'
import { built } from '../app.ts'
import { newAccount } from '../games.ts'
import { openWebKit, type WebKitPage } from './driver.ts'

const server = testServer({ ...built, housePlayers: false, regions: [{ id: 'sg-main' }] })
const origin = () => `http://localhost:${server.home.port}`

/** A phone that has never seen the app. What it shows at the end is kept as a picture. */
async function openPhone(name: string): Promise<WebKitPage> {
  const phone = await openWebKit()
  onTestFinished(async () => {
    mkdirSync('test-results', { recursive: true })
    writeFileSync(`test-results/webkit-${name}.png`, await phone.screenshot().catch(() => ''))
    await phone.close()
  })
  return phone
}

async function signIn(phone: WebKitPage, path: string) {
  const account = await newAccount(server, 'Ann')
  await phone.goto(`${origin()}/healthz`)
  await phone.run(`localStorage.setItem('settings.board_3d', 'false')`)
  await phone.goto(`${origin()}/login?from=${path}`)
  await phone.type('Email', account.email)
  await phone.type('Password', account.password)
  await phone.tap('login.submit')
  return account
}

test('a first start as a guest, and a game with a coach', async () => {
  const phone = await openPhone('coach')
  await phone.goto(origin())
  await phone.tap('login.continue_as_guest')
  await expect.poll(() => phone.address()).toMatch(/\/home$/)
  await signIn(phone, '/play')
  await phone.tap('play.coach_game')
  await phone.tap('coach_play.start')
  for (const label of ['E5', 'C3', 'G7']) {
    await phone.see('Your turn')
    const moves = await movesOf(phone)
    await phone.tapBoard('coach_play.board', label, 9)
    await expect.poll(() => movesOf(phone)).toBe(moves + 2)
  }
})

const movesOf = (phone: WebKitPage) =>
  phone.run<number>(`return Number(document.querySelector('[data-key="coach_play.status"]').dataset.moves)`)

test('pages that were left while they read and wrote keep nobody waiting', async () => {
  const phone = await openPhone('left')
  for (let time = 0; time < 12; time++) {
    await phone.goto(`${origin()}/login?time=${time}`)
    await pause(time * 50)
  }
  await phone.tap('login.continue_as_guest')
  await expect.poll(() => phone.address()).toMatch(/\/home$/)
})

test('the second of two quick taps is none on a button that has turned into its opposite', async () => {
  const phone = await openPhone('taps')
  await phone.goto(`${origin()}/login`)
  await phone.wait('the page', `return document.querySelector('[data-key="login.submit"]')`)
  await phone.run(`const button = document.querySelector('.page-frame').appendChild(document.createElement('button'))
    Object.assign(button, { textContent: 'Ready', style: 'position: fixed; inset: 0 0 auto; height: 60px' })
    button.dataset.key = 'ready'
    button.onclick = () => { button.textContent = button.textContent === 'Ready' ? 'Cancel' : 'Ready' }`)
  const words = `return document.querySelector('[data-key=ready]').textContent`
  await phone.tap('ready', 2)
  expect(await phone.run(words)).toBe('Cancel')
  await phone.tap('ready')
  expect(await phone.run(words)).toBe('Ready')
})

/** Where the player of sound is; it is in no document, so the page remembers it. */
const rememberSpeaker = `const { play } = HTMLMediaElement.prototype
  HTMLMediaElement.prototype.play = function () { window.speaker = this; return play.call(this) }`

/** A phone may claim to play and stand still: heard is who goes on. */
async function isHeard(phone: WebKitPage) {
  const place = () => phone.run<number>('return window.speaker && !speaker.muted ? speaker.currentTime : 0')
  const before = await place()
  await pause(300)
  return (await place()) - before > 0.1
}

test('the tap that opens a lesson lets the coach speak, until they are muted or left', async () => {
  const phone = await openPhone('voice')
  await phone.goto(`${origin()}/healthz`)
  await phone.run(`localStorage.setItem('settings.board_3d', 'false')`)
  await phone.goto(origin())
  await phone.tap('login.continue_as_guest')
  await phone.tap('home.first_step')
  await phone.tapBoard('lesson.board', 'D4', 7, paddingAround(wholeBoard(7)))
  await phone.tap('puzzle-next')
  await phone.see('Two players take turns')
  await phone.goto(origin())
  await phone.run(rememberSpeaker)
  await phone.tap('home.first_step')
  await expect.poll(() => isHeard(phone)).toBe(true)
  await phone.tap('lesson.narration')
  expect(await isHeard(phone)).toBe(false)
  await phone.tap('lesson.narration')
  await expect.poll(() => isHeard(phone)).toBe(true)
  await phone.tap('lesson.close')
  await phone.tap('home.open_notifications')
  expect(await isHeard(phone)).toBe(false)
})

test('an invitation is copied in the tap, and the game with the friend begins', async () => {
  const phone = await openPhone('friend')
  const ann = await signIn(phone, '/play')
  await phone.tap('play.friends')
  await phone.tap('play.start')
  await phone.tap('match.copy_invite')
  await phone.see('Invite copied')

  const friend = await newAccount(server, 'Bo')
  const { roomId } = (await ann.ask('query activeGameSession { activeGameSession { roomId } }')).data
  const invite = 'mutation createFriendRoomInvite($roomId: ID!) { createFriendRoomInvite(roomId: $roomId) }'
  const { data: token } = await ann.ask(invite, { roomId })
  const join = 'mutation joinFriendRoomInvite($token: String!) { joinFriendRoomInvite(token: $token) }'
  await friend.ask(join, { token })
  await phone.tap('match.ready_button')
  await friend.send('setGameReady', { roomId, ready: true, startRevision: 2, idempotencyKey: 'ready' })
  for (const [own, answer] of [
    ['E5', 'C3'],
    ['G7', 'C7'],
    ['G3', 'E3'],
  ] as const) {
    await phone.see('Your turn')
    await phone.tapBoard('online.game_board', own, 19, 0.035)
    await phone.tap('match.confirm_bar.play')
    await phone.see('Waiting for opponent')
    await expect.poll(async () => (await friend.play(roomId, answer)).code).toBeUndefined()
  }
  await phone.see('Your turn')
})
