/** An answer, a file or a stored value that is not what it should be. */
export class FormatError extends Error {
  override name = 'FormatError'
}

/** A present value of another JSON type than the reader expects. */
export class JsonTypeError extends FormatError {
  override name = 'JsonTypeError'
  constructor(expected: string, value: unknown, member?: string) {
    super(`${member === undefined ? 'Value' : `Member "${member}"`} is ${kindOf(value)}, not ${expected}`)
  }
}

export type JsonMap = Readonly<Record<string, unknown>>

function kindOf(value: unknown): string {
  if (value === null) return 'null'
  if (Array.isArray(value)) return 'a list'
  return value === undefined ? 'missing' : `a ${typeof value}`
}

export function isJsonMap(value: unknown): value is JsonMap {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** The value when it is an object, else an empty one. */
export function jsonMapOrEmpty(value: unknown): JsonMap {
  return isJsonMap(value) ? value : {}
}

/** Nothing for a value that is damaged, where its reader throws. */
export function readOrNothing<T>(read: () => T): T | undefined {
  try {
    return read()
  } catch (error) {
    if (error instanceof FormatError) return undefined
    throw error
  }
}

/** The objects in a list. What is no object is left out, and what is no list has none. */
export function jsonMapsIn(value: unknown): readonly JsonMap[] {
  return Array.isArray(value) ? value.filter(isJsonMap) : []
}

/** Only a number that one can count with. */
export function finiteNumber(value: unknown): number | undefined {
  return typeof value === 'number' && Number.isFinite(value) ? value : undefined
}

/** Any value as text: what a lenient reader makes of a number or a flag where it wants a text. */
export function textForm(value: unknown): string {
  return typeof value === 'object' && value !== null ? JSON.stringify(value) : String(value)
}

/** A whole number also where it is written as a text; a fraction is cut off. */
export function intForm(value: unknown, otherwise = 0): number {
  return Math.trunc(numberForm(value, otherwise))
}

/** A number also where it is written as a text. */
export function numberForm(value: unknown, otherwise = 0): number {
  const number = typeof value === 'string' && value.trim() !== '' ? Number(value) : value
  return typeof number === 'number' && Number.isFinite(number) ? number : otherwise
}

/**
 * Readers of one value. The plain name demands the value; `optional…` takes a missing or null one as undefined.
 * A present value of another type always throws a `JsonTypeError`, naming `member` when it is given.
 */
export function readMap(value: unknown, member?: string): JsonMap {
  if (isJsonMap(value)) return value
  throw new JsonTypeError('an object', value, member)
}

export function readList(value: unknown, member?: string): readonly unknown[] {
  if (Array.isArray(value)) return value
  throw new JsonTypeError('a list', value, member)
}

export function readText(value: unknown, member?: string): string {
  if (typeof value === 'string') return value
  throw new JsonTypeError('a text', value, member)
}

export function readNumber(value: unknown, member?: string): number {
  if (typeof value === 'number') return value
  throw new JsonTypeError('a number', value, member)
}

/** A number cut to its integer part. */
export function readInt(value: unknown, member?: string): number {
  return Math.trunc(readNumber(value, member))
}

export function readFlag(value: unknown, member?: string): boolean {
  if (typeof value === 'boolean') return value
  throw new JsonTypeError('true or false', value, member)
}

/** A whole number also where it is written as a text; a fraction is cut off. */
export function readIntForm(value: unknown, member?: string): number {
  if (typeof value === 'number' && Number.isFinite(value)) return Math.trunc(value)
  if (typeof value === 'string' && /^\s*[+-]?\d+\s*$/.test(value)) return Number(value)
  throw new JsonTypeError('a whole number', value, member)
}

/** Turns a reader into one that takes a missing or null value as undefined. */
export function optional<T>(read: (value: unknown, member?: string) => T) {
  return (value: unknown, member?: string): T | undefined =>
    value === undefined || value === null ? undefined : read(value, member)
}

export const optionalMap = optional(readMap)
export const optionalList = optional(readList)
export const optionalText = optional(readText)
export const optionalNumber = optional(readNumber)
export const optionalInt = optional(readInt)
export const optionalFlag = optional(readFlag)
export const optionalTextForm = optional(textForm)

/** The trimmed text form of any value; missing, null and blank give undefined. */
export function trimmedText(value: unknown): string | undefined {
  return optionalTextForm(value)?.trim() || undefined
}

const isoDate =
  /^[+-]?\d{4,6}-\d{2}-\d{2}(?:[T ]\d{2}(?::?\d{2}(?::?\d{2}(?:[.,]\d+)?)?)?(?: ?(?:Z|[+-]\d{2}(?::?\d{2})?))?)?$/i

/** An ISO-8601 date-time, or undefined for anything else (`Date.parse` alone takes far more). */
export function parseIsoDate(value: unknown): Date | undefined {
  if (typeof value !== 'string' || !isoDate.test(value)) return undefined
  const date = new Date(value.replace(' ', 'T').replace(',', '.'))
  return Number.isNaN(date.getTime()) ? undefined : date
}

/** An ISO-8601 date-time that must be there. */
export function readDate(value: unknown, member?: string): Date {
  const date = parseIsoDate(value)
  if (date) return date
  throw new FormatError(`${member ? `Member "${member}"` : 'Value'} is no date-time: ${textForm(value)}`)
}
