import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { JsonMap } from '#core/json.ts'
import type { RoomEvent } from '../session/room-event.ts'
import { boardText, moveJson, sessionJson, stateJson, testSession } from '../session/test-session.ts'
import { roomTexts } from '../texts.ts'
import { played, playedJson, refused, testRoom } from './test-room.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const soon = () => vi.advanceTimersByTimeAsync(0)

/** An answer that the test gives when it likes. */
function held<T>() {
  let resolve = (_: T) => {}
  const promise = new Promise<T>((answer) => {
    resolve = answer
  })
  return { promise, resolve }
}

async function enter(changes = {}) {
  const test = testRoom(testSession(changes))
  const leave = test.room.start()
  await soon()
  return { ...test, leave }
}

const moves = ({ room }: Pick<ReturnType<typeof testRoom>, 'room'>) => room.session?.moves.length

describe('a move', () => {
  const c3 = { column: 2, row: 6 }

  it('shows at once and stays when the server has taken it', async () => {
    const test = await enter()
    vi.advanceTimersByTime(1500)
    const answer = held<RoomEvent>()
    test.server.playMove.mockReturnValue(answer.promise)
    void test.room.playAtPoint(c3)
    expect(test.room.session?.stones).toEqual([{ ...c3, color: 'black' }])
    expect(test.room.canPlaceNow).toBe(false)
    expect(test.server.playMove).toHaveBeenCalledWith(
      c3,
      9,
      expect.objectContaining({ expectedMoveNo: 0, expectedTurnSequence: 1, clientThinkMs: 1500 }),
      expect.any(AbortSignal),
    )
    answer.resolve(played(1, 'C3'))
    await soon()
    expect(test.room.session).toMatchObject({ gameVersion: 2, toPlay: 'white' })
    // The room tells everybody of the move, also who played it.
    test.tell({ sequence: 2, type: 'MOVE_PLAYED', ...playedJson(1, 'C3') })
    test.tell({ sequence: 3, type: 'MOVE_PLAYED', ...playedJson(2, 'D4') })
    expect([moves(test), test.room.canPlaceNow]).toEqual([2, true])
  })

  it('is done when the room tells of it before the answer comes', async () => {
    const test = await enter()
    test.server.playMove.mockReturnValue(new Promise(() => {}))
    void test.room.playAtPoint(c3)
    const [, , { clientCommandId }] = test.server.playMove.mock.calls[0] as never as [0, 0, { clientCommandId: string }]
    test.tell({ sequence: 2, type: 'MOVE_PLAYED', clientCommandId, ...playedJson(1, 'C3') })
    await soon()
    expect([moves(test), test.room.commands.isRunning, test.room.failure]).toEqual([1, false, undefined])
  })

  it('goes out again under its own name until an answer comes', async () => {
    const test = await enter()
    test.server.playMove.mockRejectedValueOnce(new Error('lost')).mockRejectedValueOnce(refused('STORAGE_CAS_CONFLICT'))
    void test.room.playAtPoint(c3)
    await vi.advanceTimersByTimeAsync(150)
    expect(test.server.playMove).toHaveBeenCalledTimes(2)
    await vi.advanceTimersByTimeAsync(350)
    const ids = test.server.playMove.mock.calls.map(
      (call: unknown[]) => (call[2] as { clientCommandId: string }).clientCommandId,
    )
    expect([ids.length, new Set(ids).size, moves(test)]).toEqual([3, 1, 1])
  })

  it('goes out again on a new line when the old one swallowed the answer', async () => {
    const test = await enter()
    test.server.playMove.mockReturnValueOnce(new Promise(() => {}))
    void test.room.playAtPoint(c3)
    test.become('disconnected')
    test.become('open')
    await soon()
    expect([test.server.playMove.mock.calls.length, moves(test)]).toEqual([2, 1])
  })

  it.each([
    ['KO_PROHIBITED', 'thatMoveViolatesTheKoRule', true],
    ['NOT_YOUR_TURN', 'itIsNotYourTurnYet', true],
    ['SESSION_REPLACED', 'thisGameWasTakenOverOn', false],
    ['SOMETHING_NEW', 'moveFailed', true],
    // The result says it.
    ['GAME_FINISHED', undefined, true],
  ])('refused with %s leaves no stone behind', async (code, text, canAct) => {
    const test = await enter()
    test.server.playMove.mockRejectedValue(refused(code))
    await test.room.playAtPoint(c3)
    expect([moves(test), test.room.failure, test.room.canPlaceNow]).toEqual([0, text, canAct])
  })

  it('stays on the board through a gap, while the own clock runs, and goes out once there is a line', async () => {
    const test = await enter()
    test.server.playMove.mockRejectedValue(new Error('lost'))
    void test.room.playAtPoint(c3)
    expect([test.room.session?.clock?.running, test.room.unsentStone]).toEqual(['white', undefined])
    await vi.advanceTimersByTimeAsync(60_000)
    expect([moves(test), test.room.isMyTurn, test.room.session?.clock?.running]).toEqual([1, false, 'black'])
    expect([test.room.unsentStone, test.room.failure]).toEqual([c3, undefined])
    test.server.playMove.mockResolvedValue(played(1, 'C3'))
    test.become('disconnected')
    test.become('open')
    await soon()
    expect([moves(test), test.room.unsentStone, test.room.commands.isRunning]).toEqual([1, undefined, false])
  })

  it('that has not arrived can be taken back, and is not sent again', async () => {
    const test = await enter()
    test.server.playMove.mockRejectedValue(new Error('lost'))
    void test.room.playAtPoint(c3)
    await vi.advanceTimersByTimeAsync(10_000)
    test.room.takeBackUnsent()
    await soon()
    const attempts = test.server.playMove.mock.calls.length
    expect([moves(test), test.room.canPlaceNow, test.room.failure]).toEqual([0, true, undefined])
    await vi.advanceTimersByTimeAsync(10_000)
    expect(test.server.playMove).toHaveBeenCalledTimes(attempts)
  })

  it('that was taken back after it had arrived lies there again, and the player learns why', async () => {
    const test = await enter()
    test.server.playMove.mockRejectedValue(new Error('lost'))
    void test.room.playAtPoint(c3)
    await vi.advanceTimersByTimeAsync(3000)
    test.room.takeBackUnsent()
    await soon()
    test.server.playMove.mockRejectedValue(refused('NOT_YOUR_TURN'))
    await test.room.playAtPoint({ column: 4, row: 4 })
    expect(test.room.failure).toBeUndefined()
    test.tell({ sequence: 2, type: 'MOVE_PLAYED', ...playedJson(1, 'C3') })
    expect([test.room.lastStone, test.room.failure]).toEqual([c3, roomTexts.hadArrived])
    // Later refusals are heard again.
    test.tell({ sequence: 3, type: 'MOVE_PLAYED', ...playedJson(2, 'D4') })
    test.server.playMove.mockRejectedValue(refused('STALE_GAME_VERSION'))
    await test.room.playAtPoint({ column: 4, row: 4 })
    expect(test.room.failure).toBe('thePositionChangedPleaseChooseYour')
  })

  it('is dropped when the game has gone on without it', async () => {
    const test = await enter()
    test.server.playMove.mockRejectedValue(new Error('lost'))
    void test.room.playAtPoint(c3)
    await vi.advanceTimersByTimeAsync(5000)
    test.room.link.take(testSession({ gameVersion: 2, status: 'FINISHED', finishReason: 'CLOCK_TIMEOUT' }))
    await soon()
    expect([moves(test), test.room.isFinished, test.room.commands.isRunning]).toEqual([0, true, false])
  })

  it('may be answered by the opponent before the server has answered the player', async () => {
    const test = await enter()
    test.server.playMove.mockReturnValue(new Promise(() => {}))
    void test.room.playAtPoint(c3)
    test.room.link.take(testSession({ gameVersion: 3, turnSequence: 3, moves: [moveJson(1, 'C3'), moveJson(2, 'D4')] }))
    await soon()
    expect([test.room.isMyTurn, test.room.canPlaceNow]).toEqual([true, true])
  })

  it('may be a pass, which hands over the turn once it has arrived, and can be taken back like a stone', async () => {
    const test = await enter()
    test.server.passTurn.mockReturnValue(new Promise(() => {}))
    void test.room.pass()
    expect([test.room.session?.toPlay, test.room.canPlaceNow, moves(test)]).toEqual(['black', false, 0])
    await vi.advanceTimersByTimeAsync(3000)
    expect(test.room.isUnsent).toBe(true)
    test.room.takeBackUnsent()
    await soon()
    expect(test.room.canPlaceNow).toBe(true)
  })

  it('is not sent against the rules, out of turn or while looking back', async () => {
    const taken = await enter({ board: boardText(9, { '2,6': 'W' }) })
    taken.room.playAtPoint(c3)
    const waiting = await enter({ nextToPlay: 'WHITE' })
    waiting.room.playAtPoint(c3)
    const browsing = await enter({ moves: [moveJson(1, 'D4'), moveJson(2, 'E5')] })
    browsing.room.setReviewCursor(1)
    browsing.room.playAtPoint(c3)
    browsing.room.pass()
    for (const { server } of [taken, waiting, browsing]) expect(server.playMove).not.toHaveBeenCalled()
    browsing.room.setReviewCursor(2)
    expect(browsing.room.canPlaceNow).toBe(true)
  })
})

