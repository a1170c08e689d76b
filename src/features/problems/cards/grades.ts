import type { AppLocalizations } from '#core/l10n/table.ts'

/** "5k", "3d", and ranges as "4-6d". */
const gradeLevelPattern = /^(\d+)(?:-(\d+))?\s*([kd])$/i

const parseGrade = (level: string) => gradeLevelPattern.exec(level.trim())

export const isDanLevel = (level: string) => parseGrade(level)?.[3]?.toLowerCase() === 'd'

/** A grade as people say it: "5 kyu", "4–6 dan". */
export function gradeLevelLabel(texts: AppLocalizations, level: string, label = level): string {
  const match = parseGrade(level)
  if (!match) return label
  const [, first, last] = match
  const rank = isDanLevel(level) ? texts.xDan : texts.xKyu
  return last ? texts.rangeXX(first!, rank(Number(last))) : rank(Number(first))
}

const levelBands = ['beginner', 'elementary', 'intermediate', 'dan', 'other'] as const
export type LevelBand = (typeof levelBands)[number]

export function levelBandOf(title: string): LevelBand {
  const match = parseGrade(title)
  if (!match) return 'other'
  if (isDanLevel(title)) return 'dan'
  const kyu = Number(match[1])
  if (kyu > 20) return 'beginner'
  return kyu < 11 ? 'intermediate' : 'elementary'
}

const difficulties: Readonly<Record<string, 'easy' | 'medium' | 'hard' | 'unrated'>> = {
  beginner: 'easy',
  EASY: 'easy',
  intermediate: 'medium',
  MEDIUM: 'medium',
  advanced: 'hard',
  HARD: 'hard',
  unrated: 'unrated',
}

/** A difficulty in the player's language: a word, a grade, or a range of them such as "24k – 22k". */
export function difficultyLabel(texts: AppLocalizations, difficulty: string): string {
  const id = difficulties[difficulty]
  if (id) return texts[id]
  const [first = '', last] = difficulty.split(' – ').map((level) => gradeLevelLabel(texts, level))
  return last ? texts.rangeXX(first, last) : first
}
