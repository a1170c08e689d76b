import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { groupFrom } from '#core/go/board-groups.ts'
import { newRemarkPacer } from '#features/local-play/teaching/remark-pacer.ts'
import {
  gameOf,
  readTeachingRecord,
  type TeachingRecord,
  writeTeachingRecord,
} from '#features/local-play/teaching/teaching-record.ts'
import { journeyApp, keyed } from './app.ts'
import { tapBoard } from './board.ts'
import { enter, newAccount } from './games.ts'

const app = journeyApp({ housePlayers: false })

/** Everything that somebody could say there, whichever coach it is. */
const linesAbout = (key: string): readonly string[] =>
  ['spark', 'atlas'].flatMap((coach) => {
    const { lines } = JSON.parse(readFileSync(`content/coaches/${coach}.json`, 'utf8'))
    return lines.flatMap((line: { targetKey: string; texts: string[] }) => (line.targetKey === key ? line.texts : []))
  })

const folder = 'support/coach_play'

/** The one game on the device, and the way to put another in its place. */
async function storedGame(page: Page, scope: string) {
  const [path, text] = await page.evaluate(async (folder) => {
    let place = await navigator.storage.getDirectory()
    for (const name of folder.split('/')) place = await place.getDirectoryHandle(name)
    for await (const [player, games] of place.entries()) {
      for await (const [name, file] of (games as FileSystemDirectoryHandle).entries()) {
        return [`${folder}/${player}/${name}`, await (await (file as FileSystemFileHandle).getFile()).text()]
      }
    }
    throw new Error('No game')
  }, folder)
  const record = readTeachingRecord(text!, scope)
  const replace = (next: TeachingRecord) =>
    page.evaluate(
      async ([path, text]) => {
        const names = path!.split('/')
        let place = await navigator.storage.getDirectory()
        for (const name of names.slice(0, -1)) place = await place.getDirectoryHandle(name)
        const writing = await (await place.getFileHandle(names.at(-1)!)).createWritable()
        await writing.write(text!)
        await writing.close()
      },
      [path, writeTeachingRecord(next)],
    )
  return { record, replace }
}

const pointOf = (label: string) => ({ column: 'ABCDEFGHJ'.indexOf(label[0]!), row: 9 - Number(label[1]) })

/** A game against the best of the coaches that has come to this position, the player with black to move. */
async function comeTo(
  moves: string,
  changes: Partial<TeachingRecord> = {},
  prepare?: (page: Page) => Promise<unknown>,
) {
  const account = await newAccount(app.server, 'Ann')
  const scope = `user:${account.id}`
  const page = await app.openDevice()
  await prepare?.(page)
  await enter(page, app.origin, account, '/play')
  await keyed(page, 'play.coach_game').tap()
  await keyed(page, 'coach_play.start').tap()
  await keyed(page, 'coach_play.status').getByText('Your turn').waitFor()
  await page.goto(`${app.origin}/home`)
  const { record, replace } = await storedGame(page, scope)
  const played = moves.split(' ').map((label, index) => ({
    color: index % 2 ? ('white' as const) : ('black' as const),
    point: pointOf(label),
  }))
  await replace({
    ...record,
    level: 'advanced',
    grade: { ...record.grade, visits: 64 },
    moves: played,
    revision: record.revision + 1,
    ...changes,
  })
  await page.goto(`${app.origin}/coach/play`)
  await page.getByText(`9×9 · ${played.length} moves`).tap()
  await keyed(page, 'coach_play.status').getByText('Your turn').waitFor()
  return {
    page,
    account,
    async play(label: string) {
      await tapBoard(keyed(page, 'coach_play.board'), label, { size: 9 })
      await page.locator(`[data-key="coach_play.status"][data-moves="${played.length + 2}"]`).waitFor()
      const { record } = await storedGame(page, scope)
      return gameOf(record)
    },
  }
}

const spoken = (page: Page) => page.locator('.coach-bubble:not(.coach-bubble-leaving) span').last().innerText()

