import { expect, it } from 'vitest'
import { randomFrom } from '#core/random.ts'
import { sniffAvatarContentType } from './avatar-api.ts'
import { AvatarBatchPicker, type AvatarResource } from './avatars.ts'

const faces = (count: number): readonly AvatarResource[] =>
  Array.from({ length: count }, (_, index) => ({ id: `${index}`, groupCode: 'default', gender: 'other', url: '' }))

it('shows every face of a group before any comes again, and never the same two batches in a row', () => {
  const picker = new AvatarBatchPicker(randomFrom(3))
  const [first, second, third, fourth] = Array.from({ length: 4 }, () =>
    picker.next('all', faces(20)).map(({ id }) => id),
  )
  expect(new Set([...first!, ...second!]).size).toBe(16)
  expect(new Set([...first!, ...second!, ...third!]).size).toBe(20)
  expect(third).toHaveLength(8)
  expect(third!.filter((id) => second!.includes(id))).toEqual([])
  expect(fourth!.filter((id) => third!.includes(id))).toEqual([])
})

it.each([0, 1, 5])('a group of %i faces is one batch', (count) => {
  const picker = new AvatarBatchPicker(randomFrom(3))
  for (const _ of [1, 2]) expect(picker.next('all', faces(count))).toHaveLength(count)
})

const text = (letters: string) => [...letters].map((letter) => letter.charCodeAt(0))

it.each([
  [[0x89, ...text('PNG\r\n'), 0x1a, 0x0a], 'image/png'],
  [[0x89, ...text('PNG\r\n'), 0x1a], undefined],
  [[0xff, 0xd8, 0xff], 'image/jpeg'],
  [text('RIFF____WEBP'), 'image/webp'],
  [text('RIFF____WAVE'), undefined],
  [text('____RIFFWEBP'), undefined],
  [text('GIF89a'), undefined],
  [[], undefined],
])('takes %j for %s', (bytes, type) => {
  expect(sniffAvatarContentType(new Uint8Array(bytes))).toBe(type)
})
