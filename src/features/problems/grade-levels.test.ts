import { expect, test, vi } from 'vitest'
import { memoryPreferences } from '#core/platform/preferences.ts'
import { parseGradeLevel } from '#core/problems/lists.ts'
import { decodeGradeCatalogSnapshot, defaultGradeLevels, GradeCatalogCache } from './grade-levels.ts'

const levels = [parseGradeLevel({ level: '5k', totalCount: 9, solvedCount: 2, remainingCount: 7 })]

test('the grades of the last run are there again, and newer ones win', async () => {
  const preferences = memoryPreferences()
  await new GradeCatalogCache(preferences).writeGradeCatalogSnapshot(' ', levels)
  expect(await preferences.keys()).toEqual(['problems.catalog.level.grade.v1.default'])

  const cache = new GradeCatalogCache(preferences)
  expect(cache.cachedGradeLevels('default')).toBe(defaultGradeLevels)
  const reading = cache.readGradeCatalogSnapshot('')
  const newer = [parseGradeLevel({ level: '4k' })]
  void cache.writeGradeCatalogSnapshot('', newer)
  expect(await reading).toBe(newer)
  expect(await new GradeCatalogCache(preferences).readGradeCatalogSnapshot('')).toEqual(newer)
  await cache.writeGradeCatalogSnapshot('', [])
  expect(cache.cachedGradeLevels('')).toBe(newer)
})

test.each([undefined, '', 'no JSON', '{"levels": []}', '[]'])('%j holds no grades', (text) => {
  expect(decodeGradeCatalogSnapshot(text)).toBeUndefined()
})

test('a device that forbids storage keeps the usual grades', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const preferences = { ...memoryPreferences(), readText: () => Promise.reject(new Error('No storage')) }
  const cache = new GradeCatalogCache(preferences as never)
  expect(await cache.readGradeCatalogSnapshot('')).toBeUndefined()
  expect(warn).toHaveBeenCalledWith('Problem catalog snapshot read failed: Error: No storage')
  expect(cache.cachedGradeLevels('')).toHaveLength(34)
  warn.mockRestore()
})
