/*
 * Checks the training data by sending it through its writers and readers and comparing what comes
 * back, together with the rules for mistakes, pins and played games. The helpers `point`, `black`,
 * `white`, `analysed`, `mistake` and `pin` build small valid values, and a test then spoils or
 * varies one part of them. Later tests run `TrainingStore` on an in-memory disk, where two stores
 * with the same disk and name stand for two windows, and different names for different accounts.
 * Each test makes its own disk, store or game, so their order does not matter.
 */
import { autorun } from 'mobx'
import { expect, test, vi } from 'vitest'
import { Container } from '#core/container.ts'
import type { JudgedMove } from '#core/engine/judged-move.ts'
import { ulid } from '#core/ids.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { GuestCredentialStore } from '#core/net/credentials/guest-credentials.ts'
import { filesProvider, memoryFiles } from '#core/platform/files.ts'
import { memorySecureStore } from '#core/platform/secure-store.ts'
import { readMoveAnalysis, settleGrades, writeMoveAnalysis } from './analysis.ts'
import { readTrainingConfig, suddenDeathLimit, usualTraining, writeTrainingConfig } from './config.ts'
import {
  applyChallengeAnswer,
  dueMistakeItems,
  emptyMistakeCollection,
  type MistakeItem,
  mergeMistakeItems,
  mistakeItemKey,
  newMistakeItem,
  readMistakeCollection,
  writeMistakeItem,
} from './mistake-book.ts'
import { addTrainingPin, normalisePinNote, type PinnedMistake, readPins, writePins } from './pins.ts'
import { readPreferences, usualPreferences, writePreferences } from './preferences.ts'
import { readLatestReview, readSavedTrainingGame, writeLatestReview, writeSavedTrainingGame } from './stored-game.ts'
import { TrainingGame } from './training-game.ts'
import { TrainingStore, trainingStoresProvider } from './training-store.ts'

const day = 24 * 60 * 60 * 1000
const point = (column: number, row: number) => ({ column, row })
/**
 * A move holds its place under `point`; a pass is the same object without one, as in `{ color:
 * 'black' }` further down.
 */
const black = (column: number, row: number) => ({ color: 'black' as const, point: point(column, row) })
const white = (column: number, row: number) => ({ color: 'white' as const, point: point(column, row) })

test('a stored configuration is read leniently, value by value', () => {
  expect(readTrainingConfig({})).toEqual(usualTraining)
  // Each value here is a near miss: 15 is no training size, `Black` has the wrong case, 3 is no
  // offered handicap, the komi is text and 7 lies past the last mistake mode. Each falls back by
  // itself, while the rules are recognised in this spelling and kept.
  const strange = { boardSize: 15, side: 'Black', handicap: 3, komi: '6.5', mistakeMode: 7, rules: 'TROMP_TAYLOR' }
  expect(readTrainingConfig(strange)).toEqual({ ...usualTraining, rules: 'trompTaylor' })
  expect(writeTrainingConfig(readTrainingConfig(strange)).rules).toBe('tromp-taylor')
  expect(() => readTrainingConfig({ rules: 'go' })).toThrow('Unsupported game rule: go')
  // Modes 2 to 5 pick rows 0 to 3 of the limits, and 19 lines pick the last number of each row.
  // Mode 1 just warns, so its limit is 0.
  expect([2, 3, 4, 5].map((mode) => suddenDeathLimit(mode as 2, 19))).toEqual([5, 8, 10, 15])
  expect(suddenDeathLimit(1, 9)).toBe(0)
})

test('preferences never keep anybody from playing', () => {
  // The unknown rules make the whole configuration fall back, not the rules alone. `'09'` consists
  // of digits and counts as 9, `'yes'` is no boolean, and 19 is not among the sizes for direct
  // play. A consent of 2 is neither 1 nor -1 and so remains undecided.
  const stored = { config: { rules: 'go' }, directPlay: { '09': true, 13: 'yes', 19: true }, cloudConsent: 2 }
  expect(readPreferences(stored)).toEqual({ ...usualPreferences, directPlay: { 9: true } })
  // Both flags are false on purpose: a refused consent is stored as -1, apart from the 0 for
  // undecided, and must not come back as undefined. The entry for 19 is dropped on writing.
  const chosen = { ...usualPreferences, directPlay: { 9: false, 19: true }, standingBar: false, cloudConsent: false }
  expect(readPreferences(writePreferences(chosen))).toEqual({ ...chosen, directPlay: { 9: false } })
})

