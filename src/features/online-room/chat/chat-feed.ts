import { makeAutoObservable, reaction, runInAction } from 'mobx'
import { Alarm } from '#core/alarm.ts'
import type { Get } from '#core/container.ts'
import type { StoneColor } from '#core/go/stone.ts'
import { microsecondsNow } from '#core/ids.ts'
import type { Sayable } from '#core/l10n/say.ts'
import { explain } from '#core/net/explain.ts'
import { apiErrorCode } from '#core/net/failure.ts'
import { type Lifecycle, lifecycleProvider } from '#core/platform/lifecycle.ts'
import { Task } from '#core/task.ts'
import type { RoomController } from '../controller/room.ts'
import { gameExperienceProvider } from '../game-experience.ts'
import { opponentSeat } from '../session/game-session.ts'
import { roomTexts } from '../texts.ts'
import { type ChatMessage, type GameChatService, gameChatServiceProvider } from './chat-service.ts'
import type { GameChatEntry } from './chat-signals.ts'

/** Where the two speak. */
export interface ChatRoom {
  readonly roomId: string
  /** The game goes on, and there is somebody who hears. */
  readonly isOpen: boolean
  readonly myColor: StoneColor | undefined
}

/** The chat of a room, for as long as its page stands. */
export function newGameChatFeed(get: Get, roomId: string, room: RoomController): GameChatFeed {
  return new GameChatFeed(
    get(gameChatServiceProvider),
    {
      roomId,
      get myColor() {
        return room.myColor
      },
      get isOpen() {
        const { link, myColor, isFinished } = room
        const opponent = opponentSeat(link.session, link.userId)
        return !isFinished && !!myColor && !!opponent
      },
    },
    get(lifecycleProvider),
    async () => (await get(gameExperienceProvider)()).presetChat,
  )
}

/** A lost signal is made good by then. */
const pollPause = 30_000
const bubbleTime = 3000
/** No question lasts so long. */
const askPause = 12_000

const refusals: Readonly<Record<string, Sayable>> = {
  RATE_LIMITED: roomTexts.speakSlower,
  CHAT_LIMIT: roomTexts.enoughSaid,
  CHAT_BLOCKED: 'youCantMessageEachOther',
  CHAT_CLOSED: 'theGameIsOverChatIs',
  ROOM_NOT_FOUND: 'theGameIsOverChatIs',
}

/** What is said in one game: all of it, what is new, and what hangs in the air over the board. */
export class GameChatFeed {
  entries: readonly GameChatEntry[] = []
  unreadCount = 0
  isPanelOpen = false
  /** The server carries messages; undefined until it has said so. */
  isOffered: boolean | undefined
  /** What either side has just said. */
  said: Readonly<Partial<Record<StoneColor, GameChatEntry>>> = {}
  readonly sending = new Task()

  private lastSequence = 0
  private hasLoaded = false
  private isFetching = false
  private fetchAgain = false
  private isFollowing = false
  /** What did not arrive is sent again under its old key, so that it is said once. */
  private unsent: { readonly presetCode: string; readonly key: string } | undefined
  private readonly alarms = { black: new Alarm(), white: new Alarm() }

  constructor(
    private readonly service: Pick<GameChatService, 'messages' | 'send' | 'signals'>,
    private readonly room: ChatRoom,
    private readonly lifecycle: Pick<Lifecycle, 'state' | 'listen'>,
    private readonly askWhetherOffered: () => Promise<boolean>,
  ) {
    makeAutoObservable<this, 'alarms' | 'service' | 'lifecycle' | 'askWhetherOffered'>(
      this,
      { alarms: false, service: false, lifecycle: false, askWhetherOffered: false },
      { autoBind: true, deep: false },
    )
  }

  get isOpen(): boolean {
    return this.isOffered === true && this.room.isOpen
  }

  /** Listens as long as the game goes on. */
  start(): () => void {
    let stop = () => {}
    this.ask()
    const timer = setInterval(this.ask, askPause)
    const stopWaiting = reaction(
      () => this.isOpen,
      (isOpen) => {
        stop()
        stop = isOpen ? this.follow() : () => {}
      },
      { fireImmediately: true },
    )
    return () => {
      clearInterval(timer)
      stopWaiting()
      stop()
      this.sending.leave()
    }
  }

