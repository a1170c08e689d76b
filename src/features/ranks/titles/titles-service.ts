import { provider } from '#core/container.ts'
import {
  finiteNumber,
  isJsonMap,
  type JsonMap,
  jsonMapsIn,
  optionalList,
  parseIsoDate,
  readMap,
  textForm,
  trimmedText,
} from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql, loudGql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { parseRankTitle, parseTitleDivision, parseTitleKind } from '#ui/kit/game/title.ts'
import type { TitleItem, TitleSeason, TitlesSnapshot } from './title.ts'

const titleFields = 'titleId kind seasonKey division current'
const fields = `worn { ${titleFields} } asOf
  items {
    titleId kind awardId awardedAt title { ${titleFields} } progress target distinctOpponents distinctTarget
  }
  season { seasonKey division eligible position netWins games gamesNeeded opponentsNeeded }
  unseenAwardIds championCount`

const myTitles = gql`query myTitles { myTitles { ${fields} } }`
const wearTitle = loudGql`mutation wearTitle($awardId: ID) { wearTitle(awardId: $awardId) { ${fields} } }`.changes(
  'titles',
  'rating',
)
const acknowledgeTitleAwards = gql`mutation acknowledgeTitleAwards($awardIds: [ID!]!) {
  acknowledgeTitleAwards(awardIds: $awardIds) { ${fields} }
}`.changes('titles')

/** Where no number stands, a text least of all, nothing is counted. */
const countIn = (value: unknown) => Math.trunc(finiteNumber(value) ?? 0)
const optionalInt = (value: unknown) => (finiteNumber(value) === undefined ? undefined : countIn(value))

const parseItem = (json: JsonMap): TitleItem => ({
  titleId: textForm(json.titleId ?? ''),
  kind: parseTitleKind(json.kind),
  awardId: trimmedText(json.awardId),
  awardedAt: parseIsoDate(json.awardedAt),
  title: parseRankTitle(json.title),
  progress: countIn(json.progress),
  target: countIn(json.target),
  distinctOpponents: optionalInt(json.distinctOpponents),
  distinctTarget: optionalInt(json.distinctTarget),
})

const parseSeason = (json: JsonMap): TitleSeason => ({
  division: parseTitleDivision(json.division),
  eligible: json.eligible === true,
  position: optionalInt(json.position),
  netWins: countIn(json.netWins),
  games: countIn(json.games),
  gamesNeeded: countIn(json.gamesNeeded),
  opponentsNeeded: countIn(json.opponentsNeeded),
})

export function parseTitlesSnapshot(value: unknown): TitlesSnapshot {
  const json = readMap(value, 'titles')
  return {
    worn: parseRankTitle(json.worn),
    asOf: parseIsoDate(json.asOf),
    items: jsonMapsIn(optionalList(json.items, 'items')).map(parseItem),
    season: isJsonMap(json.season) ? parseSeason(json.season) : undefined,
    unseenAwardIds: (optionalList(json.unseenAwardIds, 'unseenAwardIds') ?? []).map(textForm),
    championCount: countIn(json.championCount),
  }
}

/** What the player has won in ranked games, and shows beside their name. */
export class TitlesService {
  constructor(private readonly api: ApiClient) {}

  mine(): Promise<TitlesSnapshot> {
    return runGraphQlRequest(this.api, myTitles, { parse: parseTitlesSnapshot })
  }

  /** Without an award the worn title comes off. */
  wear(awardId: string | undefined): Promise<TitlesSnapshot> {
    return runGraphQlRequest(this.api, wearTitle, {
      variables: { awardId: awardId ?? null },
      parse: parseTitlesSnapshot,
    })
  }

  /** The player has been told of these awards. */
  acknowledge(awardIds: readonly string[]): Promise<TitlesSnapshot> {
    return runGraphQlRequest(this.api, acknowledgeTitleAwards, { variables: { awardIds }, parse: parseTitlesSnapshot })
  }
}

export const titlesServiceProvider = provider((get) => new TitlesService(get(apiClientProvider)))
