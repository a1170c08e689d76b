// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useQueueElapsed } from './queue-elapsed.ts'

const now = new Date('2026-03-10T12:00:00Z')

function Waiting(ticket: { ticketId: string; queuedAt: string }) {
  return useQueueElapsed(ticket)
}

beforeEach(() => void vi.useFakeTimers({ now }))
afterEach(() => void vi.useRealTimers())

it('counts from when the ticket was queued', () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const element = document.createElement('div')
  const root = createRoot(element)
  const shown = (ticketId: string, queuedAt: string) => {
    act(() => root.render(<Waiting ticketId={ticketId} queuedAt={queuedAt} />))
    return element.textContent
  }
  expect(shown('a', '2026-03-10T11:58:59Z')).toBe('01:01')
  act(() => void vi.advanceTimersByTime(2000))
  expect(element.textContent).toBe('01:03')
  expect(shown('a', '2026-03-10T10:00:00Z')).toBe('01:03')
  expect(shown('b', '2026-03-09T10:00:00Z')).toBe('1440:00')
  expect(shown('c', '2026-03-10T13:00:00Z')).toBe('00:00')
  expect(shown('d', '')).toBe('00:00')
  act(() => root.unmount())
})
