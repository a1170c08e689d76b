import type { AppLocalizations, PlainTextId } from '#core/l10n/table.ts'

const names: Readonly<Record<string, PlainTextId>> = { 'sg-main': 'singapore', 'us-west': 'usWest' }

/** What players call a region; one without a name goes by its id. */
export function regionName(id: string, texts: AppLocalizations): string {
  return names[id] ? texts[names[id]] : id
}