test('a sudden death ends a game with a winner; the retry takes the move back and goes on without', () => {
  const game = new TrainingGame({ ...usualTraining, mistakeMode: 2 }, 'black')
  game.play(point(4, 4))
  game.endBySuddenDeath()
  // An ended game refuses a move by returning false instead of throwing, even on an empty point.
  expect(game.play(point(3, 3))).toBe(false)
  expect(game.end).toEqual({ endedBy: 'suddenDeath', winner: 'white' })
  game.retryAfterSuddenDeath()
  expect(game.moves).toEqual([])
  expect(game.isHumansTurn && game.practice).toBe(true)
})

test('copied moves stay; white begins against handicap stones in opposite corners', () => {
  // The last argument marks the first of the two moves as copied. One move can therefore be taken
  // back, but not two.
  const game = new TrainingGame({ ...usualTraining, handicap: 2 }, 'white', [white(4, 4), black(3, 3)], 1)
  expect(game.board.stoneAt(6, 2)).toBe('black')
  // The configured komi is 7.5, but from two handicap stones on `komiOf` gives 0.5, unless the
  // stones' places came with the game.
  expect(game.local.settings.komi).toBe(0.5)
  expect(game.takeBack(2)).toBe(false)
  expect(game.takeBack(1)).toBe(true)
  // Without handicap black begins, so a white first move is refused. The next line keeps the turns
  // right but plays on an occupied point, which fails with a different message.
  expect(() => new TrainingGame(usualTraining, 'black', [white(4, 4)])).toThrow('Move out of turn')
  expect(() => new TrainingGame(usualTraining, 'black', [black(4, 4), white(4, 4)])).toThrow('Move does not replay')
})

test('a view that plays a stored game through is drawn once', () => {
  let drawn = 0
  // The autorun builds the game and reads its board in one go. If replaying the moves changed
  // something the autorun had already observed, it would run again and the count would pass 1.
  const stop = autorun(() => {
    drawn++
    const { board } = new TrainingGame(usualTraining, 'black', [black(4, 4), white(2, 2), { color: 'black' }])
    expect(board.stoneAt(2, 2)).toBe('white')
  })
  stop()
  expect(drawn).toBe(1)
})

test('an unfinished game is kept for a week', () => {
  const savedAt = new Date('2026-05-01T12:00:00Z')
  const game = { config: usualTraining, human: 'black' as const, moves: [black(4, 4)], practice: true, copiedMoves: 0 }
  const stored = writeSavedTrainingGame({ ...game, savedAt })
  // The limit is inclusive: at exactly seven days the game is still there, one millisecond later
  // it is gone.
  expect(readSavedTrainingGame(stored, savedAt.getTime() + 7 * day)).toEqual({ ...game, savedAt })
  expect(readSavedTrainingGame(stored, savedAt.getTime() + 7 * day + 1)).toBeUndefined()
  // The first entry has neither coordinate, the second a column without a row. Reading happens at
  // the moment of saving, so age cannot be why the game is turned down.
  const passed = [
    ['black', null, null],
    ['white', 3, null],
  ]
  expect(readSavedTrainingGame({ ...stored, moves: passed }, savedAt.getTime())).toBeUndefined()
})

/**
 * The numbers fit a white move: black's win rate rises from 0.05 to 0.06 and its lead from -9 to
 * -7, so white loses 0.01 and 2 points. Each candidate line ends with a pass, so that passes are
 * tested on the way through storage too.
 */
const analysed = (changes: Partial<JudgedMove> = {}): JudgedMove => ({
  moveNumber: 1,
  color: 'white',
  point: point(0, 0),
  before: { winrateBlack: 0.05, scoreLeadBlack: -9 },
  after: { winrateBlack: 0.06, scoreLeadBlack: -7 },
  winrateLoss: 0.01,
  scoreLoss: 2,
  grade: 'mistake',
  candidates: [2, 3, 4].map((row) => ({
    points: [point(2, row), undefined],
    visits: 9,
    winrateBlack: 0.5,
    scoreLeadBlack: 1,
  })),
  punishment: [point(3, 3)],
  rechecked: false,
  ...changes,
})

