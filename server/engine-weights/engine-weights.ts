import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import type { Context } from '../context.ts'
import { sendPart } from '../http/app-files.ts'
import type { Page } from '../http/server.ts'
import { endpointOf } from '../regions/regions.ts'

/** Describes one weights file, as the engine's tools leave it beside the files. */
interface Grade {
  readonly level: string
  readonly elo: number
  readonly visits: number
  readonly file: string
  readonly bytes: number
  readonly sha256: string
}

const folder = new URL('../../content/engine/', import.meta.url)
const { version, grades } = JSON.parse(readFileSync(new URL('weights.json', folder), 'utf8')) as {
  readonly version: string
  readonly grades: readonly Grade[]
}

/**
 * The path of a weights file on every region. It changes with the content, so that no cache gives an old one, and has no
 * archive's name: filters of companies and schools refuse those.
 */
const pathOf = ({ file, sha256 }: Grade) => `/engine-weights/${sha256.slice(0, 12)}/${file.replace(/\.gz$/, '')}`
/** What the engine plays best with. */
export const newestWeights = grades.at(-1)!

export const weightsUrl = (grade: Grade, context: Context): string =>
  endpointOf(context.region, context).apiOrigin + pathOf(grade)

/** Devices that were told of them earlier ask for `.gz`. */
const byPath = new Map(grades.flatMap((grade) => ['', '.gz'].map((ending) => [pathOf(grade) + ending, grade])))

export const queries = {
  offlineWeights(_: unknown, context: Context) {
    return {
      version,
      grades: grades.map((grade) => ({
        ...grade,
        level: grade.level.toUpperCase(),
        url: weightsUrl(grade, context),
      })),
    }
  },
}

/** Serves the weights files, whole or from where a download stopped. */
export const engineWeightsFiles: Page = (request, response, { pathname }) => {
  const grade = byPath.get(pathname)
  if (!grade || (request.method !== 'GET' && request.method !== 'HEAD')) return false
  response.setHeader('Content-Type', 'application/octet-stream')
  response.setHeader('Cache-Control', 'public, max-age=31536000, immutable')
  sendPart(request, response, fileURLToPath(new URL(grade.file, folder)), grade.bytes)
  return true
}
