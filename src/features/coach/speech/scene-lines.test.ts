import { expect, test } from 'vitest'
import type { ReviewKeyPoint } from '#core/engine/key-move.ts'
import type { AppUiLocale } from '#core/l10n/locale.ts'
import { en } from '#core/l10n/messages/en.ts'
import { builtInLines } from '../catalogue/built-in-lines.ts'
import { CoachCatalogue, type CoachLine } from '../catalogue/catalogue.ts'
import { builtInProfileOrDefault } from '../catalogue/coach.ts'
import { CoachLinePicker } from './line-picker.ts'
import { problemLineCandidates } from './problem-lines.ts'
import type { Happening } from './remark.ts'
import { linesOfScene } from './scenes.ts'
import { testLine } from './test-coach.ts'
import type { CoachEvent, CoachScene } from './vocabulary.ts'

const line = (text: string, weight = 1) => ({ text, weight })

test('the last lines are left out, as far as there are others', () => {
  const draws = (texts: string[], count: number) => {
    const picker = new CoachLinePicker(() => 0)
    return Array.from(
      { length: count },
      () =>
        picker.pickAvoidingRecent(
          texts.map((text) => line(text)),
          'key',
        )?.text,
    )
  }
  expect(draws(['a'], 3)).toEqual(['a', 'a', 'a'])
  expect(draws(['a', 'b'], 4)).toEqual(['a', 'b', 'a', 'b'])
  expect(draws(['a', 'b', 'c', 'd', 'e'], 6)).toEqual(['a', 'b', 'c', 'd', 'a', 'b'])
  expect(draws([], 1)).toEqual([undefined])
})

test('every line is said once before any comes again, and none twice in a row', () => {
  const picker = new CoachLinePicker()
  const lines = ['a', 'b', 'c'].map((text) => line(text))
  for (let round = 0; round < 20; round++) {
    const before = picker.pickUnusedInCycle(lines, 'key')!.text
    const others = [picker.pickUnusedInCycle(lines, 'key')!.text, picker.pickUnusedInCycle(lines, 'key')!.text]
    expect([before, ...others].sort()).toEqual(['a', 'b', 'c'])
  }
  const texts = Array.from({ length: 60 }, () => picker.pickUnusedInCycle(lines, 'other')!.text)
  expect(texts.some((text, index) => text === texts[index + 1])).toBe(false)
})

test.each([
  [0.24, 'light'],
  [0.26, 'heavy'],
])('a weight below one counts as one: at %f %s is drawn', (chance, text) => {
  const picker = new CoachLinePicker(() => chance)
  expect(picker.pickAvoidingRecent([line('light', -5), line('heavy', 3)], 'key')?.text).toBe(text)
})

function chooser(scene: CoachScene, coach: string, lines: readonly CoachLine[] = [], locale: AppUiLocale = 'en') {
  const catalogue = new CoachCatalogue()
  if (lines.length) {
    catalogue.ingestCoachCatalogue([{ profile: builtInProfileOrDefault(coach), lines }], locale, scene)
  }
  const sceneLines = linesOfScene[scene](catalogue)
  return (happening: Happening) => sceneLines.choose(happening, { coach, locale, texts: en })
}

const learning = (event: CoachEvent): Happening => ({ about: 'learning', event })

test('without a server a coach speaks the lines of the app, in any of the five languages', () => {
  expect(chooser('home', 'mia', [], 'zhTw')(learning('dailyGoal'))?.text).toBe('今天完成一个小目标，就很了不起。')
  expect(chooser('home', 'spark', [], 'ja')(learning('dailyGoal'))?.text).toBe(
    'One clear goal today. Finish it, then celebrate it.',
  )
  expect(chooser('home', 'mia')(learning('dailyGoal'))).toBeUndefined()
  expect(chooser('home', 'spark')(learning('greeting'))).toBeUndefined()
})

test('problems: help outweighs mistakes, and few lines are made up for with questions', () => {
  const choose = (coach: string, event: CoachEvent, usedHelp: boolean, locale: AppUiLocale, task = '') =>
    problemLineCandidates(new CoachCatalogue(), coach, locale, { event, usedHelp, task }).map(({ text }) => text)
  expect(choose('atlas', 'solvedWithMistakes', true, 'en')[0]).toMatch(/next time look for this key point first/)
  expect(choose('atlas', 'solvedWithMistakes', false, 'en')[0]).toMatch(/^Corrected well/)
  expect(choose('mia', 'solvedPerfect', false, 'en')[0]).toMatch(/^Spot on/)
  expect(choose('atlas', 'solvedPerfect', false, 'zhCn')[0]).toBe('看得很准，一下就找到了要点。')
  expect(choose('mia', 'wrongMove', false, 'zhCn')).toHaveLength(builtInLines('mia', 'zhCn', 'wrongMove').length + 5)
  expect(choose('guest', 'wrongMove', false, 'en')).toEqual([])
  expect(choose('atlas', 'wrongMove', false, 'en')).toContain(
    'What reply would you least like to face after that move?',
  )
  // What the problem asks for brings more.
  expect(choose('atlas', 'wrongMove', false, 'zhCn', 'race')).toContain('再数一次：差几气？')
})

