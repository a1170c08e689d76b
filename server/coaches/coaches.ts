import { readdirSync, readFileSync } from 'node:fs'
import { type Context, known } from '../context.ts'
import { Refusal } from '../refusal.ts'
import { recordingOf } from './voices.ts'

interface Coach {
  readonly slug: string
  readonly name: string
  readonly locale: 'ZH_CN' | 'EN'
  readonly voice: { readonly voiceId: string }
}

/** A coach as the file in `content/coaches` holds them. Lines that share everything but their words stand together. */
interface WrittenCoach extends Coach {
  readonly lines: readonly LineGroup[]
}

interface LineGroup {
  readonly scenes: readonly string[]
  readonly events: readonly string[]
  readonly targetType: string
  readonly targetKey: string
  readonly expression: string
  readonly texts: readonly string[]
}

interface Asked {
  readonly scene: string
  readonly appLocale: string
}

const folder = new URL('../../content/coaches/', import.meta.url)

/** The first of a language is the one whom a new player meets. */
const order = ['mia', 'ethan', 'spark', 'atlas']

const everyone = readdirSync(folder)
  .map((file): WrittenCoach => JSON.parse(readFileSync(new URL(file, folder), 'utf8')))
  .map((coach) => ({ ...coach, lines: coach.lines.flatMap((group) => linesIn(group, coach)) }))
  .sort((a, b) => order.indexOf(a.slug) - order.indexOf(b.slug))

function linesIn({ events, texts, ...group }: LineGroup, { slug, locale, voice: { voiceId } }: Coach) {
  const spoken = texts.map((text) => {
    const recording = recordingOf(slug, text)
    return { text, audio: recording && { ...recording, voiceId, role: 'COACH_SPEECH', locale } }
  })
  return events.flatMap((event) => spoken.map((line) => ({ ...group, event, ...line, weight: 100 })))
}

/** Undefined when nobody of that id teaches. */
export const nameOfCoach = (id: string): string | undefined => everyone.find(({ slug }) => slug === id)?.name

const coachLocaleOf = (appLocale: string) => (appLocale.startsWith('ZH') ? 'ZH_CN' : 'EN')

/** Who speaks a language, with all that they say. */
export const speakersOf = (locale: Coach['locale']) => everyone.filter((coach) => coach.locale === locale)

export const queries = {
  coaches({ scene, appLocale }: Asked) {
    const coachLocale = coachLocaleOf(appLocale)
    return speakersOf(coachLocale).map((coach) => ({
      ...coach,
      coachLocale,
      resolvedDisplayLocale: coachLocale,
      revisionNo: 1,
      lines: coach.lines.filter(({ scenes }) => scenes.includes(scene)),
    }))
  },

  /** One choice holds in all scenes: else an older one of another scene would undo it. */
  async coachPreference({ scene, appLocale }: Asked, context: Context) {
    const [choice] = await context.region.database.query<{ coach_slug: string }>(
      'select coach_slug from coach_preferences where player_id = $1 and coach_locale = $2',
      [known(context).id, coachLocaleOf(appLocale)],
    )
    return choice && { scene, locale: appLocale, ...choice }
  },
}

export const mutations = {
  async updateCoachPreference({ input }: { input: Asked & { coachSlug: string } }, context: Context) {
    const { scene, appLocale, coachSlug } = input
    const { kind, id } = known(context)
    const coachLocale = coachLocaleOf(appLocale)
    if (!everyone.some(({ slug, locale }) => slug === coachSlug && locale === coachLocale)) {
      throw new Refusal('COACH_NOT_FOUND', 'Nobody of that name teaches in this language', { httpStatus: 404 })
    }
    // A guest's choice stays on the device.
    if (kind === 'player') {
      await context.region.database.query(
        `insert into coach_preferences (player_id, coach_locale, coach_slug) values ($1, $2, $3)
         on conflict (player_id, coach_locale) do update set coach_slug = excluded.coach_slug`,
        [id, coachLocale, coachSlug],
      )
    }
    return { scene, locale: appLocale, coachSlug }
  },
}
