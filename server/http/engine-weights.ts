import { fileURLToPath } from 'node:url'
import { engineWeights, engineWeightsFolder, engineWeightsPath } from '../engine-weights.ts'
import { sendPart } from './app-files.ts'
import type { Page } from './server.ts'

const grades = new Map(engineWeights.grades.map((grade) => [engineWeightsPath(grade), grade]))

/** Serves the weights files, whole or from where a download stopped. */
export const engineWeightsFiles: Page = (request, response, { pathname }) => {
  const grade = grades.get(pathname)
  if (!grade || (request.method !== 'GET' && request.method !== 'HEAD')) return false
  response.setHeader('Content-Type', 'application/octet-stream')
  response.setHeader('Cache-Control', 'public, max-age=31536000, immutable')
  sendPart(request, response, fileURLToPath(new URL(grade.file, engineWeightsFolder)), grade.bytes)
  return true
}
