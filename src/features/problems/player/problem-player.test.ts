import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { type AnswerFeedback, type AnswerPath, serverJudge } from '#core/problems/judge.ts'
import { parseProblemContentEnvelope } from '#core/problems/move-graph.ts'
import { moveGraphToProblem } from '#core/problems/problem.ts'
import { testEnvelope } from '#core/problems/test-problem.ts'
import type { Remark } from '#features/coach/speech/remark.ts'
import { ProblemPlayer, type ProblemPlayerOptions } from './problem-player.ts'
import { PuzzleCoach } from './puzzle-coach.ts'

const testProblem = moveGraphToProblem(parseProblemContentEnvelope(testEnvelope()))

function open(options?: ProblemPlayerOptions, problem = testProblem) {
  const host = { solved: vi.fn(), mistake: vi.fn(), failed: vi.fn() }
  const sounds = { play: vi.fn() }
  const count = vi.fn()
  const told: Remark[] = []
  const coach = new PuzzleCoach({
    start: () => () => {},
    endOwnSpeech: () => {},
    submitSpeechRequest: (request) => told.push(request) > 0,
  })
  const player = new ProblemPlayer(problem, host, { sounds, coach, count }, options)
  const leave = player.start()
  /** A tap at a row and column, and the time that the answers take. */
  const play = async (row: number, column: number, milliseconds = 400) => {
    player.tap(column, row)
    await vi.advanceTimersByTimeAsync(milliseconds)
  }
  return { player, host, sounds, count, told, play, leave }
}

const right = [
  [2, 3],
  [3, 5],
] as const

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

