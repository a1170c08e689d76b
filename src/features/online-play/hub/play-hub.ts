import { makeAutoObservable, observable, reaction, runInAction } from 'mobx'
import { type Get, provider } from '#core/container.ts'
import { CurrentRun } from '#core/current-run.ts'
import { type GameRule, ruleForPreference } from '#core/go/rules.ts'
import type { AppUiLocale } from '#core/l10n/locale.ts'
import { rulesOfLocale } from '#core/l10n/rule-names.ts'
import type { Sayable } from '#core/l10n/say.ts'
import { explain, type Refusals } from '#core/net/explain.ts'
import { type Preferences, preferencesProvider } from '#core/platform/preferences.ts'
import { Task } from '#core/task.ts'
import { type SessionController, sessionControllerProvider } from '#features/account/session.ts'
import type { GameSession } from '#features/online-room/session/game-session.ts'
import { chosenBoardKey } from '#features/ranks/rank.ts'
import { parseRulePreference, preferenceWireName } from '#features/settings/rule-choice.ts'
import { type UserSettingsService, userSettingsServiceProvider } from '#features/settings/user-settings.ts'
import type { Navigation } from '#ui/navigation.ts'
import { type MatchmakingService, type MatchTicket, matchmakingServiceProvider } from '../matchmaking/match-service.ts'
import { type TicketEnd, TicketWatch } from '../matchmaking/ticket-watch.ts'

export const playLobbyEntries = ['ranked', 'quick', 'friend'] as const
export type PlayLobbyEntry = (typeof playLobbyEntries)[number]

export const onlineBoardSizes = [9, 13, 19] as const

const entryKey = 'settings.play_lobby_entry'

/** Another page wants the hub to look for a ranked game as soon as it opens. */
export const rankedAutoStartProvider = provider(() => observable.box(false))

const refusals: Refusals = {
  UNAUTHENTICATED: 'pleaseSignIn',
  ACTIVE_GAME_EXISTS: 'youAlreadyHaveAGameIn',
}

/** Where games with people begin: what is to be played, the search for somebody, and the way back into a game. */
export class PlayHub {
  entry: PlayLobbyEntry = 'ranked'
  boardSize = 19
  /** The room of a game that is not finished yet. */
  activeRoomId: string | undefined
  /** Whether the server lets games begin. */
  isOpen = false
  readonly queue: TicketWatch
  readonly starting = new Task<PlayLobbyEntry>()

  private chosenRules: GameRule | undefined
  /** Settles once it is known what the player chose last time. */
  private choices = Promise.resolve()
  private hasExpired = false
  private readonly loads = new CurrentRun()

  constructor(
    private readonly matchmaking: MatchmakingService,
    private readonly session: SessionController,
    private readonly preferences: Preferences,
    private readonly settings: UserSettingsService,
    private readonly autoStart: { get(): boolean; set(wanted: boolean): void },
    private readonly navigation: Navigation,
    private readonly locale: AppUiLocale,
  ) {
    this.queue = new TicketWatch(matchmaking, this.endSearch.bind(this))
    makeAutoObservable<this, 'autoStart' | 'navigation' | 'choices'>(
      this,
      { autoStart: false, navigation: false, choices: false },
      { autoBind: true, deep: false },
    )
  }

  start(): () => void {
    this.choices = this.readChoices()
    const stops = [
      reaction(() => this.session.viewer?.id, this.load, { fireImmediately: true }),
      reaction(
        () => this.autoStart.get(),
        (wanted) => wanted && this.load(),
      ),
    ]
    return () => {
      for (const stop of stops) stop()
      this.loads.cancel()
      this.starting.leave()
      this.queue.stop()
    }
  }

  /** Looks what the server knows of the player's games. */
  async load() {
    const isCurrent = this.loads.begin()
    if (!this.session.viewer) return this.forgetGames()
    const [capabilities, activeRoomId, elsewhere, ticket] = await Promise.all([
      this.matchmaking.capabilities().catch(() => undefined),
      this.matchmaking.activeGameSession().then(
        (session) => session?.roomId,
        // Without an answer the game that was known goes on.
        () => this.activeRoomId,
      ),
      this.matchmaking.activeCrossRegionRoom().catch(() => undefined),
      this.matchmaking.fetchMyMatchTicket().catch(() => undefined),
    ])
    if (!isCurrent()) return
    runInAction(() => {
      if (capabilities) this.isOpen = capabilities.startExperience
      this.activeRoomId = activeRoomId ?? elsewhere
      if (ticket?.status === 'queued' && !this.queue.ticket) this.queue.follow(ticket)
    })
    if (!this.autoStart.get()) return
    await this.choices
    // Only now is the wish granted: another look may have begun meanwhile, which then sees to it.
    if (isCurrent() && this.takeWish()) await this.startWanted()
  }

