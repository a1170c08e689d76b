import { expect, it } from 'vitest'
import { defaultOfflineAiGrades } from './grades.ts'
import {
  gradeTableOf,
  normalizeOfflineWeights,
  type OfflineWeightsEntry,
  parseOfflineWeightsEntry,
  parseOfflineWeightsManifest,
  strongestManifestEntry,
} from './manifest.ts'

const entry: OfflineWeightsEntry = {
  level: 'advanced',
  elo: 7741,
  visits: 64,
  file: 'a.gz',
  bytes: 5000,
  sha256: 'ab12',
  url: 'https://kaloran.example/a.gz',
}

it.each<[string, object, Partial<OfflineWeightsEntry> | undefined]>([
  ['as it should be', {}, {}],
  ['with blanks and capitals', { file: ' a.gz ', sha256: ' AB12', url: `${entry.url}\n` }, {}],
  ['without a strength', { elo: undefined }, { elo: 0 }],
  ['with an impossible strength', { elo: -5 }, { elo: 0 }],
  ['of a level in capitals', { level: 'ADVANCED' }, undefined],
  ['of no bytes', { bytes: 0 }, undefined],
  ['of negative visits', { visits: -1 }, undefined],
  ['with bytes as a text', { bytes: '5000' }, undefined],
  ['without an address', { url: ' ' }, undefined],
  ['in a folder', { file: 'x/a.gz' }, undefined],
  ['in another folder', { file: '..\\a.gz' }, undefined],
  ['that is this folder', { file: '.' }, undefined],
  ['that is the folder above', { file: ' .. ' }, undefined],
])('reads an entry %s', (_, change, expected) => {
  expect(parseOfflineWeightsEntry({ ...entry, ...change })).toEqual(expected && { ...entry, ...expected })
})

it('takes what is usable of an answer', () => {
  const answer = { version: '  ', grades: [{ ...entry, level: 'Advanced' }, { level: 'BEGINNER' }, 7] }
  const manifest = parseOfflineWeightsManifest(normalizeOfflineWeights(answer))
  expect(manifest).toEqual({ version: 'unknown', grades: [entry] })
  for (const nothing of [
    null,
    [],
    { grades: {} },
    { version: '1', grades: [] },
    { grades: [{ ...entry, bytes: 0 }] },
  ]) {
    expect(parseOfflineWeightsManifest(normalizeOfflineWeights(nothing))).toBeUndefined()
  }
})

it('plays at levels that the backend does not offer as the app knows them', () => {
  const grades = [
    { ...entry, elo: 8000 },
    { ...entry, elo: 9000 },
  ]
  expect(gradeTableOf({ version: '1', grades })).toEqual({
    ...defaultOfflineAiGrades,
    advanced: { id: 'offline-advanced', file: 'a.gz', elo: 8000, visits: 64 },
  })
})

it('finds the strongest entry', () => {
  const grades = [
    { ...entry, elo: 1 },
    { ...entry, elo: 2, visits: 8, file: 'short' },
    { ...entry, elo: 2, visits: 9, file: 'long' },
    { ...entry, elo: 2, visits: 9, file: 'later' },
  ]
  expect(strongestManifestEntry({ version: '1', grades })?.file).toBe('long')
  expect(strongestManifestEntry(undefined)).toBeUndefined()
})
