import { provider } from '#core/container.ts'
import {
  FormatError,
  finiteNumber,
  isJsonMap,
  jsonMapOrEmpty,
  numberForm,
  optional,
  readMap,
  textForm,
  trimmedText,
} from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { type UserApi, userApiProvider } from '#features/social/user-api.ts'
import { parseUserSummary } from '#features/social/user-summary.ts'
import type { GameOutcome, InGameOpponentProfile, OpponentFeedbackKind } from './opponent-profile.ts'
import type { OpponentSeat } from './opponent-sheet.tsx'
import type { OpponentReportReason } from './report-dialog.tsx'

const inGameOpponentProfile = gql`query inGameOpponentProfile($roomId: ID!) {
  inGameOpponentProfile(roomId: $roomId) {
    userId displayName avatarUrl goRank seatColor followState canFollow
    ratingVal rankPoints gamesPlayed wins losses draws winRate
    headToHead { totalGames wins losses draws }
    recentRecord { wins losses draws outcomes }
    title { titleId kind seasonKey division current }
  }
}`
const feedbackFields = 'id roomId kind reason reviewStatus createdAt'
const opponentFeedback = gql`
  query opponentFeedback($roomId: ID!) { opponentFeedback(roomId: $roomId) { ${feedbackFields} } }`
const submitOpponentFeedback = gql`mutation submitOpponentFeedback($input: SubmitOpponentFeedbackInput!) {
  submitOpponentFeedback(input: $input) { ${feedbackFields} }
}`.changes('opponent')

const optionalInt = optional((value) => Math.trunc(numberForm(value)))
const outcomes: readonly unknown[] = ['WIN', 'LOSS', 'DRAW'] satisfies GameOutcome[]

export function parseOpponentProfile(value: unknown, seat: OpponentSeat): InGameOpponentProfile {
  const json = readMap(value, 'inGameOpponentProfile')
  const recent = jsonMapOrEmpty(json.recentRecord)
  const met = isJsonMap(json.headToHead) ? json.headToHead : undefined
  return {
    ...parseUserSummary(json),
    seatColor: seat.color,
    ratingVal: optionalInt(json.ratingVal),
    rankPoints: finiteNumber(json.rankPoints),
    gamesPlayed: optionalInt(json.gamesPlayed),
    wins: optionalInt(json.wins),
    losses: optionalInt(json.losses),
    draws: optionalInt(json.draws),
    winRate: finiteNumber(json.winRate),
    headToHead: met && {
      totalGames: optionalInt(met.totalGames) ?? 0,
      wins: optionalInt(met.wins) ?? 0,
      losses: optionalInt(met.losses) ?? 0,
      draws: optionalInt(met.draws) ?? 0,
    },
    recentRecord: {
      wins: optionalInt(recent.wins),
      losses: optionalInt(recent.losses),
      outcomes: Array.isArray(recent.outcomes) ? recent.outcomes.filter((outcome) => outcomes.includes(outcome)) : [],
    },
  }
}

const feedbackKinds: Readonly<Record<string, OpponentFeedbackKind>> = { PRAISE: 'praise', REPORT: 'report' }

/** Null when nothing was said yet. */
const parseFeedback = (value: unknown): OpponentFeedbackKind | null =>
  isJsonMap(value) ? (feedbackKinds[textForm(value.kind)] ?? 'unknown') : null

const reasons: Readonly<Record<OpponentReportReason, string>> = {
  cheating: 'CHEATING',
  stalling: 'STALLING',
  abusiveLanguage: 'ABUSIVE_LANGUAGE',
  other: 'OTHER',
}

export interface OpponentReport {
  readonly reason: OpponentReportReason
  readonly detail: string
}

/** The person on the other side of the board, and what is to be said of them. */
export class OpponentService {
  constructor(
    private readonly api: ApiClient,
    private readonly users: Pick<UserApi, 'publicPlayerProfile'>,
  ) {}

  /** Where the room does not tell, what everybody may know is shown, and at least what the seat says. */
  async profile(ownUserId: string, roomId: string, seat: OpponentSeat): Promise<InGameOpponentProfile> {
    try {
      const profile = await runGraphQlRequest(this.api, inGameOpponentProfile, {
        variables: { roomId },
        parse: (value) => parseOpponentProfile(value, seat),
      })
      if (profile.userId === seat.userId) return profile
      throw new FormatError('Opponent profile does not match room seat')
    } catch {
      const known = await this.users.publicPlayerProfile(seat.userId).catch(() => undefined)
      return {
        userId: seat.userId,
        displayName: known?.displayName || seat.displayName || '',
        avatarUrl: known?.avatarUrl ?? seat.avatarUrl,
        goRank: known?.goRank ?? seat.goRank,
        seatColor: seat.color,
        followState: known?.followState ?? 'NONE',
        canFollow: known?.canFollow ?? seat.userId !== ownUserId,
        title: known?.title,
        recentRecord: { outcomes: [] },
      }
    }
  }

  feedback(roomId: string): Promise<OpponentFeedbackKind | null> {
    return runGraphQlRequest(this.api, opponentFeedback, { variables: { roomId }, parse: parseFeedback })
  }

  /** Without a report it is praise. */
  submit(roomId: string, idempotencyKey: string, report?: OpponentReport): Promise<OpponentFeedbackKind | null> {
    const detail = trimmedText(report?.detail)
    const input = {
      roomId,
      kind: report ? 'REPORT' : 'PRAISE',
      ...(report && { reason: reasons[report.reason] }),
      ...(detail && { detail }),
      idempotencyKey,
    }
    return runGraphQlRequest(this.api, submitOpponentFeedback, { variables: { input }, parse: parseFeedback })
  }
}

export const opponentServiceProvider = provider(
  (get) => new OpponentService(get(apiClientProvider), get(userApiProvider)),
)
