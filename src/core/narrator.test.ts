import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Narrator, type NarratorOptions, textReadingTime } from './narrator.ts'
import { TestVoicePlayer } from './platform/test-voice-player.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function setUp(options?: NarratorOptions) {
  const player = new TestVoicePlayer()
  const narrator = new Narrator(() => player, options)
  const log: string[] = []
  const follow = { onLine: (line: number) => log.push(`line ${line}`), onEnd: () => log.push('end') }
  return { player, narrator, log, follow }
}

const heard = { text: 'Look at this stone.', clip: 'asset:look.mp3' }
const read = { text: 'Count its liberties.' }

test.each([
  ['', 1600],
  ['五个汉字吧', 1600],
  ['😀'.repeat(20), 2600],
  ['x'.repeat(69), 6000],
])('%j reads for %i ms', (text, milliseconds) => expect(textReadingTime(text)).toBe(milliseconds))

test('a recorded line is heard, another one read, and then it ends', () => {
  const { player, narrator, log, follow } = setUp()
  narrator.play([heard, read], follow)
  expect([narrator.state, player.source]).toEqual(['preparing', '/assets/look.mp3'])
  player.duration = 4000
  player.begin(1000)
  expect([narrator.isHeard, narrator.progress]).toEqual([true, 0.25])
  player.end()
  expect([narrator.state, player.source, log]).toEqual(['reading', undefined, ['line 0', 'line 1']])
  vi.advanceTimersByTime(textReadingTime(read.text) - 1)
  expect(narrator.line).toBe(1)
  vi.advanceTimersByTime(1)
  expect([narrator.state, narrator.line, log.at(-1)]).toEqual(['idle', undefined, 'end'])
})

test('what was replaced or stopped says nothing more', async () => {
  const { player, narrator, log, follow } = setUp()
  narrator.play([heard], follow)
  narrator.play([read], follow)
  await player.fail()
  player.begin()
  expect([narrator.state, log]).toEqual(['reading', ['line 0', 'line 0']])
  narrator.stop()
  vi.advanceTimersByTime(60_000)
  expect(log).toEqual(['line 0', 'line 0'])
})

test('whoever stops it as a line begins is not spoken over', () => {
  const { player, narrator } = setUp()
  narrator.play([heard], { onLine: () => narrator.stop() })
  expect([narrator.state, player.source]).toEqual(['idle', undefined])
})

test.each<[string, (player: TestVoicePlayer) => Promise<void> | void, number]>([
  ['cannot be played', (player) => player.fail(), 0],
  ['does not begin', () => {}, 12_000],
])('a recording that %s is read, or told of', async (_, happen, after) => {
  const { player, narrator } = setUp()
  narrator.play([heard, read])
  await happen(player)
  vi.advanceTimersByTime(after)
  expect([narrator.state, narrator.line]).toEqual(['reading', 0])

  const onFailure = vi.fn()
  narrator.play([heard, read], { onFailure })
  await happen(player)
  vi.advanceTimersByTime(after)
  expect([narrator.state, onFailure.mock.calls.length]).toEqual(['idle', 1])
})

test('a recording is over soon after its length, though the player does not say so', () => {
  const { player, narrator } = setUp()
  narrator.play([heard, read])
  player.duration = 4200
  player.begin(200)
  vi.advanceTimersByTime(4799)
  expect(narrator.line).toBe(0)
  vi.advanceTimersByTime(1)
  expect(narrator.line).toBe(1)
})

test('a line stays as long as what is shown with it, heard or read', () => {
  const { player, narrator } = setUp()
  const least = 7000
  narrator.play([
    { ...heard, least },
    { ...read, least },
  ])
  player.duration = 3500
  player.begin(3500)
  expect(narrator.progress).toBe(0.5)
  player.end()
  expect([narrator.isHeard, narrator.line]).toEqual([false, 0])
  vi.advanceTimersByTime(3499)
  expect(narrator.line).toBe(0)
  vi.advanceTimersByTime(1)
  expect(narrator.line).toBe(1)
  vi.advanceTimersByTime(6999)
  expect(narrator.line).toBe(1)
  vi.advanceTimersByTime(1)
  expect(narrator.state).toBe('idle')
})

test('after a pause each line goes on where it was', () => {
  const { player, narrator } = setUp()
  narrator.play([heard, read])
  player.begin()
  narrator.pause()
  vi.advanceTimersByTime(60_000)
  expect([narrator.line, player.isPlaying, narrator.isHeard]).toEqual([0, false, false])
  narrator.resume()
  expect(narrator.isHeard).toBe(true)

  narrator.next()
  vi.advanceTimersByTime(1000)
  narrator.pause()
  vi.advanceTimersByTime(60_000)
  narrator.resume()
  vi.advanceTimersByTime(textReadingTime(read.text) - 1001)
  expect(narrator.line).toBe(1)
  vi.advanceTimersByTime(1)
  expect(narrator.line).toBeUndefined()
})

test('whoever mutes a line has the time to read it, and a recording without words runs on unheard', () => {
  const { player, narrator, log, follow } = setUp()
  narrator.play([heard, heard, { text: '', clip: 'asset:speech.wav' }], follow)
  player.begin()
  narrator.setMuted(true)
  expect([player.isPlaying, narrator.state, narrator.position]).toEqual([false, 'reading', 0])
  vi.advanceTimersByTime(textReadingTime(heard.text) - 1)
  expect([narrator.line, log]).toEqual([0, ['line 0']])
  vi.advanceTimersByTime(1)
  expect([narrator.line, narrator.state]).toEqual([1, 'reading'])
  narrator.next()
  player.begin()
  expect([player.source, player.volume, narrator.isHeard]).toEqual(['/assets/speech.wav', 0, false])
  narrator.setMuted(false)
  expect([player.isPlaying, player.volume, narrator.isHeard]).toEqual([true, 1, true])
  narrator.setMuted(true)
  expect([player.isPlaying, player.volume]).toEqual([true, 0])
})

test('whoever switches the voice on hears the line that stands there', () => {
  const { player, narrator } = setUp()
  narrator.setMuted(true)
  narrator.play([read, heard])
  narrator.setMuted(false)
  expect(narrator.state).toBe('reading')
  narrator.setMuted(true)
  narrator.next()
  narrator.setMuted(false)
  player.begin()
  expect([narrator.line, narrator.isHeard]).toEqual([1, true])
})

test('a recording that still loads when it is paused begins anew', async () => {
  const { player, narrator } = setUp()
  narrator.play([heard])
  narrator.pause()
  await player.fail()
  vi.advanceTimersByTime(60_000)
  expect([narrator.state, narrator.isPaused]).toEqual(['preparing', true])
  narrator.resume()
  player.begin()
  expect(narrator.isHeard).toBe(true)
})

test('a copy on the device goes before the network', async () => {
  const { player, narrator } = setUp({ findClip: async (clip) => (clip === 'kept' ? 'blob:kept' : undefined) })
  narrator.play([{ text: 'Kept.', clip: 'kept' }])
  await vi.advanceTimersByTimeAsync(0)
  expect(player.source).toBe('blob:kept')
  narrator.play([{ text: 'Not kept.', clip: 'https://kaloran.example/x.mp3' }])
  await vi.advanceTimersByTimeAsync(0)
  expect(player.source).toBe('https://kaloran.example/x.mp3')
})