  /** Whether another page has asked for a game; it begins once. */
  private takeWish(): boolean {
    const isWanted = this.autoStart.get()
    this.autoStart.set(false)
    return isWanted
  }

  private forgetGames() {
    this.takeWish()
    this.activeRoomId = undefined
    this.queue.stop()
  }

  private async startWanted() {
    if (this.activeRoomId) this.returnToGame()
    else if (this.queue.ticket) this.openSearch()
    else {
      this.choose('ranked')
      await this.startSelected()
    }
  }

  private async readChoices() {
    const settings = this.settings.fetch().catch(() => undefined)
    const [entry, size] = await Promise.all([
      this.preferences.readText(entryKey),
      this.preferences.readNumber(chosenBoardKey),
    ])
    // What the device knows does not wait for the account.
    runInAction(() => {
      this.entry = playLobbyEntries.find((known) => known === entry) ?? this.entry
      this.boardSize = onlineBoardSizes.find((known) => known === size) ?? this.boardSize
    })
    const rules = (await settings)?.rulePreference
    runInAction(() => {
      if (rules !== undefined) this.chosenRules ??= ruleForPreference(parseRulePreference(rules))
    })
  }

  get rules(): GameRule {
    return this.queue.ticket?.rules ?? this.chosenRules ?? rulesOfLocale(this.locale)
  }

  /** Something is under way; the choices stand as they are. */
  get isLocked(): boolean {
    return this.starting.isRunning || this.queue.ticket !== undefined
  }

  get failure(): Sayable | undefined {
    if (this.hasExpired) return 'noOpponentFound'
    if (this.queue.cancelling.error !== undefined) return 'somethingWentWrongTryAgainLater'
    return this.starting.error === undefined
      ? undefined
      : explain(
          this.starting.error,
          refusals,
          this.entry === 'quick' ? 'failedToStartQuickGame' : 'matchmakingFailedTryAgain',
        )
  }

  choose(entry: PlayLobbyEntry) {
    this.entry = entry
    this.forgetFailure()
    void this.preferences.write(entryKey, entry).catch(() => {})
  }

  setBoardSize(size: number) {
    this.boardSize = size
    this.forgetFailure()
    void this.preferences.write(chosenBoardKey, size).catch(() => {})
  }

  setRules(rules: GameRule) {
    this.chosenRules = rules
    void this.settings.update({ rulePreference: preferenceWireName(rules) }).catch(() => {})
  }

  private forgetFailure() {
    this.hasExpired = false
    this.starting.error = undefined
  }

  startSelected() {
    const { entry, boardSize, rules } = this
    if (this.queue.ticket || !this.isOpen) return
    this.forgetFailure()
    return this.starting.run(async () => {
      try {
        if (entry === 'ranked') this.openMatch({ ticket: await this.matchmaking.enqueueRankedMatch(boardSize, rules) })
        else if (entry === 'quick') this.enter(await this.matchmaking.startQuickGame(boardSize, rules))
        else this.openMatch({ roomId: (await this.matchmaking.createFriendRoom(boardSize, rules)).roomId })
      } catch (error) {
        // It may be the unfinished game that stands in the way.
        void this.load()
        throw error
      }
    }, entry)
  }

  returnToGame() {
    if (this.activeRoomId) this.navigation.push(`/play/${encodeURIComponent(this.activeRoomId)}`)
  }

  /** The search in full sight, as long as it lasts. */
  openSearch() {
    const { ticket } = this.queue
    if (ticket) this.openMatch({ ticket })
  }

  /** A game that has begun already is entered at once. */
  private enter({ roomId, status }: GameSession) {
    if (status === 'waiting') this.openMatch({ roomId })
    else this.navigation.push(`/play/${encodeURIComponent(roomId)}`)
  }

  private openMatch(start: { ticket?: MatchTicket; roomId?: string }) {
    this.queue.stop()
    this.navigation.push('/play/match', start)
  }

  private endSearch(end: TicketEnd) {
    if (typeof end === 'object') this.openMatch(end)
    else this.hasExpired = end === 'expired'
  }
}

export function newPlayHub(get: Get, navigation: Navigation, locale: AppUiLocale): PlayHub {
  return new PlayHub(
    get(matchmakingServiceProvider),
    get(sessionControllerProvider),
    get(preferencesProvider),
    get(userSettingsServiceProvider),
    get(rankedAutoStartProvider),
    navigation,
    locale,
  )
}
