import { observable, runInAction } from 'mobx'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Narrator } from '#core/narrator.ts'
import { memoryFiles } from '#core/platform/files.ts'
import { memoryPreferences } from '#core/platform/preferences.ts'
import { TestVoicePlayer } from '#core/platform/test-voice-player.ts'
import { TestLifecycle, testCoach, testLine } from '#features/coach/speech/test-coach.ts'
import { readLessonContent } from '../content/lesson-reader.ts'
import { LearningProgressStore } from '../data/progress.ts'
import { tryPlayOf } from '../player/lesson-step-props.ts'
import { QuestionVoice } from '../player/question-voice.ts'
import { type AutoAdvance, AutoAdvanceStore, newAutoAdvance, shouldOfferAutoAdvance } from './auto-advance.ts'
import { type PuzzleSet, PuzzleSetPlayer, type PuzzleSetServices } from './puzzle-set-player.ts'

beforeEach(() => void vi.useFakeTimers({ now: new Date('2027-01-05T10:00:00Z') }))
afterEach(() => void vi.useRealTimers())

const sample = (id: string, more: object = {}) => ({
  id,
  firstTry: true,
  helped: false,
  researched: false,
  fastNext: false,
  ...more,
})
const day = 86_400_000

test.each<[string, Partial<AutoAdvance>, number, boolean]>([
  ['who has it already', { automatic: true }, 9, false],
  ['who has switched it off', { explicitlyDisabled: true }, 9, false],
  ['the first time at once', {}, 1, true],
  ['not a fourth time', { offerCount: 3 }, 9, false],
  ['who goes on fast, after a week', { offerCount: 2 }, 0, true],
  ['not so soon', { offerCount: 2, lastOfferAt: Date.parse('2027-01-05') - 6 * day }, 9, false],
  ['later who has said no', { offerCount: 2, lastOfferOutcome: 'manual' }, 9, false],
  [
    'not who needs help',
    { offerCount: 2, samples: ['a', 'b', 'c', 'd', 'e'].map((id) => sample(id, { helped: true })) },
    0,
    false,
  ],
])('going on by itself is offered: %s', (_, given, solvedInVisit, isOffered) => {
  const state: AutoAdvance = {
    ...newAutoAdvance,
    automatic: false,
    lastOfferAt: Date.parse('2027-01-05') - 8 * day,
    solvedSinceOffer: [...'abcdefgh'],
    samples: ['a', 'b', 'c', 'd', 'e'].map((id, at) => sample(id, { fastNext: at < 3 })),
    ...given,
  }
  expect(shouldOfferAutoAdvance(state, Date.parse('2027-01-05'), solvedInVisit)).toBe(isOffered)
})

test.each([
  ['no JSON', false],
  ['{"schemaVersion":1}', false],
  ['{"schemaVersion":2,"offerCount":7}', true],
  ['{"schemaVersion":2,"explicitlyDisabled":true}', false],
])('of the stored choice %s', async (text, automatic) => {
  const store = new AutoAdvanceStore(memoryPreferences({ 'puzzleCourseCoach:ken:v1': text }), 'ken')
  expect((await store.load()).automatic).toBe(automatic)
})

const board = { size: 5, stones: [] }
const puzzle = (id: string) => ({
  id,
  board,
  wrongText: 'No.',
  correctText: 'Yes.',
  question: { prompt: id, correctPoints: [{ x: 2, y: 2 }] },
})

async function open(more: Partial<PuzzleSet> = {}, ...ids: readonly string[]) {
  const segments = (ids.length > 0 ? ids : ['a', 'b']).map(puzzle)
  const lesson = readLessonContent({ slug: 'l', sections: [{ segments }] })
  const preferences = memoryPreferences()
  const lifecycle = new TestLifecycle()
  const speaker = observable({ coachId: 'mia' })
  const ai = { close: vi.fn(), follow: () => {}, open: async () => true, isOpen: false }
  const finished = vi.fn(async () => {})
  const showResults = vi.fn()
  const sound = new TestVoicePlayer()
  const lines = Object.entries({ '': 'Well read.', recovered: 'Well corrected.', assisted: 'Now without help.' }).map(
    ([targetKey, text]) => testLine({ event: 'correct', targetKey, text }),
  )
  const coach = testCoach('puzzlePlay', { lines })
  const show = vi.fn()
  const set = { progressKey: 'p', load: async () => lesson, finished, showResults, ...more }
  const player = new PuzzleSetPlayer(set, 'en', {
    progress: new LearningProgressStore(preferences, memoryFiles(), { playerId: 'ken' }),
    autoAdvance: new AutoAdvanceStore(preferences, 'ken'),
    sounds: { play: () => {}, prewarm: () => {} },
    voice: new QuestionVoice(new Narrator(() => sound), () => speaker, 'en', lifecycle),
    newAi: () => ai as unknown as ReturnType<NonNullable<PuzzleSetServices['newAi']>>,
    hints: { ask: async () => true },
    explanations: { ask: async () => true },
    lifecycle,
    speech: coach.speech,
    snackBars: { show },
  })
  player.start()
  await vi.advanceTimersByTimeAsync(0)
  const chooseCoach = (coachId: string) => runInAction(() => Object.assign(speaker, { coachId }))
  const at = () => player.play?.step.id
  return { player, preferences, finished, showResults, lifecycle, sound, show, ai, chooseCoach, at }
}