describe("the room's news", () => {
  it('count in their order, whatever order they come in', async () => {
    const test = await enter({ lastEventSequence: 4 })
    const event = (sequence: number, moveNo: number, vertex: string) =>
      test.tell({ sequence, type: 'MOVE_PLAYED', ...playedJson(moveNo, vertex) })
    event(6, 2, 'D4')
    expect(moves(test)).toBe(0)
    event(5, 1, 'C3')
    expect(moves(test)).toBe(2)
    event(5, 1, 'C3')
    expect(moves(test)).toBe(2)
    expect(test.server.subscribeRoomChannel).toHaveBeenCalledTimes(1)

    event(8, 4, 'F6')
    await vi.advanceTimersByTimeAsync(200)
    const [after] = test.server.subscribeRoomChannel.mock.lastCall!
    expect([test.server.subscribeRoomChannel.mock.calls.length, after()]).toEqual([2, 6])
  })

  it('never turn the room back', async () => {
    const test = await enter({ gameVersion: 12, presenceVersion: 4 })
    const shown = test.room.session
    test.room.link.take(testSession({ gameVersion: 12, presenceVersion: 3 }))
    test.room.link.take(testSession({ gameVersion: 11, presenceVersion: 9 }))
    expect(test.room.session).toBe(shown)
    test.room.link.take(testSession({ gameVersion: 12, presenceVersion: 5 }))
    expect(test.room.session?.presenceVersion).toBe(5)
  })

  it('of the end leave the new rating to be asked for', async () => {
    const test = await enter({ ratingEligible: true })
    const finished = { gameVersion: 3, status: 'FINISHED', ratingEligible: true }
    test.server.gameSession
      .mockResolvedValueOnce(testSession(finished))
      .mockResolvedValue(testSession({ ...finished, ratingSettlements: [{ userId: 'me', delta: 12 }] }))
    test.tell({
      sequence: 2,
      gameVersion: 3,
      type: 'GAME_ENDED',
      state: stateJson(0, { phase: 'FINISHED', winnerColor: 'BLACK' }),
    })
    await vi.advanceTimersByTimeAsync(20_000)
    expect(test.room.session?.ratingSettlements).toHaveLength(1)
    expect(test.server.gameSession).toHaveBeenCalledTimes(2)
  })
})

