import { policyContext } from '#core/engine/practice/policy-context.ts'
import { housePlayers, robotAvatarAsset } from '#core/house-players.ts'
import { kg_version } from '#engine/index.ts'
import { levelOfRank } from '#engine/levels.ts'
import { type Context, signedIn } from '../context.ts'
import { newestWeights, weightsUrl } from '../engine-weights/engine-weights.ts'
import { type PolicyKey, signText } from './policy-key.ts'

const hourMs = 3_600_000
/** The ranks of the opponents, by the experience that a player brings. */
const opponents = { beginner: '18k', intermediate: '8k', advanced: '1d' }
const boardSizes = [9, 13, 19]

const release = {
  id: newestWeights.file.replace(/\.\w+$/, ''),
  engineVersion: kg_version(),
  byteSize: newestWeights.bytes,
  checksumSha256: newestWeights.sha256,
  immutableObjectKey: `engine/${newestWeights.file}`,
}

const plans = Object.entries(opponents).flatMap(([experienceBand, rank]) => {
  const { id, name } = housePlayers.find((player) => player.rank === rank)!
  return boardSizes.map((boardSize) => ({
    id: `${experienceBand}-${boardSize}`,
    experienceBand,
    boardSize,
    rules: 'chinese',
    qualityRevision: '1',
    komiMilli: 7500,
    minHandicap: 0,
    maxHandicap: boardSize === 19 ? 9 : 5,
    visits: Math.max(levelOfRank(rank).visits, 2),
    maxThinkTimeMs: 10_000,
    minDeviceClass: 'TIER_1',
    modelRelease: release,
    opponent: { userId: id, displayName: name, avatarUrl: `/${robotAvatarAsset(id)}`, goRank: rank },
  }))
})

function signedPolicy(key: PolicyKey) {
  const now = Date.now()
  const policy = {
    policyVersion: '1',
    issuedAt: new Date(now),
    expiresAt: new Date(now + 24 * hourMs),
    emergencyDisabled: false,
    maxOnlineRolloutPermille: 1000,
    offlineRolloutPermille: 1000,
    plans,
  }
  const payload = JSON.stringify(policy)
  return {
    ...policy,
    payloadBase64Url: Buffer.from(payload).toString('base64url'),
    signature: { keyId: key.id, algorithm: 'Ed25519', value: signText(key, policyContext + payload) },
  }
}

export const queries = {
  aiPracticePreparation(_: unknown, context: Context) {
    signedIn(context)
    const { policyKey } = context.region.settings
    // Nothing that is not signed is worth sending.
    if (!policyKey) return { availability: 'MANAGED_ONLY', reason: 'AI_PRACTICE_MANAGED_ONLY', modelTransports: [] }
    const transport = {
      modelReleaseId: release.id,
      downloadUrl: weightsUrl(newestWeights, context),
      expiresAt: new Date(Date.now() + hourMs),
    }
    return { availability: 'READY', policy: signedPolicy(policyKey), modelTransports: [transport] }
  },
}
