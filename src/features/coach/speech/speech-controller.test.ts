import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { textReadingTime } from '#core/narrator.ts'
import { testCoach, testLine } from './test-coach.ts'
import type { CoachEvent } from './vocabulary.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const clips = [
  testLine({ event: 'dailyGoal', text: 'A goal for today.', audioSource: 'https://kaloran.example/goal.mp3' }),
  testLine({ event: 'stepCleared', text: 'Well done.', audioSource: 'https://kaloran.example/done.mp3' }),
  testLine({ event: 'streak', text: 'No sound here.' }),
]

const said = (event: CoachEvent) => ({ about: 'learning', event }) as const

test('a new line takes the place of one that still loads, and nothing of the old one comes through', async () => {
  const { speech, player } = testCoach('home', { lines: clips })
  speech.speakEvent(said('dailyGoal'))
  expect([speech.state, speech.audioStatus]).toEqual(['preparing', 'preparing'])
  speech.speakEvent(said('streak'))
  player.begin()
  player.end()
  await player.fail()
  expect([speech.state, speech.audioStatus, speech.currentItem?.text]).toEqual([
    'playing',
    'textOnly',
    'No sound here.',
  ])

  speech.speakEvent(said('dailyGoal'))
  speech.speakEvent(said('stepCleared'))
  await Promise.resolve()
  expect([speech.state, player.source]).toEqual(['preparing', 'https://kaloran.example/done.mp3'])
  player.begin()
  expect([speech.isTalking, speech.currentItem?.text]).toEqual([true, 'Well done.'])
  player.end()
  expect([speech.state, speech.audioStatus]).toEqual(['completed', 'completed'])
})

test('a line stays for its reading time, then goes by itself', () => {
  const { speech } = testCoach('home', { lines: clips })
  speech.speakEvent(said('streak'))
  vi.advanceTimersByTime(textReadingTime('No sound here.') - 1)
  expect(speech.state).toBe('playing')
  vi.advanceTimersByTime(1)
  expect([speech.state, speech.currentItem?.text]).toEqual(['completed', 'No sound here.'])
  vi.advanceTimersByTime(6400)
  expect([speech.currentItem, speech.expression]).toEqual([undefined, 'idle'])
})

test('in the background a recording waits, and a text has been there long enough on return', () => {
  const { speech, player, lifecycle } = testCoach('home', { lines: clips })
  speech.speakEvent(said('dailyGoal'))
  player.begin()
  lifecycle.become('paused')
  expect([speech.state, speech.audioStatus, player.isPlaying]).toEqual(['paused', 'paused', false])
  expect(speech.speakEvent(said('streak'))).toBeUndefined()
  lifecycle.become('resumed')
  expect([speech.state, player.isPlaying, speech.isTalking]).toEqual(['playing', true, true])

  speech.speakEvent(said('streak'))
  lifecycle.become('paused')
  vi.advanceTimersByTime(3000)
  expect(speech.state).toBe('paused')
  lifecycle.become('resumed')
  expect(speech.state).toBe('completed')

  speech.speakEvent(said('dailyGoal'))
  lifecycle.become('paused')
  lifecycle.become('resumed')
  player.begin()
  expect([speech.state, speech.isTalking]).toEqual(['cancelled', false])
})

test('a recording that cannot be played is read instead', async () => {
  const { speech, player } = testCoach('home', { lines: clips })
  speech.speakEvent(said('dailyGoal'))
  await player.fail()
  expect([speech.state, speech.audioStatus]).toEqual(['playing', 'failed'])
  vi.advanceTimersByTime(textReadingTime('A goal for today.'))
  expect(speech.state).toBe('completed')
})

test('a game goes on when a recording does not begin, and says nothing in the background', () => {
  const finish = testLine({ event: 'gameComplete', text: 'Good game.', audioSource: 'https://kaloran.example/x.mp3' })
  const { speech, player, lifecycle } = testCoach('aiGame', { lines: [finish] })
  speech.speakEvent(said('gameCompleted'))
  expect([speech.state, speech.audioStatus]).toEqual(['completed', 'textOnly'])
  speech.setVoiceEnabled(true)
  speech.speakEvent(said('gameCompleted'))
  vi.advanceTimersByTime(3000)
  expect([speech.state, speech.audioStatus]).toEqual(['failed', 'failed'])
  player.begin()
  expect(speech.state).toBe('failed')

  speech.speakEvent(said('gameCompleted'))
  player.begin()
  expect(speech.isTalking).toBe(true)
  lifecycle.become('paused')
  expect([speech.state, speech.currentItem]).toEqual(['cancelled', undefined])
})

test('another coach, picked in the middle of a line, ends it', async () => {
  const { speech, player, choice } = testCoach('home', { lines: clips })
  speech.speakEvent(said('dailyGoal'))
  await choice.selectCoach('atlas')
  player.begin()
  expect([speech.coach, speech.currentItem, speech.state, speech.expression]).toEqual([
    'atlas',
    undefined,
    'cancelled',
    'idle',
  ])
})

test('a muted coach is read only; a closed one is silent', () => {
  const { speech, player, stop } = testCoach('home', { lines: clips })
  speech.setMuted(true)
  speech.speakEvent(said('dailyGoal'))
  expect([speech.state, player.source]).toEqual(['playing', undefined])
  stop()
  expect(speech.speakEvent(said('dailyGoal'))).toBeUndefined()
  expect(speech.currentItem).toBeUndefined()
})

test('sentences follow each other while their position stands', () => {
  const { speech } = testCoach('aiGame')
  let isValid = true
  const sequence = { sentences: ['One.', 'Two.', 'End.'], stones: [{ column: 3, row: 3 }], isValid: () => isValid }
  const texts = () => [speech.currentItem?.text, speech.state]
  speech.playTextSequence(sequence, 'aiMove')
  expect(texts()).toEqual(['One.', 'playing'])
  vi.advanceTimersByTime(1600)
  expect(texts()).toEqual(['Two.', 'playing'])
  vi.advanceTimersByTime(3200)
  expect(texts()).toEqual(['End.', 'completed'])
  vi.advanceTimersByTime(2000)
  expect(texts()).toEqual([undefined, 'cancelled'])

  speech.playTextSequence(sequence, 'aiMove')
  isValid = false
  speech.advanceFollowUp()
  vi.advanceTimersByTime(10_000)
  expect(texts()).toEqual([undefined, 'cancelled'])
})