/** Its first puzzle can be heard. */
const recorded = {
  load: async () => {
    const clip = (id: string) => ({ id, variants: { mia: { href: id, locale: 'EN', coachId: 'mia' } } })
    const roles = ['question', 'correct']
    const segments = [{ ...puzzle('a'), media: roles.map((role) => ({ assetId: role, role })) }, puzzle('b')]
    return readLessonContent({ slug: 'l', sections: [{ segments }], media: roles.map(clip) })
  },
}

const solve = (player: PuzzleSetPlayer) => player.play!.tap(2, 2)

test('a solved puzzle leads to the next, and the last one to the results', async () => {
  const { player, at, finished, showResults } = await open()
  player.play!.tap(0, 0)
  expect([player.coach.status, player.coach.message]).toEqual(['wrong', 'No.'])
  solve(player)
  expect(player.coach.status).toBe('recovered')
  await vi.advanceTimersByTimeAsync(2000)
  expect([player.coach.countdown, at()]).toEqual([6, 'a'])
  await vi.advanceTimersByTimeAsync(6000)
  expect(at()).toBe('b')
  solve(player)
  await vi.advanceTimersByTimeAsync(2500)
  expect(finished).toHaveBeenCalledWith(1)
  expect(showResults).toHaveBeenCalledWith({ independent: 2, withHints: 0, revealed: 0 })
  expect(player.coach.status).toBe('completed')
})

test('where nobody has written anything, the coach has words of their own for each way to solve a puzzle', async () => {
  const segments = [...'abcd'].map((id) => ({ ...puzzle(id), correctText: '' }))
  const { player, at } = await open({ load: async () => readLessonContent({ slug: 'l', sections: [{ segments }] }) })
  const praises = []
  for (const before of [() => {}, () => player.play!.tap(0, 0), player.hint]) {
    await before()
    solve(player)
    praises.push(player.coach.praise)
    expect(player.coach.message).toBe(player.coach.praise)
    await player.next()
    expect(player.coach.praise).toBe('')
  }
  expect(praises).toEqual(['Well read.', 'Well corrected.', 'Now without help.'])
  expect(at()).toBe('d')
})

test('whoever wants quiet is neither read to nor led on, until they want to be', async () => {
  const { player, sound, at } = await open(recorded)
  expect(sound.source).toBe('question')
  await player.toggleMuted()
  expect([player.isMuted, player.coach.isAutomatic, sound.isPlaying]).toEqual([true, false, false])
  await player.toggleMuted()
  expect([player.isMuted, player.coach.isAutomatic, sound.source]).toEqual([false, true, 'question'])
  expect(at()).toBe('a')
})

test('what cannot be kept is not left, and the player hears of it', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  let isCurrent = true
  const { player, show, showResults } = await open({ isSessionCurrent: () => isCurrent }, 'a')
  await player.coach.setAutomatic(false)
  expect(await player.release()).toBe(true)
  isCurrent = false
  expect([await player.release(), show.mock.calls]).toEqual([false, [['couldNotSaveYourLearningProgress']]])
  isCurrent = true
  solve(player)
  isCurrent = false
  await player.finish()
  expect([player.coach.status, show.mock.calls.length]).toEqual(['saveFailed', 2])
  isCurrent = true
  await player.coach.retrySave()
  expect(showResults).toHaveBeenCalledOnce()
})

