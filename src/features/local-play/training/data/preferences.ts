import { isJsonMap, type JsonMap, jsonMapOrEmpty, readOrNothing } from '#core/json.ts'
import { readTrainingConfig, type TrainingConfig, usualTraining, writeTrainingConfig } from './config.ts'

/** What the player last chose for games against the engine. */
export interface LocalPlayPrefs {
  readonly config: TrainingConfig
  /** By board size, for the small boards: a tap plays at once. */
  readonly directPlay: Readonly<Record<number, boolean>>
  readonly standingBar: boolean
  /** Whether finished games may be sent to the server for a closer look; undecided without an answer. */
  readonly cloudConsent: boolean | undefined
}

export const usualPreferences: LocalPlayPrefs = {
  config: usualTraining,
  directPlay: {},
  standingBar: true,
  cloudConsent: undefined,
}

export const directPlaySizes: readonly number[] = [9, 13]

export function writePreferences({ config, directPlay, standingBar, cloudConsent }: LocalPlayPrefs): JsonMap {
  const known = Object.entries(directPlay).filter(([size]) => directPlaySizes.includes(Number(size)))
  return {
    config: writeTrainingConfig(config),
    directPlay: Object.fromEntries(known),
    standingBar,
    cloudConsent: cloudConsent === undefined ? 0 : cloudConsent ? 1 : -1,
  }
}

export function readPreferences(json: JsonMap = {}): LocalPlayPrefs {
  const directPlay: Record<number, boolean> = {}
  for (const [size, isOn] of Object.entries(jsonMapOrEmpty(json.directPlay))) {
    if (/^\d+$/.test(size) && directPlaySizes.includes(Number(size)) && typeof isOn === 'boolean') {
      directPlay[Number(size)] = isOn
    }
  }
  return {
    config: isJsonMap(json.config) ? readConfigOrUsual(json.config) : usualTraining,
    directPlay,
    standingBar: json.standingBar !== false,
    cloudConsent: json.cloudConsent === 1 ? true : json.cloudConsent === -1 ? false : undefined,
  }
}

/** Rules that this version doesn't know must not keep anybody from playing. */
const readConfigOrUsual = (json: JsonMap): TrainingConfig =>
  readOrNothing(() => readTrainingConfig(json)) ?? usualTraining
