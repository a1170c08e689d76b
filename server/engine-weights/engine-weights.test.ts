import { createHash } from 'node:crypto'
import { expect, test } from 'vitest'
import { ask } from '../testing/server.ts'
import { testServer } from '../testing/test-server.ts'

const server = testServer()

const query = 'query offlineWeights { offlineWeights { version grades { level elo visits file bytes sha256 url } } }'

test('each weights file arrives as described, in one piece or in two', async () => {
  const { data } = await ask(server.home, query)
  expect(data.grades.map(({ level }: { level: string }) => level)).toEqual(['BEGINNER', 'INTERMEDIATE', 'ADVANCED'])
  for (const { url, file, bytes, sha256 } of data.grades) {
    const whole = await fetch(url)
    const start = Buffer.from(await whole.arrayBuffer()).subarray(0, 1000)
    const rest = await fetch(url, { headers: { Range: 'bytes=1000-' } })
    expect([whole.status, rest.status]).toEqual([200, 206])
    const joined = Buffer.concat([start, Buffer.from(await rest.arrayBuffer())])
    expect(joined.length).toBe(bytes)
    expect(createHash('sha256').update(joined).digest('hex')).toBe(sha256)
    // Devices know files by their names: another content needs another one.
    expect(file).toContain(sha256.slice(0, 8))
  }
})

test.each(['weights.json', '../engine/weights.json', 'ELO1056.txt.gz'])('serves nothing else: %s', async (name) => {
  const { status } = await fetch(`http://localhost:${server.home.port}/engine-weights/000000000000/${name}`)
  expect(status).toBe(404)
})
