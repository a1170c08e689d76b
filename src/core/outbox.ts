import { makeAutoObservable, reaction, runInAction } from 'mobx'
import { Alarm } from './alarm.ts'
import { digestOf } from './digest.ts'
import { Events } from './events.ts'
import { newIdempotencyKey } from './ids.ts'
import { isJsonMap, type JsonMap } from './json.ts'
import type { ApiClient } from './net/api-client.ts'
import type { Operation } from './net/document.ts'
import { isRefusedForGood } from './net/failure.ts'
import { runGraphQlRequest } from './net/request.ts'
import type { Files } from './platform/files.ts'
import type { Reconnection } from './platform/reconnection.ts'

/** Something that a player has done and the server has not confirmed yet. */
interface Letter {
  readonly playerId: string
  /** However often it is sent, it counts once. */
  readonly key: string
  readonly input: unknown
  /** The whole request, so that it also arrives when another version of the app sends it. */
  readonly operation: Operation
  readonly variables: JsonMap
  /** By the device's clock; letters of older versions have none. */
  readonly doneAt?: number
  /** The device did not take it: it goes out only while the app is open. */
  readonly isUnkept?: true
}

/** What has become of something that was done. */
export interface Settled<Input, Answer> {
  readonly key: string
  readonly input: Input
  readonly answer?: Answer | undefined
  /** Why the server does not take it, now or later. */
  readonly refusal?: unknown
}

/** How a kind of thing is told to the server. */
export interface Sending<Input, Answer> {
  readonly operation: Operation
  /** Unless told otherwise the input goes out as "input", with its key as "idempotencyKey". */
  readonly variables?: (input: Input, key: string) => JsonMap
  readonly parse: (value: unknown) => Answer
}

interface Services {
  readonly api: ApiClient
  readonly files: Files
  readonly reconnection: Reconnection
  /** Guests have an id too, and keep it when they get an account. */
  readonly session: { readonly playerId: string | undefined }
}

const folderOf = (playerId: string) => `support/outbox/${digestOf(playerId)}`
const ending = '.json'

/** While something waits it is tried again so often, whatever kept it back. */
const retryAfter = 60_000

/** What goes out sooner was done now. */
const longestNow = 10_000

/**
 * Brings what a player does to the server, in the order in which it was done. It is kept on the device until the server
 * has it: without a network, over restarts, and while somebody else plays here. One outbox is for one kind of thing;
 * `outbox` in `features/account` makes them.
 */
export class Outbox<Input, Answer> {
  /** The last try came to nothing. What waits goes out when the network is back, or somebody asks for it. */
  hasFailed = false
  readonly settled = new Events<Settled<Input, Answer>>()
  sending: Sending<Input, Answer> | undefined

  private letters: readonly Letter[] = []
  /** Keys of what was done in this window, which wants to hear the answer. */
  private readonly own = new Set<string>()
  private run: Promise<void> | undefined
  private readonly alarm = new Alarm()

  constructor(
    private readonly name: string,
    private readonly services: Services,
  ) {
    makeAutoObservable<this, 'own' | 'alarm'>(
      this,
      { settled: false, sending: false, own: false, alarm: false },
      { autoBind: true, deep: false },
    )
  }

  private get playerId() {
    return this.services.session.playerId
  }

  private get queue(): readonly Letter[] {
    return this.letters.filter(({ playerId }) => playerId === this.playerId)
  }

  /** What the server has not heard of yet, of the player who is here. */
  get waiting(): readonly Input[] {
    return this.queue.map(({ input }) => input as Input)
  }

  get isSending(): boolean {
    return this.run !== undefined && this.queue.length > 0
  }

  /** Whether all that waits also lies on the device, and outlives the app. */
  get isKept(): boolean {
    return !this.queue.some(({ isUnkept }) => isUnkept)
  }

  /**
   * Keeps what was done and begins to send it. Done once it lies on the device: only then may the device note by itself
   * that it was done, or it would be done here and nowhere else. The same key stands for the same thing.
   */
  async keep(input: Input, key = newIdempotencyKey()): Promise<void> {
    const { playerId, sending } = this
    if (!playerId || !sending) throw new Error(`Nobody can be named who did this: ${this.name}`)
    let written: Promise<unknown> | undefined
    if (!this.queue.some((letter) => letter.key === key)) {
      const { operation, variables = withKey } = sending
      const letter = { playerId, key, input, operation, variables: variables(input, key), doneAt: Date.now() }
      this.letters = [...this.letters, letter]
      this.own.add(key)
      written = this.change(playerId, (kept) => [...kept, letter]).catch(() => this.markUnkept(letter))
    }
    void this.retry()
    await written
  }

  /** It is sent all the same. */
  private markUnkept(letter: Letter) {
    this.letters = this.letters.map((each) => (each === letter ? { ...letter, isUnkept: true } : each))
  }

  /** The same, and answers with what has become of it, or with nothing while it waits. */
  async add(input: Input, key = newIdempotencyKey(), onKept?: () => void): Promise<Settled<Input, Answer> | undefined> {
    let settled: Settled<Input, Answer> | undefined
    const stop = this.settled.listen((event) => {
      if (event.key === key) settled = event
    })
    try {
      const kept = this.keep(input, key).then(onKept)
      await Promise.all([kept, this.retry()])
    } finally {
      stop()
    }
    return settled
  }

