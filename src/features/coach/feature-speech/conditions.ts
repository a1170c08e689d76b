import type { FeatureTiming } from '#core/position-features/assertion.ts'
import { demand } from './package-format-error.ts'

export const featureQuantifiers = ['all', 'any', 'none'] as const
export type FeatureQuantifier = (typeof featureQuantifiers)[number]

export const featureOperators = ['eq', 'gte', 'lte'] as const
export type FeatureOperator = (typeof featureOperators)[number]

/** Asks for a number that a fact carries. */
export interface FeaturePredicate {
  readonly field: string
  readonly operator: FeatureOperator
  readonly value: number
}

/** What must hold of some group. Conditions with the same subject variable speak of the same group. */
export interface FeatureCondition {
  readonly key: string
  readonly featureKey: string
  readonly revision: number
  readonly quantifier: FeatureQuantifier
  readonly subjectVariable: string
  readonly timing: FeatureTiming
  readonly predicates: readonly FeaturePredicate[]
}

const conditionKey = /^[A-Za-z][A-Za-z0-9_.-]{0,63}$/
const variable = /^[A-Za-z][A-Za-z0-9_]{0,31}$/
const predicateField = /^[A-Za-z][A-Za-z0-9_]{0,63}$/

export function validateConditions(conditions: readonly FeatureCondition[]) {
  demand(conditions.length >= 1 && conditions.length <= 32, 'Expected 1 to 32 conditions')
  const keys = new Set<string>()
  const timings = new Map<string, FeatureTiming>()
  const bound = new Set<string>()
  for (const { key, featureKey, revision, quantifier, subjectVariable, timing, predicates } of conditions) {
    const isKnown = conditionKey.test(key) && !keys.has(key) && featureKey.trim() !== '' && revision >= 1
    demand(isKnown && variable.test(subjectVariable), 'Invalid condition identity')
    keys.add(key)
    const isSameTime = (timings.get(subjectVariable) ?? timing) === timing
    demand(isSameTime, 'Cross-timing subjects need explicit mapping')
    timings.set(subjectVariable, timing)
    if (quantifier !== 'none') bound.add(subjectVariable)
    else demand(predicates.length === 0, 'NONE needs explicit feature absence')
    const areSound = predicates.length <= 16 && predicates.every(({ field }) => predicateField.test(field))
    demand(areSound, 'Invalid predicates')
  }
  const areBound = conditions.every(({ subjectVariable }) => bound.has(subjectVariable))
  demand(areBound, 'NONE requires a positively bound subject')
}
