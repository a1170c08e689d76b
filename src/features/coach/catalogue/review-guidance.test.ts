import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import type { JsonMap } from '#core/json.ts'
import { CoachCatalogue } from './catalogue.ts'
import { loadReviewGuidance } from './review-guidance.ts'

const file = '/assets/coach/review_guidance.json'
const whole = JSON.parse(readFileSync(`public${file}`, 'utf8'))
const [first] = whole.coaches
const [line] = first.lines

async function load(snapshot: unknown, clips: Readonly<Record<string, string>> = {}) {
  const catalogue = new CoachCatalogue()
  const isThere = await loadReviewGuidance(catalogue, async (path) => {
    const text = path === file ? JSON.stringify(snapshot) : clips[path]
    return text === undefined ? undefined : new TextEncoder().encode(text)
  })
  return { isThere, lines: catalogue.reviewLines(first.coach, 'zhCn') }
}

const withCoach = (changes: JsonMap) => ({ ...whole, coaches: [first, { ...first, coach: 'ethan', ...changes }] })
const withLine = (changes: JsonMap) => withCoach({ lines: [{ ...line, ...changes }] })

/** SHA-256 of "hello". */
const hash = '2cf24dba5fb0a30e26e83b2ac5b9e29e1b161e5c1fa7425e73043362938b9824'

test('the coaches can lead a review without a server', async () => {
  const { isThere, lines } = await load(whole)
  expect([isThere, lines.length]).toEqual([true, first.lines.length])
  const clips = { [`/assets/coach/review-${hash}.mp3`]: 'hello' }
  const spoken = await load({ ...whole, coaches: [{ ...first, lines: [{ ...line, audioHash: hash }] }] }, clips)
  expect(spoken.lines[0]?.audioSource).toBe(`asset:coach/review-${hash}.mp3`)
})

test.each([
  ['twice the same coach', withCoach({ coach: first.coach })],
  ['more lines than fit', withCoach({ lines: Array(65).fill(line) })],
  ['another language', withCoach({ locale: 'ja' })],
  ['a line with a blank', withLine({ text: 'Move {moveNumber}' })],
  ['a line that is too long', withLine({ text: 'x'.repeat(601) })],
  ['a clip that is not there', withLine({ audioHash: hash })],
  ['another form', { ...whole, schema: 'review-guidance-snapshot/2' }],
])('a file with %s is left aside as a whole', async (_, snapshot) => {
  expect(await load(snapshot)).toEqual({ isThere: false, lines: [] })
})
