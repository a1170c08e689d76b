import { boardGroups } from '#core/go/board-groups.ts'
import type { BoardPosition } from '#core/go/board-position.ts'
import { type BoardPoint, type Move, type StoneColor, samePoint } from '#core/go/stone.ts'
import type { JsonMap } from '#core/json.ts'
import {
  assertionToJson,
  compareRowMajor,
  enumWireName,
  type FeatureAssertionRecord,
  type FeatureTiming,
  pointToJson,
} from './assertion.ts'
import { replayPosition } from './replay.ts'
import { type RuntimePosition, runtimePositionKey } from './runtime-position.ts'

/** Connected stones of one colour with their liberties, both row by row. */
interface GroupSnapshot {
  readonly color: StoneColor
  readonly stones: readonly BoardPoint[]
  readonly liberties: readonly BoardPoint[]
}

export interface RuleFeatureResult {
  readonly position: RuntimePosition
  readonly before: readonly Move[]
  /** Empty when no move is in question. */
  readonly after: readonly Move[]
  readonly facts: readonly FeatureAssertionRecord[]
}

const sorted = <T extends BoardPoint>(points: readonly T[]): T[] => [...points].sort(compareRowMajor)

const snapshotsOf = (board: BoardPosition): GroupSnapshot[] =>
  boardGroups(board)
    .map(({ color, stones, liberties }) => ({ color, stones: sorted(stones), liberties: sorted(liberties) }))
    .sort((a, b) => compareRowMajor(a.stones[0]!, b.stones[0]!))

const holds = ({ stones }: GroupSnapshot, point: BoardPoint) => stones.some((stone) => samePoint(stone, point))
const toJson = (points: readonly BoardPoint[]) => points.map(pointToJson)

function fact(
  featureKey: string,
  timing: FeatureTiming,
  { color, stones }: GroupSnapshot,
  isPresent: boolean,
  parameters: JsonMap,
  evidence: JsonMap,
): FeatureAssertionRecord {
  const assertion = isPresent ? 'present' : 'absent'
  return { featureKey, featureRevision: 1, timing, color, stones, assertion, parameters, evidence }
}

function groupFacts(groups: readonly GroupSnapshot[], timing: FeatureTiming): FeatureAssertionRecord[] {
  return groups.flatMap((group) => {
    const { stones, liberties } = group
    const parameters = { libertyCount: liberties.length }
    const evidence = { liberties: toJson(liberties), stones: toJson(stones) }
    return [
      fact('go.group.liberties', timing, group, true, parameters, evidence),
      fact('go.group.in_atari', timing, group, liberties.length === 1, parameters, evidence),
    ]
  })
}

/** What a move did to the groups that were there before it. */
function moveFacts(
  move: Move,
  groupsBefore: readonly GroupSnapshot[],
  groups: readonly GroupSnapshot[],
): FeatureAssertionRecord[] {
  const facts = groupsBefore.flatMap((group) => {
    const { color, stones, liberties } = group
    const now = groups.find((candidate) => candidate.color === color && holds(candidate, stones[0]!))
    const after = now && { libertyCount: now.liberties.length }
    const change = { beforeLiberties: toJson(liberties), afterLiberties: toJson(now?.liberties ?? []) }
    if (color === move.color) {
      if (!now || liberties.length !== 1) return []
      const evidence = { beforeStones: toJson(stones), afterStones: toJson(now.stones), ...change }
      return fact('go.move.escapes_atari', 'afterMove', now, now.liberties.length > 1, after!, evidence)
    }
    const taken = now ? [] : stones
    const capture = { beforeStones: toJson(stones), capturedPoints: toJson(taken) }
    const facts = [fact('go.move.capture', 'afterMove', group, !now, { capturedCount: taken.length }, capture)]
    if (!now) return facts
    const isNew = liberties.length > 1 && now.liberties.length === 1
    return [...facts, fact('go.move.gives_atari', 'afterMove', now, isNew, after!, change)]
  })
  const own = groups.find((group) => group.color === move.color && holds(group, move))!
  const merged = groupsBefore.filter(({ color, stones }) => color === move.color && holds(own, stones[0]!))
  const evidence = { beforeGroups: merged.map(({ stones }) => toJson(stones)), afterStones: toJson(own.stones) }
  const parameters = { connectedGroupCount: merged.length }
  return [...facts, fact('go.move.connects_groups', 'afterMove', own, merged.length > 1, parameters, evidence)]
}

/** What the rules tell of a position and of the move in question. */
export function computeRuleFeatures(position: RuntimePosition, boards = replayPosition(position)): RuleFeatureResult {
  const before = boards[position.moves.length]!
  const after = boards[position.moves.length + 1]
  const groupsBefore = snapshotsOf(before)
  const groups = after ? snapshotsOf(after) : []
  const { color, point } = position.candidate ?? {}
  return {
    position,
    before: sorted(before.listPlacedStones()),
    after: sorted(after?.listPlacedStones() ?? []),
    facts: [
      ...groupFacts(groupsBefore, 'beforeMove'),
      ...groupFacts(groups, 'afterMove'),
      ...(color && point ? moveFacts({ ...point, color }, groupsBefore, groups) : []),
    ],
  }
}

const stoneToJson = ({ color, row, column }: Move) => ({ color: enumWireName(color), row, col: column })

/** The features of a position, in the form in which a server sends them. */
export const ruleFeaturesAnalysis = ({ position, before, after, facts }: RuleFeatureResult): JsonMap => ({
  schemaVersion: 'runtime-rule-features/1',
  qualityPolicyRevision: 'runtime-rule-evidence/1',
  positionKey: runtimePositionKey(position),
  result: {
    schemaVersion: 'go-step-features/1.0',
    producerVersion: 'go-basic-rules/2',
    status: 'SUCCEEDED',
    reason: null,
    before: before.map(stoneToJson),
    after: after.map(stoneToJson),
    facts: facts.map(assertionToJson),
  },
})
