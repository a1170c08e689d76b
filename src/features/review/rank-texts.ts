import type { RankBucket } from '#core/engine/review-formulas.ts'
import type { PlainTextId } from '#core/l10n/table.ts'

/** What a guess at somebody's strength is called. */
export const rankTexts: Readonly<Record<RankBucket, PlainTextId>> = {
  pro: 'proLevel',
  dan5: 'n5Dan',
  dan1: 'n14Dan',
  kyu1: 'n14Kyu',
  kyu5: 'n59Kyu',
  kyu10: 'n1014Kyu',
  kyu15: 'n15KyuOrBelow',
}