test('a right move on the way is told, and each move may have its hint', async () => {
  const question = { prompt: 'a', correctMoves: ['C3 C4 D3'] }
  const { player } = await open({
    load: async () => readLessonContent({ slug: 'l', sections: [{ segments: [{ ...puzzle('a'), question }] }] }),
  })
  await player.hint()
  solve(player)
  expect(player.coach.status).toBe('moveAccepted')
  await vi.advanceTimersByTimeAsync(450)
  await player.hint()
  expect(player.play!.question!.hint).toEqual({ column: 3, row: 2 })
  player.play!.tap(3, 2)
  expect(player.coach.status).toBe('assisted')
})

test('what was written about a solved position is read in peace, sentence by sentence', async () => {
  const sentences = ['One.', 'Two.']
  const frozenFeatureSpeech = { text: 'One. Two.', sentences, phase: 'AFTER_REVEAL', audioMode: 'TEXT_ONLY' }
  const segments = [{ ...puzzle('a'), frozenFeatureSpeech }, puzzle('b')]
  const { player, at } = await open({ load: async () => readLessonContent({ slug: 'l', sections: [{ segments }] }) })
  expect(player.play!.remark).toEqual([])
  solve(player)
  expect(player.play!.remark).toEqual(sentences)
  player.readSentence(1)
  await vi.advanceTimersByTimeAsync(20_000)
  expect([at(), player.play!.sentence]).toEqual(['a', 1])
})

test('the coach asks aloud, is silent while somebody plays, and says what there is to say of the answer', async () => {
  const { player, sound, at } = await open(recorded)
  expect(sound.source).toBe('question')
  player.play!.tap(0, 0)
  expect(sound.source).toBeUndefined()
  solve(player)
  sound.duration = 9000
  sound.begin()
  expect(sound.source).toBe('correct')
  // Nobody is led on while the coach speaks.
  await vi.advanceTimersByTimeAsync(8900)
  expect([at(), player.coach.countdown]).toEqual(['a', undefined])
  sound.end()
  await vi.advanceTimersByTimeAsync(200)
  expect(player.coach.countdown).toBe(6)

  await player.toggleMuted()
  player.retry()
  solve(player)
  expect(sound.source).toBeUndefined()
})

test('nobody is led away who looks around, and what was left open comes before the end', async () => {
  const { player, at, finished } = await open({}, 'a', 'b', 'c')
  solve(player)
  await vi.advanceTimersByTimeAsync(3000)
  player.toggleTryPlay()
  await vi.advanceTimersByTimeAsync(20_000)
  expect([at(), player.coach.status, player.coach.canResume]).toEqual(['a', 'paused', true])
  player.retry()
  expect(player.play!.tryPlay).toBeUndefined()
  solve(player)
  await player.goTo(2)
  solve(player)
  await player.next()
  expect([at(), finished.mock.calls.length]).toEqual(['b', 0])
})

test('who switches it off goes at their own pace, also the next time', async () => {
  const { player, at } = await open()
  await player.coach.setAutomatic(false)
  expect([player.coach.isAutomatic, player.coach.status]).toEqual([false, 'disabled'])
  solve(player)
  await vi.advanceTimersByTimeAsync(20_000)
  expect(at()).toBe('a')
  await player.next()
  expect(at()).toBe('b')
})

test('what could not be switched on is switched on when it is tried again', async () => {
  const { player, preferences } = await open()
  await player.coach.setAutomatic(false)
  vi.spyOn(preferences, 'write').mockRejectedValueOnce(new Error('full'))
  await player.coach.setAutomatic(true)
  expect([player.coach.status, player.coach.isAutomatic]).toEqual(['saveFailed', false])
  await player.coach.retrySave()
  expect([player.coach.status, player.coach.isAutomatic]).toEqual(['enabled', true])
})

test('a solution that was shown waits to be understood, and stays one that was shown', async () => {
  const { player } = await open({ showResults: undefined })
  await player.explain()
  await player.explain()
  expect([player.coach.status, player.walk.counts.revealed]).toEqual(['paused', 1])
  player.retry()
  solve(player)
  expect(player.walk.counts).toEqual({ independent: 0, withHints: 0, revealed: 1 })
})

/** Nine boards lead to the answer, and what is said at the last one can be heard. */
const shown = {
  load: async () => {
    const frame = (x: number) => ({ board: { size: 5, stones: [{ x, y: 2 }] }, body: 'Look.' })
    const answerRevealSequence = { intervalMs: 400, frames: [...Array(9).keys()].map(frame) }
    const step = { ...puzzle('a'), correctText: 'There.', media: [{ assetId: 'said', role: 'correct' }] }
    const segments = [{ ...step, question: { ...step.question, answerRevealSequence } }, puzzle('b')]
    const media = [{ id: 'said', variants: { en: { href: 'said' } } }]
    return readLessonContent({ slug: 'l', media, sections: [{ segments }] })
  },
}

