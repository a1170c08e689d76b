import { clamp } from '#core/clamp.ts'
import { provider } from '#core/container.ts'
import {
  FormatError,
  type JsonMap,
  optionalFlag,
  optionalInt,
  optionalList,
  optionalNumber,
  optionalText,
  optionalTextForm,
  parseIsoDate,
  readMap,
} from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql, loudGql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import type { UsageQuota } from '#core/net/usage-quota.ts'
import { type MoveGraphSolution, parseProblemContentEnvelope, problemContentFields } from '#core/problems/move-graph.ts'
import { moveGraphToProblem, type Problem } from '#core/problems/problem.ts'
import { countSlots, hasSlot, type LadderGroupProgress, parseLadderGroupProgress } from './progress.ts'

const quotaFields = 'mode limit used remaining resetsAt'
const entryFields = `rank participantKey displayName avatarUrl highestPassed currentGroup currentGroupSolvedCount
  currentGroupProblemCount progressReachedAtEpochMs`

const startLadderGroup = loudGql`
  mutation startLadderGroup($groupNo: Int!) {
    startLadderGroup(groupNo: $groupNo) {
      sessionId
      playPreferences { advanceMode countdownSeconds }
      hintQuota { ${quotaFields} }
      group {
        id releaseId releaseVersion totalGroups groupNo requiredMask
        progress { solvedMask passed answerUsed version }
        slots { slotNo problem { ${problemContentFields} } }
      }
    }
  }`
const ladderOverviewV2 = loudGql`
  query ladderOverviewV2($before: Int!, $after: Int!) {
    ladderOverviewV2(before: $before, after: $after) {
      releaseId releaseVersion totalGroups totalPassed highestPassed currentGroup lastPlayedGroup
      nearbyGroups { id groupNo problemCount requiredMask passed unlocked }
    }
  }`
const ladderLeaderboardV2 = loudGql`
  query ladderLeaderboardV2($first: Int!, $after: String) {
    ladderLeaderboardV2(first: $first, after: $after) {
      edges { node { ${entryFields} } }
      pageInfo { hasNextPage endCursor }
    }
  }`
const myLadderRankV2 = gql`query myLadderRankV2 { myLadderRankV2 { ${entryFields} } }`
const requestLadderHint = loudGql`
  mutation requestLadderHint($input: RequestLadderHintInput!) {
    requestLadderHint(input: $input) { granted alreadyGranted quota { ${quotaFields} } }
  }`
const updateLadderPlayPreferences = loudGql`
  mutation updateLadderPlayPreferences($input: UpdateLadderPlayPreferencesInput!) {
    updateLadderPlayPreferences(input: $input) { advanceMode countdownSeconds }
  }`
const previewCurrentLadderProblemOffline = loudGql`
  query previewCurrentLadderProblemOffline($input: LadderProblemOfflineTargetInput!) {
    previewCurrentLadderProblemOffline(input: $input) {
      problemId title groupNo slotNo problemRevision affectedReleaseCount activeReleaseCount affectedUserCount
      wouldEmptyServingGroup canOffline
    }
  }`
const offlineCurrentLadderProblem = loudGql`
  mutation offlineCurrentLadderProblem($input: OfflineCurrentLadderProblemInput!) {
    offlineCurrentLadderProblem(input: $input) {
      problemId alreadyOfflined disabledSlotCount autoPassedProgressCount reconciledRankCount offlinedAtEpochMs
      affectedReleaseCount affectedUserCount
    }
  }`

/** How far the ladder reaches, and where the player stands on it. */
export interface LadderOverview {
  readonly releaseId: string
  readonly releaseVersion: number
  /** At most 1000: more would not fit on the map. */
  readonly totalGroups: number
  readonly highestPassed: number
  readonly currentGroup: number
  readonly lastPlayedGroup: number | undefined
}

/** The group that a player has opened, to be played in this session. */
export interface LadderGroupSession {
  readonly sessionId: string
  readonly group: LadderGroup
  readonly preferences: LadderPlayPreferences
  readonly hintQuota: LadderHintQuota
}

export interface LadderGroup {
  readonly releaseId: string
  readonly totalGroups: number
  readonly groupNo: number
  /** Has exactly the bits of the slots. */
  readonly requiredMask: number
  readonly slots: readonly LadderSlot[]
  readonly progress: LadderGroupProgress
}

export interface LadderSlot {
  readonly slotNo: number
  readonly problem: Problem
  readonly solution: MoveGraphSolution
}

/** Whether the next problem comes by itself or is waited for. */
export type LadderAdvanceMode = 'autoCountdown' | 'confirm'

