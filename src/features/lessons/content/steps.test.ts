import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { en } from '#core/l10n/messages/en.ts'
import { sayIn } from '#core/l10n/say.ts'
import { stepHeading } from '../texts.ts'
import { readBoardSequence, readLessonContent } from './lesson-reader.ts'
import { SequenceClock } from './sequence-clock.ts'
import { StageMediaLibrary } from './stage-audio.ts'
import { dailyMaterialSeed, expandMaterialPool, lessonStepsToPlay } from './steps-to-play.ts'

beforeEach(() => void vi.useFakeTimers({ now: new Date('2027-01-05T10:00:00Z') }))
afterEach(() => void vi.useRealTimers())

const lesson = (...segments: readonly object[]) => readLessonContent({ slug: 'a', sections: [{ segments }] })
const pool = { id: 'pool', variationPurpose: 'coach-material-pool', variations: [{ id: 'x' }, { id: 'y' }] }

test('each step knows what it is there for', () => {
  const roles = (...steps: readonly object[]) =>
    lessonStepsToPlay(lesson(...steps)).map(({ outlineSlot }) => outlineSlot)
  expect(roles({})).toEqual(['hook'])
  expect(roles({}, {}, { kind: 'practice' }, { question: {} }, {})).toEqual(['hook', 'show', 'try', 'try', 'wrap'])
  expect(roles({ outlineSlot: 'try' }, { outlineRole: 'SHOW' })).toEqual(['try', 'show'])
})

test('a day keeps its choice, and another day may choose otherwise', () => {
  const chosen = () => lessonStepsToPlay(lesson(pool))[0]!.id
  const days = Array.from({ length: 12 }, (_, day) => {
    vi.setSystemTime(new Date(2027, 0, 5 + day, 12))
    expect(chosen()).toBe(chosen())
    return chosen()
  })
  expect(new Set(days)).toEqual(new Set(['pool', 'x', 'y']))
  expect(dailyMaterialSeed('a')).toBeGreaterThan(0)
})

test('other steps join a pool by name or by tag', () => {
  const tagged = {
    ...pool,
    poolTags: ['t'],
    materialRefs: [
      { lessonSlug: 'a', segmentId: 'b' },
      { lessonSlug: 'z', segmentId: 'c' },
    ],
  }
  const content = lesson(
    tagged,
    { id: 'b' },
    { id: 'c', poolTags: ['t'] },
    { id: 'd', kind: 'practice', poolTags: ['t'] },
  )
  const { variations } = expandMaterialPool(content, content.segments[0]!)
  expect(variations.map(({ id }) => id)).toEqual(['x', 'y', 'b', 'c'])
})

test('boards come one after the other, but wait for a voice', () => {
  const clock = new SequenceClock()
  const frames = [{}, {}, {}, {}]
  clock.play(readBoardSequence({ frames, intervalMs: 1000 }), { revealing: true })
  expect(clock.remaining).toBe(3000)
  const shown = Array.from({ length: 5 }, () => {
    const { frame, finished } = clock
    vi.advanceTimersByTime(1000)
    return `${frame}${finished ? ' finished' : ''}`
  })
  expect(shown).toEqual(['0', '1', '2', '3', '3 finished'])
  clock.play(readBoardSequence({ frames, playbackVersion: 2, beats: [{}] }))
  vi.advanceTimersByTime(60_000)
  expect([clock.frame, clock.remaining, clock.finished]).toEqual([0, 0, false])
  clock.play(readBoardSequence({ frames: [{}] }), { revealing: true })
  expect(clock.finished).toBe(true)
})

test('a battle finds its recordings', () => {
  const assets = [
    { id: 'a', variants: { 'zh-CN:x': { href: 'zh' }, 'en:x': { href: ' ', url: 'en' } } },
    { id: 'b', shared: { href: 'shared' }, variants: { en: { href: 'own' } } },
    { id: 'c', type: 'video', shared: { href: 'film' } },
  ]
  const library = new StageMediaLibrary(assets, 'en')
  expect(
    library.initialNarration([
      { assetId: 'b', role: 'initial' },
      { assetId: 'a', role: 'narration' },
    ]),
  ).toBe('en')
  expect(library.initialNarration([{ assetId: 'c' }, { assetId: 'b', variantKey: 'en' }])).toBe('own')
  expect(library.initialNarration([{ assetId: 'b', role: 'narration', beatId: '1' }])).toBeUndefined()
  expect(library.beat([{ assetId: 'b', beatId: '1', variantKey: 'gone' }], '1')).toBe('shared')
})

test.each([
  ['Atari!', 'Look here', 0, 'hook', 'Atari!'],
  ['Atari!', 'Look here', 1, 'show', 'Look here'],
  ['Atari!', '', 1, 'show', 'Atari!'],
  ['', '', 1, 'try', 'さあ、やってみよう'],
  ['', '', 1, 'TRY', '続けよう'],
])('above a step of "%s" called "%s" stands its name', (lesson, step, index, role, heading) => {
  expect(sayIn(en, 'ja', stepHeading(lesson, step, index, role))).toBe(heading)
})
