/**
 * Makes the app's sounds: `npx tsx tools/make-sounds.ts [folder]`. Nothing is recorded: a blow sets a body ringing, as
 * a stone does with a board, a mallet with a wooden bar, and a small quiet room answers.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { randomFrom } from '#core/random.ts'

const rate = 44_100

/** One way in which a body rings: how high, how loud, and the seconds in which it fades to a third. */
type Mode = readonly [hertz: number, loudness: number, fading: number]

interface Blow {
  readonly body: readonly Mode[]
  /** Seconds from the start of the sound. */
  readonly at?: number
  readonly force?: number
  /** How long the two touch, in milliseconds: hard things touch briefly and wake the high notes. */
  readonly touch?: number
}

interface Sound {
  readonly seconds: number
  readonly blows: readonly Blow[]
  /** Of the loudest moment, 1 being all that a file can hold. */
  readonly peak: number
  /** How much of the room is heard. */
  readonly room?: number
}

/**
 * A thick kaya board. Its lowest notes are those of the whole plank, bent across, along and twisted; further up they lie
 * close together and die at once, which is why wood knocks and does not sing.
 */
function board(size = 1, hollow = 1): Mode[] {
  const random = randomFrom(361)
  const plank: Mode[] = [
    [203 / size, 0.1 * hollow, 0.03],
    [412 / size, 0.42 * hollow, 0.024],
    [538 / size, 0.34 * hollow, 0.018],
    [823 / size, 0.62, 0.0125],
    [1187 / size, 0.85, 0.0092],
  ]
  const grain = Array.from({ length: 34 }, (_, index): Mode => {
    const hertz = (1480 + index * 255 + random() * 190) / size
    // Neighbouring notes push the air in turn against each other, so that the start is a crack and no bang.
    const side = random() < 0.5 ? -1 : 1
    return [hertz, side * (0.85 + 0.7 * random()), Math.max(0.0013, 11 / hertz)]
  })
  return [...plank, ...grain]
}

/** A tuned bar of hardwood over a tube; makers cut it so that its second note lies two octaves up. */
const bar = (hertz: number, ring = 1): Mode[] => [
  [hertz, 1, 0.15 * ring],
  [hertz * 3.98, 0.4, 0.03 * ring],
  [hertz * 9.7, 0.2, 0.008],
  [1730, 0.5, 0.0035],
  [2890, 0.45, 0.0022],
]

const bell = (hertz: number): Mode[] => [
  [hertz, 0.6, 0.42],
  [hertz * 2.756, 0.32, 0.2],
  [hertz * 5.404, 0.12, 0.07],
]

/** A slit block of wood, dry and clear. */
const block = (hertz: number): Mode[] => [
  [hertz, 1, 0.024],
  [hertz * 1.52, 0.3, 0.012],
  [hertz * 2.71, 0.35, 0.006],
  [hertz * 4.3, 0.2, 0.0025],
]

/** A heavy log under a soft mallet. */
const log = (hertz: number): Mode[] => [
  [hertz, 1, 0.05],
  [hertz * 2.32, 0.6, 0.022],
  [hertz * 3.84, 0.4, 0.01],
  [hertz * 6.1, 0.2, 0.004],
]

/** One stone falls on others in a bowl of chestnut: the click of the two, and a little of the bowl. */
const intoBowl = (click: number): Mode[] => [
  [640, 0.16, 0.016],
  [1130, 0.22, 0.01],
  [2260 * click, 0.4, 0.0042],
  [3910 * click, 0.8, 0.0026],
  [5480 * click, 0.75, 0.0017],
  [7350 * click, 0.45, 0.0011],
]

/** A stone set down with two fingers: its edge touches a moment before the whole stone lies. */
const stone = (force = 1, at = 0, body = board()): Blow[] => [
  { body, at, force: 0.3 * force, touch: 0.14 },
  { body, at: at + 0.0023, force, touch: 0.21 },
  { body, at: at + 0.0104, force: 0.06 * force, touch: 0.18 },
]