test('only mistakes keep their lines, and finds what they were better than', () => {
  const kept = (move: Partial<JudgedMove>) => readMoveAnalysis(writeMoveAnalysis(analysed(move)), 9)
  expect(kept({})).toEqual(analysed())
  const [best, second] = analysed().candidates
  const fine = { grade: 'good', scoreLoss: 1 } as const
  // A good move keeps just the first point of its best line, and the visits come back as 0.
  // `toMatchObject` compares array lengths, so a second candidate would fail here.
  expect(kept(fine)).toMatchObject({ candidates: [{ points: [point(2, 2)], visits: 0 }], punishment: [] })
  // Here the move played is the best candidate itself, so the runner-up is kept as well, and both
  // lines stay whole.
  expect(kept({ ...fine, point: point(2, 2) }).candidates).toEqual([best, second])
  const copied = settleGrades({ winRates: [], moves: [analysed()], settled: false }, 9, 1).moves[0]!
  expect(writeMoveAnalysis(copied)).not.toHaveProperty('pv')
})

test('a review that does not fit its game is not used', () => {
  const moves = [black(4, 4), white(2, 2)]
  const input = {
    id: ulid(),
    config: usualTraining,
    human: 'black' as const,
    moves,
    end: { winner: 'white' as const },
    copiedMoves: 0,
  }
  // Two moves need three win rates: one for the start and one after each move. The single rate
  // further down therefore makes the review unusable, while a selected move of 99 is merely
  // brought down to 2.
  const analysis = { winRates: [0.5, 0.5, 0.5], moves: [analysed(), analysed({ moveNumber: 2 })], settled: true }
  const stored = writeLatestReview({ input, analysis, selectedMove: 99, savedAt: new Date(5) })
  expect(readLatestReview(stored)).toMatchObject({ input, selectedMove: 2, savedAt: new Date(5) })
  const short = writeLatestReview({
    input,
    analysis: { ...analysis, winRates: [0.5] },
    selectedMove: 0,
    savedAt: new Date(),
  })
  expect(readLatestReview(short)).toBeUndefined()
})

/**
 * `createdMs` also chooses the first move, so different times give different keys: 10 becomes
 * column 1, row 1. Large values leave the board, which does not matter to the key. Visits are 0
 * because they are not stored, and any other number would break the round trip. `changes` come
 * after the key is made and do not alter it.
 */
const mistake = (createdMs: number, changes: Partial<MistakeItem> = {}): MistakeItem => ({
  ...newMistakeItem({
    size: 9,
    handicap: 0,
    komi: 7,
    rules: 'chinese',
    color: 'black',
    number: 3,
    moves: [point(createdMs % 9, Math.floor(createdMs / 9)), undefined],
    actual: point(0, 0),
    best: point(4, 4),
    bestLine: [point(4, 4)],
    candidates: [{ points: [point(4, 4)], winrateBlack: 0.5, visits: 0 }],
    beforeWinRateBlack: 0.5,
    actualLoss: 0.3,
    createdMs,
  }),
  ...changes,
})

test('a position has one name, whatever rules and number its game had', () => {
  const { key } = mistake(1)
  // Padding goes in front of the minus sign, so a short negative hash reads like `00-1f…`; hence
  // zeros are allowed before the sign.
  expect(key).toMatch(/^0*-?[0-9a-f]+$/)
  expect(mistakeItemKey({ size: 9, komi: 7, handicap: 0, color: 'black', moves: [point(1, 0), undefined] })).toBe(key)
  expect(mistakeItemKey({ size: 9, komi: 7, handicap: 0, color: 'white', moves: [point(1, 0), undefined] })).not.toBe(
    key,
  )
  // FNV-1a of "9|7.0|0|1|2,3,-1,-1", worked out apart from this code.
  expect(mistakeItemKey({ size: 9, komi: 7, handicap: 0, color: 'black', moves: [point(2, 3), undefined] })).toBe(
    '-548fddbfb19f4b2d',
  )
})

