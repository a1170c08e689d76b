import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { type AiHelpAnswer, parseAiHelpAnswer, parseAiHelpStatus } from './ai-help.ts'
import { AiSolve } from './ai-solve.ts'

const quota = { resourceCode: 'PROBLEM_AI_SOLVE', mode: 'LIMITED', limit: 5, used: 2, remaining: 3 }
const pv = [
  { color: 'black', row: 1, col: 1, pass: false },
  { color: 'white', row: null, col: null, pass: true },
  { color: 'black', row: 1, col: 1, pass: false },
  { color: 'white', row: 2, col: 1, pass: false },
]
const candidates = [
  { order: 1, row: 1, col: 1, visitShare: 0.6, pv },
  { order: 2, row: 2, col: 2, pv: [] },
]

function open({ remaining = 3, unlockedToday = false, supported = true } = {}) {
  const status = parseAiHelpStatus({ supported, unlockedToday, analysesLeft: 40, quota: { ...quota, remaining } })
  const answer = (outcome = 'ANALYZED'): AiHelpAnswer =>
    parseAiHelpAnswer({ outcome, unlockedToday: true, analysesLeft: 39, quota, candidates })
  const help = { status: vi.fn(async () => status), analyze: vi.fn(async (..._: unknown[]) => answer()) }
  const tell = vi.fn()
  return { ai: new AiSolve(help, tell), help, tell, answer }
}

const start = [{ row: 5, column: 5 }]
const later = [...start, { row: 6, column: 5 }]

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

describe('the engine beside a problem', () => {
  it('shows its moves, and the line of the chosen one', async () => {
    const { ai, help } = open()
    expect(await ai.open(start)).toBe(true)
    expect(help.analyze).toHaveBeenCalledWith(start, true)
    expect(ai.marksFor(start).map(({ type, label }) => label ?? type)).toEqual(['1', 'ring', '2'])
    ai.toggle(0)
    expect(ai.marksFor(start)).toMatchObject([
      { row: 1, column: 1, label: '1' },
      { row: 2, column: 1, label: '2' },
    ])
    ai.toggle(0)
    expect(ai.selected).toBeUndefined()
    expect(ai.usesLeft).toBeUndefined()
  })

  it('follows the board, and asks once about moves in quick succession', async () => {
    const { ai, help } = open()
    await ai.open(start)
    ai.follow([...start, { row: 0, column: 0 }])
    ai.follow(later)
    expect(ai.candidatesFor(later)).toEqual([])
    await vi.advanceTimersByTimeAsync(300)
    expect(help.analyze.mock.calls.slice(1)).toEqual([[later, false]])
    expect(ai.candidatesFor(later)).toHaveLength(2)
  })

  it('drops what comes after it was closed', async () => {
    const { ai } = open()
    await ai.open(start)
    ai.follow(later)
    await vi.advanceTimersByTimeAsync(299)
    ai.close()
    await vi.advanceTimersByTimeAsync(1000)
    expect([ai.isOpen, ai.isAnalyzing, ai.marksFor(start)]).toEqual([false, false, []])
  })

  it('is asked once, however often the button is tapped', async () => {
    const { ai, help, tell } = open()
    void ai.loadStatus()
    expect(await Promise.all([ai.open(start), ai.open(start)])).toEqual([false, true])
    expect(help.analyze).toHaveBeenCalledTimes(1)
    expect([ai.isOpen, tell.mock.calls]).toEqual([true, []])
  })

  it.each<[string, (ai: AiSolve) => void]>([
    ['closed it', (ai) => ai.close()],
    ['played on', (ai) => ai.follow(later)],
  ])('keeps silent when the player %s while it thought', async (_, goOn) => {
    const { ai, help } = open()
    await ai.loadStatus()
    const opened = ai.open(start)
    expect(help.analyze).toHaveBeenCalled()
    goOn(ai)
    expect(await opened).toBe(false)
    expect([ai.isOpen, ai.isAnalyzing]).toEqual([false, false])
  })

  it.each<[string, (ai: AiSolve) => void]>([
    ['has left', (ai) => ai.close()],
    ['has played on', (ai) => ai.follow(later)],
  ])('costs nothing when the player %s before it was asked', async (_, goOn) => {
    const { ai, help } = open()
    const opened = ai.open(start)
    goOn(ai)
    expect(await opened).toBe(false)
    expect(help.analyze).not.toHaveBeenCalled()
  })

  it.each([
    ['nothing is left of the day', { remaining: 0 }, 0],
    ['the problem is too wide for it', { supported: false }, 0],
  ])('is not asked when %s', async (_, state, times) => {
    const { ai, help, tell } = open(state)
    expect(await ai.open(start)).toBe(false)
    expect(tell).toHaveBeenCalledTimes(1)
    expect(help.analyze).toHaveBeenCalledTimes(times)
  })

  it('is asked again the next day, also beside a problem that stayed open', async () => {
    const { ai, help } = open({ remaining: 0 })
    await ai.open(start)
    help.status.mockResolvedValue(await open().help.status())
    expect(await ai.open(start)).toBe(true)
  })

  it('stays open at the limit of a problem that was counted, and says when it is busy', async () => {
    const { ai, help, answer, tell } = open({ unlockedToday: true })
    help.analyze.mockResolvedValueOnce(answer('POSITION_LIMIT'))
    expect(await ai.open(start)).toBe(true)
    expect(ai.candidatesFor(start)).toEqual([])
    const other = open()
    other.help.analyze.mockRejectedValueOnce(new Error('no connection'))
    expect(await other.ai.open(start)).toBe(false)
    expect(other.tell).toHaveBeenCalledWith('theAiIsBusyTryAgain')
    expect(tell).not.toHaveBeenCalled()
  })
})
