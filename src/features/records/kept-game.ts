import { provider } from '#core/container.ts'
import type { RecordMove } from '#core/go/game-record.ts'
import { type ReplayedGame, readAndReplaySgf } from '#core/go/game-replay.ts'
import { parseResultWinner } from '#core/go/game-result.ts'
import type { SgfRecord } from '#core/go/sgf-reader.ts'
import { SgfReplayException } from '#core/go/sgf-replay-exception.ts'
import { readSgfSummary, recordBoardSequence } from '#core/go/sgf-summary.ts'
import type { Move, StoneColor } from '#core/go/stone.ts'
import { optionalInt, optionalNumber, optionalText, parseIsoDate, readList, readMap } from '#core/json.ts'
import { reportKnownFault } from '#core/known-fault.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql, loudGql } from '#core/net/document.ts'
import type { ListPart } from '#core/net/list-part.ts'
import { runGraphQlRequest } from '#core/net/request.ts'

/** A finished game as the backend keeps it for its players. */
export interface KeptGame {
  readonly id: string
  /** "UPLOAD" for a game from elsewhere. */
  readonly source?: string | undefined
  /** It only measured the player's strength. */
  readonly isAssessment: boolean
  readonly boardSize?: number | undefined
  readonly names: Readonly<Record<StoneColor, string | undefined>>
  /** Coaches, engines and people from elsewhere have none. */
  readonly playerIds: Readonly<Record<StoneColor, string | undefined>>
  /** As SGF writes it: B+R, W+3.5, 0. */
  readonly result?: string | undefined
  readonly sgf?: string | undefined
  readonly playedAt?: Date | undefined
}

export function parseKeptGame(value: unknown): KeptGame {
  const map = readMap(value, 'game record')
  const text = (field: string) => optionalText(map[field], field)
  const id = (field: string) => text(field)?.trim() || undefined
  const boardSize = optionalNumber(map.boardSize, 'boardSize')
  const sgf = text('sgf')
  return {
    id: text('id') ?? '',
    source: text('source'),
    isAssessment: readKind(text('presentationKind')) === 'AI_RANK_ASSESSMENT',
    boardSize: boardSize === undefined ? undefined : optionalInt(Math.trunc(boardSize)),
    names: { black: text('blackPlayer'), white: text('whitePlayer') },
    playerIds: { black: id('blackPlayerId'), white: id('whitePlayerId') },
    result: text('result')?.trim() || undefined,
    // As it is, down to the last line break: what belongs to the game is known by the digest of this text.
    sgf: sgf?.trim() ? sgf : undefined,
    playedAt: parseIsoDate(text('playedAt') ?? text('createdAt')),
  }
}

/** The game can be shown all the same; whoever runs the server hears of a kind that this app doesn't know. */
function readKind(text = ''): string {
  const kind = text.toUpperCase()
  if (!['STANDARD', 'AI_RANK_ASSESSMENT'].includes(kind)) {
    reportKnownFault(new Error('game.presentation.contract_error field=presentationKind'))
  }
  return kind
}

/** The colour that somebody had in a game; undefined for others than its players. */
export const sideIn = ({ playerIds }: KeptGame, playerId: string | undefined): StoneColor | undefined =>
  (['black', 'white'] as const).find((color) => playerId && playerIds[color] === playerId.trim())

/** Where the players' own pages are; from a game they can be followed. */
export function profilesIn({ id, playerIds }: KeptGame): Readonly<Record<StoneColor, string | undefined>> {
  const query = new URLSearchParams({ recordId: id })
  const pathOf = (playerId: string | undefined) => playerId && `/users/${encodeURIComponent(playerId)}?${query}`
  return { black: pathOf(playerIds.black), white: pathOf(playerIds.white) }
}

/** How a game went for the player who looks at it. */
export type GameOutcomeTone = 'win' | 'loss' | 'draw' | 'neutral'

export function toneFor(game: KeptGame, playerId: string | undefined): GameOutcomeTone {
  const side = sideIn(game, playerId)
  const winner = parseResultWinner(game.result)
  if (!side || !winner) return 'neutral'
  return winner === 'draw' ? 'draw' : winner === side ? 'win' : 'loss'
}

/** The game with its positions; undefined when its text is missing or cannot be played. */
export function replay({ sgf }: KeptGame): ReplayedGame | undefined {
  try {
    return sgf ? readAndReplaySgf(sgf) : undefined
  } catch (error) {
    if (error instanceof SgfReplayException) return undefined
    throw error
  }
}

