import { provider } from '#core/container.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import { FormatError, optionalFlag, optionalInt, optionalList, optionalText, readMap } from '#core/json.ts'
import type { Sayable } from '#core/l10n/say.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql, loudGql } from '#core/net/document.ts'
import { ApiRequestError, apiErrorCode, isNetworkErrorKind } from '#core/net/failure.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { type Preferences, preferencesProvider } from '#core/platform/preferences.ts'
import { parseProblemContentEnvelope, problemContentFields } from '#core/problems/move-graph.ts'
import { moveGraphToProblem, type Problem } from '#core/problems/problem.ts'
import { outbox } from '#features/account/outbox.ts'
import { type BoardPreview, parseBoardPreview } from '#features/problems/board/board-preview.ts'
import { answerPathInput } from '#features/problems/player/wrong-problem.ts'

/** The eight problems of one day. Slots are numbered from 0; bit n of a mask stands for slot n. */
export interface DailyProblemSet {
  readonly editionId: string
  /** The day that it belongs to. */
  readonly editionDate: string
  /** Chosen for this player. */
  readonly personalized: boolean
  readonly slots: readonly DailyProblemSlot[]
  readonly progress: DailyProblemProgress
}

export interface DailyProblemSlot {
  readonly slotNo: number
  readonly difficultyCode: string
  readonly solved: boolean
  readonly preview?: BoardPreview | undefined
}

export interface DailyProblemProgress {
  readonly solvedMask: number
  readonly solvedCount: number
  readonly completed: boolean
}

const allSlots = 255

function parseProgress(value: unknown): DailyProblemProgress {
  const map = readMap(value, 'progress')
  return {
    solvedMask: optionalInt(map.solvedMask, 'solvedMask') ?? 0,
    solvedCount: optionalInt(map.solvedCount, 'solvedCount') ?? 0,
    completed: optionalFlag(map.completed, 'completed') ?? false,
  }
}

export function parseDailyProblemSet(value: unknown): DailyProblemSet {
  const map = readMap(value)
  const slots = (optionalList(map.slots, 'slots') ?? []).map((item): DailyProblemSlot => {
    const slot = readMap(item, 'slot')
    return {
      slotNo: optionalInt(slot.slotNo, 'slotNo') ?? -1,
      difficultyCode: optionalText(slot.difficultyCode, 'difficultyCode') ?? '',
      solved: optionalFlag(slot.solved, 'solved') ?? false,
      preview: parseBoardPreview(slot.preview),
    }
  })
  if (slots.length !== 8 || slots.some(({ slotNo }) => slotNo < 0 || slotNo > 7)) {
    throw new FormatError('Daily edition must contain eight valid slots')
  }
  return {
    editionId: optionalText(map.editionId, 'editionId') ?? '',
    editionDate: optionalText(map.editionDate, 'editionDate') ?? '',
    personalized: optionalFlag(map.personalized, 'personalized') ?? false,
    slots,
    progress: parseProgress(map.progress),
  }
}

/** What the server has not heard of yet counts already. */
export function applySolves(edition: DailyProblemSet, waiting: readonly DailySolve[]): DailyProblemSet {
  const own = waiting.filter(({ editionId }) => editionId === edition.editionId)
  if (own.length === 0) return edition
  const { solvedMask } = edition.progress
  return applyGuestProgress(
    edition,
    own.reduce((mask, { slotNo }) => mask | (1 << slotNo), solvedMask),
  )
}

/** Lays over an edition what a guest has solved on this device: the server does not know it. */
export function applyGuestProgress(edition: DailyProblemSet, mask: number): DailyProblemSet {
  const slots = edition.slots.map((slot) => ({ ...slot, solved: Boolean(mask & (1 << slot.slotNo)) }))
  const solvedMask = mask & allSlots
  const solvedCount = [0, 1, 2, 3, 4, 5, 6, 7].filter((slot) => solvedMask & (1 << slot)).length
  return { ...edition, slots, progress: { solvedMask, solvedCount, completed: solvedMask === allSlots } }
}

/** What to solve after a slot: the next unsolved one, from the start again after the last; undefined: all are done. */
export function nextSlotAfter({ slots }: DailyProblemSet, slotNo: number): number | undefined {
  const open = slots.filter((slot) => !slot.solved && slot.slotNo !== slotNo)
  return (open.find((slot) => slot.slotNo > slotNo) ?? open[0])?.slotNo
}

const progressFields = 'editionId solvedMask solvedCount completed version'
const dailyProblemSetV2 = loudGql`
  query dailyProblemSetV2 {
    dailyProblemSetV2 {
      editionId editionDate problemCount requiredMask personalized
      slots {
        slotNo difficultyCode solved
        preview { size stones { color row col } focusRegion { top left bottom right } }
      }
      progress { ${progressFields} }
    }
  }`
