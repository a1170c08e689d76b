import type { StoneColor } from '../go/stone.ts'
import { FormatError, isJsonMap, type JsonMap } from '../json.ts'

/**
 * Readers of problem content, which is used whole or not at all: each takes an object and the name of its member, and
 * throws a `FormatError` that names it. A missing member and a null one are the same.
 */

const refuse = (message: string): never => {
  throw new FormatError(message)
}

export function ensure(holds: boolean, message: string): asserts holds {
  if (!holds) refuse(message)
}

export function requireNonEmptyString(map: JsonMap, key: string): string {
  const value = map[key]
  return typeof value === 'string' && value !== '' ? value : refuse(`${key} must be a non-empty string`)
}

export function requireInt(map: JsonMap, key: string): number {
  const value = map[key]
  return Number.isInteger(value) ? (value as number) : refuse(`${key} must be an integer`)
}

/** Items of lists are no members, and are called by what they are. */
export function requireItemObject(value: unknown, name: string): JsonMap {
  return isJsonMap(value) ? value : refuse(`${name} must be an object`)
}

export const requireObject = (map: JsonMap, key: string): JsonMap => requireItemObject(map[key], key)

export function requireList(map: JsonMap, key: string): readonly unknown[] {
  const value = map[key]
  return Array.isArray(value) ? value : refuse(`${key} must be a list`)
}

export function requireStringList(map: JsonMap, key: string): readonly string[] {
  const values = requireList(map, key)
  ensure(
    values.every((value) => typeof value === 'string' && value !== ''),
    `${key} must contain non-empty strings`,
  )
  ensure(new Set(values).size === values.length, `${key} contains duplicate values`)
  return values as readonly string[]
}

export function requireEnumText<T extends string>(map: JsonMap, key: string, known: readonly T[]): T {
  const value = requireNonEmptyString(map, key)
  return known.find((text) => text === value) ?? refuse(`Unsupported ${key}: ${value}`)
}

export const requireStoneColor = (map: JsonMap, key: string): StoneColor =>
  requireEnumText(map, key, ['black', 'white'])

export function requireSha256Hex(map: JsonMap, key: string): string {
  const value = requireNonEmptyString(map, key)
  return /^[0-9a-f]{64}$/.test(value) ? value : refuse(`${key} must be a lowercase SHA-256`)
}

export function requirePreferredFlag(map: JsonMap): boolean {
  return typeof map.preferred === 'boolean' ? map.preferred : refuse('preferred must be a boolean')
}

/** One text in several languages by their tags, in the order of the document. */
export type LocalizedTexts = ReadonlyMap<string, string>

/** Takes a list of `{ locale, text }`, as the server sends it, or an object with the locales as its members. */
export function requireLocalizedTexts(map: JsonMap, key: string): LocalizedTexts {
  const value = map[key]
  const texts = new Map<string, string>()
  if (Array.isArray(value)) {
    for (const item of value) {
      const entry = requireItemObject(item, key)
      const locale = requireNonEmptyString(entry, 'locale')
      const text = requireNonEmptyString(entry, 'text')
      ensure((texts.get(locale) ?? text) === text, `${key} contains duplicate locale: ${locale}`)
      texts.set(locale, text)
    }
  } else {
    for (const [locale, text] of Object.entries(requireObject(map, key))) {
      texts.set(locale, typeof text === 'string' ? text : refuse(`${key}.${locale} must be a string`))
    }
  }
  ensure(texts.size > 0, `${key} must not be empty`)
  return texts
}
