import { readFileSync } from 'node:fs'
import { type GamePosition, positionsOf } from '#core/go/game-position.ts'
import { boardText, formatPointLabel } from '#core/go/notation.ts'
import { gameRulesWireName } from '#core/go/rules.ts'
import { readSgf, type SgfRecord } from '#core/go/sgf-reader.ts'
import type { AppUiLocale } from '#core/l10n/locale.ts'
import { type Context, known, signedIn } from '../context.ts'
import { localeOf } from '../languages.ts'
import { pageOf, pageSize } from '../paging.ts'
import { Refusal } from '../refusal.ts'

type Translated = Readonly<Record<'en' | 'ja' | 'ko' | 'zh' | 'zhHant', string>>

/** A game as `content/featured/featured.json` lists it; the moves lie in a file of the same name. */
interface Featured {
  readonly id: string
  readonly boardSize: number
  readonly result: string
  readonly moveCount: number
  readonly title: Translated
  readonly text: Translated
}

const folder = new URL('../../content/featured/', import.meta.url)
const games: readonly Featured[] = JSON.parse(readFileSync(new URL('featured.json', folder), 'utf8'))

const languages: Readonly<Record<AppUiLocale, keyof Translated>> = {
  en: 'en',
  ja: 'ja',
  ko: 'ko',
  zhCn: 'zh',
  zhTw: 'zhHant',
}

interface Replay {
  readonly record: SgfRecord
  readonly positions: readonly GamePosition[]
}

const replays = new Map<string, Replay>()

/** Played out when first asked for. */
export function replayOf({ id }: Pick<Featured, 'id'>): Replay {
  const known = replays.get(id)
  if (known) return known
  // The files don't tell the rules: players were free to repeat a position, as in Japan.
  const record = { ...readSgf(readFileSync(new URL(`${id}.sgf`, folder), 'utf8')), rules: 'japanese' as const }
  const replay = { record, positions: positionsOf(record) }
  replays.set(id, replay)
  return replay
}

const nobody = { deleted: false }

function summaryOf(game: Featured, locale: string | null | undefined, context: Context) {
  const language = languages[localeOf(locale || context.client.languages)]
  return {
    ...game,
    handicap: 0,
    black: nobody,
    white: nobody,
    note: `${game.title[language]}\n${game.text[language]}`,
    finalPosition: boardText(replayOf(game).positions.at(-1)!.board),
  }
}

export const queries = {
  spectateHallEnabled(_: unknown, context: Context) {
    known(context)
    return games.length > 0
  },

  featuredGames({ first, after, locale }: { first?: number; after?: string; locale?: string }, context: Context) {
    signedIn(context)
    const size = pageSize(first)
    const from = games.findIndex(({ id }) => id === after) + 1
    const page = games.slice(from, from + size + 1).map((game) => summaryOf(game, locale, context))
    return pageOf(page, size, ({ id }) => id)
  },

  featuredGame({ id, locale }: { id: string; locale?: string }, context: Context) {
    signedIn(context)
    const game = games.find((other) => other.id === id)
    if (!game) throw new Refusal('FEATURED_GAME_NOT_FOUND', 'There is no such game', { httpStatus: 404 })
    const { record, positions } = replayOf(game)
    const label = (point: { column: number; row: number }) => formatPointLabel(record.size, point.column, point.row)
    return {
      summary: summaryOf(game, locale, context),
      komi: record.komi,
      rules: gameRulesWireName(record.rules),
      initialStones: [],
      moves: positions.at(-1)!.moves.map(({ color, point, captured }, index) => ({
        moveNo: index + 1,
        color: color === 'black' ? 'BLACK' : 'WHITE',
        vertex: point && label(point),
        pass: !point,
        captured: captured.map(label),
        thinkMs: 0,
        thinkMsExact: false,
      })),
    }
  },
}
