import { expect, test, vi } from 'vitest'
import { candidate, type TestOpinion, testTable } from '#core/engine/test-table.ts'
import { memoryFiles } from '#core/platform/files.ts'
import { type MistakeItem, mergeMistakeItems, newMistakeItem } from '../data/mistake-book.ts'
import { TrainingStore } from '../data/training-store.ts'
import { Challenge } from './challenge.ts'

const at = (column: number, row: number) => ({ column, row })

const mistake = (number: number): MistakeItem =>
  newMistakeItem({
    size: 9,
    handicap: 0,
    komi: 7.5,
    rules: 'chinese',
    color: 'black',
    number,
    moves: [at(4, 4), at(2, number)],
    actual: at(0, 0),
    best: at(6, 6),
    bestLine: [at(6, 6), at(6, 7), undefined, at(7, 7)],
    candidates: [{ points: [at(6, 5), at(6, 4)], winrateBlack: 0.56, visits: 0 }],
    beforeWinRateBlack: 0.6,
    actualLoss: 0.4,
    createdMs: 0,
  })

async function facing(count: number, opinion?: TestOpinion, writeBack = true) {
  const items = Array.from({ length: count }, (_, index) => mistake(index + 1))
  const store = new TrainingStore('anna', memoryFiles())
  await store.changeMistakes((book) => mergeMistakeItems(book, items))
  const session = testTable(opinion)
  const challenge = new Challenge({ items, writeBack }, session.newTable(), store)
  return { challenge, store, session }
}

test('a good answer is shown to its end, and the mistake comes back tomorrow', async () => {
  const { challenge, store, session } = await facing(1)
  await challenge.play(4, 4)
  expect(challenge.phase).toBe('free')
  await challenge.play(6, 5)
  expect([challenge.phase, challenge.line, challenge.verdict?.isRight]).toEqual(['demo', [at(6, 5), at(6, 4)], true])
  expect(session.calls).toEqual([])
  challenge.next()
  expect([challenge.phase, challenge.rightCount]).toEqual(['done', 1])
  await expect.poll(async () => (await store.readMistakeBookFile()).items[0]).toMatchObject({ stage: 1 })
})

test('what the review recommended is right, however much less a closer look thought of the position', async () => {
  const item = { ...mistake(1), candidates: [{ points: [at(6, 6)], winrateBlack: 0.5, visits: 0 }] }
  const { newTable } = testTable()
  const store = new TrainingStore('anna', memoryFiles())
  const challenge = new Challenge({ items: [item] }, newTable(), store)
  await challenge.play(6, 6)
  expect([challenge.phase, challenge.verdict?.isRight]).toEqual(['demo', true])
})

test('the same mistake again leads to a choice of two, and counts as wrong', async () => {
  const { challenge, store } = await facing(1)
  await challenge.play(0, 0)
  expect([challenge.phase, challenge.isRepeated]).toEqual(['choice', true])
  expect(challenge.pointOf(challenge.rightLetter)).toEqual(at(6, 6))
  challenge.choose(challenge.rightLetter)
  expect(challenge.line).toEqual([at(6, 6), at(6, 7)])
  challenge.next()
  expect(challenge.rightCount).toBe(1)
  await expect.poll(async () => (await store.readMistakeBookFile()).items[0]).toMatchObject({ stage: 0, wrongCount: 1 })
})

test('other moves are judged by the engine; when it fails the player tries again', async () => {
  let isBroken = true
  const { challenge } = await facing(1, {
    judge: () => {
      if (isBroken) throw new Error('The engine is gone')
      return { winrateBlack: 0.58, moves: [candidate(1, 1)] }
    },
  })
  vi.spyOn(console, 'debug').mockImplementation(() => {})
  await challenge.play(5, 5)
  expect([challenge.phase, challenge.hasFailed]).toEqual(['free', true])
  isBroken = false
  await challenge.play(5, 5)
  expect([challenge.phase, challenge.line]).toEqual(['demo', [at(5, 5), at(1, 1)]])
})

test('nobody is refused for chances that an older engine had told of the position', async () => {
  const { challenge } = await facing(1, { judge: () => ({ winrateBlack: 0.5 }) })
  await challenge.play(5, 5)
  expect([challenge.phase, challenge.verdict?.isRight]).toEqual(['demo', true])
})

test('skipping is wrong; a round from a review leaves the book alone', async () => {
  const { challenge, store } = await facing(2, undefined, false)
  challenge.next()
  challenge.next()
  expect([challenge.phase, challenge.rightCount, challenge.answers.length]).toEqual(['done', 0, 2])
  expect((await store.readMistakeBookFile()).items.map(({ wrongCount }) => wrongCount)).toEqual([0, 0])
})
