/*
 * Changes the profile of the signed-in player, but only against the version that the client last
 * saw. Language, biography and name are checked first, so a refusal there writes nothing. A single
 * statement then compares the version and writes, which leaves no gap for another change to slip
 * in between.
 */
import { type Context, signedIn } from '../context.ts'
import { type Player, playerOf } from '../players/players.ts'
import { Refusal } from '../refusal.ts'
import { readDisplayName } from './fields.ts'

/**
 * Null or a missing field keeps the name and the language as they are, but clears the biography.
 */
interface ProfileInput {
  readonly displayName?: string | null
  readonly biography?: string | null
  readonly preferredLanguage?: string | null
  readonly expectedVersion: number
}

/** As the settings name them, and Chinese also as the tags under which the app tells it. */
const languages = ['system', 'zh', 'zh-CN', 'zh_Hant', 'zh-TW', 'en', 'ja', 'ko']
const longestBiography = 500

export const mutations = {
  async updateProfile({ input }: { input: ProfileInput }, context: Context): Promise<Player> {
    const { biography, preferredLanguage, expectedVersion } = input
    if (preferredLanguage && !languages.includes(preferredLanguage)) {
      throw new Refusal('LANGUAGE_INVALID', 'The app does not speak this language')
    }
    // Spreading counts code points, so an emoji kept as a surrogate pair counts once.
    if (biography && [...biography].length > longestBiography) {
      throw new Refusal('BIOGRAPHY_TOO_LONG', `An introduction has at most ${longestBiography} characters`)
    }
    const displayName = readDisplayName(input.displayName)
    // Only who has no name yet can go on without one.
    if (input.displayName != null && !displayName && (await playerOf(context)).display_name) {
      throw new Refusal('DISPLAY_NAME_INVALID', 'A player keeps a name')
    }
    // Whoever lost the answer sends the same again: the next version already holds it.
    const [player] = await context.region.database.query<Player>(
      `update players set profile_version = profile_version + (profile_version = $2)::int,
         display_name = coalesce($3, display_name), biography = $4, preferred_language = coalesce($5, preferred_language)
       where id = $1 and (profile_version = $2 or (profile_version - 1 = $2
         and (display_name, biography, preferred_language)
           is not distinct from (coalesce($3, display_name), $4, coalesce($5, preferred_language))))
       returning *`,
      [
        signedIn(context).id,
        expectedVersion,
        displayName ?? null,
        biography?.trim() || null,
        preferredLanguage || null,
      ],
    )
    // With version 7 stored, 7 writes and makes it 8. 6 gets the row back unchanged if it already
    // holds the same values, and 5 always ends here.
    if (!player) throw new Refusal('VERSION_CONFLICT', 'This profile was changed elsewhere', { httpStatus: 409 })
    return player
  },
}
