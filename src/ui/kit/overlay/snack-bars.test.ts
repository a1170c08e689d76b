import { expect, it, onTestFinished, vi } from 'vitest'
import { SnackBars } from './snack-bars.ts'

it('lets short messages pass over a question, which stands until it is taken away', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const bars = new SnackBars()
  const shown = () => bars.current?.what
  const question = (what: 'draw' | 'undo') => ({ what, run() {}, label: 'accept' as const })
  const [takeFirst, takeSecond] = [bars.ask(question('draw')), bars.ask(question('undo'))]
  vi.advanceTimersByTime(60_000)
  bars.show('sgfCopied')
  expect(shown()).toBe('sgfCopied')
  vi.advanceTimersByTime(4000)
  takeFirst()
  expect(shown()).toBe('undo')
  takeSecond()
  expect(shown()).toBeUndefined()
})
