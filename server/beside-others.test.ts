import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { besideOthers } from './beside-others.ts'
import { lockFolder } from './database/folder-lock.ts'
import { readSettings } from './settings.ts'
import { startRelay } from './testing/postgres.ts'

test.each([true, false])('a server in development (%s) gives way to others', async (development) => {
  const other = await startRelay(0)
  const dataFolder = mkdtempSync(path.join(tmpdir(), 'kaloran-'))
  const unlock = await lockFolder(dataFolder)
  onTestFinished(() => {
    other.close()
    unlock()
  })
  const settings = { ...readSettings({}), port: other.port, dataFolder, development }
  const { port, dataFolder: folder } = await besideOthers(settings, {})
  expect([port !== other.port, folder !== dataFolder]).toEqual([development, development])
})
