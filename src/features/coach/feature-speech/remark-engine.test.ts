import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { CoachSpeechCoordinator } from '../speech/coordinator.ts'
import type { Remark, SeenPosition } from '../speech/remark.ts'
import { testCoach, testLine } from '../speech/test-coach.ts'
import { strengthIndexForRank } from './strength.ts'
import { testRemarkEngine } from './test-engine.ts'
import { testPosition } from './test-request.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const seen: SeenPosition = {
  position: testPosition,
  phase: 'playing',
  intent: 'explain',
  exposure: 'played',
  perspective: 'black',
  branch: 'main.0',
  isStillRelevant: () => true,
}

let count = 0

/** A coach who has just put a stone of the player in atari. */
function setUp() {
  const { engine, revoke } = testRemarkEngine('aiGame')
  const generic = testLine({ event: 'aiMove', targetType: 'MOVE', targetKey: 'cut', text: 'Any other line.' })
  const coach = testCoach('aiGame', { lines: [generic] })
  const coordinator = new CoachSpeechCoordinator(coach.speech, engine)
  coordinator.start()
  const submit = (changes: Partial<SeenPosition> = {}, key = 'feature.move') => {
    const remark: Remark = {
      about: 'board',
      event: 'aiMove',
      key,
      id: `${++count}`,
      evidenceSource: 'localEvaluation',
      seen: { ...seen, ...changes },
    }
    coordinator.submitSpeechRequest(remark)
  }
  const hear = async (changes?: Partial<SeenPosition>, key?: string) => {
    submit(changes, key)
    await vi.advanceTimersByTimeAsync(0)
    return coach.speech.currentItem
  }
  return { ...coach, coordinator, submit, hear, revoke }
}

test('the coach says what the last move did, and points at the stones', async () => {
  const { hear, speech } = setUp()
  const first = await hear()
  expect(first?.stones).toEqual([{ column: 4, row: 1 }])
  expect(speech.state).toBe('playing')
  speech.stopSpeaking()
  const second = await hear()
  expect(second?.text).not.toBe(first?.text)
})

test('a hint says nothing of stones elsewhere on the board', async () => {
  const near = async (column: number) => (await setUp().hear({ near: { column, row: 1 } }))?.stones
  expect([await near(6), await near(7)]).toEqual([[{ column: 4, row: 1 }], undefined])
})

test.each<[string, (coach: ReturnType<typeof setUp>) => void]>([
  ['the player has moved on', ({ submit }) => submit({ isStillRelevant: () => false })],
  ['it is not to be spoken of', ({ submit }) => submit({ excludedRules: ['atari_run.can_extend1'] })],
  ['the game does not let them', ({ submit }) => submit({ claim: async () => false })],
  [
    'the coach was silenced meanwhile',
    ({ submit, coordinator }) => {
      submit()
      coordinator.cancelSpeech()
    },
  ],
  [
    'the app went to the background meanwhile',
    ({ submit, lifecycle }) => {
      submit()
      lifecycle.become('paused')
    },
  ],
])('nothing is said when %s', async (_, happen) => {
  const coach = setUp()
  happen(coach)
  await vi.advanceTimersByTimeAsync(0)
  expect(coach.speech.currentItem).toBeUndefined()
  coach.lifecycle.become('resumed')
  expect(await coach.hear({ branch: 'main.1' })).toBeDefined()
})

test('lines that are taken back are not read to the end', async () => {
  const { hear, revoke, speech } = setUp()
  expect(await hear()).toBeDefined()
  revoke()
  expect([speech.currentItem, await hear()]).toEqual([undefined, undefined])
})

test('a moment is spoken of once, until the line of play is another', async () => {
  const { hear, speech } = setUp()
  const again = async (changes: Partial<SeenPosition>) => {
    speech.stopSpeaking()
    return (await hear({ once: '0:3', ...changes })) !== undefined
  }
  expect([await again({}), await again({}), await again({ branch: 'main.1' })]).toEqual([true, false, true])
})

test('the same is not said twice in a row, but again after a moment with nothing to say', async () => {
  const { hear, speech } = setUp()
  const passes = (['white', 'black'] as const).map((color) => ({ color }))
  const isSaid = async (turn: number, column = 4) => {
    speech.stopSpeaking()
    const moves = [...testPosition.moves, ...Array.from({ length: 10 * turn }, () => passes).flat()]
    const changes = { once: `0:${turn}`, position: { ...testPosition, moves }, near: { column, row: 1 } }
    return (await hear(changes)) !== undefined
  }
  expect([await isSaid(0), await isSaid(1), await isSaid(2, 8), await isSaid(3)]).toEqual([true, false, false, true])
})

test('a capture is praised where the move deserves it', async () => {
  const text = 'ee aa ba gg ab gc'
  const moves = text.split(' ').map((name, index) => ({
    color: index % 2 ? ('white' as const) : ('black' as const),
    point: { column: name.charCodeAt(0) - 97, row: name.charCodeAt(1) - 97 },
  }))
  const position = { ...testPosition, moves: moves.slice(0, -1), candidate: moves.at(-1) }
  const isSaid = async (isDeserved: boolean) =>
    (await setUp().hear({ position, holds: async () => isDeserved })) !== undefined
  expect([await isSaid(true), await isSaid(false)]).toEqual([true, false])
})

test('where nothing is found, any other line will do', async () => {
  const { hear } = setUp()
  expect((await hear({ phase: 'elsewhere' }, 'cut'))?.text).toBe('Any other line.')
})

test.each([
  [' 30K ', 0],
  ['1k', 29],
  ['1d', 30],
  ['9d', 38],
  ['beginner', 10],
  ['31k', undefined],
  ['10d', undefined],
  ['0k', undefined],
  [undefined, undefined],
])('a rank of %s is a strength of %s', (rank, index) => expect(strengthIndexForRank(rank)).toBe(index))
