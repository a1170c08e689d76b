import { opponentOf, type StoneColor } from '#core/go/stone.ts'
import type { JsonMap } from '#core/json.ts'
import { compareRowMajor, type FeatureAssertionRecord, type FeatureTiming } from './assertion.ts'
import { replayPosition } from './replay.ts'
import { computeRuleFeatures, type RuleFeatureResult, ruleFeaturesAnalysis } from './rule-features.ts'
import type { RuntimePosition } from './runtime-position.ts'
import { attacksOf } from './techniques/attacks.ts'
import { standingOf } from './techniques/groups.ts'
import { effectsOn } from './techniques/own-stones.ts'
import { ReadingBoard } from './techniques/reading-board.ts'
import { type Finding, seeMove } from './techniques/seen-move.ts'
import { shapesOf } from './techniques/shapes.ts'

/**
 * Techniques that can be proved on the board. Those after the move in question are its own. Those before it are what the
 * move ahead of it did, told as long as its stones still stand.
 */
export function computeTechniqueFeatures(
  position: RuntimePosition,
  boards = replayPosition(position),
): readonly FeatureAssertionRecord[] {
  const { firstPlayer, candidate } = position
  const moves = candidate ? [...position.moves, candidate] : position.moves
  const now = ReadingBoard.of(boards.at(-1)!)
  /** Of a long game only the last few are read. */
  const boardAfter = (count: number) => boards[count] && ReadingBoard.of(boards[count])

  const findingsAfter = (count: number): readonly Finding[] => {
    const last = moves[count - 1]
    const toPlay = ReadingBoard.colorOf(last ? opponentOf(last.color) : firstPlayer)
    // How the stones stand is told of the last board only.
    const standingOn = (board: ReadingBoard) => (count === moves.length ? standingOf(board, toPlay) : [])
    if (!last?.point) return standingOn(now)
    const point = now.numberOf(last.point)
    const seen = seeMove(boardAfter(count - 1)!, point, 3 - toPlay, boardAfter(count - 3))
    const { after } = seen
    const isStillThere = ({ stones }: Finding) => [point, ...stones].every((stone) => now.at(stone) === after.at(stone))
    const done = [...attacksOf(seen), ...effectsOn(seen), ...shapesOf(seen, now)]
    return [...done.filter(isStillThere), ...standingOn(after)]
  }

  const facts = (timing: FeatureTiming, findings: readonly Finding[]) =>
    findings.map(
      ({ technique, color, stones, parameters = {} }): FeatureAssertionRecord => ({
        featureKey: `go.tactic.${technique}`,
        featureRevision: 1,
        timing,
        color: colors[color - 1]!,
        stones: stones.map((stone) => now.pointAt(stone)).sort(compareRowMajor),
        assertion: 'present',
        parameters,
        evidence: {},
      }),
    )
  const before = facts('beforeMove', findingsAfter(position.moves.length))
  return candidate ? [...before, ...facts('afterMove', findingsAfter(moves.length))] : before
}

const colors: readonly StoneColor[] = ['black', 'white']

/** All that can be told of a position and of the move in question: by the rules alone, and by reading ahead. */
export function positionFeatures(position: RuntimePosition): RuleFeatureResult {
  const boards = replayPosition(position)
  const result = computeRuleFeatures(position, boards)
  return { ...result, facts: [...result.facts, ...computeTechniqueFeatures(position, boards)] }
}

/** The same, in the form in which a server sends it. */
export const featureEvidence = (position: RuntimePosition): JsonMap => ({
  schemaVersion: 'feature-evidence-service/1',
  analysis: ruleFeaturesAnalysis(positionFeatures(position)),
})
