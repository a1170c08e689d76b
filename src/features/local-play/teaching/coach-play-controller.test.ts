import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { JsonMap } from '#core/json.ts'
import { testRemarkEngine } from '#features/coach/feature-speech/test-engine.ts'
import { testCoach, testLine } from '#features/coach/speech/test-coach.ts'
import { guestCoachGameService } from './coach-game-service.ts'
import { CoachPlayController } from './coach-play-controller.ts'
import { OvertakenRecord } from './teaching-journal.ts'
import { gameOf, readTeachingRecord, type TeachingRecord, writeTeachingRecord } from './teaching-record.ts'
import { hintMoveNumbers } from './teaching-report.ts'
import { movesOf, ScriptedEngine, testRecord } from './test-game.ts'

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'debug').mockImplementation(() => {})
})
afterEach(() => void vi.useRealTimers())

/** Long enough for a reply, and for the files. */
const settle = () => vi.advanceTimersByTimeAsync(700)

async function open(changes: Partial<TeachingRecord> = {}, prepare: (engine: ScriptedEngine) => void = () => {}) {
  const engine = new ScriptedEngine()
  prepare(engine)
  const remark = (key: string, event: string) => testLine({ event, targetType: 'MOVE', targetKey: key, text: key })
  const coach = testCoach('aiGame', {
    lines: [
      remark('self_atari', 'userMove'),
      remark('cut', 'aiMove'),
      remark('capture', 'userMove'),
      remark('endgame_start', 'userMove'),
    ],
  })
  await coach.speech.ready
  const saved: TeachingRecord[] = []
  const reports: JsonMap[] = []
  const hints: string[] = []
  const disk = { isFull: false, isAhead: false }
  const openAnew = vi.fn()
  const backend = { granted: true, isAway: false }
  const controller = new CoachPlayController(testRecord(changes), {
    engine: engine.table,
    speech: coach.speech,
    remarks: testRemarkEngine('aiGame').engine,
    lifecycle: coach.lifecycle,
    openAnew,
    journal: {
      async commitTeachingRecord(record) {
        if (disk.isAhead) throw new OvertakenRecord()
        if (disk.isFull) throw new Error('No space left')
        saved.push(record)
      },
    },
    service: {
      ...guestCoachGameService,
      async grantHint(_, hintId) {
        hints.push(hintId)
        if (backend.isAway) throw new Error('No route')
        const { hintQuota } = await guestCoachGameService.grantHint('', '', 0)
        return { granted: backend.granted, hintQuota: { ...hintQuota, mode: 'LIMITED' } }
      },
      async endCoachGame(variables) {
        if (backend.isAway) throw new Error('No route')
        reports.push(variables)
      },
    },
  })
  const stop = controller.start()
  await settle()
  const said = () => coach.speech.currentItem?.text
  const { lifecycle } = coach
  return { controller, engine, saved, reports, hints, disk, backend, said, stop, lifecycle, openAnew }
}

const stones = ({ game }: CoachPlayController) => game.moves.length