test('a mistake comes back after 1, 3, 7, 16 and 35 days, and leaves the book with the sixth right answer', () => {
  let book = mergeMistakeItems(emptyMistakeCollection, [mistake(0)])
  const { key } = book.items[0]!
  let now = 0
  for (const days of [1, 3, 7, 16, 35]) {
    book = applyChallengeAnswer(book, key, true, now)
    // One millisecond before its time the item is not due, at its time it is. Five right answers
    // thus span 62 days and bring it to stage 5.
    expect(dueMistakeItems(book, now + days * day - 1)).toEqual([])
    now += days * day
    expect(dueMistakeItems(book, now)).toHaveLength(1)
  }
  // Answers return a new book, so both lines start from the same one at stage 5: a wrong answer
  // sends the item back to stage 0, a right one removes it and counts it as mastered.
  expect(applyChallengeAnswer(book, key, false, now).items[0]).toMatchObject({ stage: 0, wrongCount: 1, dueMs: now })
  expect(applyChallengeAnswer(book, key, true, now)).toEqual({ items: [], mastered: 1 })
})

test('ten mistakes make a round, those that went wrong most often first; the book keeps the newest 200', () => {
  const items = Array.from({ length: 12 }, (_, index) => mistake(index, { wrongCount: index === 7 ? 2 : 0 }))
  // At 100 all twelve are due. Item 7 leads with two wrong answers, the rest follow by due time,
  // and 10 and 11 fall past the limit of ten.
  const due = dueMistakeItems({ items, mastered: 0 }, 100)
  expect(due.map(({ createdMs }) => createdMs)).toEqual([7, 0, 1, 2, 3, 4, 5, 6, 8, 9])
  const many = Array.from({ length: 205 }, (_, index) => mistake(index))
  expect(mergeMistakeItems(emptyMistakeCollection, many).items.map(({ createdMs }) => createdMs)).toEqual(
    Array.from({ length: 200 }, (_, index) => 204 - index),
  )
})

test('one damaged mistake does not lose the others', () => {
  const stored = writeMistakeItem(mistake(1))
  // Takes away the four learning fields, as if the item had been stored without them. Reading
  // fills in zeros and makes it due at its creation time, which is how `newMistakeItem` starts.
  const { wrongCount, stage, dueUtcMs, lastUtcMs, ...older } = stored
  const book = readMistakeCollection({ items: [{ ...stored, actual: [] }, 5, older], mastered: 'many' })
  expect(book).toEqual({ items: [mistake(1)], mastered: 0 })
})

const pin = (key: string): PinnedMistake => ({
  key,
  size: 9,
  number: 3,
  color: 'black',
  stones: [{ ...point(4, 7), color: 'white' }],
  actual: point(0, 0),
  best: undefined,
  isOnlyMove: true,
  note: ' look\nleft ',
  createdMs: 1,
})

test('three mistakes can be pinned; a fourth takes the place of one of them', () => {
  const three = ['a', 'b', 'c'].reduce<readonly PinnedMistake[]>((pins, key) => addTrainingPin(pins, pin(key)), [])
  expect(three[0]!.note).toBe('look left')
  // `toBe` asks for the very same array: without a pin to replace, nothing is copied. With one,
  // the new pin goes to the end, not into the gap.
  expect(addTrainingPin(three, pin('d'))).toBe(three)
  expect(addTrainingPin(three, pin('d'), 'b').map(({ key }) => key)).toEqual(['a', 'c', 'd'])
  expect([...normalisePinNote('字'.repeat(45))]).toHaveLength(40)
  const { items } = writePins(three) as { items: readonly object[] }
  // The red pin fails to read and the one without a key is filtered out. Both go before the list
  // is cut to three, so they cost no good pin its place.
  expect(readPins({ items: [{ ...items[0], color: 'red' }, ...items, { ...items[1], key: '' }] })).toEqual(three)
})

