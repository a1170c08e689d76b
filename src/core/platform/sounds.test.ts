import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { Container } from '../container.ts'
import { newMixerProvider } from './sounds.ts'

/** How the output stood at each sound. */
let sounded: string[]
let context: Output

class Output {
  state = 'running'
  destination = {}
  constructor() {
    context = this
  }
  async suspend() {
    this.state = 'suspended'
  }
  async resume() {
    this.state = 'running'
  }
  async decodeAudioData() {}
}

class Voice {
  constructor(private readonly output: Output) {}
  connect() {}
  start() {
    sounded.push(this.output.state)
  }
}

beforeEach(() => {
  sounded = []
  vi.useFakeTimers()
  vi.stubGlobal('document', new EventTarget())
  vi.stubGlobal('navigator', {})
  vi.stubGlobal('AudioContext', Output)
  vi.stubGlobal('AudioBufferSourceNode', Voice)
  vi.stubGlobal('fetch', async () => new Response())
})

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('lets the loudspeaker go while nothing sounds, and is heard again without a touch', async () => {
  const mixer = new Container().get(newMixerProvider)()
  await mixer.play('stone.wav')
  await vi.advanceTimersByTimeAsync(5_000)
  expect(context.state).toBe('running')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(context.state).toBe('suspended')
  await mixer.play('stone.wav')
  expect(sounded).toEqual(['running', 'running'])
})

it('keeps no sounds back during a call, to play them all at once when it ends', async () => {
  const mixer = new Container().get(newMixerProvider)()
  await mixer.play('stone.wav')
  context.state = 'interrupted'
  context.resume = () => new Promise((resumed) => setTimeout(resumed, 60_000))
  for (let move = 0; move < 3; move++) {
    void mixer.play('stone.wav')
    await vi.advanceTimersByTimeAsync(15_000)
  }
  await vi.advanceTimersByTimeAsync(60_000)
  expect(sounded).toEqual(['running'])
})
