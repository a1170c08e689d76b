import { expect, test, vi } from 'vitest'
import { memoryPreferences } from '#core/platform/preferences.ts'
import { parseGradeLevel } from '#core/problems/lists.ts'
import { grades, problemsOf } from '../../../server/problems/body.ts'
import { gradeSnapshots, usualGradeLevels } from './grade-levels.ts'

const levels = [parseGradeLevel({ level: '5k', totalCount: 9, solvedCount: 2, remainingCount: 7 })]

test('the grades of the last run are there again', async () => {
  const preferences = memoryPreferences()
  await gradeSnapshots(preferences).write('guest', levels)
  expect(await preferences.keys()).toEqual(['problems.catalog.level.grade.v1.guest'])
  expect(await gradeSnapshots(preferences).read('guest')).toEqual(levels)
})

test('before the server has answered, the app counts as it does', () => {
  expect(usualGradeLevels.map(({ level, totalCount }) => [level, totalCount])).toEqual(
    grades.map((grade) => [grade, problemsOf(grade).size]),
  )
})

test.each(['no JSON', '{"levels": []}', '{"items": []}', '[]'])('%j holds no grades', async (text) => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const preferences = memoryPreferences({ 'problems.catalog.level.grade.v1.guest': text })
  expect(await gradeSnapshots(preferences).read('guest')).toBeUndefined()
  warn.mockRestore()
})
