import { execFile } from 'node:child_process'
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { promisify } from 'node:util'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { roomsOf } from '../server/rooms/all.ts'
import { startGame } from '../server/rooms/game/seats.ts'
import { beginGame } from '../server/testing/players.ts'
import { journeyApp, keyed, signIn } from './app.ts'
import { tapBoard } from './board.ts'
import { newAccount, resign } from './games.ts'
import { pretendShell } from './shell.ts'
import { layBoardsFlat } from './solving.ts'
import { reach } from './ways.ts'

const types: Readonly<Record<string, string>> = {
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.svg': 'image/svg+xml',
}
const webOrigin = 'https://www.kaloran.example'

/** Hands out the files as the phone app does: without headers, and its one page under every address that names no file. */
const files = createServer(async ({ url = '/' }, response) => {
  const { pathname } = new URL(url, 'http://phone')
  const extension = path.extname(pathname)
  const body = await readFile(path.join(folder, extension ? pathname : 'index.html')).catch(() => undefined)
  response.writeHead(body ? 200 : 404, { 'Content-Type': extension ? (types[extension] ?? '') : 'text/html' }).end(body)
})

let folder = ''
let phone = ''
const allowedOrigins: string[] = []
const app = journeyApp({ housePlayers: false, allowedOrigins })

beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'phone-app-'))
  const settings = { VITE_API_ORIGIN: app.origin, VITE_WEB_ORIGIN: webOrigin }
  const build = ['node_modules/vite/bin/vite.js', 'build', '--mode', 'shell', '--logLevel', 'error', '--outDir', folder]
  await promisify(execFile)(process.execPath, build, { env: { ...process.env, ...settings } })
  await new Promise<void>((listening) => files.listen(0, '127.0.0.1', listening))
  phone = `http://127.0.0.1:${(files.address() as AddressInfo).port}`
  allowedOrigins.push(phone)
})
afterAll(async () => {
  files.close()
  await rm(folder, { recursive: true, force: true })
})

test('the phone app brings its own rules, calls the server that it was built for, plays, follows a link, and shares', async () => {
  const [player, friend] = [await newAccount(app.server, 'Ann'), await newAccount(app.server, 'Bo')]
  const page = await app.openDevice()
  const refusals: string[] = []
  page.on('console', (message) => message.text().includes('Content Security Policy') && refusals.push(message.text()))
  await layBoardsFlat(page)
  await page.goto(phone)
  await signIn(page, player)
  await page.waitForURL(`${phone}/home`)

  await reach(page, '/coach/play')
  await keyed(page, 'coach_play.start').tap()
  const status = keyed(page, 'coach_play.status')
  await status.getByText('Your turn').waitFor()
  await tapBoard(keyed(page, 'coach_play.board'), 'E5', { size: 9 })
  await page.locator('[data-key="coach_play.status"][data-moves="2"]:visible').waitFor()

  const roomId = await beginGame(player, friend)
  await roomsOf(app.server.home).change(roomId, startGame)
  for (const row of [1, 2, 3, 4, 5, 6]) {
    await player.play(roomId, `D${row}`)
    await friend.play(roomId, `F${row}`)
  }
  const { called } = await pretendShell(page, {
    'net.kaloran.app/app_link': { takePendingLink: `${webOrigin}/play/${roomId}` },
    'net.kaloran.app/share': { lendFile: 'file:///cache/shared/game.png' },
    Share: { share: {} },
  })
  await page.goto(phone)
  await page.waitForURL(`${phone}/play/${roomId}`)
  await resign(page)
  await keyed(page, 'game_result.share_poster').tap()
  await keyed(page, 'game_result_poster.share').and(page.locator(':enabled')).tap()
  await expect.poll(() => called.slice(-2)).toEqual(['net.kaloran.app/share.lendFile', 'Share.share'])

  expect(refusals).toEqual([])
  await page.evaluate(() => WebAssembly.compile(new Uint8Array([0, 97, 115, 109, 1, 0, 0, 0])).then(() => {}))
  const refused = page.evaluate(
    () => new Promise((tell) => addEventListener('securitypolicyviolation', (event) => tell(event.violatedDirective))),
  )
  await page.evaluate(() => fetch('https://stranger.example').catch(() => {}))
  expect(await refused).toBe('connect-src')
})
