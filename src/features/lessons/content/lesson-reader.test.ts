import { expect, test } from 'vitest'
import { readLessonContent } from './lesson-reader.ts'

const segment = (fields: object) => readLessonContent({ sections: [{ segments: [fields] }] }).segments[0]!

test('the frame around a lesson tells what the lesson leaves out', () => {
  const lesson = { sections: [{ segments: [] }], steps: [{ id: 'a' }, { id: 'b' }], board: { size: '13' } }
  const content = readLessonContent({ lesson, lessonSlug: 'first', revisionNo: 4, resolvedContentLocale: 'EN' })
  expect(content).toMatchObject({ slug: 'first', revision: 4, resolvedContentLocale: 'EN', boardSize: 13 })
  expect(content.segments.map(({ id, kind, board }) => [id, kind, board?.size])).toEqual([
    ['a', 'explain', 13],
    ['b', 'explain', 13],
  ])
})

test.each([
  ['Plain', { zh: 'Plain', en: 'Plain' }],
  [{ zh: '中' }, { zh: '中', en: '' }],
  [{ en: 'Only' }, { zh: 'Only', en: 'Only' }],
  [7, { zh: '', en: '' }],
])('the title %o', (title, read) => {
  expect(segment({ title }).title).toEqual(read)
})

test('what lights up on the board keeps within bounds', () => {
  const effect = (fields: object) =>
    segment({ boardSequence: { beats: [{ boardPresentation: { effects: [fields] } }] } }).boardSequence!.beats[0]!
      .boardPresentation!.effects[0]!
  expect(effect({ kind: 'POINT_PULSE', delayMs: 9000, durationMs: 10, repeat: 9 })).toMatchObject({
    kind: 'point-pulse',
    delayMs: 3000,
    durationMs: 80,
    repeat: 3,
  })
  const region = { top: 2, left: 3 }
  expect(effect({ source: 'region', region }).region).toEqual({ top: 2, left: 3, bottom: 0, right: 0 })
  expect(effect({ source: 'board', region }).region).toBeUndefined()
})

test('a question takes its first point for the expected one, and only known kinds of answers', () => {
  const { question } = segment({ question: { correctPoints: [{ x: 3, y: 4 }], expectedMove: { color: 'WHITE' } } })
  expect(question).toMatchObject({ correctPoint: { column: 3, row: 4 }, playerColor: 'white' })
  expect(() => segment({ question: { answerGraph: { model: 'other', autoReplyPolicy: 'preferred-edge' } } })).toThrow(
    'model',
  )
})

test('what is damaged is left out', () => {
  const { media, segments } = readLessonContent({
    media: [{ key: 'a', variants: [{ url: 'x' }, { key: 'zh', url: 'y', locale: 'ZH_CN' }] }, { type: 'audio' }],
    sections: [
      {
        segments: [
          { materialRefs: [{ lessonSlug: 'a' }], poolTags: ['x', '', 3], stageJson: '[1]', encounterJson: '{"a":1}' },
        ],
      },
    ],
  })
  expect([...media.get('a')!.variants.values()]).toMatchObject([{ href: 'y', locale: 'zh-CN', partCount: 1 }])
  expect(media.size).toBe(1)
  expect(segments[0]).toMatchObject({ materialRefs: [], poolTags: ['x', '3'], stage: undefined, encounter: { a: 1 } })
})
