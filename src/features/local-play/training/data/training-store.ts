import { provider } from '#core/container.ts'
import { digestOf } from '#core/digest.ts'
import { isJsonMap, type JsonMap } from '#core/json.ts'
import { apiClientProvider } from '#core/net/api-client.ts'
import { type Files, filesProvider } from '#core/platform/files.ts'
import {
  emptyMistakeCollection,
  type MistakeCollection,
  mergeMistakeItems,
  readMistakeCollection,
  writeMistakeCollection,
} from './mistake-book.ts'
import { type PinnedMistake, readPins, writePins } from './pins.ts'
import { type LocalPlayPrefs, readPreferences, writePreferences } from './preferences.ts'
import {
  type LatestReviewRecord,
  readFinishedGame,
  readLatestReview,
  readSavedTrainingGame,
  type SavedTrainingGame,
  writeFinishedGame,
  writeLatestReview,
  writeSavedTrainingGame,
} from './stored-game.ts'
import type { TrainingReviewInput } from './training-game.ts'

const files = {
  currentGame: 'current-game.json',
  finishedGame: 'finished-game.json',
  reviewLatest: 'review-latest.json',
  mistakes: 'mistakes.json',
  pins: 'pins.json',
  preferences: 'preferences.json',
  won: 'won.json',
} as const

type TrainingFile = keyof typeof files

const version = 1

/**
 * What one player's training leaves on this device. Everything happens in the order in which it was asked for, also
 * where the app has several windows.
 */
export class TrainingStore {
  private readonly folder: string

  constructor(
    private readonly userId: string,
    private readonly disk: Files,
  ) {
    this.folder = `support/ai_training/accounts/${digestOf(userId)}`
  }

  readSavedGameFile(): Promise<SavedTrainingGame | undefined> {
    return this.read('currentGame', (json) => readSavedTrainingGame(json))
  }

  /** Without a game the stored one goes. */
  writeCurrentGame(game: SavedTrainingGame | undefined): Promise<void> {
    return this.write('currentGame', game && writeSavedTrainingGame(game))
  }

  /** One that was saved after `known` was played on in another window: it stays, and is answered. */
  replaceCurrentGame(game: SavedTrainingGame | undefined, known: Date): Promise<SavedTrainingGame | undefined> {
    return this.inTurn(async () => {
      const stored = await this.load('currentGame', (json) => readSavedTrainingGame(json))
      if (stored && stored.savedAt > known) return stored
      if (game) await this.save('currentGame', writeSavedTrainingGame(game))
      else await this.disk.remove(this.pathOf('currentGame'))
      return undefined
    })
  }

  readLatestReview(): Promise<LatestReviewRecord | undefined> {
    return this.read('reviewLatest', readLatestReview)
  }

  /** The game that it is about has waited for it. */
  writeLatestReview(review: LatestReviewRecord): Promise<void> {
    return this.inTurn(async () => {
      await this.save('reviewLatest', writeLatestReview(review))
      const waiting = await this.load('finishedGame', readFinishedGame)
      if (waiting?.id === review.input.id) await this.disk.remove(this.pathOf('finishedGame'))
    })
  }

  /** The last game that has ended and has no review yet. */
  readFinishedGame(): Promise<TrainingReviewInput | undefined> {
    return this.read('finishedGame', readFinishedGame)
  }

  writeFinishedGame(game: TrainingReviewInput | undefined): Promise<void> {
    return this.write('finishedGame', game && writeFinishedGame(game))
  }

  async readMistakeBookFile(): Promise<MistakeCollection> {
    return (await this.read('mistakes', readMistakeCollection)) ?? emptyMistakeCollection
  }

  /** A book that can't be read just now stays as it is, and this fails. */
  changeMistakes(change: (book: MistakeCollection) => MistakeCollection): Promise<void> {
    return this.inTurn(async () => {
      const book = (await this.load('mistakes', readMistakeCollection)) ?? emptyMistakeCollection
      await this.save('mistakes', writeMistakeCollection(change(book)))
    })
  }

  async readPins(): Promise<readonly PinnedMistake[]> {
    return (await this.read('pins', readPins)) ?? []
  }