  /** Until there is an answer nobody speaks. */
  private ask() {
    if (this.isOffered === undefined) void this.askWhetherOffered().then(this.offer, () => {})
  }

  private offer(isOffered: boolean) {
    this.isOffered = isOffered
  }

  private follow(): () => void {
    this.isFollowing = true
    const timer = setInterval(this.fetch, pollPause)
    const stops = [
      this.service.signals(this.room.roomId, (latest) => {
        if (latest > this.lastSequence || !this.hasLoaded) void this.fetch()
      }),
      this.lifecycle.listen((state) => state === 'resumed' && void this.fetch()),
    ]
    void this.fetch()
    return () => {
      clearInterval(timer)
      for (const stop of stops) stop()
      for (const alarm of Object.values(this.alarms)) alarm.clear()
      runInAction(() => {
        this.isFollowing = false
        this.entries = []
        this.said = {}
        this.unreadCount = 0
        this.isPanelOpen = false
      })
    }
  }

  /** One request at a time; whoever asks meanwhile gets another one after it. */
  async fetch() {
    this.fetchAgain = true
    if (this.isFetching) return
    this.isFetching = true
    try {
      while (this.fetchAgain && this.isFollowing && this.lifecycle.state === 'resumed') {
        this.fetchAgain = false
        const messages = await this.service.messages(this.room.roomId, this.lastSequence)
        if (this.isFollowing) this.merge(messages)
      }
    } catch {
      // The next signal, or the next look in half a minute, asks again.
    } finally {
      this.isFetching = false
    }
  }

  private merge(messages: readonly ChatMessage[]) {
    const mySeat = this.room.myColor?.toUpperCase()
    const isFirst = !this.hasLoaded
    this.hasLoaded = true
    for (const { sequence, senderSeat, presetCode, hiddenForMe } of messages) {
      if (sequence <= this.lastSequence) continue
      this.lastSequence = sequence
      if (hiddenForMe || !presetCode) continue
      const entry = { sequence, presetCode, mine: mySeat !== undefined && senderSeat === mySeat }
      if (!this.add(entry) || isFirst) continue
      this.say(entry)
      if (!entry.mine && !this.isPanelOpen) this.unreadCount++
    }
  }

  private add(entry: GameChatEntry): boolean {
    if (this.entries.some(({ sequence }) => sequence === entry.sequence)) return false
    this.entries = [...this.entries, entry].sort((one, other) => one.sequence - other.sequence)
    return true
  }

  private say(entry: GameChatEntry) {
    const side = entry.mine === (this.room.myColor === 'black') ? 'black' : 'white'
    this.said = { ...this.said, [side]: entry }
    this.alarms[side].set(bubbleTime, () =>
      runInAction(() => {
        this.said = { ...this.said, [side]: undefined }
      }),
    )
  }

  openPanel() {
    this.isPanelOpen = true
    this.unreadCount = 0
  }

  closePanel() {
    this.isPanelOpen = false
  }

  /** Answers why it was not said. */
  async send(presetCode: string): Promise<Sayable | undefined> {
    if (!this.isFollowing || this.sending.isRunning) return undefined
    if (this.unsent?.presetCode !== presetCode) this.unsent = { presetCode, key: `${microsecondsNow()}:${presetCode}` }
    const { key } = this.unsent
    await this.sending.run(async () => {
      const sequence = await this.service.send(this.room.roomId, presetCode, key)
      runInAction(() => {
        this.unsent = undefined
        const entry = { sequence, presetCode, mine: true }
        if (this.isFollowing && sequence > 0 && this.add(entry)) this.say(entry)
      })
    })
    const { error } = this.sending
    if (error === undefined) return undefined
    // A refusal is an answer: the next try is another message.
    if (Object.hasOwn(refusals, apiErrorCode(error) ?? '')) this.forgetUnsent()
    return explain(error, refusals)
  }

  private forgetUnsent() {
    this.unsent = undefined
  }
}