describe('the seat', () => {
  it('is taken once the line is there', async () => {
    const test = testRoom()
    test.server.resumeRoom.mockRejectedValueOnce(new Error('lost'))
    test.room.start()
    await soon()
    expect([test.room.session, test.room.link.isLive]).toEqual([undefined, false])
    test.become('open')
    await soon()
    expect([test.room.canPlaceNow, test.room.link.isLive]).toEqual([true, true])
  })

  it('is entered first by who comes in from outside', async () => {
    const test = testRoom()
    test.server.resumeRoom.mockRejectedValueOnce(refused('ROOM_FORBIDDEN'))
    test.room.start()
    await soon()
    expect(test.server.joinRoomSession).toHaveBeenCalledOnce()
    expect(test.room.canPlaceNow).toBe(true)
  })

  it('is kept by heartbeats until the player leaves', async () => {
    const test = await enter()
    await vi.advanceTimersByTimeAsync(30_000)
    expect(test.server.roomHeartbeat.mock.calls).toEqual([[7], [7], [7]])
    test.leave()
    await vi.advanceTimersByTimeAsync(60_000)
    expect(test.server.roomHeartbeat).toHaveBeenCalledTimes(3)
    expect(test.server.close).toHaveBeenCalled()
  })

  it('is left for good, though a move was still on its way', async () => {
    const test = await enter()
    test.server.playMove.mockReturnValue(new Promise(() => {}))
    void test.room.playAtPoint({ column: 2, row: 6 })
    test.leave()
    await soon()
    expect(test.server.subscribeRoomChannel).toHaveBeenCalledTimes(1)
  })

  it('waits for the player while the server cannot tell of it', async () => {
    const test = testRoom()
    test.server.resumeRoom.mockRejectedValue(refused('INTERNAL_ERROR'))
    test.room.start()
    await vi.advanceTimersByTimeAsync(10_000)
    expect(test.room.link.isShut).toBe(false)
    test.server.resumeRoom.mockResolvedValue({ status: 'resumed', connectionEpoch: 7, session: testSession() })
    await vi.advanceTimersByTimeAsync(1000)
    expect([test.room.canPlaceNow, test.room.link.trouble]).toEqual([true, undefined])
  })

  it('is cut off while the server hears heartbeats and cannot take them', async () => {
    const { room, server } = await enter()
    const isCut: boolean[] = []
    for (const code of ['INTERNAL_ERROR', undefined, 'RATE_LIMITED']) {
      if (code) server.roomHeartbeat.mockRejectedValueOnce(refused(code))
      await vi.advanceTimersByTimeAsync(10_000)
      isCut.push(room.link.isCut)
    }
    expect(isCut).toEqual([true, false, false])
  })

  it('stays with the other device until the player goes on here', async () => {
    const test = await enter()
    test.server.roomHeartbeat.mockResolvedValueOnce({ accepted: false, code: 'SESSION_REPLACED' })
    await vi.advanceTimersByTimeAsync(10_000)
    expect([test.room.canPlaceNow, test.room.link.trouble]).toEqual([false, 'thisGameWasTakenOverOn'])
    // Neither a line that comes back nor a look at this device takes it from the other one.
    test.become('disconnected')
    test.become('open')
    test.appStates.emit('resumed')
    await soon()
    expect(test.server.resumeRoom).toHaveBeenCalledTimes(1)
    test.room.link.returnHere()
    await soon()
    // The server gives the seat to who has just opened the game, and knows nothing of it.
    expect(test.server.resumeRoom).toHaveBeenLastCalledWith(
      expect.anything(),
      expect.objectContaining({ gameVersion: undefined }),
    )
    expect([test.room.canPlaceNow, test.room.link.trouble]).toEqual([true, undefined])
  })

  it('goes from one window of a device to the next with the player', async () => {
    const test = await enter()
    test.server.resumeRoom.mockResolvedValueOnce({
      status: 'sessionReplaced',
      connectionEpoch: 8,
      session: testSession(),
    })
    // So the server answers who has lost the seat to another window of the same device.
    test.server.roomHeartbeat.mockResolvedValue({ accepted: false, code: 'RESUME_REQUIRED' })
    await vi.advanceTimersByTimeAsync(10_000)
    expect(test.room.link.isReplaced).toBe(true)
    test.appStates.emit('resumed')
    await soon()
    expect([test.room.canPlaceNow, test.room.link.trouble]).toEqual([true, undefined])
  })

  it('is nothing to take back once the game is over', async () => {
    const test = await enter()
    test.server.roomHeartbeat.mockResolvedValueOnce({ accepted: false, code: 'SESSION_REPLACED' })
    await vi.advanceTimersByTimeAsync(10_000)
    test.room.link.take(testSession({ status: 'FINISHED', gameVersion: 2 }))
    expect(test.room.link.trouble).toBeUndefined()
  })

  it('stays with the other device where the game has opened by itself, until the player goes on here', async () => {
    const { room, server, tell } = testRoom(testSession(), undefined, true)
    server.resumeRoom.mockResolvedValueOnce({ status: 'sessionReplaced', connectionEpoch: 7, session: testSession() })
    room.start()
    await soon()
    expect(server.resumeRoom).toHaveBeenLastCalledWith(expect.anything(), { gameVersion: 0, sequence: 0 })
    expect([room.canPlaceNow, room.link.isReplaced]).toEqual([false, true])
    tell({ sequence: 2, type: 'MOVE_PLAYED', ...playedJson(1, 'C3') })
    expect(moves({ room })).toBe(1)
    room.link.returnHere()
    await soon()
    expect(server.resumeRoom.mock.lastCall).toMatchObject([expect.anything(), { gameVersion: undefined }])
    expect(room.link.canAct).toBe(true)
  })

  it('is taken from the other device by who says "Ready" here', async () => {
    const start = { phase: 'PREPARING', revision: 2, explicitReadyRequired: true }
    const session = testSession({ status: 'WAITING', start })
    const { room, server } = testRoom(session, undefined, true)
    server.resumeRoom.mockResolvedValueOnce({ status: 'sessionReplaced', connectionEpoch: 7, session })
    room.start()
    await soon()
    await room.setReady(true)
    expect(server.setGameReady).toHaveBeenCalledWith(true, 2, 'me')
    expect(room.link.canAct).toBe(true)
  })

  it('is looked after without news, the longer the rarer', async () => {
    const test = await enter()
    test.become('disconnected')
    await vi.advanceTimersByTimeAsync(2000 + 4000 + 8000)
    expect(test.server.gameSession).toHaveBeenCalledTimes(3)
    test.server.gameSession.mockResolvedValue(testSession({ gameVersion: 2 }))
    await vi.advanceTimersByTimeAsync(16_000 + 2000)
    expect(test.server.gameSession).toHaveBeenCalledTimes(5)
    test.become('open')
    expect(test.room.link.justReconnected).toBe(true)
    await vi.advanceTimersByTimeAsync(4000)
    expect(test.room.link.justReconnected).toBe(false)
    await vi.advanceTimersByTimeAsync(60_000)
    expect(test.server.gameSession).toHaveBeenCalledTimes(5)
  })

  it('hears of what a deaf connection keeps from it', async () => {
    const test = await enter()
    test.server.roomHeartbeat.mockResolvedValue({
      accepted: true,
      gameVersion: 9,
      presenceVersion: 1,
      lastEventSequence: 30,
    })
    test.server.gameSession.mockResolvedValue(testSession({ gameVersion: 9, lastEventSequence: 30 }))
    await vi.advanceTimersByTimeAsync(11_000)
    expect(test.room.session?.gameVersion).toBe(9)
    expect(test.server.socket.reconnectNow).toHaveBeenCalled()
  })
})