describe('solving a problem', () => {
  it('answers the right moves and ends with the last one', async () => {
    const { player, host, sounds, count, told, play } = open()
    player.tap(3, 2)
    expect(player.toPlay).toBeNull()
    player.tap(4, 2)
    await vi.advanceTimersByTimeAsync(400)
    expect(player.stones).toContainEqual({ column: 4, row: 3, color: 'white' })
    expect(player.message).toBe('correctKeepGoing')

    await play(3, 5)
    expect(player.state).toBe('solved')
    expect(host.solved.mock.calls).toEqual([[right.map(([row, column]) => ({ row, column })), { usedHelp: false }]])
    expect(host.mistake).not.toHaveBeenCalled()
    expect(count.mock.calls).toMatchObject([[{ status: 'solved', moveCount: 2 }]])
    expect(sounds.play).toHaveBeenLastCalledWith('correct')
    expect(told.map(({ id }) => id)).toEqual(['problem:p1:0:puzzleStart:0:1', 'problem:p1:0:puzzleComplete:0:2'])
    expect(told.at(-1)?.event).toBe('solvedPerfect')
  })

  it('takes off what is caught, and leaves the answer as the player gave it', async () => {
    const stones = [
      { column: 2, row: 0, color: 'white' },
      { column: 1, row: 0, color: 'black' },
    ] as const
    const solutionTree = {
      preferred: false,
      children: [{ move: { column: 2, row: 1 }, color: 'black', preferred: true, result: 'solved', children: [] }],
    } as const
    const { player, host, play } = open({}, { ...testProblem, initialStones: stones, solutionTree })
    await play(1, 2, 0)
    expect([player.state, player.stones.length]).toEqual(['solved', 3])
    const key = player.effectKey
    await vi.advanceTimersByTimeAsync(500)
    expect(player.stones.length).toBeGreaterThan(3)
    expect(player.effectKey).toBe(key)
    await vi.advanceTimersByTimeAsync(1000)
    expect(player.stones.every(({ color }) => color === 'black')).toBe(true)
    expect(host.solved.mock.calls[0]![0]).toEqual([{ column: 2, row: 1 }])
  })

  it('shows a wrong move for a moment, then begins again', async () => {
    const { player, host, play } = open()
    await play(2, 3)
    await play(8, 8, 1400)
    expect(player.wrong).toEqual({ row: 8, column: 8 })
    expect(player.toPlay).toBeNull()
    await vi.advanceTimersByTimeAsync(100)
    expect(player.stones).toHaveLength(testProblem.initialStones.length)
    expect(player.toPlay).toBe('black')

    await play(8, 8, 1500)
    expect(host.mistake).toHaveBeenCalledTimes(2)
    expect(host.failed).toHaveBeenCalledTimes(1)
    player.reset()
    await play(8, 8, 1500)
    expect(host.failed).toHaveBeenCalledTimes(2)
  })

  it('counts a forbidden move and leaves the position alone', async () => {
    const { player, host, play } = open({ afterMistake: 'end' })
    await play(3, 3, 1400)
    expect([player.wrong, player.message]).toEqual([{ row: 3, column: 3 }, 'cannotPlayHere'])
    await vi.advanceTimersByTimeAsync(100)
    expect([player.wrong, player.message, player.toPlay]).toEqual([undefined, undefined, 'black'])
    expect(host.mistake).toHaveBeenCalledTimes(1)
    expect(host.failed).not.toHaveBeenCalled()
  })

  it('answers a move that loses, counts it once, and says what has come of it', async () => {
    const { player, host, told } = open({ afterMistake: 'end' }, { ...testProblem, problemType: 'kill' })
    player.tap(3, 4)
    expect([player.verdict, player.toPlay, host.failed.mock.calls.length]).toEqual([undefined, null, 1])
    await vi.advanceTimersByTimeAsync(400)
    expect(player.stones).toContainEqual({ column: 3, row: 2, color: 'white' })
    expect([player.state, player.wrong]).toEqual(['failed', { row: 4, column: 3 }])
    expect(player.verdict?.title).toBe('wrong')
    expect(player.message).toMatchObject({ en: 'Another move kills for certain.' })
    expect(host.mistake).toHaveBeenCalledTimes(1)
    expect(host.failed).toHaveBeenCalledTimes(1)
    expect(host.solved).not.toHaveBeenCalled()
    expect(told.filter(({ event }) => event === 'wrongMove')).toHaveLength(1)
  })

  it('drops an answer that comes after a new start', async () => {
    const { player, host, play } = open()
    player.tap(3, 2)
    player.reset()
    await vi.advanceTimersByTimeAsync(400)
    expect(player.stones).toHaveLength(testProblem.initialStones.length)
    for (const [row, column] of right) await play(row, column)
    expect(host.solved).toHaveBeenCalledTimes(1)
  })

  it('ends in silence when the player leaves', async () => {
    const { player, sounds, leave } = open()
    player.tap(3, 2)
    leave()
    sounds.play.mockClear()
    await vi.advanceTimersByTimeAsync(5000)
    expect(player.path).toHaveLength(1)
    expect(sounds.play).not.toHaveBeenCalled()
  })
})

