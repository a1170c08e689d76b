import type { GameRule } from '../go/rules.ts'
import type { AppUiLocale } from './locale.ts'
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

const ofLocales: Readonly<Record<AppUiLocale, GameRule>> = {
  zhCn: 'chinese',
  zhTw: 'chinese',
  ja: 'japanese',
  ko: 'korean',
  en: 'aga',
}

/** The rules that are common where people speak a language: for players without a choice of their own. */
export const rulesOfLocale = (locale: AppUiLocale): GameRule => ofLocales[locale]