test('two windows of the app lose nothing of each other', async () => {
  const disk = memoryFiles()
  const windows = [new TrainingStore('anna', disk), new TrainingStore('anna', disk)]
  // All four changes start before any is awaited. Each builds on what is stored, so if two changes
  // to one file overlapped, the later write would wipe out the earlier.
  await Promise.all(
    windows.flatMap((store, index) => [
      store.changeMistakes((book) => mergeMistakeItems(book, [mistake(index)])),
      store.changePins((pins) => addTrainingPin(pins, pin(`${index}`))),
    ]),
  )
  for (const store of windows) {
    expect((await store.readMistakeBookFile()).items).toHaveLength(2)
    expect(await store.readPins()).toHaveLength(2)
  }
})

test('what guests once left in one folder goes to the last of them alone, beside what is theirs already', async () => {
  const disk = memoryFiles()
  const [shared, anna, bert] = ['guest', 'anna', 'bert'].map((id) => new TrainingStore(id, disk)) as [
    TrainingStore,
    TrainingStore,
    TrainingStore,
  ]
  const game = { config: usualTraining, human: 'black' as const, moves: [], practice: false, copiedMoves: 0 }
  const savedAt = new Date(Date.now() - day)
  await shared.writeCurrentGame({ ...game, moves: [black(4, 4)], savedAt })
  await shared.changeMistakes((book) => mergeMistakeItems(book, [mistake(1), mistake(2)]))
  await anna.changeMistakes((book) => mergeMistakeItems(book, [mistake(2), mistake(3)]))
  // A callback that answers false leaves everything in the shared folder, so anna can still take
  // it. When bert then answers true, nothing is left for him.
  await bert.takeOver(shared, async () => false)
  await anna.takeOver(shared, async () => true)
  await bert.takeOver(shared, async () => true)
  expect((await anna.readSavedGameFile())?.savedAt).toEqual(savedAt)
  // Mistakes 1 and 2 join 2 and 3; the shared one has the same key and counts once, which makes
  // three.
  expect((await anna.readMistakeBookFile()).items).toHaveLength(3)
  expect([await bert.readSavedGameFile(), await bert.readMistakeBookFile()]).toEqual([
    undefined,
    emptyMistakeCollection,
  ])
})

test('what a guest has left there stays theirs, though another guest comes before it is named', async () => {
  const disk = memoryFiles()
  await new TrainingStore('guest', disk).noteWin()
  const installId = 'one-tablet'
  const guests = new GuestCredentialStore(
    memorySecureStore({ guest_credentials_v1: JSON.stringify({ installId, guestId: 'anna' }) }),
  )
  // The new guest is saved before the stores are first asked for, and bert's store is then opened
  // before anna's. Even so the win must go to anna, who was the stored guest before.
  await guests.saveGuestToken({ installId, guestToken: 'new', guestId: 'bert', expiresAt: new Date() })
  const { get } = new Container().set(filesProvider, disk).set(apiClientProvider, { guests } as ApiClient)
  const stores = get(trainingStoresProvider)
  expect([await stores.of('bert').hasWon(), await stores.of('anna').hasWon()]).toEqual([false, true])
})

test('what proves unusable is removed, what cannot be read just now stays', async () => {
  const disk = memoryFiles()
  const store = new TrainingStore('anna', disk)
  await store.changeMistakes((book) => mergeMistakeItems(book, [mistake(1)]))
  expect((await store.readMistakeBookFile()).items).toHaveLength(1)

  const [folder] = await disk.list('support/ai_training/accounts')
  const path = `support/ai_training/accounts/${folder}/mistakes.json`
  // A failing read must reject the change. Were it taken for an empty book, the change would write
  // that over the stored mistakes.
  const readText = vi.spyOn(disk, 'readText').mockRejectedValue(new Error('The disk is busy'))
  await expect(store.changeMistakes((book) => book)).rejects.toThrow('busy')
  readText.mockRestore()
  expect((await store.readMistakeBookFile()).items).toHaveLength(1)

  // Three kinds of damage: valid JSON that is no map, text that does not parse, and a sound book
  // that names another account. The last is built from the stored text before the loop first
  // overwrites the file.
  for (const damaged of ['[]', '{', (await disk.readText(path))!.replace('anna', 'bert')]) {
    await disk.write(path, damaged)
    expect(await store.readMistakeBookFile()).toEqual(emptyMistakeCollection)
    expect(await disk.size(path)).toBeUndefined()
  }
})
