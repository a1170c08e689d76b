import { isJsonMap } from '../../json.ts'
import { defaultOfflineAiGrades, type OfflineAiGradeTable, type OfflineAiLevel, offlineAiLevels } from './grades.ts'

/** Which weights files the backend offers. It is kept on the device in this very form, as JSON. */
export interface OfflineWeightsManifest {
  readonly version: string
  /** At least one. */
  readonly grades: readonly OfflineWeightsEntry[]
}

export interface OfflineWeightsEntry {
  readonly level: OfflineAiLevel
  /** 0 when it is not known. */
  readonly elo: number
  readonly visits: number
  /** A bare name, no path. */
  readonly file: string
  readonly bytes: number
  /** In lower-case hexadecimal. */
  readonly sha256: string
  readonly url: string
}

/** Leaves out the entries that cannot be used; nothing when none is left. */
export function parseOfflineWeightsManifest(value: unknown): OfflineWeightsManifest | undefined {
  if (!isJsonMap(value) || !Array.isArray(value.grades)) return undefined
  const grades = value.grades.flatMap((entry) => parseOfflineWeightsEntry(entry) ?? [])
  if (grades.length === 0) return undefined
  return { version: filledText(value.version) ?? 'unknown', grades }
}

export function parseOfflineWeightsEntry(value: unknown): OfflineWeightsEntry | undefined {
  if (!isJsonMap(value)) return undefined
  const level = offlineAiLevels.find((name) => name === value.level)
  const file = filledText(value.file)
  const sha256 = filledText(value.sha256)?.toLowerCase()
  const url = filledText(value.url)
  const visits = countingNumber(value.visits)
  const bytes = countingNumber(value.bytes)
  if (!level || !file || !sha256 || !url || !visits || !bytes || !isFileName(file)) return undefined
  return { level, elo: countingNumber(value.elo) ?? 0, visits, file, bytes, sha256, url }
}

/** The backend may write its levels in capitals. */
export function normalizeOfflineWeights(answer: unknown): unknown {
  if (!isJsonMap(answer) || !Array.isArray(answer.grades)) return answer
  const grades = answer.grades.map((entry) =>
    isJsonMap(entry) && typeof entry.level === 'string' ? { ...entry, level: entry.level.toLowerCase() } : entry,
  )
  return { ...answer, grades }
}

const filledText = (value: unknown): string | undefined =>
  typeof value === 'string' ? value.trim() || undefined : undefined

function countingNumber(value: unknown): number | undefined {
  const number = typeof value === 'number' ? Math.trunc(value) : 0
  return number >= 1 ? number : undefined
}

/** The names of folders would lead out of the place for weights. */
const isFileName = (text: string) => !/[/\\]/.test(text) && text !== '.' && text !== '..'

export function gradeTableOf({ grades }: OfflineWeightsManifest): OfflineAiGradeTable {
  const table: Partial<Record<OfflineAiLevel, OfflineAiGradeTable['beginner']>> = {}
  for (const { level, file, elo, visits } of grades) table[level] ??= { id: `offline-${level}`, file, elo, visits }
  return { ...defaultOfflineAiGrades, ...table }
}

/** The highest Elo; of equal ones the one that thinks longer, then the one named first. */
export function strongestManifestEntry(manifest: OfflineWeightsManifest | undefined): OfflineWeightsEntry | undefined {
  return manifest?.grades.reduce((best, entry) =>
    entry.elo > best.elo || (entry.elo === best.elo && entry.visits > best.visits) ? entry : best,
  )
}
