import { pointDistance } from '#core/engine/key-move.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import type { JsonMap } from '#core/json.ts'
import { type RuntimePosition, runtimePositionKey } from '#core/position-features/runtime-position.ts'
import { positionFeatures } from '#core/position-features/technique-features.ts'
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
  /** It is pleased with what the player's last move did. */
  readonly isPraise: boolean
}

const around = 2

/** What a move did badly. */
const failings = [
  'can_extend',
  'empty_triangle',
  'first_line',
  'ladder_broken',
  'left_in_atari',
  'missed_capture',
  'own_eye_filled',
  'saved_in_vain',
  'self_atari',
].map((technique) => `go.tactic.${technique}`)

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
    const { packageKey, revision, contentSha256, rules } = speechPackage
    this.packages.set(contentSha256, speechPackage)
    return { packageKey, revision, contentSha256, scenes: [...new Set(rules.map(({ binding }) => binding.scene))] }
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
      isPraise: proofs.some(({ timing, featureKey }) => timing === 'beforeMove' && !failings.includes(featureKey)),
    }
  }
}
