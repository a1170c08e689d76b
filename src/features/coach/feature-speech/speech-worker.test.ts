import { afterEach, expect, test, vi } from 'vitest'
import { Container } from '#core/container.ts'
import { type DeskOrder, speechDeskProvider } from './speech-worker.ts'

afterEach(() => void vi.unstubAllGlobals())

test('lines can be read again after the worker could not be loaded', async () => {
  let hasNetwork = false
  class TestWorker {
    onmessage = (_: unknown) => {}
    onerror = (_: unknown) => {}
    private readonly isLoaded = hasNetwork

    postMessage({ id }: DeskOrder) {
      queueMicrotask(() => {
        if (this.isLoaded) this.onmessage({ data: { id, result: 'head' } })
        else this.onerror({ message: 'No route' })
      })
    }
  }
  vi.stubGlobal('Worker', TestWorker)
  const desk = new Container().get(speechDeskProvider)
  await expect(desk.read('lines')).rejects.toThrow('No route')
  hasNetwork = true
  expect(await desk.read('lines')).toBe('head')
})