  /** Answers what is pinned then. */
  changePins(change: (pins: readonly PinnedMistake[]) => readonly PinnedMistake[]): Promise<readonly PinnedMistake[]> {
    return this.inTurn(async () => {
      const pins = change((await this.load('pins', readPins)) ?? [])
      await this.save('pins', writePins(pins))
      return pins
    })
  }

  async readPreferences(): Promise<LocalPlayPrefs> {
    return readPreferences(await this.read('preferences', (json) => json))
  }

  writePreferences(preferences: LocalPlayPrefs): Promise<void> {
    return this.write('preferences', writePreferences(preferences))
  }

  /** This player has won a game. */
  noteWin(): Promise<void> {
    return this.write('won', {})
  }

  hasWon(): Promise<boolean> {
    return this.inTurn(async () => (await this.disk.size(this.pathOf('won'))) !== undefined)
  }

  /** Takes what lies in another folder, if it is this player's. What they have here already stays. */
  takeOver(other: TrainingStore, isOwn: () => Promise<boolean>): Promise<void> {
    return this.inTurn(async () => {
      if ((await this.disk.list(other.folder)).length === 0 || !(await isOwn())) return
      for (const file of Object.keys(files) as TrainingFile[]) {
        const payload = await other.load(file, (json) => json)
        if (payload && (await this.disk.size(this.pathOf(file))) === undefined) await this.save(file, payload)
      }
      const { items } = (await other.load('mistakes', readMistakeCollection)) ?? emptyMistakeCollection
      const book = await this.load('mistakes', readMistakeCollection)
      if (book) await this.save('mistakes', writeMistakeCollection(mergeMistakeItems(book, items)))
      await this.disk.remove(other.folder)
    })
  }

  private inTurn<T>(work: () => Promise<T>): Promise<T> {
    return this.disk.inTurn(this.folder, work)
  }

  private read<T>(file: TrainingFile, parse: (json: JsonMap) => T | undefined): Promise<T | undefined> {
    return this.inTurn(() => this.load(file, parse))
  }

  private write(file: TrainingFile, payload: JsonMap | undefined): Promise<void> {
    return this.inTurn(() => (payload ? this.save(file, payload) : this.disk.remove(this.pathOf(file))))
  }

  /** A file that proves unusable is removed; one that the disk won't give just now is not. */
  private async load<T>(file: TrainingFile, parse: (json: JsonMap) => T | undefined): Promise<T | undefined> {
    const text = await this.disk.readText(this.pathOf(file))
    if (text === undefined) return undefined
    const payload = this.payloadOf(text)
    const content = payload && parse(payload)
    if (content === undefined)
      await this.disk.remove(this.pathOf(file)).catch(logFailure(`TrainingStore.delete ${file}`))
    return content
  }

  private payloadOf(text: string): JsonMap | undefined {
    try {
      const envelope: unknown = JSON.parse(text)
      if (!isJsonMap(envelope) || envelope.version !== version || envelope.subjectUserId !== this.userId)
        return undefined
      return isJsonMap(envelope.payload) ? envelope.payload : undefined
    } catch {
      return undefined
    }
  }

  private save(file: TrainingFile, payload: JsonMap): Promise<void> {
    return this.disk.write(this.pathOf(file), JSON.stringify({ version, subjectUserId: this.userId, payload }))
  }

  private pathOf(file: TrainingFile) {
    return `${this.folder}/${files[file]}`
  }
}

/** For what goes wrong in the background: the player has nothing to do about it. */
export const logFailure = (what: string) => (error: unknown) => console.debug(`${what}: ${error}`)

/** One store for each player, so that all screens write in turn. */
export const trainingStoresProvider = provider((get) => {
  const stores = new Map<string, TrainingStore>()
  const disk = get(filesProvider)
  // Once all guests of a device shared one folder. It belongs to the one who was here last.
  const ofGuests = new TrainingStore('guest', disk)
  const lastGuest = () => get(apiClientProvider).guests.loadFirstGuest()
  const of = (userId: string): TrainingStore => {
    const known = stores.get(userId)
    if (known) return known
    const store = new TrainingStore(userId, disk)
    stores.set(userId, store)
    store.takeOver(ofGuests, async () => (await lastGuest()) === userId).catch(logFailure('TrainingStore.takeOver'))
    return store
  }
  return {
    of,
    /** Before there is another guest. */
    async settleGuests() {
      const guest = await lastGuest()
      if (guest) of(guest)
    },
  }
})
