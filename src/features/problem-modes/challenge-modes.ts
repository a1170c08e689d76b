import { provider } from '#core/container.ts'
import { optionalFlag, optionalInt, optionalText, readList, readMap } from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql, loudGql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { type Problem, parseProblem } from '#core/problems/problem.ts'
import { outbox } from '#features/account/outbox.ts'
import type { answerPathInput } from '#features/problems/player/wrong-problem.ts'

const blitzBest = gql`query blitzBest { blitzBest }`
const blitzProblem = loudGql`query blitzProblem($difficulty: String!) { blitzProblem(difficulty: $difficulty) }`
const markBlitzProblemSeen = gql`
  mutation markBlitzProblemSeen($problem: ID!) { markBlitzProblemSeen(problem: $problem) { ok } }`
const submitBlitzResult = gql`mutation submitBlitzResult($input: JSON!) { submitBlitzResult(input: $input) }`
const endlessProblem = loudGql`query endlessProblem($difficulty: String!) { endlessProblem(difficulty: $difficulty) }`
const endlessBest = gql`query endlessBest { endlessBest }`
const submitEndlessResult = gql`
  mutation submitEndlessResult($score: Int!, $highestDifficulty: String!, $idempotencyKey: String) {
    submitEndlessResult(score: $score, highestDifficulty: $highestDifficulty, idempotencyKey: $idempotencyKey)
  }`
const challengeStages = loudGql`query challengeStages { challengeStages }`
const challengeStageProblems = loudGql`
  query challengeStageProblems($stageId: Int!) { challengeStageProblems(stageId: $stageId) }`
const submitChallengeStage = gql`
  mutation submitChallengeStage($input: ChallengeStageAttemptInput!) { submitChallengeStage(input: $input) }`.changes(
  'challenge-stages',
)

/** How far a run has come. */
export interface RunScore {
  readonly score: number
  readonly highestDifficulty: string
  readonly durationMs: number
}

export interface RunResult {
  readonly bestScore: number
  readonly isNewRecord: boolean
}

/** A fixed series of problems that is played with lives. */
export interface ChallengeStage {
  readonly id: number
  readonly title: string
  readonly problemCount: number
  readonly maxLives: number
  readonly difficultyFilter: string
  /** From 0 to 3. */
  readonly bestStars: number
  readonly passed: boolean
}

export interface StageAttempt {
  readonly stageId: number
  readonly score: number
  readonly maxScore: number
  readonly stars: number
  readonly livesRemaining: number
  readonly durationMs: number
  readonly passed: boolean
  /** What solved the problems, in their order: only what the server can check brings coins. */
  readonly answerPaths: readonly ReturnType<typeof answerPathInput>[]
}

const readBest = (value: unknown) => optionalInt(readMap(value).bestScore, 'bestScore') ?? 0

const readProblem = (value: unknown) => parseProblem(readMap(value))

function readRunResult(value: unknown): RunResult {
  const { personalBest, bestScore, isNewRecord } = readMap(value)
  return {
    bestScore: optionalInt(personalBest, 'personalBest') ?? optionalInt(bestScore, 'bestScore') ?? 0,
    isNewRecord: optionalFlag(isNewRecord, 'isNewRecord') ?? false,
  }
}

function parseChallengeStage(value: unknown): ChallengeStage {
  const map = readMap(value, 'stage')
  const number = (field: string) => optionalInt(map[field], field) ?? 0
  return {
    id: number('id'),
    title: optionalText(map.title, 'title') ?? '',
    problemCount: number('problemCount'),
    maxLives: number('maxLives'),
    difficultyFilter: optionalText(map.difficultyFilter, 'difficultyFilter') ?? '',
    bestStars: number('bestStars'),
    passed: optionalFlag(map.passed, 'passed') ?? false,
  }
}

/** Runs against the clock, endless runs and stages. */
export class ChallengeModeService {
  constructor(private readonly api: ApiClient) {}

  fetchBlitzBest(): Promise<number> {
    return runGraphQlRequest(this.api, blitzBest, { parse: readBest })
  }

  fetchBlitzProblem(difficulty: string): Promise<Problem> {
    return runGraphQlRequest(this.api, blitzProblem, { variables: { difficulty }, parse: readProblem })
  }

  markBlitzProblemSeen(problem: string): Promise<void> {
    return runGraphQlRequest(this.api, markBlitzProblemSeen, { variables: { problem }, parse: () => undefined })
  }

  fetchEndlessBest(): Promise<number> {
    return runGraphQlRequest(this.api, endlessBest, { parse: readBest })
  }

  fetchEndlessProblem(difficulty: string): Promise<Problem> {
    return runGraphQlRequest(this.api, endlessProblem, { variables: { difficulty }, parse: readProblem })
  }

  fetchChallengeStages(): Promise<readonly ChallengeStage[]> {
    return runGraphQlRequest(this.api, challengeStages, { parse: (value) => readList(value).map(parseChallengeStage) })
  }

  fetchChallengeStageProblems(stageId: number): Promise<readonly Problem[]> {
    return runGraphQlRequest(this.api, challengeStageProblems, {
      variables: { stageId },
      parse: (value) => readList(value).map(readProblem),
    })
  }
}

/** Answers how many coins an attempt has earned. */
export const stageResultsProvider = outbox<StageAttempt, number>('stages', {
  operation: submitChallengeStage,
  parse: (value) => optionalInt(readMap(value).beanReward, 'beanReward') ?? 0,
})

export const runResultsProviders = {
  blitz: outbox<RunScore, RunResult>('blitz', { operation: submitBlitzResult, parse: readRunResult }),
  endless: outbox<RunScore, RunResult>('endless', {
    operation: submitEndlessResult,
    variables: ({ score, highestDifficulty }, idempotencyKey) => ({ score, highestDifficulty, idempotencyKey }),
    parse: readRunResult,
  }),
}

export const challengeModeServiceProvider = provider((get) => new ChallengeModeService(get(apiClientProvider)))
