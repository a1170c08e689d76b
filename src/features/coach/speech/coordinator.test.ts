/*
 * Checks which remarks CoachSpeechCoordinator lets through, by the boolean submitSpeechRequest
 * returns and by what the speech controller then holds. setUp starts a coordinator on a test
 * coach's speech, and remark builds requests with fresh ids, so a refusal comes from the rule
 * under test and not from an id used before. Time stands still under fake timers until a test
 * moves it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { testPosition } from '../feature-speech/test-request.ts'
import { CoachSpeechCoordinator } from './coordinator.ts'
import type { Remark, SeenPosition } from './remark.ts'
import { type TestCoachOptions, testCoach, testLine } from './test-coach.ts'
import type { CoachEvent, CoachScene } from './vocabulary.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * Runs on across the tests, so no two generated ids are alike.
 */
let count = 0

/**
 * Counts as evidence unless a test overrides evidenceSource. The cast is needed because a partial
 * override cannot prove which kind of remark results.
 */
const remark = (event: CoachEvent, more: Partial<Remark> = {}) =>
  ({ about: 'learning', id: `remark ${++count}`, event, evidenceSource: 'localEvaluation', ...more }) as Remark

function setUp(scene: CoachScene, options?: TestCoachOptions) {
  const coach = testCoach(scene, options)
  // Gets no engine, so remarks with a seen position are spoken at once through the scene's lines.
  const coordinator = new CoachSpeechCoordinator(coach.speech)
  const stop = coordinator.start()
  // Bound, because the tests call submit without its coordinator.
  return { ...coach, stop, submit: coordinator.submitSpeechRequest.bind(coordinator), coordinator }
}

test('the same thing is spoken of once, until 256 others have been', () => {
  const { submit, speech } = setUp('home')
  const first = remark('stepCleared', { id: 'first' })
  expect([submit(first), submit(first), submit(remark('streak', { id: ' ' }))]).toEqual([true, false, false])
  // With 'first' and 255 others the set holds 256 ids; the 256th other makes 257, and the oldest,
  // 'first', is dropped.
  for (let others = 0; others < 256; others++) {
    speech.stopSpeaking()
    submit(remark('stepCleared'))
  }
  expect(submit(first)).toBe(true)
})

test('a result needs evidence, an opening does not', () => {
  const { submit } = setUp('learning')
  const felt = { evidenceSource: 'clientLifecycle' } as const
  expect([submit(remark('answerCorrect', felt)), submit(remark('lessonStarted', felt))]).toEqual([false, true])
})

test('what is less important waits for its end, what is as important takes over', () => {
  const { submit, speech } = setUp('learning')
  submit(remark('answerCorrect'))
  // lessonStarted is in class 3 and answerCorrect in class 1, so it is refused; wrongMove shares
  // class 1 and may interrupt.
  expect(submit(remark('lessonStarted'))).toBe(false)
  expect(submit(remark('wrongMove'))).toBe(true)
  vi.advanceTimersByTime(6000)
  expect(speech.state).toBe('completed')
  expect(submit(remark('lessonStarted'))).toBe(true)
})

test('a request that ends in silence frees the coach for the next one', () => {
  const { submit, lifecycle, speech } = setUp('home')
  expect(submit(remark('switchCoach'))).toBe(false)
  expect(submit(remark('dailyGoal'))).toBe(true)
  speech.stopSpeaking()
  lifecycle.become('paused')
  const missed = remark('tierUp')
  // The id is remembered before speaking is tried, so a remark lost to the pause stays refused
  // after resuming.
  expect(submit(missed)).toBe(false)
  lifecycle.become('resumed')
  expect([submit(missed), submit(remark('stepCleared'))]).toEqual([false, true])
})

test('the verdict on a problem cuts its own hint short, and no other', () => {
  const { submit } = setUp('puzzlePlay')
  const about = (problem: string) => ({ about: 'problem', problem, task: 'live', usedHelp: true }) as const
  submit(remark('hintRequested', about('ladder-7')))
  expect(submit(remark('solvedPerfect', about('ladder-8')))).toBe(false)
  expect(submit(remark('solvedPerfect', about('ladder-7')))).toBe(true)
})

test('a page that is left silences what was said for it, and not the next page', () => {
  const { submit, coordinator, speech } = setUp('puzzlePlay')
  const about = { about: 'problem', problem: 'p', task: 'live', usedHelp: false } as const
  submit(remark('puzzleStarted', { ...about, evidenceSource: 'clientLifecycle' }))
  // Both coordinators share one speech; the sequence number of the current item tells whose line
  // is running.
  const next = new CoachSpeechCoordinator(speech)
  next.submitSpeechRequest(remark('hintRequested', about))
  coordinator.endOwnSpeech()
  expect(speech.isSpeaking).toBe(true)
  next.endOwnSpeech()
  expect(speech.isSpeaking).toBe(false)
})

test('reminders come at most every thirty seconds', () => {
  const { submit, speech } = setUp('learning')
  const nudge = () => submit(remark('interactionIdle', { evidenceSource: 'clientLifecycle' }))
  expect(nudge()).toBe(true)
  // 29,999 ms is still under the 30,000 ms pause. The refusal does not restart the pause, so one
  // more millisecond is enough.
  vi.advanceTimersByTime(29_999)
  speech.stopSpeaking()
  expect(nudge()).toBe(false)
  vi.advanceTimersByTime(1)
  expect(nudge()).toBe(true)
})

const seen = (isStillRelevant = () => true, changes: Partial<SeenPosition> = {}): SeenPosition => ({
  position: testPosition,
  phase: 'playing',
  intent: 'explain',
  exposure: 'played',
  perspective: 'black',
  branch: 'main.0',
  isStillRelevant,
  ...changes,
})

test('a remark on a position waits while a review introduces its step, and is dropped when the position has passed', () => {
  const lines = [
    testLine({
      event: 'segmentStart',
      targetType: 'SEGMENT',
      targetKey: 'review.flow.observe',
      text: 'Look at this move.',
      audioSource: 'https://kaloran.example/observe.mp3',
    }),
    testLine({ event: 'segmentStart', targetType: 'SEGMENT', targetKey: 'review.flow.miss', text: 'Not this one.' }),
  ]
  const { submit, speech, player } = setUp('gameReview', { lines })
  // Read through a closure when the waiting remark is taken up again, so changing it after judge()
  // still counts.
  let isStillRelevant = true
  const review = { about: 'review', facts: { stopIndex: 1, stopCount: 4 }, hasRetry: true } as const
  const introduce = () => submit(remark('segmentStarted', { ...review, step: 'observe' }))
  const judge = () => submit(remark('wrongMove', { ...review, seen: seen(() => isStillRelevant) }))

  introduce()
  expect([judge(), speech.currentItem?.text]).toEqual([false, 'Look at this move.'])
  player.begin()
  // The end of the recording turns isSpeaking false, and the coordinator's reaction then submits
  // the waiting remark.
  player.end()
  expect(speech.currentItem?.text).toBe('Not this one.')

  introduce()
  judge()
  isStillRelevant = false
  player.end()
  expect(speech.currentItem?.text).toBe('Look at this move.')
})

test('a silenced coach forgets what waited, not what was said', () => {
  const { submit, speech, coordinator } = setUp('home')
  const first = remark('stepCleared')
  submit(first)
  coordinator.cancelSpeech()
  // cancelSpeech leaves the handled ids alone, so the first remark is still refused while a new
  // one passes.
  expect([speech.currentItem, submit(first), submit(remark('dailyGoal'))]).toEqual([undefined, false, true])
})
