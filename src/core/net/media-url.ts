import { trimmedText } from '../json.ts'
import { parseUrl } from './hosts.ts'

/** The whole address of a picture that the backend may name by its path alone. */
export function resolveMediaUrl(address: unknown, apiOrigin: string): string | undefined {
  const text = trimmedText(address)
  return text && (parseUrl(text) ? text : new URL(text, apiOrigin).href)
}
