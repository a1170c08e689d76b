import { readFileSync } from 'node:fs'
import { FormatError, type JsonMap } from '#core/json.ts'
import { readFeatureEvidenceInput } from '#core/position-features/runtime-position.ts'
import { featureEvidence } from '#core/position-features/technique-features.ts'
import { type Context, known } from '../context.ts'
import { Refusal } from '../refusal.ts'

interface PackageName {
  readonly packageKey: string
  readonly revision: number
  readonly contentSha256: string
}

interface SpeechPackage extends PackageName {
  readonly schemaVersion: string
  readonly payload: {
    readonly extractorRevision: string
    readonly matcherRevision: string
    readonly qualityPolicyRevision: string
    readonly rules: readonly { readonly binding: { readonly scene: string } }[]
  }
}

/** The newest lines: those that the app of today brings. An older one gets them from here. */
const text = readFileSync(new URL('../../public/assets/coach/feature_speech.json', import.meta.url), 'utf8').trim()
const { payload, ...newest }: SpeechPackage = JSON.parse(text)

/** The digests of packages that must not be used any more. */
const revokedHashes: readonly string[] = []

interface Able {
  readonly scene: string
  readonly extractor: string
  readonly matcher: string
  readonly policy: string
  readonly packageSchemas: readonly string[]
}

export const queries = {
  featureSpeechManifest({ scene, extractor, matcher, policy, packageSchemas }: Able) {
    const hasLines = payload.rules.some(({ binding }) => binding.scene === scene)
    const compatible =
      extractor === payload.extractorRevision &&
      matcher === payload.matcherRevision &&
      policy === payload.qualityPolicyRevision &&
      packageSchemas.includes(newest.schemaVersion)
    // The next package has the next number, so that it also counts the changes.
    return { epoch: newest.revision, compatible, revokedHashes, active: hasLines ? newest : null }
  },

  featureSpeechPackage({ packageKey, revision, contentSha256 }: PackageName) {
    const isNewest =
      packageKey === newest.packageKey && revision === newest.revision && contentSha256 === newest.contentSha256
    if (!isNewest) throw new Refusal('PACKAGE_NOT_FOUND', 'There is no such package of lines', { httpStatus: 404 })
    return text
  },

  runtimeRuleFeatures({ input }: { input: JsonMap }, context: Context) {
    known(context)
    try {
      return featureEvidence(readFeatureEvidenceInput(input))
    } catch (error) {
      if (!(error instanceof FormatError)) throw error
      throw new Refusal('INVALID_POSITION', error.message, { httpStatus: 422 })
    }
  },
}