it('says once for each start that this device is ready', async () => {
  const starting = (phase: string, revision: number) => ({ status: 'WAITING', start: { phase, revision } })
  const test = await enter(starting('WAITING_FOR_PLAYERS', 1))
  test.server.reportGameReady.mockRejectedValueOnce(new Error('lost'))
  test.tell({ sequence: 2, presenceVersion: 2, presence: { startPhase: 'PREPARING', startRevision: 2, players: [] } })
  await vi.advanceTimersByTimeAsync(2000)
  await vi.advanceTimersByTimeAsync(6000)
  expect(test.server.reportGameReady.mock.calls.map(([revision]: unknown[]) => revision)).toEqual([1, 2, 2])
  expect([test.room.link.isInStartHandshake, test.room.canPlaceNow]).toEqual([true, false])
})

describe('at the end', () => {
  const scoring = {
    status: 'SCORING',
    board: boardText(9, { '0,0': 'B', '1,0': 'B', '5,5': 'W' }),
    score: { blackArea: 40, whiteArea: 41, result: 'W+1', deadStones: ['F4'], blackConfirmed: true },
  }

  it('groups are marked dead at once, and unmarked when that is refused', async () => {
    const test = await enter(scoring)
    test.server.toggleDeadStone.mockRejectedValue(refused('STALE_GAME_VERSION'))
    expect([test.room.hasConfirmedScore, test.room.deadStones.length]).toEqual([true, 1])
    const marking = test.room.toggleDeadStone(0, 0)
    expect(test.room.deadStones).toHaveLength(3)
    await marking
    expect([test.room.deadStones.length, test.room.failure]).toEqual([1, 'thePositionChangedPleaseChooseYour'])
    test.room.toggleDeadStone(8, 8)
    expect(test.server.toggleDeadStone).toHaveBeenCalledOnce()
  })

  it('who has agreed hears that the opponent changed a mark, which took that back', async () => {
    const test = await enter(scoring)
    let sequence = 1
    const marked = (deadStones: string[]) =>
      test.tell({
        sequence: ++sequence,
        gameVersion: sequence,
        state: stateJson(0, { phase: 'SCORING', score: { deadStones, proposedDeadStones: ['F4'] } }),
      })
    marked(['F4'])
    expect(test.room.haveMarksChanged).toBe(false)
    const read = test.room.session
    marked(['A9', 'B9', 'F4'])
    expect(test.room.haveMarksChanged).toBe(true)
    // A mark of one's own agrees to nothing else.
    test.server.toggleDeadStone.mockResolvedValue(test.room.session!)
    await test.room.toggleDeadStone(5, 5)
    expect(test.room.haveMarksChanged).toBe(true)
    marked(['F4'])
    expect(test.room.haveMarksChanged).toBe(false)
    marked(['A9', 'B9', 'F4'])
    // The server refuses what was read before the change.
    await test.room.confirmScore(read)
    expect(test.server.confirmScore).toHaveBeenCalledWith(expect.objectContaining({ expectedGameVersion: 2 }))
    expect(test.room.haveMarksChanged).toBe(false)
  })

  it('who opens the room only now hears of it, too, but not of stones that the server finds late', async () => {
    const score = { ...scoring.score, proposedDeadStones: [] }
    const test = await enter({ ...scoring, score })
    expect(test.room.haveMarksChanged).toBe(true)
    const state = stateJson(0, { phase: 'SCORING', score: { ...score, proposedDeadStones: ['F4'] } })
    test.tell({ sequence: 2, gameVersion: 2, state })
    expect(test.room.haveMarksChanged).toBe(false)
  })

  it('nobody marks stones under rules without agreement', async () => {
    const { room } = await enter({ ...scoring, rules: 'tromp-taylor' })
    expect(room.canMarkDeadStones).toBe(false)
  })
})