export interface LadderPlayPreferences {
  readonly advanceMode: LadderAdvanceMode
  readonly countdownSeconds: number
}

export type LadderHintQuota = Omit<UsageQuota, 'resourceCode'>

/** A player's place among all who climb. */
export interface LadderEntry {
  readonly rank: number
  readonly participantKey: string
  readonly displayName: string
  readonly avatarUrl: string | undefined
  readonly currentGroup: number
  readonly currentGroupSolvedCount: number
  readonly currentGroupProblemCount: number
}

export interface LadderRankingPart {
  readonly entries: readonly LadderEntry[]
  /** Where the next part begins; the last one has none. */
  readonly endCursor: string | undefined
}

/** The problem on the board, as the ladder names it. */
export interface LadderPlace {
  readonly sessionId: string
  readonly slotNo: number
  readonly problemRevision: number
}

/** What taking a problem off the ladder would do. */
export interface TakeDownPreview {
  readonly problemId: string
  readonly title: string
  readonly activeReleaseCount: number
  readonly affectedUserCount: number
  readonly wouldEmptyServingGroup: boolean
  readonly canOffline: boolean
}

export interface TakeDownRequest extends LadderPlace {
  readonly reason: string
  readonly idempotencyKey: string
}

const number = (map: JsonMap, field: string, otherwise = 0) => optionalInt(map[field], field) ?? otherwise
const text = (map: JsonMap, field: string) => optionalText(map[field], field) ?? ''

export function parseLadderOverview(value: unknown): LadderOverview {
  const map = readMap(value, 'overview')
  return {
    releaseId: text(map, 'releaseId'),
    releaseVersion: number(map, 'releaseVersion'),
    totalGroups: clamp(number(map, 'totalGroups'), 0, 1000),
    highestPassed: number(map, 'highestPassed'),
    currentGroup: number(map, 'currentGroup', 1),
    lastPlayedGroup: optionalInt(map.lastPlayedGroup, 'lastPlayedGroup'),
  }
}

export function parseLadderGroupSession(value: unknown): LadderGroupSession {
  const map = readMap(value, 'session')
  return {
    sessionId: text(map, 'sessionId'),
    group: parseLadderGroup(map.group),
    preferences: parseLadderPlayPreferences(map.playPreferences ?? {}),
    hintQuota: parseLadderHintQuota(map.hintQuota ?? {}),
  }
}

function parseLadderGroup(value: unknown): LadderGroup {
  const map = readMap(value, 'group')
  const slots = (optionalList(map.slots, 'slots') ?? []).map((slot): LadderSlot => {
    const given = readMap(slot, 'slot')
    const envelope = parseProblemContentEnvelope(readMap(given.problem, 'problem'))
    const { solution } = envelope.document
    return { slotNo: number(given, 'slotNo', -1), problem: moveGraphToProblem(envelope), solution }
  })
  const requiredMask = number(map, 'requiredMask')
  for (const { slotNo } of slots) {
    if (slotNo < 0 || slotNo > 30) throw new FormatError('Ladder slot number is invalid')
    if (!hasSlot(requiredMask, slotNo)) throw new FormatError('Ladder slot is missing from requiredMask')
  }
  if (countSlots(requiredMask) !== slots.length) throw new FormatError('Ladder requiredMask does not match slots')
  return {
    releaseId: text(map, 'releaseId'),
    totalGroups: number(map, 'totalGroups'),
    groupNo: number(map, 'groupNo'),
    requiredMask,
    slots,
    progress: parseLadderGroupProgress(map.progress),
  }
}

export function parseLadderPlayPreferences(value: unknown): LadderPlayPreferences {
  const map = readMap(value, 'playPreferences')
  return {
    advanceMode: map.advanceMode === 'CONFIRM' ? 'confirm' : 'autoCountdown',
    countdownSeconds: clamp(number(map, 'countdownSeconds', 3), 1, 10),
  }
}

/** Older servers spell some of it otherwise. */
export function parseLadderHintQuota(value: unknown): LadderHintQuota {
  const map = readMap(value, 'quota')
  const either = (field: string, older: string) => optionalInt(map[field], field) ?? optionalInt(map[older], older)
  const resetAt = optionalNumber(map.resetAtEpochMs, 'resetAtEpochMs') ?? 0
  return {
    mode: optionalTextForm(map.mode) ?? (map.dailyLimit == null ? 'NONE' : 'LIMITED'),
    limit: either('limit', 'dailyLimit'),
    used: either('used', 'usedToday') ?? 0,
    remaining: either('remaining', 'remainingToday'),
    resetsAt: parseIsoDate(map.resetsAt) ?? (resetAt > 0 ? new Date(resetAt) : undefined),
  }
}