  /** Sends what waits, and is done when nothing more can be sent. Whoever asks meanwhile waits for the same. */
  retry(): Promise<void> {
    this.run ??= this.send()
    return this.run
  }

  private async send() {
    const { files } = this.services
    this.alarm.clear()
    let hasFailed = false
    for (let playerId = this.playerId; playerId && !hasFailed; ) {
      const sender = playerId
      try {
        // With two windows at it the order would be lost.
        await files.inTurn(`sending ${this.name}`, () => this.sendAllOf(sender))
      } catch {
        hasFailed = true
      }
      // Somebody else may have come meanwhile, or something more may have been done.
      playerId = this.playerId === sender && this.queue.length === 0 ? undefined : this.playerId
    }
    runInAction(() => {
      this.run = undefined
      this.hasFailed = hasFailed
    })
    if (hasFailed) this.alarm.set(retryAfter, this.retry)
  }

  private async sendAllOf(playerId: string) {
    await this.read(playerId)
    for (;;) {
      const next = this.playerId === playerId ? this.queue[0] : undefined
      if (!next) return
      const outcome = await this.deliver(next)
      const isOther = ({ key }: Letter) => key !== next.key
      await this.change(playerId, (kept) => kept.filter(isOther)).catch(() => {})
      runInAction(() => {
        this.letters = this.letters.filter(isOther)
      })
      this.own.delete(next.key)
      this.settled.emit({ key: next.key, input: next.input as Input, ...outcome })
    }
  }

  private async deliver({
    operation,
    variables,
    playerId,
    doneAt = Date.now(),
  }: Letter): Promise<{ answer?: Answer; refusal?: unknown }> {
    let answer: unknown
    const waited = Date.now() - doneAt
    const waitedMs = Math.abs(waited) > longestNow ? waited : undefined
    try {
      const parse = (value: unknown) => value
      answer = await runGraphQlRequest(this.services.api, operation, { variables, parse, playerId, waitedMs })
    } catch (refusal) {
      if (isRefusedForGood(refusal)) return { refusal }
      throw refusal
    }
    try {
      return this.sending ? { answer: this.sending.parse(answer) } : {}
    } catch (error) {
      console.warn(`The answer to ${operation.name} cannot be read: ${error}`)
      return {}
    }
  }

  /**
   * What another window has sent meanwhile is no longer in the file. What was done here is sent all the same: the server
   * gives the first answer again, and here somebody waits for it.
   */
  private async read(playerId: string) {
    const kept = await this.change(playerId, (letters) => letters).catch(() => [])
    const known = new Set(kept.map(({ key }) => key))
    const stays = (letter: Letter) =>
      letter.playerId !== playerId || (this.own.has(letter.key) && !known.has(letter.key))
    runInAction(() => {
      this.letters = [...kept, ...this.letters.filter(stays)]
    })
  }

  /** Changes what lies on the device; answers with what lies there now. */
  private change(playerId: string, change: (kept: readonly Letter[]) => readonly Letter[]) {
    const { files } = this.services
    const path = `${folderOf(playerId)}/${this.name}${ending}`
    return files.inTurn(path, async () => {
      const before = lettersIn(await files.readText(path), playerId)
      const after = change(before)
      if (after.length === 0) await files.remove(path)
      else if (after !== before) await files.write(path, JSON.stringify(after))
      return after
    })
  }
}

const withKey = (input: unknown, idempotencyKey: string): JsonMap => ({
  input: { ...(input as JsonMap), idempotencyKey },
})

/** What an outbox once wrote; anything else is left out. */
function lettersIn(text: string | undefined, playerId: string): readonly Letter[] {
  try {
    const letters: unknown = JSON.parse(text ?? '[]')
    if (!Array.isArray(letters)) return []
    return letters.filter(
      (letter) => isJsonMap(letter) && letter.playerId === playerId && isJsonMap(letter.operation) && letter.key,
    ) as Letter[]
  } catch {
    return []
  }
}

/** All outboxes of the app. What an earlier run has left goes out though nobody opens the page that it comes from. */
export class Outboxes {
  private readonly all = new Map<string, Outbox<never, unknown>>()

  constructor(private readonly services: Services) {}

  open<Input, Answer>(name: string, sending?: Sending<Input, Answer>): Outbox<Input, Answer> {
    const known = this.all.get(name) as Outbox<Input, Answer> | undefined
    const outbox = known ?? new Outbox<Input, Answer>(name, this.services)
    outbox.sending ??= sending
    this.all.set(name, outbox as unknown as Outbox<never, unknown>)
    return outbox
  }

  start(): () => void {
    const { session, reconnection } = this.services
    const send = () => void this.sendAll()
    const stops = [reaction(() => session.playerId, send, { fireImmediately: true }), reconnection.listen(send)]
    return () => {
      for (const stop of stops) stop()
    }
  }

  private async sendAll() {
    const { files, session } = this.services
    if (!session.playerId) return
    const left = await files.list(folderOf(session.playerId)).catch(() => [])
    const names = left.filter((name) => name.endsWith(ending)).map((name) => name.slice(0, -ending.length))
    for (const name of new Set([...names, ...this.all.keys()])) void this.open(name).retry()
  }
}