test('the coach answers a breath later, and each move is saved before the next', async () => {
  const { controller, engine, saved, said } = await open()
  expect(said()).toMatch(/^You're Black/)
  engine.plays('cc')
  void controller.playStone(4, 4)
  expect([stones(controller), controller.canPlayerMove]).toEqual([1, false])
  await vi.advanceTimersByTimeAsync(500)
  expect([stones(controller), saved.at(-1)!.moves.length]).toEqual([1, 1])
  await settle()
  expect([stones(controller), saved.at(-1)!.moves.length, controller.canPlayerMove]).toEqual([2, 2, true])
  await controller.playStone(4, 4)
  expect(stones(controller)).toBe(2)
})

test('white lets the coach begin; a stored game goes on where it stood', async () => {
  const white = await open({ playerColor: 'white' }, (engine) => engine.plays('ee'))
  expect([stones(white.controller), white.said()]).toEqual([1, expect.stringMatching(/^You're White/)])
  const stored = await open({ moves: movesOf('ee cc') })
  expect([stones(stored.controller), stored.said(), stored.controller.canPlayerMove]).toEqual([
    2,
    "Let's pick up from here.",
    true,
  ])
})

test('without an engine the game waits, and is asked for the same move again', async () => {
  const { controller, engine, said } = await open()
  engine.isThere = false
  await Promise.all([controller.playStone(4, 4), settle()])
  expect([controller.failure, controller.canPlayerMove, stones(controller)]).toEqual(['engine', false, 1])
  expect(said()).toMatch(/paused for now/)
  engine.isThere = true
  engine.plays('cc')
  await Promise.all([controller.startOrResume(), settle()])
  expect([controller.failure, stones(controller), controller.canPlayerMove]).toEqual([undefined, 2, true])
})

test('a game that allows it goes on without an engine, also when it is opened again', async () => {
  const { controller, saved } = await open({ playsWithoutEngine: true }, (engine) => {
    engine.isThere = false
  })
  await Promise.all([controller.playStone(4, 4), settle()])
  expect([controller.failure, stones(controller), controller.canPlayerMove]).toEqual([undefined, 2, true])
  expect(controller.standIn).toBe('offlineEngineUnavailableUsingASimple')
  const stored = readTeachingRecord(writeTeachingRecord(saved.at(-1)!), 'user:mei')
  expect(stored.playsWithoutEngine).toBe(true)
})

test('a full disk stops the game before the coach answers', async () => {
  const { controller, engine, disk } = await open()
  engine.plays('cc')
  disk.isFull = true
  await Promise.all([controller.playStone(4, 4), settle()])
  expect([controller.failure, stones(controller)]).toEqual(['storage', 1])
  disk.isFull = false
  await Promise.all([controller.startOrResume(), settle()])
  expect([controller.failure, stones(controller)]).toEqual([undefined, 2])
})

test('who comes back to a game that went on in another window finds it as it stands there', async () => {
  const { controller, disk, openAnew, lifecycle } = await open()
  lifecycle.become('paused')
  disk.isAhead = true
  lifecycle.become('resumed')
  await settle()
  expect(openAnew).toHaveBeenCalledOnce()
  expect([controller.failure, controller.canPlayerMove]).toEqual([undefined, false])
})

test('an answer that comes after a pause is dropped, and asked for again', async () => {
  const { controller, engine } = await open()
  engine.hold()
  engine.plays('cc', 'gg')
  void controller.playStone(4, 4)
  await settle()
  controller.pauseByPlayer()
  await settle()
  expect([stones(controller), controller.isPaused, controller.busy]).toEqual([1, true, false])
  await Promise.all([controller.startOrResume(), settle()])
  expect(controller.game.lastMove?.point).toEqual({ column: 6, row: 6 })
})

test('who leaves the app finds the game going on; a game that rested still rests', async () => {
  const { controller, engine, lifecycle } = await open()
  engine.hold()
  engine.plays('cc', 'gg')
  void controller.playStone(4, 4)
  await settle()
  lifecycle.become('paused')
  await settle()
  expect([stones(controller), controller.isPaused]).toEqual([1, true])
  lifecycle.become('resumed')
  await settle()
  expect([stones(controller), controller.canPlayerMove]).toEqual([2, true])
  controller.pauseByPlayer()
  lifecycle.become('paused')
  lifecycle.become('resumed')
  await settle()
  expect(controller.isPaused).toBe(true)
})

test('two moves are taken back, five times in a game', async () => {
  const { controller, engine, saved } = await open({ undos: 3 })
  for (const reply of ['cc', 'cc', 'cc']) {
    engine.plays(reply)
    await Promise.all([controller.playStone(4, 4), settle()])
    if (!controller.canUndo) break
    await controller.undoLastMove()
    expect([stones(controller), saved.at(-1)!.moves]).toEqual([0, []])
  }
  expect([controller.record.undos, stones(controller), controller.canUndo]).toEqual([5, 2, false])
})

const ten = movesOf('ee cc gc cg gg ce ed ef fe de')

test.each([
  ['resign', 0, 'WIN', /^You won/],
  ['--', 0, 'LOSS', /^The game's over/],
  ['--', 1, 'WIN', /^The game's over/],
])(
  'when the coach answers a pass with %s on a board of %i, the server hears %s',
  async (reply, owner, resultCode, line) => {
    const { controller, engine, reports, said, saved } = await open({ moves: ten })
    engine.plays(reply)
    engine.owner = owner
    await Promise.all([controller.playPass(), settle()])
    expect(reports).toEqual([{ input: expect.objectContaining({ resultCode, sgf: expect.stringContaining(';B[]') }) }])
    expect([said(), controller.record.endDelivered]).toEqual([expect.stringMatching(line), true])
    const { isFinished, winner, deadStones } = gameOf(saved.at(-1)!)
    expect([isFinished, winner, deadStones.length]).toEqual([true, resultCode === 'WIN' ? 'black' : 'white', owner * 5])
  },
)

test('the player may be the one whose pass ends the game', async () => {
  const { controller, engine, reports } = await open({ moves: [...ten, { color: 'black' }], playerColor: 'white' })
  engine.owner = 1
  await Promise.all([controller.playPass(), settle()])
  expect(reports).toEqual([{ input: expect.objectContaining({ resultCode: 'LOSS' }) }])
  expect(controller.game.deadStones).toHaveLength(5)
})

test('a game given up early counts for nothing, and a report that was lost stays pending', async () => {
  const { controller, backend, saved } = await open({ moves: ten.slice(0, 4) })
  backend.isAway = true
  await Promise.all([controller.resign(), settle()])
  expect(saved.at(-1)).toMatchObject({
    resignedBy: 'black',
    endDelivered: false,
    endVariables: { input: { resultCode: 'ABORTED', moveCount: 4 } },
  })
})

test('a hint is looked for, then shown; in one position it is asked for once', async () => {
  const { controller, engine, hints, backend, said } = await open({ moves: movesOf('ee cc') })
  engine.candidates = ['ee', 'gc', '--', 'gg', 'cg']
  backend.isAway = true
  await Promise.all([controller.prepareHint(), settle()])
  expect([controller.hint.stage, said()]).toEqual(['none', expect.stringMatching(/^No suggestions/)])
  backend.isAway = false
  await Promise.all([controller.prepareHint(), settle()])
  expect([new Set(hints).size, controller.hint.stage, controller.hint.shown]).toEqual([1, 'ready', []])
  await controller.revealHint()
  const points = controller.hint.shown.map((line) => line.points[0])
  expect(points).toEqual([{ column: 6, row: 2 }, undefined, { column: 6, row: 6 }])
  expect([controller.record.hints, said()]).toEqual([1, expect.stringMatching(/also considers passing/)])
})

test.each([
  ['saves them', 'cb', [{ column: 1, row: 1 }]],
  ['lies elsewhere', 'gc', []],
])('before a hint is shown, the coach points at stones in atari if it %s: %s', async (_, candidate, pointed) => {
  const { controller, engine } = await open({ moves: movesOf('ee ba ff ab bb bc') })
  engine.candidates = [candidate]
  await Promise.all([controller.prepareHint(), settle()])
  expect([controller.hint.stage, controller.coach.pointedStones]).toEqual(['ready', pointed])
})

test('only the move that a hint has shown was made with its help, also after others were taken back', async () => {
  const { controller, engine, saved } = await open({ moves: movesOf('ee cc') })
  engine.candidates = ['gc']
  engine.plays('aa', 'ab', 'ac')
  const play = (column: number, row: number) => Promise.all([controller.playStone(column, row), settle()])
  const helped = () => [...hintMoveNumbers(saved.at(-1)!)]
  await Promise.all([controller.prepareHint(), settle()])
  await play(6, 2)
  expect(helped()).toEqual([])
  for (const [column, expected] of [
    [6, [3]],
    [7, []],
  ] as const) {
    await controller.undoLastMove()
    await Promise.all([controller.prepareHint(), settle()])
    await controller.revealHint()
    // Who looks at how the game would go on interrupts it.
    controller.pause()
    await Promise.all([controller.startOrResume(), settle()])
    await play(column, 2)
    expect(helped()).toEqual(expected)
  }
})

test('the coach says that they look for a hint only where it takes a while', async () => {
  const { controller, engine, said } = await open()
  engine.candidates = ['gc']
  engine.hold()
  void controller.prepareHint()
  await settle()
  expect(said()).toBeUndefined()
  await settle()
  expect(said()).toMatch(/^Let me take a look/)
  engine.table.interrupt()
  await settle()
  expect([controller.hint.stage, said()]).toEqual(['ready', expect.stringMatching(/^Take a moment/)])
})

test('who pauses before a hint was shown has had none, on the disk either', async () => {
  const { controller, engine, saved } = await open()
  engine.candidates = ['gc']
  await Promise.all([controller.prepareHint(), settle()])
  const revealing = controller.revealHint()
  controller.pause()
  await Promise.all([revealing, settle()])
  expect([controller.hint.stage, saved.at(-2)?.hints, saved.at(-1)?.hints]).toEqual(['none', 1, 0])
})

test('a search for a hint can be given up, and then the game goes on', async () => {
  const { controller, engine } = await open()
  engine.candidates = ['gc']
  engine.hold()
  void controller.prepareHint()
  await settle()
  expect([controller.hint.stage, controller.busy]).toEqual(['running', true])
  controller.hint.cancel()
  await settle()
  expect([controller.hint.stage, controller.failure, controller.canPlayerMove]).toEqual(['none', undefined, true])
})

test('the coach speaks of what a move has done, or points without a word', async () => {
  const { controller, engine, said } = await open({ moves: movesOf('ee ba ff ab gg bc cc hh') })
  engine.plays('ii')
  await Promise.all([controller.playStone(1, 1), settle()])
  expect([said(), controller.coach.pointedStones]).toEqual(['self_atari', [{ column: 1, row: 1 }]])
  expect(controller.record.pacer.spoken).toBe(1)

  const quiet = await open({ moves: movesOf('ee ba ff ab bb ic gg hh'), pacer: controller.record.pacer })
  quiet.engine.plays('bc')
  await Promise.all([quiet.controller.playStone(7, 1), settle()])
  expect([quiet.said(), quiet.controller.coach.pointedStones]).toEqual([undefined, [{ column: 1, row: 1 }]])
  expect(quiet.controller.record.remindedGroups).toEqual(['1,1'])
})

test.each([
  ['capture', 'ee aa ba gg', [1, 0], true],
  ['capture', 'ee aa ba gg', [5, -5, 5, -5], false],
  ['endgame_start', 'ee --', [1, -4], true],
  ['endgame_start', 'ee --', [1, -20], false],
])('%s is spoken of after %s when the lead goes %j: %s', async (key, moves, leads, isSaid) => {
  const { controller, engine, said } = await open({ moves: movesOf(moves) })
  engine.plays('gc')
  engine.leads = leads
  await Promise.all([controller.playStone(0, 1), settle()])
  expect(said() === key).toBe(isSaid)
})

test.each([
  ['may be lost', 0, 'cut'],
  ['are safe all the same', 1, undefined],
  ['are lost already', -1, undefined],
])('a cut is spoken of while the stones %s', async (_, owner, line) => {
  const { controller, engine, said } = await open({ moves: movesOf('ed dd ef df aa fd') })
  engine.owner = owner
  engine.plays('ee')
  await Promise.all([controller.playStone(8, 8), settle()])
  expect(said()).toBe(line)
})