const dailyProblemSlotV2 = loudGql`
  query dailyProblemSlotV2($editionId: ID!, $slotNo: Int!) {
    dailyProblemSlotV2(editionId: $editionId, slotNo: $slotNo) {
      editionId editionDate slotNo solved problem { ${problemContentFields} }
    }
  }`
const completeDailyProblemSlot = gql`
  mutation completeDailyProblemSlot($input: CompleteDailyProblemSlotInput!) {
    completeDailyProblemSlot(input: $input) { alreadyCompleted progress { ${progressFields} } }
  }`.changes('daily-edition')

/** A slot that was solved, for the server to judge. */
export interface DailySolve {
  readonly editionId: string
  readonly slotNo: number
  readonly problemRevision: number | undefined
  readonly durationMs: number
  readonly answerPath: readonly BoardPoint[]
  readonly usedHelp: boolean
}

export const dailySolvesProvider = outbox<DailySolve, void>('daily', {
  operation: completeDailyProblemSlot,
  variables: ({ answerPath, ...solve }, idempotencyKey) => ({
    input: { ...solve, idempotencyKey, answerPath: answerPathInput(answerPath) },
  }),
  parse: () => {},
})

export class DailyProblemRepository {
  constructor(private readonly api: ApiClient) {}

  fetchDailyProblemSet(): Promise<DailyProblemSet> {
    return runGraphQlRequest(this.api, dailyProblemSetV2, { parse: parseDailyProblemSet })
  }

  fetchDailyProblemSlot(editionId: string, slotNo: number): Promise<Problem> {
    return runGraphQlRequest(this.api, dailyProblemSlotV2, {
      variables: { editionId, slotNo },
      parse: (value) => moveGraphToProblem(parseProblemContentEnvelope(readMap(readMap(value).problem, 'problem'))),
    })
  }
}

export const dailyProblemRepositoryProvider = provider((get) => new DailyProblemRepository(get(apiClientProvider)))

const guestKeys = 'daily_problem.guest_progress.v1.'
const guestKey = (editionId: string) => guestKeys + editionId

/** What a guest has solved of each edition. */
export class DailyGuestProgress {
  constructor(private readonly preferences: Preferences) {}

  async solvedMask(editionId: string): Promise<number> {
    return editionId ? ((await this.preferences.readNumber(guestKey(editionId))) ?? 0) & allSlots : 0
  }

  async markSolved(editionId: string, slotNo: number): Promise<void> {
    if (!editionId || slotNo < 0 || slotNo > 7) throw new RangeError('Invalid daily problem progress key')
    const mask = (await this.solvedMask(editionId)) | (1 << slotNo)
    await this.preferences.write(guestKey(editionId), mask)
  }
}

export const dailyGuestProgressProvider = provider((get) => new DailyGuestProgress(get(preferencesProvider)))

export type DailyProblemLoadFailure = 'unpublished' | 'invalidEdition' | 'changedEdition' | 'network' | 'other'

const failures: Readonly<Record<string, DailyProblemLoadFailure>> = {
  DAILY_PROBLEM_NOT_PUBLISHED: 'unpublished',
  DAILY_PROBLEM_EDITION_INVALID: 'invalidEdition',
  DAILY_PROBLEM_SLOT_NOT_FOUND: 'invalidEdition',
  DAILY_PROBLEM_EDITION_CHANGED: 'changedEdition',
  DAILY_PROBLEM_EDITION_NOT_AVAILABLE: 'changedEdition',
  DAILY_PROBLEM_REVISION_MISMATCH: 'changedEdition',
}

export function dailyFailureOf(error: unknown): DailyProblemLoadFailure {
  const code = apiErrorCode(error) ?? ''
  if (Object.hasOwn(failures, code)) return failures[code]!
  return error instanceof ApiRequestError && isNetworkErrorKind(error.kind) ? 'network' : 'other'
}

const messages: Readonly<Record<Exclude<DailyProblemLoadFailure, 'other'>, Sayable>> = {
  unpublished: 'todaysProblemsHaveNotBeenPublished',
  invalidEdition: 'todaysProblemDataIsInvalidPlease',
  changedEdition: 'todaysProblemsWereUpdatedPleaseReload',
  network: 'cantConnectCheckYourConnectionAnd',
}

export function dailyFailureMessage(
  error: unknown,
  otherwise: Sayable = 'todaysProblemsAreTemporarilyUnavailablePlease',
): Sayable {
  const failure = dailyFailureOf(error)
  return failure === 'other' ? otherwise : messages[failure]
}