/** Stones let fall into their bowl, each landing where the last ones lie. */
function handful(count: number, at: number, gap: number, seed: number): Blow[] {
  const random = randomFrom(seed)
  let time = at
  return Array.from({ length: count }, (_, index) => {
    const force = (0.5 + 0.5 * random()) * (index === 0 ? 1 : 0.85)
    const body = intoBowl(0.86 + 0.3 * random())
    const landing = { body, at: time, force, touch: 0.09 }
    // A stone hops once before it rests.
    const hop = { body, at: time + 0.012 + 0.012 * random(), force: force * 0.3, touch: 0.11 }
    time += gap * (0.7 + 0.6 * random())
    return [landing, hop]
  }).flat()
}

const note = (hertz: number, at = 0, force = 1, ring = 1): Blow => ({ body: bar(hertz, ring), at, force, touch: 0.32 })

const [d4, a4, d5, fSharp5, a5, b5, d6] = [293.66, 440, 587.33, 739.99, 880, 987.77, 1174.66]

const sounds: Readonly<Record<string, Sound>> = {
  stone_place: { seconds: 0.32, peak: 0.55, blows: stone() },
  stone_firm: { seconds: 0.42, peak: 0.75, room: 1.3, blows: stone(1, 0, board(1.12, 1.5)) },
  capture: { seconds: 0.5, peak: 0.7, blows: handful(4, 0, 0.055, 4) },
  capture_multi: { seconds: 0.85, peak: 0.75, blows: handful(10, 0, 0.048, 9) },
  bowl_stir: {
    seconds: 1.1,
    peak: 0.5,
    blows: [...handful(13, 0, 0.03, 21), ...handful(12, 0.42, 0.034, 22)],
  },
  correct: { seconds: 0.95, peak: 0.22, blows: [note(d5), note(a5, 0.11, 0.95)] },
  wrong: { seconds: 0.45, peak: 0.5, blows: [{ body: log(262), touch: 0.8 }] },
  streak_pop: { seconds: 0.7, peak: 0.24, blows: [note(a5, 0, 0.7, 0.5), note(d6, 0.065, 1, 0.8)] },
  blunder_alert: {
    seconds: 0.7,
    peak: 0.42,
    blows: [
      { body: log(349), touch: 0.6 },
      { body: log(247), at: 0.15, force: 1.1, touch: 0.7 },
    ],
  },
  game_start: {
    seconds: 1.1,
    peak: 0.8,
    blows: [...stone(1.4), ...stone(1.1, 0.19), note(d5, 0.4, 0.4), note(a4, 0.4, 0.34)],
  },
  countdown_beep: { seconds: 0.2, peak: 0.26, blows: [{ body: block(830), touch: 0.22 }] },
  countdown_3: { seconds: 0.24, peak: 0.28, blows: [{ body: block(988), touch: 0.2 }] },
  countdown_2: { seconds: 0.24, peak: 0.3, blows: [{ body: block(1175), touch: 0.18 }] },
  countdown_1: {
    seconds: 0.32,
    peak: 0.32,
    blows: [
      { body: block(1397), touch: 0.16 },
      { body: block(1397), at: 0.085, force: 0.8, touch: 0.16 },
    ],
  },
  victory_fanfare: {
    seconds: 2.3,
    peak: 0.3,
    room: 1.6,
    blows: [
      note(d5, 0, 0.8),
      note(fSharp5, 0.13, 0.8),
      note(a5, 0.26, 0.85),
      note(b5, 0.42, 0.95, 1.3),
      note(d6, 0.62, 0.9, 1.8),
      note(d4, 0.62, 0.8, 1.8),
      note(a4, 0.62, 0.6, 1.8),
      { body: bell(d6 * 2), at: 0.64, force: 0.28, touch: 0.3 },
    ],
  },
}

