import { provider } from '#core/container.ts'
import type { GameRecord } from '#core/go/game-record.ts'
import { parseStoneColorWire } from '#core/go/notation.ts'
import { parseGameRules } from '#core/go/rules.ts'
import {
  intForm,
  isJsonMap,
  type JsonMap,
  jsonMapOrEmpty,
  jsonMapsIn,
  numberForm,
  parseIsoDate,
  readMap,
  textForm,
  trimmedText,
} from '#core/json.ts'
import type { AppUiLocale } from '#core/l10n/locale.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql } from '#core/net/document.ts'
import { apiErrorCode } from '#core/net/failure.ts'
import { type ListPart, readListPart } from '#core/net/list-part.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { parsePointOn, parseStones } from '#features/online-room/session/game-session.ts'
import { parseRankTitle } from '#ui/kit/game/title.ts'
import type { FeaturedClocks, FeaturedGameSummary, FeaturedPlayer } from './featured-game.ts'

const playerFields = '{ displayName avatarUrl goRank deleted title { titleId kind seasonKey division current } }'
const summaryFields = `id boardSize handicap black ${playerFields} white ${playerFields}
  result finishReason moveCount playedAt note finalPosition`

const featuredGames = gql`query featuredGames($first: Int, $after: String, $locale: String) {
  featuredGames(first: $first, after: $after, locale: $locale) {
    edges { cursor node { ${summaryFields} } } pageInfo { hasNextPage endCursor }
  }
}`
const featuredGame = gql`query featuredGame($id: ID!, $locale: String) {
  featuredGame(id: $id, locale: $locale) {
    summary { ${summaryFields} }
    komi rules initialStones { color vertex } mainTimeMs byoPeriods byoPeriodMs
    moves {
      moveNo color vertex pass captured playedAt thinkMs thinkMsExact
      clockAfter { blackMainMs whiteMainMs blackByoLeft whiteByoLeft }
    }
  }
}`
const spectateHallEnabled = gql`query spectateHallEnabled { spectateHallEnabled }`

export interface FeaturedMove {
  /** 0: nobody has noted it. */
  readonly thinkMs: number
  readonly thinkMsExact: boolean
  readonly clocks: FeaturedClocks | undefined
}

/** A game with all that is known of its moves. */
export interface FeaturedGame {
  readonly summary: FeaturedGameSummary
  readonly record: GameRecord
  /** One for each move of the record. */
  readonly moves: readonly FeaturedMove[]
}

function parsePlayer(value: unknown): FeaturedPlayer {
  const json = jsonMapOrEmpty(value)
  return {
    displayName: textForm(json.displayName ?? ''),
    avatarUrl: trimmedText(json.avatarUrl),
    goRank: trimmedText(json.goRank),
    deleted: json.deleted === true,
    title: parseRankTitle(json.title),
  }
}

function parseSummary(value: unknown): FeaturedGameSummary {
  const json = jsonMapOrEmpty(value)
  return {
    id: textForm(json.id ?? ''),
    boardSize: intForm(json.boardSize, 19),
    black: parsePlayer(json.black),
    white: parsePlayer(json.white),
    result: trimmedText(json.result),
    moveCount: intForm(json.moveCount),
    playedAt: parseIsoDate(json.playedAt),
    note: trimmedText(json.note),
    finalPosition: textForm(json.finalPosition ?? ''),
  }
}

function parseClocks(value: unknown): FeaturedClocks | undefined {
  if (!isJsonMap(value)) return undefined
  const { blackMainMs, whiteMainMs, blackByoLeft, whiteByoLeft } = value
  return {
    black: { ms: intForm(blackMainMs), periods: intForm(blackByoLeft) },
    white: { ms: intForm(whiteMainMs), periods: intForm(whiteByoLeft) },
  }
}

function parseGame(value: unknown): FeaturedGame {
  const json = readMap(value, 'featuredGame')
  const summary = parseSummary(json.summary)
  const size = summary.boardSize
  const firstStones = parseStones(json.initialStones, size)
  const moves = jsonMapsIn(json.moves)
  const colorOf = ({ color }: JsonMap) => parseStoneColorWire(color) ?? 'black'
  return {
    summary: { ...summary, moveCount: moves.length },
    record: {
      size,
      rules: parseGameRules(json.rules),
      komi: numberForm(json.komi),
      firstStones,
      firstPlayer: moves[0] ? colorOf(moves[0]) : 'black',
      moves: moves.map((move) => {
        const point = move.pass === true ? undefined : parsePointOn(size, move.vertex)
        return { color: colorOf(move), ...(point && { point }) }
      }),
    },
    moves: moves.map(({ thinkMs, thinkMsExact, clockAfter }) => ({
      thinkMs: intForm(thinkMs),
      thinkMsExact: thinkMsExact === true,
      clocks: parseClocks(clockAfter),
    })),
  }
}

/** As the backend spells the languages. */
const localeTags: Readonly<Record<AppUiLocale, string>> = { en: 'en', ja: 'ja', ko: 'ko', zhCn: 'zh-CN', zhTw: 'zh-TW' }

const gone: readonly unknown[] = ['FEATURED_GAME_NOT_FOUND', 'FEATURE_NOT_AVAILABLE']

/** Finished games that are worth watching. */
export class FeaturedGames {
  constructor(private readonly api: ApiClient) {}

  /** False also when nobody can say. */
  async isHallOpen(): Promise<boolean> {
    return runGraphQlRequest(this.api, spectateHallEnabled, { parse: (value) => value === true }).catch(() => false)
  }

  list(locale: AppUiLocale, after?: string): Promise<ListPart<FeaturedGameSummary>> {
    return runGraphQlRequest(this.api, featuredGames, {
      variables: { first: 20, after: after ?? null, locale: localeTags[locale] },
      parse: (value) => readListPart(value, parseSummary),
    })
  }

  /** Null when it is not shown any more. */
  game(id: string, locale: AppUiLocale): Promise<FeaturedGame | null> {
    return runGraphQlRequest(this.api, featuredGame, {
      variables: { id, locale: localeTags[locale] },
      parse: parseGame,
    }).catch((error) => {
      if (gone.includes(apiErrorCode(error))) return null
      throw error
    })
  }
}

export const featuredGamesProvider = provider((get) => new FeaturedGames(get(apiClientProvider)))
