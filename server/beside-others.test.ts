import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { besideOthers } from './beside-others.ts'
import { lockFolder } from './database/folder-lock.ts'
import { readSettings } from './settings.ts'
import { startRelay } from './testing/postgres.ts'
import { startTestServer } from './testing/server.ts'

test.each([true, false])('a server in development (%s) gives way to others', async (development) => {
  const other = await startRelay(0)
  const dataFolder = mkdtempSync(path.join(tmpdir(), 'kaloran-'))
  const unlock = await lockFolder(dataFolder)
  onTestFinished(() => {
    other.close()
    unlock()
  })
  const settings = { ...readSettings({}), port: other.port, dataFolder, development }
  const { port, doors, dataFolder: folder } = await besideOthers(settings, {})
  for (const door of doors ?? []) door.close()
  expect([port !== other.port, folder !== dataFolder]).toEqual([development, development])
})

test('two that start at the same time choose different ports, and serve on them', async () => {
  const free = await startRelay(0)
  free.close()
  const settings = { ...readSettings({ REGIONS: 'sg-main' }), port: free.port }
  const both = await Promise.all([besideOthers(settings, {}), besideOthers(settings, {})])
  const ports = await Promise.all(
    both.map(async ({ doors }) => {
      const { close, home } = await startTestServer({ doors })
      onTestFinished(close)
      expect((await fetch(`http://localhost:${home.port}/healthz`)).ok).toBe(true)
      return home.port
    }),
  )
  expect(ports).toEqual(both.map(({ port }) => port))
  expect(new Set(ports).size).toBe(2)
})
