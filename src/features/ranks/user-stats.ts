import { optionalTextForm, readInt, readMap, readNumber } from '#core/json.ts'
import type { ApiClient } from '#core/net/api-client.ts'
import { loudGql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'

/** The player's finished games in numbers. */
export interface UserStats {
  readonly gamesPlayed: number
  readonly wins: number
  readonly losses: number
  /** A share of 1. */
  readonly winRate: number
  readonly ratingVal: number
  readonly goRank: string | undefined
}

const userStats = loudGql`
  query userStats { userStats { gamesPlayed wins losses draws winRate ratingVal goRank lastPlayedAt } }`

function parseUserStats(value: unknown): UserStats {
  const map = readMap(value, 'userStats')
  return {
    gamesPlayed: readInt(map.gamesPlayed, 'gamesPlayed'),
    wins: readInt(map.wins, 'wins'),
    losses: readInt(map.losses, 'losses'),
    winRate: readNumber(map.winRate, 'winRate'),
    ratingVal: readNumber(map.ratingVal, 'ratingVal'),
    goRank: optionalTextForm(map.goRank),
  }
}

export function fetchUserStats(api: ApiClient, more: { silent?: boolean } = {}): Promise<UserStats> {
  return runGraphQlRequest(api, userStats, { parse: parseUserStats, ...more })
}
