/**
 * Makes the voice that the coaches try out in the dressing room, and how the mouth moves with it:
 * `npx tsx tools/sounds/voice.ts`. It speaks no language, so it belongs to all of them: a throat hums, and a mouth that
 * opens and rounds gives the hum its vowels.
 */
import { writeFileSync } from 'node:fs'
import { loudness } from './loudness.ts'
import { rate } from './ringing.ts'
import { wave } from './wave.ts'

/** The first three resonances of a mouth in Hertz, how far it is open, and how wide: -1 round, 1 wide. */
const vowels = {
  a: { formants: [780, 1300, 2650], open: 1, shape: 0.25 },
  e: { formants: [520, 1900, 2650], open: 0.62, shape: 0.6 },
  i: { formants: [330, 2350, 3100], open: 0.34, shape: 0.95 },
  o: { formants: [500, 920, 2600], open: 0.6, shape: -0.65 },
  u: { formants: [350, 760, 2450], open: 0.3, shape: -0.95 },
} as const

/** Lips or tongue close before a vowel: where its resonances come from, and how much is still heard. */
const onsets = {
  m: { formants: [270, 950, 2300], heard: 0.32, closed: 0.055 },
  n: { formants: [270, 1500, 2500], heard: 0.32, closed: 0.05 },
  l: { formants: [330, 1250, 2750], heard: 0.5, closed: 0.045 },
  b: { formants: [260, 800, 2200], heard: 0.04, closed: 0.045 },
  d: { formants: [260, 1700, 2700], heard: 0.04, closed: 0.04 },
  y: { formants: [280, 2300, 3000], heard: 0.7, closed: 0.035 },
} as const

type Syllable = readonly [onset: keyof typeof onsets, vowel: keyof typeof vowels, seconds: number, pitch: number]

/** Three short sentences: told, told, and a question at the end. Pitch counts in halftones. */
const speech: readonly (Syllable | number)[] = [
  ['m', 'a', 0.17, 2],
  ['l', 'i', 0.12, 4],
  ['n', 'o', 0.15, 3],
  ['d', 'e', 0.11, 1],
  ['m', 'u', 0.22, -2],
  0.24,
  ['b', 'o', 0.13, 3],
  ['n', 'a', 0.16, 5],
  ['l', 'e', 0.11, 3],
  ['d', 'i', 0.12, 2],
  ['m', 'a', 0.15, 1],
  ['y', 'o', 0.12, 0],
  ['n', 'e', 0.24, -3],
  0.3,
  ['l', 'u', 0.13, 1],
  ['m', 'i', 0.13, 2],
  ['d', 'a', 0.16, 2],
  ['n', 'i', 0.24, 7],
]

interface Moment {
  readonly formants: readonly number[]
  readonly loud: number
  readonly pitch: number
  readonly open: number
  readonly shape: number
}

const silence: Moment = { formants: [500, 1500, 2500], loud: 0, pitch: 0, open: 0, shape: 0 }

const between = (from: number, to: number, share: number) => from + (to - from) * share
/** Without a corner at either end. */
const smooth = (share: number) => share * share * (3 - 2 * share)

function blend(from: Moment, to: Moment, share: number): Moment {
  const mix = (key: 'loud' | 'pitch' | 'open' | 'shape') => between(from[key], to[key], share)
  return {
    formants: from.formants.map((hertz, index) => between(hertz, to.formants[index]!, share)),
    loud: mix('loud'),
    pitch: mix('pitch'),
    open: mix('open'),
    shape: mix('shape'),
  }
}