it('waits on a slow line for what it has asked for, and for the connection that is being opened', async () => {
  const test = await enter()
  test.become('connecting')
  test.server.roomHeartbeat.mockResolvedValue({ accepted: true, gameVersion: 2 })
  test.server.gameSession.mockReturnValue(new Promise(() => {}))
  await vi.advanceTimersByTimeAsync(9000)
  expect([test.server.gameSession.mock.calls.length, test.server.socket.reconnectNow.mock.calls.length]).toEqual([1, 0])
})

describe('a request between the players', () => {
  const pending = { id: 'r1', kind: 'UNDO', requesterUserId: 'you', responderUserId: 'me', status: 'PENDING' }

  it('is answered by whom it is for, and closed when it is done', async () => {
    const test = await enter()
    test.tell({ sequence: 2, negotiation: { canDraw: false, canUndo: false, pending } })
    const { negotiation } = test.room
    expect(negotiation.shownRequest).toMatchObject({ kind: 'undo', canRespond: true, requestedByMe: false })
    test.server.respondGameNegotiation.mockResolvedValue({ pending: { ...pending, status: 'ACCEPTED' } })
    await negotiation.respond(negotiation.shownRequest!, true)
    expect(test.server.respondGameNegotiation).toHaveBeenCalledWith({ requestId: 'r1', accept: true })
    expect(negotiation.shownRequest?.status).toBe('ACCEPTED')
    negotiation.closeResult()
    expect(negotiation.shownRequest).toBeUndefined()

    // Nor does it stand there again for who leaves the room and comes back.
    const { room, server } = testRoom(testSession(), test.closedRequests)
    server.gameNegotiationState.mockResolvedValue({ pending: { ...pending, status: 'ACCEPTED' } })
    const leave = room.start()
    await soon()
    expect(room.negotiation.state.pending).toBeDefined()
    expect(room.negotiation.shownRequest).toBeUndefined()
    leave()
  })

  it('shows soon, as a move does, where no live connection gets through', async () => {
    const test = await enter()
    test.become('disconnected')
    // By now the whole room is asked for rarely.
    await vi.advanceTimersByTimeAsync(9000)
    const news = { gameVersion: 2, presenceVersion: 1, lastEventSequence: 5 }
    test.server.roomHeartbeat.mockResolvedValue({ accepted: true, ...news })
    test.server.gameSession.mockResolvedValue(testSession(news))
    test.server.gameNegotiationState.mockResolvedValue({ pending })
    await vi.advanceTimersByTimeAsync(1000)
    const { session, negotiation } = test.room
    expect([session?.gameVersion, negotiation.shownRequest?.kind]).toEqual([2, 'undo'])
  })

  it('that is answered before the server has confirmed it does not wait any more', async () => {
    const test = await enter({ moves: [moveJson(1, 'C3')] })
    const confirmation = held<JsonMap>()
    test.server.requestGameNegotiation.mockReturnValue(confirmation.promise)
    const own = { ...pending, requesterUserId: 'me', responderUserId: 'you' }
    const asking = test.room.negotiation.request('draw')
    test.tell({ sequence: 2, negotiation: { pending: { ...own, status: 'DECLINED' } } })
    confirmation.resolve({ pending: own })
    await asking
    expect(test.room.negotiation.shownRequest?.status).toBe('DECLINED')
  })

  it('for the end by a count needs eleven moves and the counted position', async () => {
    const played = (count: number) => ({ moves: Array.from({ length: count }, (_, move) => moveJson(move + 1, null)) })
    for (const [count, sent] of [
      [10, 0],
      [11, 1],
    ] as const) {
      const test = await enter(played(count))
      test.server.adjudicateGame.mockResolvedValue({ result: 'B+3.5', score: { winner: 'black', margin: 3.5 } })
      const counted = await test.room.counting.requestScoreCount()
      await test.room.negotiation.proposeScore(counted!.result!, counted!.gameVersion - 1)
      await test.room.negotiation.proposeScore(counted!.result!, counted!.gameVersion)
      expect(test.server.requestGameNegotiation).toHaveBeenCalledTimes(sent)
    }
  })
})

