import { defaultKomiFor, gameRulesWireName, parseGameRules } from '#core/go/rules.ts'
import { rulesOfLocale } from '#core/l10n/rule-names.ts'
import { onceLately } from '../commands.ts'
import { type Context, signedIn } from '../context.ts'
import { localeOf } from '../languages.ts'
import { Refusal } from '../refusal.ts'

/** A row of the table `player_settings`. */
interface PlayerSettings {
  readonly version: number
  readonly rule_preference: string
  readonly app_language: string | null
}

interface Change {
  readonly rulePreference?: string
  readonly autoAdvanceInProblems?: boolean
  readonly problemMovePlacementMode?: string
  readonly onlineMovePlacementMode?: string
  readonly expectedVersion: number
}

/** The player's row, made with what holds for everybody when it is first asked for. */
async function settingsOf(context: Context): Promise<PlayerSettings> {
  const [settings] = await context.region.database.query<PlayerSettings>(
    `insert into player_settings (player_id) values ($1)
     on conflict (player_id) do update set player_id = excluded.player_id returning *`,
    [signedIn(context).id],
  )
  return settings!
}

/** Who lost the answer sends the same again, for the version before. */
const change = (context: Context, input: Change) =>
  onceLately(context.region, signedIn(context).id, ['settings', input], () => changeNow(context, input))

async function changeNow(context: Context, input: Change): Promise<PlayerSettings> {
  await settingsOf(context)
  const [settings] = await context.region.database.query<PlayerSettings>(
    `update player_settings set version = version + 1,
       rule_preference = coalesce($3, rule_preference),
       auto_advance_in_problems = coalesce($4, auto_advance_in_problems),
       problem_move_placement_mode = coalesce($5, problem_move_placement_mode),
       online_move_placement_mode = coalesce($6, online_move_placement_mode)
     where player_id = $1 and version = $2 returning *`,
    [
      signedIn(context).id,
      input.expectedVersion,
      input.rulePreference ?? null,
      input.autoAdvanceInProblems ?? null,
      input.problemMovePlacementMode ?? null,
      input.onlineMovePlacementMode ?? null,
    ],
  )
  if (!settings) throw new Refusal('VERSION_CONFLICT', 'These settings were changed elsewhere', { httpStatus: 409 })
  return settings
}

const appLanguages = ['zh-CN', 'zh-TW', 'en', 'ja', 'ko']

function gamePreferences(settings: PlayerSettings, { client }: Context) {
  const { rule_preference: rulePreference, app_language: appLanguage, version } = settings
  const rule =
    rulePreference === 'FOLLOW_LANGUAGE'
      ? rulesOfLocale(localeOf(appLanguage ?? client.languages))
      : parseGameRules(rulePreference)
  return {
    rulePreference,
    effectiveRuleType: gameRulesWireName(rule),
    defaultKomi: defaultKomiFor(rule),
    settingsVersion: version,
  }
}

export const queries = {
  userSettings: (_: unknown, context: Context) => settingsOf(context),
  gamePreferences: async (_: unknown, context: Context) => gamePreferences(await settingsOf(context), context),
}

export const mutations = {
  updateUserSettings: ({ input }: { input: Change }, context: Context) => change(context, input),

  updateGamePreferences: async ({ input }: { input: Change }, context: Context) =>
    gamePreferences(await change(context, input), context),

  async reportAppLanguage({ language }: { language: string }, context: Context): Promise<boolean> {
    if (!appLanguages.includes(language)) return false
    await settingsOf(context)
    await context.region.database.query('update player_settings set app_language = $2 where player_id = $1', [
      signedIn(context).id,
      language,
    ])
    return true
  },
}
