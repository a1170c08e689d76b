import { expect, test } from 'vitest'
import type { JsonMap } from '#core/json.ts'
import { memoryPreferences } from '#core/platform/preferences.ts'
import { readLessonContent } from '../content/lesson-reader.ts'
import { lessonVoices, VoiceChoice } from './lesson-voices.ts'

const lessonWith = (...variants: readonly JsonMap[]) =>
  readLessonContent({
    slug: 'l',
    sections: [],
    media: [{ id: 'a', variants: variants.map((variant, at) => ({ key: `en:${at}`, href: 'a.mp3', ...variant })) }],
  })

test('a lesson offers the voices that its coach has in a language, by their names', () => {
  const lesson = lessonWith(
    { voice: 'voice_mx_male_diego', coachId: 'spark' },
    { voice: 'x-male-y', coachId: 'spark' },
    { voice: 'z', gender: 'FEMALE', coachId: 'spark' },
    { voice: 'z', coachId: 'spark' },
    { voice: 'other', coachId: 'atlas' },
    { voice: 'chinese', coachId: 'spark', locale: 'ZH_CN' },
    { voice: 'silent', coachId: 'spark', href: ' ' },
  )
  expect(lessonVoices(lesson, 'spark', 'en')).toEqual([
    { id: 'voice_mx_male_diego', name: 'Diego' },
    { id: 'x-male-y', name: 'Diego' },
    { id: 'z', name: 'Stella' },
  ])
  expect(lessonVoices(lesson, 'spark', 'zh')).toEqual([{ id: 'chinese', name: '老师' }])
})

test('the chosen voice stays, also one from an earlier app, as long as the lesson has it', async () => {
  const preferences = memoryPreferences()
  await preferences.write('path:l:voice:spark', 'b')
  const heardIn = async (...voices: readonly string[]) => {
    const lesson = lessonWith(...voices.map((voice) => ({ voice })))
    const speaker = () => ({ coachId: 'spark', fallbackVoice: 'c' })
    const choice = new VoiceChoice(preferences, 'path:l', 'ja', speaker, () => lesson)
    choice.start()
    await new Promise((done) => setTimeout(done))
    return choice
  }
  const choice = await heardIn('a', 'b', 'c')
  expect(choice.current?.id).toBe('b')
  choice.choose('a')
  expect(await preferences.readText('path:l:voice:spark:EN')).toBe('a')
  expect((await heardIn('a', 'b', 'c')).current?.id).toBe('a')
  expect((await heardIn('b', 'c')).current?.id).toBe('c')
})
