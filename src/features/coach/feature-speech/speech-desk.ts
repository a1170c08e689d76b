import { type BoardPoint, pointDistance, type StoneColor } from '#core/go/stone.ts'
import type { JsonMap } from '#core/json.ts'
import type { FeatureAssertionRecord } from '#core/position-features/assertion.ts'
import { type RuntimePosition, runtimePositionKey } from '#core/position-features/runtime-position.ts'
import { positionFeatures } from '#core/position-features/technique-features.ts'
import type { Claim } from '../speech/remark.ts'
import { parseFeatureEvidence } from './feature-evidence.ts'
import { hasApplicableRule, resolveFeatureSpeech } from './resolution.ts'
import type { SelectionMemory } from './selection.ts'
import { factIndexOf, makeRuntimeSpeechContext, type RuntimeSpeechContext } from './speech-context.ts'
import { type FeatureSpeechPackage, parseFeatureSpeechPackage } from './speech-package.ts'

/** What a package is, without its lines. */
export interface PackageHead {
  readonly packageKey: string
  readonly revision: number
  readonly contentSha256: string
  /** Where its rules speak. */
  readonly scenes: readonly string[]
  /** Some of its rules are about techniques, of which a server may know more than the device. */
  readonly hasTechniques: boolean
}

export interface SpeechQuestion {
  /** Names the package. */
  readonly contentSha256: string
  readonly position: RuntimePosition
  readonly request: Omit<RuntimeSpeechContext, 'positionKey' | 'moveNumber'>
}

/** A question with all that may decide the answer. */
export interface OpenQuestion extends SpeechQuestion {
  readonly memory: SelectionMemory
  readonly strengthIndex?: number | undefined
  /** Only facts about stones around this point are spoken of. */
  readonly near?: BoardPoint | undefined
  /** What a server has found out about the position; else it is looked for here. */
  readonly evidence?: JsonMap | undefined
}

/** A line about the stones on the board. */
export interface FoundSpeech {
  readonly ruleKey: string
  readonly speechKey: string
  readonly sentences: readonly string[]
  /** The stones that it speaks of. */
  readonly stones: readonly BoardPoint[]
  readonly claim?: Claim | undefined
}

const around = 2

/** What is said of the player's stones after the coach's move, or in a review after their own. All else is plain to see. */
const claimsAfter: Readonly<Record<string, Claim>> = {
  can_extend: 'danger',
  in_danger: 'danger',
  ladder_broken: 'danger',
  threatened: 'danger',
  cut: 'unsettled',
  eye_taken: 'unsettled',
  caught: 'lost',
  connect_and_die: 'lost',
  ladder: 'lost',
  net: 'lost',
  approach: 'praise',
  bamboo_joint: 'praise',
  cut_prevented: 'praise',
  cutting_stones_taken: 'praise',
  extension: 'praise',
  jump: 'praise',
  taken: 'praise',
  tigers_mouth: 'praise',
}

/** What a move of the player's did badly, or what became of it. All else is praise. */
const claimsBefore: Readonly<Record<string, Claim | undefined>> = {
  can_extend: 'blame',
  empty_triangle: 'blame',
  first_line: 'blame',
  own_eye_filled: 'blame',
  left_in_atari: 'danger',
  saved_in_vain: 'lost',
  ladder_broken: undefined,
  missed_capture: undefined,
  self_atari: undefined,
}

/** What a line says that is about this fact. */
function claimOf({ timing, featureKey, color }: FeatureAssertionRecord, player: StoneColor): Claim | undefined {
  const technique = featureKey.replace('go.tactic.', '')
  if (timing === 'beforeMove') return technique in claimsBefore ? claimsBefore[technique] : 'praise'
  return color === player ? claimsAfter[technique] : undefined
}

const contextOf = ({ position, request }: SpeechQuestion): RuntimeSpeechContext =>
  makeRuntimeSpeechContext({
    ...request,
    positionKey: runtimePositionKey(position),
    moveNumber: position.moves.length,
  })

/** Reads packages of lines, and finds the one that fits a position. It does the long work, so the app has it in a worker. */
export class SpeechDesk {
  private readonly packages = new Map<string, FeatureSpeechPackage>()

  /** Throws for a package that breaks a rule. */
  read(text: string): PackageHead {
    const speechPackage = parseFeatureSpeechPackage(text)
    const { packageKey, revision, contentSha256, techniqueKeys, rules } = speechPackage
    this.packages.set(contentSha256, speechPackage)
    const scenes = [...new Set(rules.map(({ binding }) => binding.scene))]
    return { packageKey, revision, contentSha256, scenes, hasTechniques: techniqueKeys.size > 0 }
  }

  /** Whether the package speaks at such a moment at all. */
  mayAnswer(question: SpeechQuestion): boolean {
    const speechPackage = this.packages.get(question.contentSha256)
    return speechPackage !== undefined && hasApplicableRule(speechPackage, contextOf(question))
  }

  answer(question: OpenQuestion): FoundSpeech | undefined {
    const { position, evidence, memory, strengthIndex, near } = question
    const speechPackage = this.packages.get(question.contentSha256)
    if (!speechPackage) return undefined
    const context = contextOf(question)
    const all = evidence
      ? parseFeatureEvidence(evidence, position, context)
      : { position, context, facts: positionFeatures(position).facts }
    const known = near
      ? {
          ...all,
          facts: all.facts.filter(({ stones }) => stones.some((stone) => pointDistance(stone, near) <= around)),
        }
      : all
    const { resolved } = resolveFeatureSpeech(speechPackage, known, context, memory, strengthIndex)
    if (!resolved) return undefined
    const { ruleKey, variant, binding } = resolved
    const proofs = Object.values(binding.evidence).map((reference) => known.facts[factIndexOf(reference)]!)
    const stones = new Map(
      proofs.flatMap((fact) => fact.stones.map((stone) => [`${stone.column},${stone.row}`, stone])),
    )
    return {
      ruleKey,
      speechKey: variant.speechKey,
      sentences: variant.sentences,
      stones: [...stones.values()],
      claim: proofs.map((fact) => claimOf(fact, context.perspective)).find((claim) => claim),
    }
  }
}