/** What a blow does to a body: the push grows and ends softly while the two touch. */
function strike(into: Float32Array, { body, at = 0, force = 1, touch = 0.3 }: Blow) {
  const start = Math.round(at * rate)
  const width = (touch / 1000) * rate
  const push = Array.from({ length: Math.ceil(width) }, (_, index) => Math.sin((Math.PI * (index + 0.5)) / width) ** 2)
  const whole = push.reduce((sum, part) => sum + part, 0)
  for (const [hertz, loudness, fading] of body) {
    if (hertz > rate * 0.45) continue
    const keep = Math.exp(-1 / (fading * rate))
    const turn = 2 * keep * Math.cos((2 * Math.PI * hertz) / rate)
    const gain = (loudness * force * Math.sin((2 * Math.PI * hertz) / rate)) / whole
    let [last, before] = [0, 0]
    for (let index = start; index < into.length; index++) {
      const now = turn * last - keep * keep * before + gain * (push[index - start] ?? 0)
      into[index]! += now
      before = last
      last = now
    }
  }
}

/** A small room with curtains: a few walls, then a short murmur that loses its high notes first. */
function answerOfRoom(sound: Float32Array, amount: number): Float32Array {
  const random = randomFrom(19)
  const heard = Float32Array.from(sound)
  const walls = Array.from({ length: 90 }, (_, index) => {
    const seconds = 0.006 + 0.0022 * index * (0.8 + 0.4 * random())
    const loudness = 0.05 * amount * Math.exp(-seconds / 0.05) * (random() < 0.5 ? -1 : 1)
    return { delay: Math.round(seconds * rate), loudness, dullness: Math.min(0.88, 0.35 + seconds * 4) }
  })
  for (const { delay, loudness, dullness } of walls) {
    let dull = 0
    for (let index = delay; index < heard.length; index++) {
      dull = dullness * dull + (1 - dullness) * sound[index - delay]!
      heard[index]! += loudness * dull
    }
  }
  return heard
}

/** Slow movements hardly reach the air, and a phone's speaker cannot make them. */
function radiated(movement: Float32Array): Float32Array {
  const keep = Math.exp((-2 * Math.PI * 240) / rate)
  let [last, heard] = [0, 0]
  return movement.map((value) => {
    heard = keep * (heard + value - last)
    last = value
    return heard
  })
}

function render({ seconds, blows, peak, room = 1 }: Sound): Float32Array {
  const moved = new Float32Array(Math.round(seconds * rate))
  for (const blow of blows) strike(moved, blow)
  const dry = radiated(moved)
  const heard = answerOfRoom(dry, room)
  const loudest = heard.reduce((most, value) => Math.max(most, Math.abs(value)), 0)
  const fadeOut = 0.04 * rate
  return heard.map((value, index) => ((value * peak) / loudest) * Math.min(1, (heard.length - index) / fadeOut))
}

/** Sixteen bits a sample, one channel. */
function wave(sound: Float32Array): Buffer {
  const file = Buffer.alloc(44 + sound.length * 2)
  file.write('RIFF', 0)
  file.writeUInt32LE(36 + sound.length * 2, 4)
  file.write('WAVEfmt ', 8)
  file.writeUInt32LE(16, 16)
  file.writeUInt16LE(1, 20)
  file.writeUInt16LE(1, 22)
  file.writeUInt32LE(rate, 24)
  file.writeUInt32LE(rate * 2, 28)
  file.writeUInt16LE(2, 32)
  file.writeUInt16LE(16, 34)
  file.write('data', 36)
  file.writeUInt32LE(sound.length * 2, 40)
  sound.forEach((value, index) => {
    file.writeInt16LE(Math.round(value * 32_767), 44 + index * 2)
  })
  return file
}

const folder = process.argv[2] ?? 'public/assets/audio/sfx'
mkdirSync(folder, { recursive: true })
for (const [name, sound] of Object.entries(sounds)) writeFileSync(`${folder}/${name}.wav`, wave(render(sound)))
