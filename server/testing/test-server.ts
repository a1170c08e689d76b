import { afterAll, beforeAll } from 'vitest'
import type { Settings } from '../settings.ts'
import { startTestServer, type TestServer } from './server.ts'

/** One server for all tests of a file. What the file itself sets up first finds it running. */
export function testServer(settings: Partial<Settings> = {}): Omit<TestServer, 'close'> {
  let server: TestServer | undefined
  beforeAll(async () => {
    server = await startTestServer(settings)
  })
  afterAll(() => server?.close())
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