/** Where throat and mouth stand at certain times; in between they glide. */
function positions(): readonly (readonly [at: number, moment: Moment])[] {
  const keys: (readonly [number, Moment])[] = [[0, silence]]
  let at = 0.06
  let last = silence
  for (const part of speech) {
    if (typeof part === 'number') {
      keys.push([at + 0.09, { ...last, loud: 0, open: 0, shape: 0 }])
      at += part
      keys.push([at - 0.03, silence])
      continue
    }
    const [onset, vowel, seconds, pitch] = part
    const closed = onsets[onset]
    const { formants, open, shape } = vowels[vowel]
    const stress = 0.75 + 0.04 * pitch
    const spoken: Moment = { formants, loud: stress, pitch, open: open * stress, shape }
    keys.push([at, { ...spoken, formants: closed.formants, loud: closed.heard * stress, open: 0.06 }])
    keys.push([at + closed.closed, { ...spoken, formants: closed.formants, loud: closed.heard * stress, open: 0.08 }])
    keys.push([at + closed.closed + 0.045, spoken])
    at += closed.closed + seconds
    keys.push([at - 0.02, { ...spoken, loud: 0.8 * stress }])
    last = spoken
  }
  return [...keys, [at + 0.12, { ...last, loud: 0, open: 0, shape: 0 }], [at + 0.2, silence]]
}

const keys = positions()

function momentAt(seconds: number): Moment {
  const next = keys.findIndex(([at]) => at > seconds)
  if (next <= 0) return silence
  const [[from, before], [to, after]] = [keys[next - 1]!, keys[next]!]
  return blend(before, after, smooth((seconds - from) / (to - from)))
}

/** A resonance whose note moves. */
function resonator(width: number) {
  let [last, older] = [0, 0]
  return (input: number, hertz: number) => {
    const c = -Math.exp((-2 * Math.PI * width) / rate)
    const b = 2 * Math.exp((-Math.PI * width) / rate) * Math.cos((2 * Math.PI * hertz) / rate)
    const output = (1 - b - c) * input + b * last + c * older
    ;[older, last] = [last, output]
    return output
  }
}

const length = Math.round(keys.at(-1)![0] * rate)
const sound = new Float64Array(length)
const mouth = [resonator(90), resonator(110), resonator(170)]
const throat = resonator(260)
let turn = 0
let flow = 0
let noise = 1
for (let index = 0; index < length; index++) {
  const seconds = index / rate
  const { formants, loud, pitch } = momentAt(seconds)
  // Nobody holds a note quite still, and voices sink until they breathe again.
  const sway = 0.18 * Math.sin(2 * Math.PI * 5.1 * seconds) + 0.1 * Math.sin(2 * Math.PI * 1.7 * seconds)
  turn = (turn + (215 * 2 ** ((pitch + sway) / 12)) / rate) % 1
  // The throat opens slowly, closes faster, and rests.
  const opened =
    turn < 0.42
      ? 0.5 - 0.5 * Math.cos((Math.PI * turn) / 0.42)
      : turn < 0.52
        ? Math.cos((Math.PI * (turn - 0.42)) / 0.2)
        : 0
  noise = (noise * 16807) % 2147483647
  const breath = (noise / 2147483647 - 0.5) * 0.05 * (0.4 + opened)
  const hum = opened - flow + breath * 0.4
  flow = opened
  sound[index] =
    loud *
    throat(
      mouth.reduce((heard, resonate, place) => resonate(heard, formants[place]!), hum),
      3700,
    )
}
const gain = 10 ** ((-25 - loudness(sound)) / 20)
const peak = gain * sound.reduce((most, value) => Math.max(most, Math.abs(value)), 0)
if (peak > 0.95) throw new Error(`The voice reaches ${peak.toFixed(2)} of what a file can hold`)

const folder = 'public/assets/coach/wardrobe'
writeFileSync(`${folder}/speech.wav`, wave(sound.map((value) => gain * value)))
const rounded = (value: number) => Math.round(value * 100) / 100
const track = Array.from({ length: Math.ceil(length / rate / 0.02) }, (_, index) => {
  const { open, shape, loud } = momentAt(index * 0.02)
  return [rounded(Math.min(1, open)), rounded(loud > 0 ? shape : 0)]
})
writeFileSync(`${folder}/speech.json`, `${JSON.stringify(track)}\n`)
console.log(`${(length / rate).toFixed(1)} seconds, peak ${peak.toFixed(2)}`)