test('a moment of the path stays two seconds longer than it takes to read', () => {
  const chosen = chooser(
    'puzzlePath',
    'spark',
  )({
    about: 'path',
    event: 'interactionIdle',
    moment: 'locate',
  })
  expect(chosen).toMatchObject({ text: 'Tap the corner arrow to jump back to your stone.', staysFor: 4560 + 2200 })
})

test('in a game the words of the app stand in for a coach who has none', () => {
  const lines = [
    testLine({ event: 'aiMove', targetType: 'MOVE', targetKey: 'cut', text: 'That cuts you in two.' }),
    testLine({ event: 'maxim', targetType: 'TOPIC', targetKey: 'safety', text: 'Connect first.' }),
    testLine({ event: 'gameStart', text: 'Have a good game.' }),
    testLine({ event: 'segmentStart', targetType: 'SEGMENT', targetKey: 'play.flow.resumed', text: 'Where were we?' }),
  ]
  const choose = chooser('aiGame', 'atlas', lines)
  const onBoard = (key: string) => choose({ about: 'board', event: 'aiMove', key })
  const at = (event: CoachEvent, moment: string) => choose({ about: 'game', event, moment })?.text
  expect(choose({ about: 'saying', event: 'aiMove', topics: ['joseki', 'safety'] })?.text).toBe('Connect first.')
  expect(onBoard('cut')?.text).toBe('That cuts you in two.')
  expect(onBoard('capture')).toBeUndefined()
  expect(at('gameStarted', 'start_black')).toBe('Have a good game.')
  expect(at('gameStarted', 'resumed')).toBe('Where were we?')
  expect(at('retry', 'undo_done')).toBe(en.coachPlayLine('undo_done'))
  expect(at('aiMove', 'nothing known')).toBeUndefined()
})

const keyPoint = (code: string, exposure: ReviewKeyPoint['exposure']): ReviewKeyPoint => ({
  code,
  exposure,
  stoneCount: 7,
  stones: [{ column: 2, row: 3 }],
})

test('a review gives a reason once for each attempt, and says when it is the same again', () => {
  const point = (targetKey: string, text: string, event = 'keyMove') =>
    testLine({ event, targetType: 'MOVE', targetKey, text, audioSource: 'asset:x.mp3' })
  const choose = chooser('gameReview', 'atlas', [
    point('point.weak_group', 'Move {moveNumber} left {stoneCount} stones behind.'),
    point('point.weak_group.again', 'The same weakness again.'),
    point('point.shape', '{secret}'),
    point('point.late', 'Too late.', 'incorrect'),
  ])
  const points = [keyPoint('SHAPE', 'OBSERVE'), keyPoint('LATE', 'REVEAL'), keyPoint('WEAK_GROUP', 'OBSERVE')]
  const at = (event: CoachEvent, moveNumber: number, hasRetry = false) =>
    choose({
      about: 'review',
      event,
      facts: { stopIndex: 1, stopCount: 3, moveNumber, attempt: 0 },
      keyPoints: points,
      hasRetry,
    })
  const first = at('keyMoveSelected', 12)
  expect([first?.text, first?.audioSource, first?.stones]).toEqual([
    'Move 12 left 7 stones behind.',
    undefined,
    [{ column: 2, row: 3 }],
  ])
  expect(at('keyMoveSelected', 12)).toMatchObject({ isMissing: true, text: en.coachReviewPhase('observe') })
  expect(at('keyMoveSelected', 30)).toMatchObject({ text: 'The same weakness again.', audioSource: 'asset:x.mp3' })
  expect(at('wrongMove', 30, true)).toMatchObject({ isMissing: true })
  expect(at('wrongMove', 40)?.text).toBe('Too late.')
  at('reviewStarted', 0)
  expect(at('keyMoveSelected', 30)?.text).toBe('Move 30 left 7 stones behind.')
})

test('three stops of a review get a saying and keep it', () => {
  const sayings = ['a', 'b', 'c', 'd', 'e'].map((text) =>
    testLine({ event: 'maxim', targetType: 'TOPIC', targetKey: 'liberties', text }),
  )
  const choose = chooser('gameReview', 'atlas', sayings)
  const takeaway = (stopIndex: number) =>
    choose({
      about: 'review',
      event: 'segmentStarted',
      step: 'takeaway',
      facts: { stopIndex, stopCount: 5 },
      topics: ['liberties'],
    })?.text
  const given = [takeaway(0), takeaway(1), takeaway(2)]
  expect(new Set(given).size).toBe(3)
  expect(takeaway(3)).toBe(en.coachReviewPhase('takeaway'))
  expect([takeaway(0), takeaway(1), takeaway(2)]).toEqual(given)
})

test('a mistake outside the steps of a review has a line for its kind, else for its grade, with names in the language', () => {
  const about = (targetKey: string, text: string) => testLine({ event: 'retry', targetType: 'MOVE', targetKey, text })
  const choose = chooser('gameReview', 'atlas', [
    about('blunder.endgame_loss', '{playerColor} lost the endgame.'),
    about('blunder.general', 'That was grave.'),
  ])
  const say = (target: string) =>
    choose({
      about: 'review',
      event: 'retry',
      target,
      names: { playerColor: 'white' },
      facts: { stopIndex: 1, stopCount: 1 },
    })?.text
  expect(['blunder.endgame_loss', 'blunder.life_and_death', 'mistake.general'].map(say)).toEqual([
    'White lost the endgame.',
    'That was grave.',
    undefined,
  ])
})
