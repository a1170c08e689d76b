import { en } from '#core/l10n/messages/en.ts'
import { ja } from '#core/l10n/messages/ja.ts'
import { ko } from '#core/l10n/messages/ko.ts'
import { zh } from '#core/l10n/messages/zh.ts'
import { zhHant } from '#core/l10n/messages/zhHant.ts'
import type { AppLocalizations } from '#core/l10n/table.ts'

/** Finds texts of the app by id or by words in any language, the shortest first: `npm run text -- resign`. */
const wanted = process.argv.slice(2).join(' ').toLowerCase()
const tables: readonly AppLocalizations[] = [en, ja, ko, zh, zhHant]
const textOf = (table: AppLocalizations, id: string) => `${table[id as keyof AppLocalizations]}`.replace(/\s+/g, ' ')

const found = Object.keys(en)
  .filter((id) => [id, ...tables.map((table) => textOf(table, id))].some((text) => text.toLowerCase().includes(wanted)))
  .sort((a, b) => textOf(en, a).length - textOf(en, b).length)
for (const id of found.slice(0, 40)) console.log(`${id}  ${textOf(en, id)}`)
if (found.length === 0) console.log('No text has that.')
if (found.length > 40) console.log(`… and ${found.length - 40} more`)
