import {
  intForm,
  isJsonMap,
  type JsonMap,
  jsonMapOrEmpty,
  numberForm,
  parseIsoDate,
  readInt,
  textForm,
  trimmedText,
} from '#core/json.ts'
import type { ApiClient } from '#core/net/api-client.ts'
import { gql } from '#core/net/document.ts'
import { type ListPart, readListPart } from '#core/net/list-part.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { parseRankTitle, type RankTitle } from '#ui/kit/game/title.ts'
import { eventKinds, named, optional } from '../rating.ts'
import type { RatingBreakdown, RatingHistoryEntry, RatingHistoryGame } from './rating-history.ts'

export interface RatingLeaderboardEntry {
  readonly position: number
  readonly userId: string
  readonly displayName: string
  readonly avatarUrl?: string | undefined
  readonly goRank: string
  readonly rankPoints: number
  readonly ratedGames: number
  readonly title?: RankTitle | undefined
}

const myRatingHistory = gql`query myRatingHistory($first: Int, $after: String) {
  myRatingHistory(first: $first, after: $after) {
    edges { cursor node {
      id kind occurredAt delta ratingBefore ratingAfter goRankBefore goRankAfter rankPointsBefore rankPointsAfter rankChange
      game {
        recordId outcome finishReason resultText opponentKind opponentUserId opponentDisplayName opponentGoRank
        breakdown {
          base adjustment performanceAdj performanceBasis scoreMargin moveCount rankGapAdj rankGap capped
        }
      }
    } }
    pageInfo { hasNextPage endCursor }
  }
}`

const ratingLeaderboard = gql`query ratingLeaderboard($first: Int, $after: String) {
  ratingLeaderboard(first: $first, after: $after) {
    regionId rankedPlayers
    edges { cursor node {
      position userId displayName avatarUrl goRank rankPoints ratedGames
      title { titleId kind seasonKey division current }
    } }
    pageInfo { hasNextPage endCursor }
  }
}`

const performanceBases = {
  SCORE_MARGIN: 'scoreMargin',
  RESIGN_LENGTH: 'resignLength',
  DISCONNECT: 'disconnect',
} as const

const rankChanges = { UP: 'up', DOWN: 'down' } as const

function parseHistoryEntry(value: unknown): RatingHistoryEntry {
  const json = jsonMapOrEmpty(value)
  return {
    id: textForm(json.id ?? ''),
    kind: named(eventKinds, json.kind) ?? 'game',
    occurredAt: parseIsoDate(json.occurredAt),
    delta: numberForm(json.delta),
    goRankBefore: trimmedText(json.goRankBefore),
    goRankAfter: trimmedText(json.goRankAfter) ?? '',
    rankPointsBefore: numberForm(json.rankPointsBefore),
    rankPointsAfter: numberForm(json.rankPointsAfter),
    rankChange: named(rankChanges, json.rankChange) ?? 'none',
    game: isJsonMap(json.game) ? parseGame(json.game) : undefined,
  }
}

const parseGame = (json: JsonMap): RatingHistoryGame => ({
  recordId: trimmedText(json.recordId),
  won: json.outcome === 'WIN',
  drawn: json.outcome === 'DRAW',
  finishReason: trimmedText(json.finishReason),
  resultText: trimmedText(json.resultText),
  opponentIsRobot: json.opponentKind === 'ROBOT',
  opponentDisplayName: trimmedText(json.opponentDisplayName),
  opponentGoRank: trimmedText(json.opponentGoRank),
  breakdown: isJsonMap(json.breakdown) ? parseBreakdown(json.breakdown) : undefined,
})

const parseBreakdown = (json: JsonMap): RatingBreakdown => ({
  base: numberForm(json.base),
  adjustment: numberForm(json.adjustment),
  performanceAdj: numberForm(json.performanceAdj),
  performanceBasis: named(performanceBases, json.performanceBasis) ?? 'neutral',
  scoreMargin: optional(json.scoreMargin, numberForm),
  moveCount: optional(json.moveCount, intForm),
  rankGapAdj: numberForm(json.rankGapAdj),
  rankGap: intForm(json.rankGap),
  capped: json.capped === true,
})

function parseLeaderboardEntry(value: unknown): RatingLeaderboardEntry {
  const json = jsonMapOrEmpty(value)
  return {
    position: intForm(json.position),
    userId: textForm(json.userId ?? ''),
    displayName: textForm(json.displayName ?? ''),
    avatarUrl: trimmedText(json.avatarUrl),
    goRank: trimmedText(json.goRank) ?? '',
    rankPoints: numberForm(json.rankPoints),
    ratedGames: intForm(json.ratedGames),
    title: parseRankTitle(json.title),
  }
}

export interface RatingLeaderboardPage extends ListPart<RatingLeaderboardEntry> {
  readonly regionId: string
  readonly rankedPlayers: number
}

/** Newest first. */
export function fetchRatingHistory(api: ApiClient, after?: string): Promise<ListPart<RatingHistoryEntry>> {
  return runGraphQlRequest(api, myRatingHistory, {
    variables: { first: 20, after: after ?? null },
    parse: (value) => readListPart(value, parseHistoryEntry),
  })
}

/** The players of the region, strongest first. */
export function fetchLeaderboard(api: ApiClient, after?: string): Promise<RatingLeaderboardPage> {
  return runGraphQlRequest(api, ratingLeaderboard, {
    variables: { first: 50, after: after ?? null },
    parse: (value) => {
      const { regionId, rankedPlayers } = jsonMapOrEmpty(value)
      return {
        regionId: trimmedText(regionId) ?? '',
        rankedPlayers: optional(rankedPlayers, readInt) ?? 0,
        ...readListPart(value, parseLeaderboardEntry),
      }
    },
  })
}
