export const offlineAiLevels = ['beginner', 'intermediate', 'advanced'] as const
export type OfflineAiLevel = (typeof offlineAiLevels)[number]

/** How strong an engine plays: the weights it runs on, and how long it thinks. */
export interface OfflineAiGrade {
  readonly id: string
  readonly file: string
  readonly elo: number
  readonly visits: number
}

/** A table that lacks a level plays it as a beginner. */
export type OfflineAiGradeTable = Readonly<Partial<Record<OfflineAiLevel, OfflineAiGrade>>> & {
  readonly beginner: OfflineAiGrade
}

/** Stands in where the backend has not told its grades yet. */
export const defaultOfflineAiGrades = {
  beginner: { id: 'offline-beginner', file: 'ELO1056.txt.gz', elo: 1056, visits: 8 },
  intermediate: { id: 'offline-intermediate', file: 'ELO6204.txt.gz', elo: 6204, visits: 24 },
  advanced: { id: 'offline-advanced', file: 'ELO7741.txt.gz', elo: 7741, visits: 64 },
} as const satisfies OfflineAiGradeTable

export const gradeOfLevel = (grades: OfflineAiGradeTable, level: OfflineAiLevel): OfflineAiGrade =>
  grades[level] ?? grades.beginner
