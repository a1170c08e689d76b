import type { en } from './messages/en.ts'

/** Every text of the app: a string, or a function of the values it shows. */
export type AppLocalizations = {
  readonly [Id in keyof typeof en]: (typeof en)[Id] extends string ? string : (typeof en)[Id]
}
