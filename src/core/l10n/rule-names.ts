import type { GameRule } from '../go/rules.ts'
import type { PlainTextId } from './table.ts'

/** What each rule set is called. */
export const ruleNames: Readonly<Record<GameRule, PlainTextId>> = {
  chinese: 'chineseRules',
  japanese: 'japaneseRules',
  korean: 'koreanRules',
  aga: 'agaRules',
  trompTaylor: 'trompTaylorRules',
  newZealand: 'newZealandRules',
  ing: 'ingRules',
}
