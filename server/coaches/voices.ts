import { existsSync, readdirSync, statSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { digestOf } from '#core/digest.ts'
import { sendPart } from '../http/app-files.ts'
import type { Page } from '../http/server.ts'

/** Somebody's words, spoken. */
export interface Recording {
  readonly url: string
  /** Of the words, not of the sound. */
  readonly hash: string
}

const folder = new URL('../../content/voices/', import.meta.url)
const root = '/voices/'

const files = existsSync(folder) ? readdirSync(folder, { recursive: true, encoding: 'utf8' }) : []

/** The bytes of each recording, by the coach who speaks and the digest of the words. */
const recorded = new Map(
  files
    .filter((file) => file.endsWith('.mp3'))
    .map((file) => [file.replaceAll('\\', '/'), statSync(new URL(file, folder)).size]),
)

const nameOf = (text: string) => digestOf(text).slice(0, 20)

/** Where the recording of a text belongs. */
export const recordingFile = (coach: string, text: string): string => `${coach}/${nameOf(text)}.mp3`

/** How a coach says it; undefined where nobody has recorded it, and it is read. */
export function recordingOf(coach: string, text: string): Recording | undefined {
  const file = recordingFile(coach, text)
  const bytes = recorded.get(file)
  // Devices keep what they have heard. What is recorded anew has another length, and so another address.
  return bytes === undefined ? undefined : { url: `${root}${file}?${bytes.toString(36)}`, hash: nameOf(text) }
}

/** Serves the recordings, whole or in the parts that players of sound ask for. */
export const voiceFiles: Page = (request, response, { pathname }) => {
  const file = pathname.startsWith(root) ? pathname.slice(root.length) : ''
  const bytes = recorded.get(file)
  if (bytes === undefined || (request.method !== 'GET' && request.method !== 'HEAD')) return false
  response.setHeader('Content-Type', 'audio/mpeg')
  response.setHeader('Cache-Control', 'public, max-age=31536000, immutable')
  sendPart(request, response, fileURLToPath(new URL(file, folder)), bytes)
  return true
}
