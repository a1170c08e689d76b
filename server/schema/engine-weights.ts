import type { Context } from '../context.ts'
import { engineWeights, engineWeightsPath } from '../engine-weights.ts'
import { endpointOf } from './regions.ts'

export const queries = {
  offlineWeights(_: unknown, context: Context) {
    const { apiOrigin } = endpointOf(context.region, context)
    return {
      version: engineWeights.version,
      grades: engineWeights.grades.map((grade) => ({
        ...grade,
        level: grade.level.toUpperCase(),
        url: apiOrigin + engineWeightsPath(grade),
      })),
    }
  },
}