test('the boards of an answer follow what is said of them, to the end', async () => {
  const { player, sound, at } = await open(shown)
  await player.explain()
  await vi.advanceTimersByTimeAsync(1000)
  expect(player.play!.clock.frame).toBe(0)
  await vi.advanceTimersByTimeAsync(7 * 1600)
  expect(player.play!.clock.frame).toBe(7)
  await vi.advanceTimersByTimeAsync(1600)
  expect([player.play!.clock.frame, sound.source]).toEqual([8, 'said'])
  sound.duration = 5000
  sound.begin()
  await vi.advanceTimersByTimeAsync(1000)
  sound.end()
  expect([player.play!.clock.finished, at()]).toEqual([true, 'a'])
})

test('the boards of an answer wait for whoever looks away, and go on', async () => {
  const { player, lifecycle, chooseCoach } = await open(shown)
  await player.explain()
  await vi.advanceTimersByTimeAsync(2 * 1600)
  const waits: readonly (readonly [away: () => void, back: () => void])[] = [
    [() => lifecycle.become('paused'), () => lifecycle.become('resumed')],
    [() => player.hold(true), () => player.hold(false)],
    [player.toggleTryPlay, player.toggleTryPlay],
  ]
  for (const [away, back] of waits) {
    const { frame } = player.play!.clock
    away()
    // Another coach goes on where the one before was.
    chooseCoach(`coach ${frame}`)
    await vi.advanceTimersByTimeAsync(20_000)
    expect(player.play!.clock.frame).toBe(frame)
    back()
    await vi.advanceTimersByTimeAsync(1600)
    expect(player.play!.clock.frame).toBe(frame + 1)
  }
})

test('what there is to say of a choice is said once, to its end', async () => {
  const question = { prompt: 'a', choices: [{ id: 'right', text: 'Yes', correct: true }] }
  const load = async () => {
    const { segments, media } = await recorded.load()
    const [asked] = readLessonContent({ slug: 'l', sections: [{ segments: [{ ...puzzle('a'), question }] }] }).segments
    return { ...readLessonContent({ slug: 'l' }), media, segments: [{ ...segments[0]!, question: asked!.question }] }
  }
  const { player, sound } = await open({ load })
  const said = vi.spyOn(sound, 'play')
  await player.explain()
  sound.begin()
  await vi.advanceTimersByTimeAsync(500)
  expect([said.mock.calls, sound.source]).toEqual([[['correct']], 'correct'])
})

test('whoever has seen enough of an answer hears no more of it', async () => {
  const { player, sound } = await open(shown)
  await player.explain()
  await player.explain()
  expect([player.play!.isExplaining, sound.source]).toEqual([false, undefined])
})

test('moves are tried in peace, and the engine leaves with them', async () => {
  const { player, sound, ai } = await open(recorded)
  expect(sound.source).toBe('question')
  await player.askAi()
  expect([player.isExploring, sound.source]).toEqual([true, undefined])
  ai.close.mockClear()
  tryPlayOf(player.play!, player).tryPlay!.onExit()
  expect([player.isExploring, ai.close.mock.calls.length]).toEqual([false, 1])
})

test('the engine is asked about the puzzle itself, also in the middle of its answer', async () => {
  const { player, ai } = await open(shown)
  const asked = vi.spyOn(ai, 'open')
  await player.explain()
  await vi.advanceTimersByTimeAsync(2 * 1600)
  player.toggleTryPlay()
  player.play!.tap(4, 4)
  await player.askAi()
  expect(asked.mock.calls).toEqual([[[]]])
  expect([player.play!.tryPlay!.at.stones, player.play!.isExplaining]).toEqual([[], false])
})

test('a newly chosen coach asks what stands there', async () => {
  const { player, sound, chooseCoach } = await open(recorded)
  player.play!.tap(0, 0)
  expect(sound.source).toBeUndefined()
  player.hold(true)
  chooseCoach('')
  player.hold(false)
  await vi.advanceTimersByTimeAsync(0)
  expect(sound.source).toBe('question')
})

test('when somebody else plays here, nothing is saved and nothing goes on', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  let isCurrent = true
  const { player, at } = await open({ isSessionCurrent: () => isCurrent })
  solve(player)
  isCurrent = false
  await player.next()
  expect([at(), player.coach.status]).toEqual(['a', 'saveFailed'])
  isCurrent = true
  await player.next()
  expect(at()).toBe('b')
})
