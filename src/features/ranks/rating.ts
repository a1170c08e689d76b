import { provider } from '#core/container.ts'
import { intForm, type JsonMap, jsonMapOrEmpty, numberForm, trimmedText } from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'

/** Where a player stands; a hundred points lead from one rank to the next. */
export interface MyRating {
  /** The player has set a rank. */
  readonly configured: boolean
  readonly goRank: string | undefined
  readonly rankPoints: number
  /** Absent at the top. */
  readonly nextRank: string | undefined
  readonly pointsToNextRank: number | undefined
  readonly estimatedWinsToNextRank: number | undefined
  /** One more loss may lead there. */
  readonly demotionRank: string | undefined
  readonly ratedGames: number
  readonly ratedWins: number
  readonly ratedLosses: number
  readonly peakGoRank: string | undefined
  readonly peakRankPoints: number | undefined
  /** Oldest first. */
  readonly trend: readonly RatingTrendPoint[]
  readonly standing: RatingStanding
}

export interface RatingTrendPoint {
  readonly ratingVal: number
  readonly kind: RatingEventKind
}

export const eventKinds = {
  INITIAL_SELECTION: 'initialSelection',
  MEMBER_RESELECTION: 'memberReselection',
  ADMIN_ADJUSTMENT: 'adminAdjustment',
} as const
export type RatingEventKind = 'game' | (typeof eventKinds)[keyof typeof eventKinds]

const ineligibleReasons = {
  RANK_NOT_SET: 'rankNotSet',
  NOT_ENOUGH_GAMES: 'notEnoughGames',
  INACTIVE: 'inactive',
  NOT_LISTED: 'notListed',
} as const
export type RatingIneligibleReason = (typeof ineligibleReasons)[keyof typeof ineligibleReasons]

/** The player's place among those of the region. */
export interface RatingStanding {
  readonly position: number | undefined
  readonly rankedPlayers: number
  readonly topPercent: number | undefined
  readonly ineligibleReason: RatingIneligibleReason | undefined
  /** Who is not listed needs them against new opponents. */
  readonly gamesNeeded: number
}

const myRating = gql`query myRating {
  myRating {
    configured goRank ratingVal rankPoints nextRank pointsToNextRank estimatedWinsToNextRank demotionRisk demotionRank
    ratedGames ratedWins ratedLosses peakGoRank peakRankPoints
    trend { occurredAt ratingVal goRank kind }
    standing { regionId eligible position rankedPlayers topPercent ineligibleReason gamesNeeded }
  }
}`

export const optional = <T>(value: unknown, read: (value: unknown) => T) => (value == null ? undefined : read(value))
export const named = <T>(members: Readonly<Record<string, T>>, value: unknown): T | undefined =>
  members[trimmedText(value) ?? '']

function parseMyRating(value: unknown): MyRating {
  const json = jsonMapOrEmpty(value)
  return {
    configured: json.configured === true,
    goRank: trimmedText(json.goRank),
    rankPoints: numberForm(json.rankPoints),
    nextRank: trimmedText(json.nextRank),
    pointsToNextRank: optional(json.pointsToNextRank, numberForm),
    estimatedWinsToNextRank: optional(json.estimatedWinsToNextRank, intForm),
    demotionRank: json.demotionRisk === true ? trimmedText(json.demotionRank) : undefined,
    ratedGames: intForm(json.ratedGames),
    ratedWins: intForm(json.ratedWins),
    ratedLosses: intForm(json.ratedLosses),
    peakGoRank: trimmedText(json.peakGoRank),
    peakRankPoints: optional(json.peakRankPoints, numberForm),
    trend: (Array.isArray(json.trend) ? json.trend : []).map(jsonMapOrEmpty).map(({ ratingVal, kind }) => ({
      ratingVal: numberForm(ratingVal),
      kind: named(eventKinds, kind) ?? 'game',
    })),
    standing: parseStanding(jsonMapOrEmpty(json.standing)),
  }
}

function parseStanding(json: JsonMap): RatingStanding {
  return {
    position: json.eligible === true ? optional(json.position, intForm) : undefined,
    rankedPlayers: intForm(json.rankedPlayers),
    topPercent: optional(json.topPercent, intForm),
    ineligibleReason: named(ineligibleReasons, json.ineligibleReason),
    gamesNeeded: intForm(json.gamesNeeded),
  }
}

export class RatingService {
  constructor(private readonly api: ApiClient) {}

  myRating(): Promise<MyRating> {
    return runGraphQlRequest(this.api, myRating, { parse: parseMyRating })
  }
}

export const ratingServiceProvider = provider((get) => new RatingService(get(apiClientProvider)))
