import { afterAll, beforeAll, beforeEach } from 'vitest'
import { pause } from '#core/alarm.ts'
import { businessDay } from '../business-day/business-day.ts'
import type { Settings } from '../settings.ts'
import { startTestServer, type TestServer } from './server.ts'

/** One server for all tests of a file. What the file itself sets up first finds it running. */
export function testServer(settings: Partial<Settings> = {}): Omit<TestServer, 'close'> {
  let server: TestServer | undefined
  beforeAll(async () => {
    server = await startTestServer(settings)
  })
  afterAll(() => server?.close())
  // What is counted by days would begin anew in the middle of a test.
  beforeEach(async () => {
    const left = businessDay().nextResetAt.getTime() - Date.now()
    if (left < 50_000) await pause(left + 1000)
  })
  return {
    get home() {
      return server!.home
    },
    get regions() {
      return server!.regions
    },
    restart: () => server!.restart(),
  }
}
