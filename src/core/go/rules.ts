import { FormatError } from '../json.ts'
import type { StoneColor } from './stone.ts'

export type GameRule = 'chinese' | 'japanese' | 'korean' | 'aga' | 'trompTaylor' | 'newZealand' | 'ing'

/** Which repeated positions are refused: the one before the opponent's move, any, or any with the same side to move. */
export type GameKoRule = 'simple' | 'positionalSuperko' | 'situationalSuperko'

/** What a player chooses in the settings. */
export type GameRulePreference = 'followLanguage' | GameRule

interface RuleSet {
  readonly wireName: string
  readonly aliases: readonly string[]
  readonly komi: number
  readonly koRule: GameKoRule
  readonly suicideAllowed: boolean
}

const ruleSets: Readonly<Record<GameRule, RuleSet>> = {
  chinese: { wireName: 'chinese', aliases: [''], komi: 7.5, koRule: 'positionalSuperko', suicideAllowed: false },
  japanese: { wireName: 'japanese', aliases: [], komi: 6.5, koRule: 'simple', suicideAllowed: false },
  korean: { wireName: 'korean', aliases: [], komi: 6.5, koRule: 'simple', suicideAllowed: false },
  aga: { wireName: 'aga', aliases: [], komi: 7.5, koRule: 'situationalSuperko', suicideAllowed: false },
  trompTaylor: {
    wireName: 'tromp-taylor',
    aliases: ['tromptaylor', 'tt'],
    komi: 7.5,
    koRule: 'positionalSuperko',
    suicideAllowed: true,
  },
  newZealand: {
    wireName: 'new-zealand',
    aliases: ['newzealand', 'nz'],
    komi: 7.5,
    koRule: 'situationalSuperko',
    suicideAllowed: true,
  },
  ing: {
    wireName: 'stone-scoring',
    aliases: ['ing', 'ing-sst', 'stonescoring'],
    komi: 8,
    koRule: 'simple',
    suicideAllowed: true,
  },
}

export const gameRules = Object.keys(ruleSets) as readonly GameRule[]

export const gameRulePreferences: readonly GameRulePreference[] = [
  'followLanguage',
  'chinese',
  'japanese',
  'korean',
  'aga',
  'ing',
  'trompTaylor',
  'newZealand',
]

const rulesByName = new Map(
  gameRules.flatMap((rule) =>
    [ruleSets[rule].wireName, ...ruleSets[rule].aliases].map((name) => [name, rule] as const),
  ),
)

/** The rule set that a record, a request or an answer names; a missing or blank name means Chinese rules. */
export function parseGameRules(value: unknown): GameRule {
  const name = String(value ?? '')
    .trim()
    .toLowerCase()
    .replaceAll('_', '-')
  const rule = rulesByName.get(name)
  if (!rule) throw new FormatError(`Unsupported game rule: ${value}`)
  return rule
}

export const gameRulesWireName = (rule: GameRule): string => ruleSets[rule].wireName
export const defaultKomiFor = (rule: GameRule): number => ruleSets[rule].komi
export const defaultKoRuleFor = (rule: GameRule): GameKoRule => ruleSets[rule].koRule
export const defaultSuicideAllowedFor = (rule: GameRule): boolean => ruleSets[rule].suicideAllowed

/** Whether territory and prisoners count in the end, and not all that stands on the board. */
export const countsTerritory = (rule: GameRule): boolean => rule === 'japanese' || rule === 'korean'

export function ruleForPreference(preference: GameRulePreference): GameRule | undefined {
  return preference === 'followLanguage' ? undefined : preference
}

/**
 * Whether a game is over after so many passes in a row. Under AGA rules White is the last to pass, and hands over a
 * stone; where the whole board is counted that changes nothing, and nobody asks who passed.
 */
export function passesEndGame(rule: GameRule, passesInRow: number, passedBy: StoneColor = 'white'): boolean {
  if (rule === 'ing') return passesInRow >= 4
  return passesInRow >= 2 && (rule !== 'aga' || passedBy === 'white')
}

/** As short as it is exact, with one place at the least. */
export const komiText = (komi: number): string => (Number.isInteger(komi) ? komi.toFixed(1) : String(komi))