test('the coach names stones that are in atari, and they are', async () => {
  // White has stones to save in the middle, and leaves the one on the edge for later.
  const { page, play } = await comeTo('D6 D5 E6 E5 F6 F5 D4 H7 E4 H3 C5 A7 A6 A5')
  const game = await play('F4')
  const lines = linesAbout('atari_self')
  await expect.poll(async () => lines.includes(await spoken(page))).toBe(true)
  const onEdge = game.board.listPlacedStones().filter(({ column, color }) => column === 0 && color === 'black')
  expect(onEdge.map((stone) => groupFrom(game.board, stone, 'black').liberties.length)).toEqual([1])
})

test('lines that somebody has changed on the way are refused, and the app goes on with its own', async () => {
  const text = readFileSync('public/assets/coach/feature_speech.json', 'utf8')
  const { packageKey, revision, contentSha256, payload } = JSON.parse(text)
  const own = payload.rules.flatMap((rule: { variants: { text: string }[] }) => rule.variants.map(({ text }) => text))
  const changed = JSON.parse(text)
  for (const rule of changed.payload.rules) for (const variant of rule.variants) variant.text = 'Buy my book!'
  const active = { packageKey, contentSha256, revision: revision + 1 }
  let fetched = 0
  const tamper = (page: Page) =>
    page.route('**/graphql', async (route) => {
      const { operationName } = route.request().postDataJSON() ?? {}
      const answer = (data: object) => route.fulfill({ json: { data } })
      if (operationName === 'featureSpeechManifest') {
        return answer({ featureSpeechManifest: { epoch: 99, compatible: true, revokedHashes: [], active } })
      }
      if (operationName !== 'featureSpeechPackage') return route.continue()
      fetched++
      return answer({ featureSpeechPackage: JSON.stringify({ ...changed, revision: revision + 1 }) })
    })
  // Nothing else is left to say than what the connection was good for.
  const { page, play } = await comeTo(
    'C8 B8 D7 C7 E6 C6 F4 D3',
    { pacer: { ...newRemarkPacer, maxims: 3, once: ['opening_corner'] } },
    tamper,
  )
  await play('D8')
  await expect.poll(async () => own.includes(await spoken(page))).toBe(true)
  expect(fetched).toBeGreaterThan(0)
})

test('a review that a coach leads is left in the middle, taken up again and finished', async () => {
  // Nobody needs stones in the corners while the middle is given away.
  const { page, account } = await comeTo('E5 E4 A1 D5 J9 E6 A9 F5 J1 C3 A2 G3 B1 C7')
  await keyed(page, 'coach_play.resign').tap()
  await keyed(page, 'coach_play.resign.confirm').tap()
  await keyed(page, 'coach_play.review').tap()
  const next = keyed(page, 'review-guide-primary')
  // The coach begins as soon as they know the game.
  await next.getByText('Start first position').tap({ timeout: 60_000 })
  await next.getByText('Try a move').tap()

  // The game has kept its review, so the coach stops at the same moves.
  await page.reload()
  await next.getByText('Resume guidance').tap()
  await next.getByText('Try a move').tap()
  await tapBoard(keyed(page, 'review_guide.board'), 'J5', { size: 9 })
  await next.getByText('Try again').waitFor()
  await keyed(page, 'review_guide.solution').tap()
  await keyed(page, 'review_guide.line_next').tap()
  const finish = keyed(page, 'review_guide.finish')
  // Who is asked for a move has no other button than the one that shows it.
  while (!(await finish.isVisible())) await next.or(keyed(page, 'review_guide.solution')).first().tap()
  await finish.tap()
  await keyed(page, 'review.with_coach').waitFor()
  await expect
    .poll(() =>
      app.server.home.database.query('select provenance, spec_key from coach_reviews where player_id = $1', [
        account.id,
      ]),
    )
    .toEqual([{ provenance: 'OFFLINE_REVIEW', spec_key: 'offline-review-v1' }])
})
