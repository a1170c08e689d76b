import { clamp } from '#core/clamp.ts'
import { FormatError, jsonMapsIn, optionalNumber, optionalText, readMap, textForm } from '#core/json.ts'
import type { Preferences } from '#core/platform/preferences.ts'
import { oneAtATime } from '#core/single-flight.ts'

/** How a puzzle was solved, for the question whether the player would like to go on by itself. */
export interface SolveSample {
  readonly id: string
  readonly firstTry: boolean
  readonly helped: boolean
  /** The player began anew or looked around. */
  readonly researched: boolean
  /** Went on by hand while the praise still stood there. */
  readonly fastNext: boolean
}

/** Whether a solved puzzle leads to the next by itself, and how often that was offered. */
export interface AutoAdvance {
  readonly automatic: boolean
  readonly explicitlyDisabled: boolean
  /** At most 3. */
  readonly offerCount: number
  readonly lastOfferAt: number | undefined
  readonly lastOfferOutcome: 'skipped' | 'enabled' | 'manual'
  readonly solvedSinceOffer: readonly string[]
  /** The oldest first. */
  readonly samples: readonly SolveSample[]
}

export const newAutoAdvance: AutoAdvance = {
  automatic: true,
  explicitlyDisabled: false,
  offerCount: 0,
  lastOfferAt: undefined,
  lastOfferOutcome: 'skipped',
  solvedSinceOffer: [],
  samples: [],
}

/** Who cannot be understood is left alone: nothing goes on by itself, and nothing is offered. */
export const unreadable: AutoAdvance = { ...newAutoAdvance, automatic: false, explicitlyDisabled: true }

const mostSamples = 5
const mostSolved = 20
const day = 86_400_000

/** Nobody is asked too often, and only who seems to be in a hurry. */
export function shouldOfferAutoAdvance(state: AutoAdvance, now: number, solvedInVisit: number): boolean {
  const { automatic, explicitlyDisabled, offerCount, lastOfferAt, lastOfferOutcome, solvedSinceOffer, samples } = state
  if (automatic || explicitlyDisabled || offerCount >= 3) return false
  if (offerCount === 0) return true
  if (lastOfferAt === undefined || samples.length < mostSamples) return false
  const [days, solved, score] = lastOfferOutcome === 'manual' ? [30, 20, 80] : [7, 8, 60]
  if (now - lastOfferAt < days * day || solvedSinceOffer.length < solved) return false
  const count = (test: (sample: SolveSample) => boolean) => samples.filter(test).length
  const reached =
    (count(({ fastNext }) => fastNext) >= 3 ? 35 : 0) +
    (count(({ firstTry }) => firstTry) >= 4 ? 25 : 0) +
    (samples.slice(-3).some(({ helped, researched }) => helped || researched) ? 0 : 20) +
    (solvedInVisit >= 3 ? 20 : 0)
  return reached >= score
}

export const withOffer = (state: AutoAdvance, now: number): AutoAdvance => ({
  ...state,
  offerCount: state.offerCount + 1,
  lastOfferAt: now,
  lastOfferOutcome: 'skipped',
  solvedSinceOffer: [],
})

export function withSample(state: AutoAdvance, sample: SolveSample): AutoAdvance {
  const { solvedSinceOffer: solved, samples } = state
  const isNew = !solved.includes(sample.id) && solved.length < mostSolved
  const isKnown = samples.some(({ id }) => id === sample.id)
  return {
    ...state,
    solvedSinceOffer: isNew ? [...solved, sample.id] : solved,
    samples: isKnown ? samples : [...samples, sample].slice(-mostSamples),
  }
}

/** Something more becomes known of a puzzle that was solved. */
export const withMore = (state: AutoAdvance, id: string, more: Partial<SolveSample>): AutoAdvance => ({
  ...state,
  samples: state.samples.map((sample) => (sample.id === id ? { ...sample, ...more } : sample)),
})

export function parseAutoAdvance(value: unknown): AutoAdvance {
  const map = readMap(value)
  if (map.schemaVersion !== 2) throw new FormatError('Coach schema')
  const explicitlyDisabled = map.explicitlyDisabled === true
  const outcome = optionalText(map.lastOfferOutcome, 'lastOfferOutcome')
  const solved = Array.isArray(map.solvedSinceOffer) ? map.solvedSinceOffer : []
  const state: AutoAdvance = {
    automatic: !explicitlyDisabled,
    explicitlyDisabled,
    offerCount: clamp(optionalNumber(map.offerCount, 'offerCount') ?? 0, 0, 3),
    lastOfferAt: optionalNumber(map.lastOfferAt, 'lastOfferAt'),
    lastOfferOutcome: outcome === 'enabled' || outcome === 'manual' ? outcome : 'skipped',
    solvedSinceOffer: solved.map(textForm).slice(0, mostSolved),
    samples: [],
  }
  const samples = jsonMapsIn(map.samples)
    .slice(0, mostSamples)
    .map(({ id, firstTry, helped, researched, fastNext }) => ({
      id: textForm(id),
      firstTry: firstTry === true,
      helped: helped === true,
      researched: researched === true,
      fastNext: fastNext === true,
    }))
  return { ...state, samples: samples.filter(({ id }, at) => samples.findIndex((other) => other.id === id) === at) }
}

/** Keeps a player's choice on the device, one change after another. */
export class AutoAdvanceStore {
  private readonly inTurn = oneAtATime()
  private readonly key: string

  constructor(
    private readonly preferences: Preferences,
    accountKey: string,
  ) {
    this.key = `puzzleCourseCoach:${accountKey}:v1`
  }

  load(): Promise<AutoAdvance> {
    return this.inTurn(async () => {
      try {
        const text = await this.preferences.readText(this.key)
        return text === undefined ? newAutoAdvance : parseAutoAdvance(JSON.parse(text))
      } catch {
        return unreadable
      }
    })
  }

  save(state: AutoAdvance): Promise<void> {
    const text = JSON.stringify({ schemaVersion: 2, ...state, lastOfferAt: state.lastOfferAt ?? null })
    return this.inTurn(async () => {
      try {
        await this.preferences.write(this.key, text)
      } catch (cause) {
        throw new Error('Puzzle coach preference could not be saved', { cause })
      }
    })
  }
}
