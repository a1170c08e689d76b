import type { AppUiLocale } from './locale.ts'
import type { en } from './messages/en.ts'

/** Every text of the app: a string, or a function of the values it shows. */
export type AppLocalizations = {
  readonly [Id in keyof typeof en]: (typeof en)[Id] extends string ? string : (typeof en)[Id]
}

/** The texts that show no values: what a table of rows or tabs can name. */
export type PlainTextId = {
  [Id in keyof AppLocalizations]: AppLocalizations[Id] extends string ? Id : never
}[keyof AppLocalizations]

/** A text that only one feature needs, in all languages side by side. */
export type OwnText = Readonly<Record<AppUiLocale, string>>