describe('help', () => {
  it('marks the right point, never a losing one, and the solve is no longer perfect', async () => {
    const { player, told, play } = open()
    player.showHint()
    expect(player.hint).toMatchObject({ row: 2, column: 3 })
    for (const [row, column] of right) await play(row, column)
    expect(told.at(-1)).toMatchObject({ event: 'solvedWithMistakes', usedHelp: true })
  })

  it.each([
    ['does not count after a look at the solution', {}, 0],
    ['counts where the solution is free', { solutionFree: true }, 1],
  ])('%s', async (_, options, times) => {
    const { player, host, count, play } = open({ afterMistake: 'end', ...options })
    if (!player.canShowSolution) await play(8, 8)
    player.showSolution()
    expect(player.replay?.last).toBe(3)
    player.replay?.goTo(9)
    expect(player.stones).toContainEqual({ column: 5, row: 3, color: 'black' })
    player.leaveSolution()
    for (const [row, column] of right) await play(row, column)
    expect(player.state).toBe('solved')
    expect(host.solved).toHaveBeenCalledTimes(times)
    expect(count.mock.calls.filter(([{ status }]) => status !== 'failed')).toHaveLength(times)
    // Only another opening forgets the look.
    player.reset()
    for (const [row, column] of right) await play(row, column)
    expect(host.solved).toHaveBeenCalledTimes(2 * times)
  })

  it('tries moves from any step of the solution, and comes back to it', () => {
    const { player } = open({ afterMistake: 'end', solutionFree: true })
    player.showSolution()
    player.replay?.goTo(2)
    player.explore()
    player.tap(0, 0)
    player.tap(1, 0)
    expect(player.tryPlay?.moves.map(({ color }) => color)).toEqual(['black', 'white'])
    player.undoTryMove()
    expect(player.lastMove).toEqual({ column: 0, row: 0 })
    player.endTryPlay()
    expect(player.replay?.step).toBe(2)
    player.leaveSolution()
    expect(player.toPlay).toBe('black')
  })

  it('goes on from a wrong answer, and back to where it was given', async () => {
    const { player, host, play } = open({ afterMistake: 'explore' })
    await play(2, 3)
    await play(8, 8)
    expect([player.wrong, player.tryPlay?.moves.length, player.toPlay]).toEqual([{ row: 8, column: 8 }, 1, 'white'])
    expect(host.failed.mock.calls[0]![0]).toHaveLength(2)
    await play(0, 0)
    expect(player.wrong).toBeUndefined()
    player.endTryPlay()
    await play(3, 5)
    expect(host.solved).toHaveBeenCalledTimes(1)
    player.explore()
    expect(player.toPlay).toBe('white')
  })

  it('shows how a losing move is punished before anything else is tried', async () => {
    const { player, host, play } = open({ afterMistake: 'explore' })
    await play(4, 3)
    expect(player.tryPlay?.moves).toHaveLength(2)
    expect([host.mistake.mock.calls.length, host.failed.mock.calls.length]).toEqual([1, 1])
    player.resetTryPlay()
    expect(player.stones).toHaveLength(testProblem.initialStones.length)
  })
})

describe('a question that somebody else judges', () => {
  const reply = (column: number) => ({ color: 'white', point: { column, row: 8 } }) as const

  it('is sent whole with each move, and the opponent answers each once', async () => {
    const submit = vi
      .fn<(path: AnswerPath) => Promise<AnswerFeedback>>()
      .mockResolvedValueOnce({ correct: false, wrongReason: 'INCOMPLETE_PATH', autoReplies: [reply(0)] })
      .mockResolvedValueOnce({ correct: true, autoReplies: [reply(0), reply(1)] })
    const { player, host, play } = open({ judge: serverJudge(submit) })
    expect([player.canHint, player.canShowSolution]).toEqual([false, false])
    player.tap(3, 2)
    expect([player.state, player.toPlay]).toEqual(['judging', null])
    await vi.advanceTimersByTimeAsync(400)
    await play(5, 5)
    expect(submit.mock.calls.map(([path]) => path.length)).toEqual([1, 2])
    expect(player.stones).toHaveLength(testProblem.initialStones.length + 4)
    expect([player.state, host.solved.mock.calls.length]).toEqual(['solved', 1])
  })

  it('takes a move back that nobody has judged', async () => {
    const submit = vi.fn<() => Promise<AnswerFeedback>>().mockRejectedValueOnce(new Error('no connection'))
    const { player, host, play } = open({ judge: serverJudge(submit) })
    await play(2, 3)
    expect([player.toPlay, player.message, player.path.length]).toEqual(['black', 'couldNotSubmitTryAgain', 0])
    submit.mockResolvedValueOnce({ correct: false, autoReplies: [reply(0)] })
    await play(2, 3)
    expect([player.state, player.wrong, host.mistake.mock.calls.length]).toEqual(['mistaken', { row: 2, column: 3 }, 1])
  })
})
