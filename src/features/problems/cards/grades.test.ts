import { expect, it } from 'vitest'
import { en } from '#core/l10n/messages/en.ts'
import { difficultyLabel, gradeLevelLabel, levelBandOf } from './grades.ts'

it.each([
  ['5k', '5 kyu', 'intermediate'],
  ['15k', '15 kyu', 'elementary'],
  ['21-25k', '21–25 kyu', 'beginner'],
  ['10k', '10 kyu', 'intermediate'],
  ['3d', '3 dan', 'dan'],
  ['1-3D', '1–3 dan', 'dan'],
  ['pro', 'Professional', 'other'],
])('the grade %s reads %s', (level, label, band) => {
  expect(gradeLevelLabel(en, level, 'Professional')).toBe(label)
  expect(levelBandOf(level)).toBe(band)
})

it.each([
  ['beginner', 'Easy'],
  ['MEDIUM', 'Medium'],
  ['unrated', 'Unrated'],
  ['12k', '12 kyu'],
  ['30k – 1d', '30 kyu – 1 dan'],
  ['misc', 'misc'],
])('the difficulty %s reads %s', (difficulty, label) => {
  expect(difficultyLabel(en, difficulty)).toBe(label)
})
