import { provider } from '#core/container.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import { isJsonMap } from '#core/json.ts'
import { gql } from '#core/net/document.ts'
import type { Outbox, Sending } from '#core/outbox.ts'
import { type Preferences, preferencesProvider } from '#core/platform/preferences.ts'
import { outbox } from '#features/account/outbox.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { answerPathInput } from '#features/problems/player/wrong-problem.ts'
import { type LadderCompletionResult, parseLadderCompletion } from './progress.ts'
import { ladderNewsProvider } from './standing.ts'

const completeLadderProblem = gql`
  mutation completeLadderProblem($input: CompleteLadderProblemInput!) {
    completeLadderProblem(input: $input) {
      groupNo groupJustPassed highestPassed currentGroup
      progress { solvedMask passed answerUsed version }
    }
  }`.changes('ladder-rank', 'ladder-ranking')

/** A solved problem of the ladder, for the server to judge. */
export interface LadderCompletion {
  readonly releaseId: string
  readonly groupNo: number
  readonly sessionId: string
  readonly slotNo: number
  readonly problemRevision: number
  readonly durationMs: number
  readonly answerPath: readonly BoardPoint[]
  readonly usedHelp: boolean
}

export type LadderCompletions = Outbox<LadderCompletion, LadderCompletionResult>

export const ladderSending: Sending<LadderCompletion, LadderCompletionResult> = {
  operation: completeLadderProblem,
  variables: ({ releaseId: _, groupNo: __, answerPath, ...place }, idempotencyKey) => ({
    input: { ...place, idempotencyKey, answerPath: answerPathInput(answerPath) },
  }),
  parse: parseLadderCompletion,
}

const completions = outbox('ladder', ladderSending)

export const ladderCompletionsProvider = provider((get): LadderCompletions => {
  const box = get(completions)
  const session = get(sessionControllerProvider)
  box.settled.listen(({ input, answer }) => {
    if (answer && session.playerId) get(ladderNewsProvider).remember(session.playerId, input.releaseId, answer)
  })
  if (session.playerId) takeOver(get(preferencesProvider), session.playerId, box).catch(() => {})
  return box
})

const earlierKey = 'ladder.completions.v1'

/** What waits since the days when the ladder kept its own solutions. Another player's wait for their owner. */
async function takeOver(preferences: Preferences, playerId: string, box: LadderCompletions) {
  const texts = (await preferences.readTexts(earlierKey)) ?? []
  const kept = texts.map((text): unknown => JSON.parse(text)).filter(isJsonMap)
  const isOwn = (completion: { readonly playerId?: unknown }) => completion.playerId === playerId
  if (!kept.some(isOwn)) return
  for (const completion of kept.filter(isOwn)) {
    const { playerId: _, idempotencyKey, ...input } = completion
    await box.keep(input as unknown as LadderCompletion, String(idempotencyKey))
  }
  if (!box.isKept) return
  const others = kept.filter((completion) => !isOwn(completion))
  await preferences.write(
    earlierKey,
    others.map((completion) => JSON.stringify(completion)),
  )
}