describe('a count', () => {
  it('of a position that has changed is dropped', async () => {
    const test = await enter({ moves: [moveJson(1, 'C3')] })
    const answer = held<JsonMap>()
    test.server.adjudicateGame.mockReturnValue(answer.promise)
    const counting = test.room.counting.requestScoreCount()
    test.tell({ sequence: 2, ...playedJson(2, 'D4'), gameVersion: 5 })
    answer.resolve({ score: { winner: 'white', margin: 2 } })
    expect([await counting, test.room.counting.count]).toEqual([undefined, undefined])
  })

  it('during play shows whose points they are only where it has found dead stones', async () => {
    const test = await enter({ moves: [moveJson(1, 'C3')], board: boardText(9, { '2,6': 'B', '6,2': 'W' }) })
    const isFilledAfter = async (allDeadStones: JsonMap[]) => {
      test.server.adjudicateGame.mockResolvedValue({ deadStones: { allDeadStones } })
      await test.room.counting.requestScoreCount()
      return test.room.territory.length > 0
    }
    expect([await isFilledAfter([]), await isFilledAfter([{ col: 6, row: 2 }])]).toEqual([false, true])
  })

  it.each([
    [13, 49, false],
    [13, 50, true],
    [9, 35, true],
  ])('by the referee on %i lines after %i moves: %s', async (boardSize, count, may) => {
    const json = sessionJson({ boardSize, moves: Array.from({ length: count }, (_, move) => moveJson(move + 1, null)) })
    const test = await enter(json)
    expect(await test.room.counting.requestReferee()).toBe(may ? 'territoryOrGroupStatusIsStill' : undefined)
  })
})
