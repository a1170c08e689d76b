import { expect, test } from 'vitest'
import { readLessonContent } from './lesson-reader.ts'
import { buildNarrationScript, splitSpeechText } from './narration-script.ts'

/** A recording in both languages; its file names them. */
const clip = (id: string, variants: object = {}) => ({
  id,
  variants: { 'zh-CN': { href: `${id}.zh` }, en: { href: `${id}.en` }, ...variants },
})
const uses = (assetId: string, role = 'narration', more: object = {}) => ({ assetId, role, ...more })

function script(
  step: object,
  media: readonly object[] = [],
  options: Partial<Parameters<typeof buildNarrationScript>[2]> = {},
) {
  const content = readLessonContent({ sections: [{ segments: [step] }], media })
  return buildNarrationScript(content, content.segments[0]!, { language: 'en', ...options })
}
const heard = (...given: Parameters<typeof script>) => script(...given).tracks.map(({ url, text }) => `${url}: ${text}`)

const body = 'One. Two.'

test.each([
  ['a recording for each sentence, in their order', [uses('a-10'), uses('a-2')], ['a-2.en: One.', 'a-10.en: Two.']],
  ['as many recordings as it takes', [uses('a-2')], ['a-2.en: One. Two.']],
  ['what a person spoke before what was generated', [uses('generated-audio-1'), uses('a-2')], ['a-2.en: One. Two.']],
  ['nothing without a recording', [], []],
  ['nothing for another role', [uses('a-2', 'hint')], []],
])('a step is read with %s', (_, media, tracks) => {
  const assets = ['a-2', 'a-10', 'generated-audio-1'].map((id) => clip(id))
  expect(heard({ body, media }, assets)).toEqual(tracks)
})

test('the coach speaks with one voice, and in parts only when all are there', () => {
  const voices = { en: { href: 'a', voice: 'a' }, 'en:b': { href: 'b', voice: 'b' } }
  const step = { body: 'Hi', media: [uses('x')] }
  expect(heard(step, [clip('x', voices)], { fallbackVoice: 'b' })).toEqual(['b: Hi'])
  expect(heard(step, [clip('x', voices)], { fallbackVoice: 'b', voice: 'a' })).toEqual(['a: Hi'])
  const part = (partIndex: number) => ({ href: `part${partIndex}`, locale: 'en', partIndex, partCount: 2 })
  expect(heard(step, [{ id: 'x', variants: { one: part(1) } }])).toEqual([])
  expect(heard(step, [{ id: 'x', variants: { one: part(1), two: part(0) } }])).toEqual(['part0: Hi', 'part1: Hi'])
})

test('a prompt that the text says already is not read again', () => {
  const media = [uses('a'), uses('q', 'question')]
  const ask = (prompt: string) => heard({ body: 'Black to play.', media, question: { prompt } }, [clip('a'), clip('q')])
  expect(ask('Black to  play.')).toEqual(['a.en: Black to play.'])
  expect(ask('BLACK TO PLAY: where?')).toEqual(['q.en: BLACK TO PLAY: where?'])
  expect(ask('Where?')).toEqual(['a.en: Black to play.', 'q.en: Where?'])
})

const sequence = {
  playbackVersion: 2,
  frames: [{}, {}],
  beats: [
    { beatId: 'one', frameIndex: 0, narration: 'First' },
    { beatId: 'two', frameIndex: 1, narration: 'Second' },
  ],
}
const beats = { boardSequence: sequence, media: [uses('a', 'narration', { beatId: 'one' })] }

test('the boards of a sequence follow what is said, heard or read', () => {
  const { tracks, incomplete } = script(beats, [clip('a')], { courseFlow: true })
  expect(tracks).toMatchObject([
    { url: 'a.en', text: 'First', key: 'one', frameIndex: 0 },
    { url: '', text: 'Second', key: 'two', frameIndex: 1 },
  ])
  expect(incomplete).toBe(true)
  expect(script(beats, [clip('a')], { courseFlow: true, muted: true }).incomplete).toBe(false)
  expect(heard(beats, [clip('a')], { resumeFrom: tracks[1] })).toEqual([': Second'])
  expect(heard(beats, [clip('a')], { resumeFrom: { ...tracks[1]!, key: 'gone' } })).toHaveLength(2)
})

test('an answer is explained with its own recordings', () => {
  const step = {
    question: { prompt: 'Where?', answerRevealSequence: sequence },
    media: [uses('a', 'narration', { beatId: 'one' }), uses('b', 'correct', { beatId: 'one' })],
  }
  expect(heard(step, [clip('a'), clip('b')], { revealing: true })[0]).toBe('b.en: First')
})

test.each([
  ['Black to play. Find the vital point!', ['Black to play.', 'Find the vital point!']],
  ['A. B.\nC', ['A. B.', 'C']],
  ['黑先。好！', ['黑先。', '好！']],
  ['  ', []],
])('%j is said in parts', (text, parts) => expect(splitSpeechText(text)).toEqual(parts))