function parseLadderEntry(value: unknown): LadderEntry {
  const map = readMap(value, 'entry')
  return {
    rank: number(map, 'rank'),
    participantKey: text(map, 'participantKey'),
    displayName: text(map, 'displayName'),
    avatarUrl: optionalText(map.avatarUrl, 'avatarUrl'),
    currentGroup: number(map, 'currentGroup', 1),
    currentGroupSolvedCount: number(map, 'currentGroupSolvedCount'),
    currentGroupProblemCount: number(map, 'currentGroupProblemCount'),
  }
}

function parseRankingPart(value: unknown): LadderRankingPart {
  const map = readMap(value, 'leaderboard')
  const info = readMap(map.pageInfo, 'pageInfo')
  const hasNextPage = optionalFlag(info.hasNextPage, 'hasNextPage') ?? false
  return {
    entries: (optionalList(map.edges, 'edges') ?? []).map((edge) => parseLadderEntry(readMap(edge, 'edge').node)),
    endCursor: hasNextPage ? optionalText(info.endCursor, 'endCursor') : undefined,
  }
}

function parseTakeDownPreview(value: unknown): TakeDownPreview {
  const map = readMap(value, 'preview')
  return {
    problemId: text(map, 'problemId'),
    title: text(map, 'title'),
    activeReleaseCount: number(map, 'activeReleaseCount'),
    affectedUserCount: number(map, 'affectedUserCount'),
    wouldEmptyServingGroup: optionalFlag(map.wouldEmptyServingGroup, 'wouldEmptyServingGroup') ?? false,
    canOffline: optionalFlag(map.canOffline, 'canOffline') ?? false,
  }
}

/** The long climb from group to group. */
export class LadderService {
  constructor(private readonly api: ApiClient) {}

  fetchOverview(): Promise<LadderOverview> {
    const variables = { before: 4, after: 15 }
    return runGraphQlRequest(this.api, ladderOverviewV2, { variables, parse: parseLadderOverview })
  }

  startGroup(groupNo: number): Promise<LadderGroupSession> {
    return runGraphQlRequest(this.api, startLadderGroup, { variables: { groupNo }, parse: parseLadderGroupSession })
  }

  /** Hints are counted; whether there was one left, and what is left now. */
  requestHint(place: LadderPlace): Promise<{ readonly granted: boolean; readonly quota: LadderHintQuota }> {
    return runGraphQlRequest(this.api, requestLadderHint, {
      variables: { input: { ...place } },
      parse: (value) => {
        const map = readMap(value, 'hint')
        const granted = optionalFlag(map.granted, 'granted') ?? false
        return { granted, quota: parseLadderHintQuota(map.quota) }
      },
    })
  }

  updatePreferences(mode: LadderAdvanceMode): Promise<LadderPlayPreferences> {
    const advanceMode = mode === 'confirm' ? 'CONFIRM' : 'AUTO_COUNTDOWN'
    return runGraphQlRequest(this.api, updateLadderPlayPreferences, {
      variables: { input: { advanceMode } },
      parse: parseLadderPlayPreferences,
    })
  }

  fetchRanking(after?: string): Promise<LadderRankingPart> {
    const variables = { first: 100, after: after ?? null }
    return runGraphQlRequest(this.api, ladderLeaderboardV2, { variables, parse: parseRankingPart })
  }

  /** Null for whoever has not solved anything yet. */
  fetchMyRank(): Promise<LadderEntry | null> {
    const parse = (value: unknown) => (value == null ? null : parseLadderEntry(value))
    return runGraphQlRequest(this.api, myLadderRankV2, { parse })
  }

  previewTakeDown(place: LadderPlace): Promise<TakeDownPreview> {
    const variables = { input: { ...place } }
    return runGraphQlRequest(this.api, previewCurrentLadderProblemOffline, { variables, parse: parseTakeDownPreview })
  }

  /** Takes a problem off the ladder for everybody; answers how many slots it stood in and whom that concerns. */
  takeDown(request: TakeDownRequest): Promise<{ readonly slots: number; readonly players: number }> {
    return runGraphQlRequest(this.api, offlineCurrentLadderProblem, {
      variables: { input: { ...request } },
      parse: (value) => {
        const map = readMap(value, 'result')
        return { slots: number(map, 'disabledSlotCount'), players: number(map, 'affectedUserCount') }
      },
    })
  }
}

export const ladderServiceProvider = provider((get) => new LadderService(get(apiClientProvider)))
