import { expect, test } from 'vitest'
import { whereTheRoomIs } from '../rooms/across/ways.ts'
import { Operations } from './execute.ts'
import { loadSchema } from './schema.ts'

/** Modules of the app that hold operation texts: each leaves its texts with the client's list of documents. */
const modules = import.meta.glob('/src/**/*.{ts,tsx}')
const sources = import.meta.glob<string>('/src/**/*.{ts,tsx}', { query: '?raw', import: 'default', eager: true })

test('every operation text of the app fits the schema and the limits', async () => {
  const operations = new Operations(await loadSchema(whereTheRoomIs))
  const holders = Object.keys(modules).filter(
    (path) => /\bgql`/.test(sources[path] ?? '') && !/\.test\.tsx?$/.test(path),
  )
  await Promise.all(holders.map((path) => modules[path]!()))
  const clientList = modules['/src/core/net/document.ts']
  const { documents } = clientList ? ((await clientList()) as { documents: Iterable<unknown> }) : { documents: [] }

  // Tests that ran before in this process may have left texts of their own.
  const written = holders.map((path) => sources[path]).join('\n')
  const ofTheApp = [...documents].map(String).filter((text) => written.includes(/\w+\s+\w+/.exec(text)![0]))
  expect(ofTheApp.length).toBeGreaterThan(100)

  const faults = ofTheApp.flatMap((text) => {
    try {
      operations.document(text)
      return []
    } catch (error) {
      return `${error} in ${text.trim().slice(0, 60)}`
    }
  })
  expect(faults).toEqual([])
})
