import type { FeatureSelectionPolicy, FeatureSpeechStyle } from './speech-package.ts'

/** What a coach has said in one game, so that they do not repeat themselves. */
export interface SelectionMemory {
  readonly lastMoveByRule: Map<string, number>
  readonly usedSpeechKeysByRule: Map<string, Set<string>>
}

export const newSelectionMemory = (): SelectionMemory => ({
  lastMoveByRule: new Map(),
  usedSpeechKeysByRule: new Map(),
})

export function recordSelection(memory: SelectionMemory, ruleKey: string, speechKey: string, moveNumber: number) {
  const used = memory.usedSpeechKeysByRule.get(ruleKey)
  memory.lastMoveByRule.set(ruleKey, moveNumber)
  // One that comes again begins another round.
  memory.usedSpeechKeysByRule.set(ruleKey, new Set(used?.has(speechKey) ? [] : used).add(speechKey))
}

export function clearSelectionMemory({ lastMoveByRule, usedSpeechKeysByRule }: SelectionMemory) {
  lastMoveByRule.clear()
  usedSpeechKeysByRule.clear()
}

interface VariantCandidate {
  readonly speechKey: string
  readonly score: number
}

export interface RuleCandidate {
  readonly ruleKey: string
  readonly priority: number
  readonly conditionCount: number
  readonly policy: FeatureSelectionPolicy
  readonly variants: readonly VariantCandidate[]
}

export interface SelectionRequest {
  readonly moveNumber: number
  /** Who asks for a hint gets one, however tired the rule is. */
  readonly hint: boolean
  /** From 0, 30 kyu, to 38, 9 dan; missing where nobody knows it. */
  readonly strengthIndex?: number | undefined
  readonly candidates: readonly RuleCandidate[]
}

export interface SelectionResult {
  readonly outcome: 'selected' | 'cooldown' | 'strengthFiltered' | 'noCandidate'
  readonly ruleKey?: string
  readonly speechKey?: string
  /** Which of the rule's wordings it is; -1 when nothing was chosen. */
  readonly rotationIndex: number
  readonly cooldownBlocked: readonly string[]
  readonly strengthFiltered: readonly string[]
}

const preferredEmotion = 'neutral'
const strongest = 2

/** -1 for a wording that may not be used. */
export const variantStyleScore = ({ intensity, emotion }: FeatureSpeechStyle): number =>
  intensity > strongest || emotion !== preferredEmotion ? -1 : 1

function suits({ minStrengthIndex, maxStrengthIndex }: FeatureSelectionPolicy, strength: number | undefined): boolean {
  if (minStrengthIndex === undefined && maxStrengthIndex === undefined) return true
  return strength !== undefined && strength >= (minStrengthIndex ?? 0) && strength <= (maxStrengthIndex ?? 38)
}

const byText = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0)
const bestScore = ({ variants }: RuleCandidate) => Math.max(...variants.map(({ score }) => score))

export function selectFeatureSpeech(request: SelectionRequest, memory: SelectionMemory): SelectionResult {
  const { moveNumber, hint, strengthIndex, candidates } = request
  const isTired = ({ ruleKey, policy: { cooldownMoves } }: RuleCandidate) =>
    !hint && cooldownMoves > 0 && moveNumber - (memory.lastMoveByRule.get(ruleKey) ?? -cooldownMoves) < cooldownMoves
  const sayable = candidates.filter(({ variants }) => variants.length > 0)
  const suited = sayable.filter(({ policy }) => suits(policy, strengthIndex))
  const keysOf = (rules: readonly RuleCandidate[]) => rules.map(({ ruleKey }) => ruleKey)
  const blocked = {
    cooldownBlocked: keysOf(suited.filter(isTired)),
    strengthFiltered: keysOf(sayable.filter((rule) => !suited.includes(rule))),
  }
  const [rule] = suited
    .filter((candidate) => !isTired(candidate))
    .sort(
      (a, b) =>
        a.policy.tier - b.policy.tier ||
        b.priority - a.priority ||
        b.conditionCount - a.conditionCount ||
        bestScore(b) - bestScore(a) ||
        byText(a.ruleKey, b.ruleKey),
    )
  if (!rule) {
    const outcome = blocked.cooldownBlocked.length ? 'cooldown' : sayable.length ? 'strengthFiltered' : 'noCandidate'
    return { outcome, rotationIndex: -1, ...blocked }
  }
  const variants = [...rule.variants].sort((a, b) => b.score - a.score || byText(a.speechKey, b.speechKey))
  const { speechKey } = nextVariant(rule, variants, memory)
  const rotationIndex = variants.findIndex((variant) => variant.speechKey === speechKey)
  return { outcome: 'selected', ruleKey: rule.ruleKey, speechKey, rotationIndex, ...blocked }
}

/** Each wording once, before any comes again. */
function nextVariant(
  { ruleKey, policy }: RuleCandidate,
  variants: readonly VariantCandidate[],
  { usedSpeechKeysByRule }: SelectionMemory,
): VariantCandidate {
  if (policy.rotation === 'fixed') return variants[0]!
  const used = usedSpeechKeysByRule.get(ruleKey)
  return variants.find(({ speechKey }) => !used?.has(speechKey)) ?? variants[0]!
}