/** What a board shows of a record, move by move. */
interface ShownRecord {
  readonly record: Pick<SgfRecord, 'size' | 'blackPlayer' | 'whitePlayer'>
  readonly positions: readonly { readonly stones: readonly Move[]; readonly move?: Pick<RecordMove, 'point'> }[]
}

/** A board that can be drawn. */
const largestBoard = 25

/** Where the rules refuse a record, its moves are shown as they stand there; undefined when it has none. */
export function show(game: KeptGame): ShownRecord | undefined {
  const replayed = replay(game)
  if (replayed || !game.sgf) return replayed
  const { size, stones, blackName, whiteName } = readSgfSummary(game.sgf)
  if (!stones.length || size < 2 || size > largestBoard) return undefined
  return {
    record: { size, blackPlayer: blackName, whitePlayer: whiteName },
    positions: recordBoardSequence({ size, stones }).map((shown, number) => {
      const point = stones[number - 1]
      return { stones: shown, ...(point && { move: { point } }) }
    }),
  }
}

const fields = `id source presentationKind boardSize blackPlayer blackPlayerId whitePlayer whitePlayerId
  result playedAt createdAt`
const gameRecords = loudGql`
  query gameRecords($first: Int, $after: ID) { gameRecords(first: $first, after: $after) { ${fields} } }`
const gameRecord = loudGql`query gameRecord($id: ID!) { gameRecord(id: $id) { ${fields} sgf } }`
const hasReviews = gql`query appReviewWorkspaceEnabled { appReviewWorkspaceEnabled }`
const sharedGame = gql`
  query sharedGame($token: String!) {
    sharedGame(token: $token) { boardSize blackPlayer whitePlayer result playedAt sgf }
  }`
const createGameShare = loudGql`
  mutation createGameShare($input: CreateGameShareInput!) {
    createGameShare(input: $input) { id kind token shortUrl expiresAt }
  }`

const listedAtOnce = 50

/** The player's finished games, of every kind. */
export class KeptGames {
  /** As the backend last said: the next game need not wait for its word. */
  hadReviews = false

  constructor(private readonly api: ApiClient) {}

  /** The newest first, without their moves. */
  list(after?: string, more: { silent?: boolean } = {}): Promise<ListPart<KeptGame>> {
    return runGraphQlRequest(this.api, gameRecords, {
      ...more,
      variables: { first: listedAtOnce, after: after ?? null },
      parse(value) {
        const items = readList(value).map(parseKeptGame)
        return { items, next: items.length < listedAtOnce ? undefined : items.at(-1)!.id }
      },
    })
  }

  /** Whether one of the newest games was won, whatever device it was played on; false while that can't be told. */
  async hasWon(playerId: string): Promise<boolean> {
    const { items } = await this.list(undefined, { silent: true }).catch(() => ({ items: [] }))
    return items.some((game) => toneFor(game, playerId) === 'win')
  }

  find(id: string): Promise<KeptGame> {
    return runGraphQlRequest(this.api, gameRecord, { variables: { id }, parse: parseKeptGame })
  }

  /** Whether games open in the review workspace. */
  async hasReviews(): Promise<boolean> {
    this.hadReviews = await runGraphQlRequest(this.api, hasReviews, { parse: (value) => value === true })
    return this.hadReviews
  }

  /** A game that somebody shows to whoever has the address. */
  findShared(token: string): Promise<KeptGame> {
    // Of what kind it was is nobody else's business.
    const parse = (value: unknown) => parseKeptGame({ presentationKind: 'STANDARD', ...readMap(value, 'shared game') })
    return runGraphQlRequest(this.api, sharedGame, { variables: { token }, parse })
  }

  /** An address that shows the game to anybody. */
  async share(recordId: string, idempotencyKey: string): Promise<string | undefined> {
    const input = { recordId, kind: 'GAME_RECORD', scopes: ['SUMMARY'], idempotencyKey }
    return runGraphQlRequest(this.api, createGameShare, {
      variables: { input },
      parse: (value) => optionalText(readMap(value).shortUrl, 'shortUrl') || undefined,
    })
  }
}

export const keptGamesProvider = provider((get) => new KeptGames(get(apiClientProvider)))
