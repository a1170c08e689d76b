import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { enterAsGuest, journeyApp, keyed } from './app.ts'

const app = journeyApp({ regions: [{ id: 'sg-main' }] })

/** Opens a lesson where the coach reads. The player of sound is in no document: the page remembers it. */
async function openLesson(): Promise<Page> {
  const page = await app.openDevice({ reducedMotion: 'reduce' })
  await page.addInitScript(() => {
    const { play } = HTMLMediaElement.prototype
    HTMLMediaElement.prototype.play = function () {
      Object.assign(globalThis, { speaker: this })
      return play.call(this)
    }
  })
  await page.goto(app.origin)
  await enterAsGuest(page)
  await page.goto(`${app.origin}/learn/play/forest-01`)
  await keyed(page, 'lesson.title').tap()
  await page.getByRole('dialog').getByRole('button').nth(1).tap()
  return page
}

/** Whose voice is heard at this moment. */
const voiceOf = (page: Page) =>
  page.evaluate(() => {
    const { speaker } = globalThis as { speaker?: HTMLAudioElement }
    const isHeard = speaker && speaker.currentTime > 0 && !speaker.paused && !speaker.muted
    return isHeard ? new URL(speaker.src).pathname.split('/')[2] : undefined
  })

test('a lesson is read out by the coach whom the player wants, until it is muted or left', async () => {
  const page = await openLesson()
  await expect.poll(() => voiceOf(page)).toBe('spark')
  await keyed(page, 'lesson.narration').tap()
  expect(await voiceOf(page)).toBeUndefined()
  await keyed(page, 'lesson.narration').tap()
  await keyed(page, 'coach.avatar_button').tap()
  await page.getByRole('radio', { name: 'Atlas' }).tap()
  expect(await voiceOf(page)).toBeUndefined()
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).tap()
  await expect.poll(() => voiceOf(page)).toBe('atlas')
  await keyed(page, 'lesson.close').tap()
  await keyed(page, 'learn.node.1').waitFor()
  expect(await voiceOf(page)).toBeUndefined()
})

test('a lesson whose voices do not come is read, and goes on', async () => {
  const page = await openLesson()
  await page.context().route('**/voices/**', (route) => route.abort())
  await keyed(page, 'lesson-replay').tap()
  const sentence = keyed(page, 'lesson-coach-sentence')
  const first = await sentence.innerText()
  await expect.poll(() => sentence.innerText()).not.toBe(first)
  expect(await voiceOf(page)).toBeUndefined()
})
