import { readFileSync } from 'node:fs'
import type { AppUiLocale } from '#core/l10n/locale.ts'
import type { Context } from '../context.ts'
import { localeOf } from '../languages.ts'
import { Refusal } from '../refusal.ts'

/** A move with all that follows it, as the app reads it. */
interface JosekiNode {
  readonly id: number
  readonly positionHash?: string
  readonly children?: readonly JosekiNode[]
}

const files: Readonly<Record<AppUiLocale, string>> = { en: 'en', ja: 'ja', ko: 'ko', zhCn: 'zh', zhTw: 'zhHant' }

const read = new Map<AppUiLocale, Readonly<Record<string, readonly JosekiNode[]>>>()

function rootsOf(boardSize: number, locale: AppUiLocale): readonly JosekiNode[] {
  const known = read.get(locale)
  const bySize =
    known ??
    JSON.parse(readFileSync(new URL(`../../content/joseki/joseki.${files[locale]}.json`, import.meta.url), 'utf8'))
  if (!known) read.set(locale, bySize)
  return bySize[boardSize] ?? []
}

export const queries = {
  josekiRoots: ({ boardSize }: { boardSize: number }, { client }: Context) =>
    rootsOf(boardSize, localeOf(client.languages)).map(({ children: _, ...root }) => root),

  josekiTree({ boardSize, hash }: { boardSize: number; hash: string }, { client }: Context) {
    const tree = rootsOf(boardSize, localeOf(client.languages)).find(({ positionHash }) => positionHash === hash)
    if (!tree) throw new Refusal('JOSEKI_NOT_FOUND', 'There is no such sequence', { httpStatus: 404 })
    return tree
  },
}
