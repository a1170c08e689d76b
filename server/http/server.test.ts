import { once } from 'node:events'
import fs, { mkdirSync, mkdtempSync, truncateSync, utimesSync, writeFileSync } from 'node:fs'
import promises from 'node:fs/promises'
import { get, request } from 'node:http'
import { syncBuiltinESMExports } from 'node:module'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { brotliDecompressSync, gunzipSync } from 'node:zlib'
import { describe, expect, test, vi } from 'vitest'
import { startTestServer } from '../testing/server.ts'
import { testServer } from '../testing/test-server.ts'

const dist = mkdtempSync(path.join(tmpdir(), 'kaloran-'))
mkdirSync(path.join(dist, 'static'))
const script = 'export const stones = 361\n'.repeat(200)
writeFileSync(path.join(dist, 'index.html'), '<!doctype html><title>Kaloran</title>')
writeFileSync(path.join(dist, 'static', 'app-1a2b.js'), script)
writeFileSync(path.join(dist, 'stone.wav'), '0123456789')
mkdirSync(path.join(`${dist}-old`, 'static'), { recursive: true })
writeFileSync(path.join(`${dist}-old`, 'static', 'app-0f9e.js'), script)
writeFileSync(`${dist}.txt`, 'beside the app')

const server = testServer({
  appFolder: dist,
  trustProxy: true,
  androidCertificates: ['AB:CD'],
  appleTeam: 'ABCDE12345',
})

interface Response {
  readonly status: number
  readonly headers: Readonly<Record<string, string | string[] | undefined>>
  readonly body: Buffer
}

/** Sends the path as it stands; fetch would tidy it and unpack the answer. */
function send(target: string, headers: Record<string, string> = {}, method = 'GET', body?: string): Promise<Response> {
  return new Promise((resolve, reject) => {
    const options = { port: server.home.port, path: target, headers, method, agent: false }
    const outgoing = request(options, async (response) => {
      const chunks = await response.toArray()
      resolve({ status: response.statusCode ?? 0, headers: response.headers, body: Buffer.concat(chunks) })
    })
    outgoing.on('error', reject)
    outgoing.end(body)
  })
}

const json = { 'Content-Type': 'application/json' }
const post = (body: unknown) =>
  send('/graphql', json, 'POST', typeof body === 'string' ? body : JSON.stringify(body)).then(({ status, body }) => ({
    status,
    answer: JSON.parse(String(body)),
  }))

describe('operations', () => {
  test.each([
    ['no JSON', '{', 400],
    ['a list', [], 400],
    ['no text', { operationName: 'viewer' }, 400],
    ['variables of the wrong kind', { query: '{ businessDay { date } }', variables: [1] }, 400],
    ['a body of 300 KB', { query: '{ businessDay { date } }', variables: { pad: 'x'.repeat(300_000) } }, 413],
  ])('refuses %s as no request at all', async (_, body, status) => {
    expect((await post(body)).status).toBe(status)
  })

  test('takes nothing that a page of others can make its visitors send', async () => {
    const body = JSON.stringify({ query: '{ businessDay { date } }' })
    expect((await send('/graphql', { 'Content-Type': 'text/plain' }, 'POST', body)).status).toBe(415)
  })

  test('packs long answers for whoever can unpack them', async () => {
    const query = '{ problemCatalogByLevel(pool: GRADE) }'
    const ask = (headers = {}) => send('/graphql', { ...json, ...headers }, 'POST', JSON.stringify({ query }))
    const [plain, packed] = await Promise.all([ask(), ask({ 'Accept-Encoding': 'gzip, br' })])
    expect([plain.headers['content-encoding'], packed.headers['content-encoding']]).toEqual([undefined, 'gzip'])
    expect(gunzipSync(packed.body)).toEqual(plain.body)
    expect(packed.body.length).toBeLessThan(plain.body.length / 4)
  })

  test('tells even the sender of a huge body why, and takes the next request on the same connection', async () => {
    const address = `http://localhost:${server.home.port}`
    for (let n = 0; n < 4; n++) {
      const { status } = await fetch(`${address}/graphql`, { method: 'POST', body: 'x'.repeat(5_000_000) })
      expect([status, (await fetch(`${address}/healthz`)).status]).toEqual([413, 200])
    }
  })

  const nested = `${'{ type { ofType '.repeat(14)}{ name }${' }'.repeat(27)}`
  test.each([
    ['a field that is not there', '{ stones }'],
    ['a text that is too deep', `{ __schema { types { fields ${nested} } } }`],
    [
      'a text with too many fields',
      `{ businessDay { ${Array.from({ length: 700 }, (_, n) => `d${n}: date`).join(' ')} } }`,
    ],
    [
      'fragments that multiply',
      `{ businessDay { ...a ...a ...a ...a ...a ...a ...a ...a ...a ...a } }
       fragment a on BusinessDay { ...b ...b ...b ...b ...b ...b ...b ...b ...b ...b }
       fragment b on BusinessDay { ${Array.from({ length: 10 }, (_, n) => `d${n}: date`).join(' ')} }`,
    ],
    ['fragments that go in a circle', '{ businessDay { ...a } } fragment a on BusinessDay { date ...a }'],
    [
      'one field under many names',
      `{ legalDocuments(locale: "en") { documents { ${Array.from({ length: 30 }, (_, n) => `b${n}: body`).join(' ')} } } }`,
    ],
    ['questions about the schema', '{ __schema { types { name } } }'],
    ['a subscription', 'subscription { matchEvents { type } }'],
    ['a text that no database keeps', '{ lookupAccountRegion(input: { kind: EMAIL, email: "\\u0000" }) { id } }'],
    ['several operations at once', '{ a: businessDay { date } b: businessDay { date } }'],
    [
      'several operations in a fragment',
      '{ ...a } fragment a on Query { businessDay { date } registrationConfig { emailVerification } }',
    ],
    [
      'a variable that is missing',
      'query lookupAccountRegion($i: AccountLookupInput!) { lookupAccountRegion(input: $i) { id } }',
    ],
  ])('answers %s with an error and goes on', async (_, query) => {
    const { status, answer } = await post({ query })
    expect(status).toBe(200)
    expect(answer.errors[0].extensions).toEqual({ code: 'INVALID_REQUEST', httpStatus: 400 })
    expect((await post({ query: '{ businessDay { date } }' })).answer.data.businessDay.date).toMatch(
      /^\d{4}-\d\d-\d\d$/,
    )
  })

  test('error reports from one network end at a limit, whatever device they name', async () => {
    const query = `mutation ($input: ReportClientErrorInput!) { reportClientError(input: $input) { accepted } }`
    const report = { kind: 'crash', typeName: 'Error', message: 'no', appVersion: '1', platform: 'web' }
    const answers = await Promise.all(
      Array.from({ length: 201 }, (_, n) => {
        const input = { ...report, installId: `made-up-${n}`, clientOccurredAt: '2026-01-02T03:04:05Z' }
        return post({ query, variables: { input } })
      }),
    )
    expect(answers.filter(({ answer }) => answer.errors?.[0].extensions.code === 'RATE_LIMITED')).toHaveLength(1)
  })

  test.each([
    ['https://localhost', true],
    ['capacitor://localhost', true],
    ['http://localhost:5173', true],
    ['https://example.org', false],
    ['null', false],
  ])('a page of %s may call: %s', async (origin, allowed) => {
    const asked = { Origin: origin, 'Access-Control-Request-Headers': 'authorization,x-device-id' }
    const { status, headers } = await send('/graphql', asked, 'OPTIONS')
    expect(status).toBe(204)
    expect(headers['access-control-allow-origin']).toBe(allowed ? origin : undefined)
  })
})

test('a server that ends answers what it is being asked, and then lets go of the connection', async () => {
  const ending = await startTestServer()
  const { port } = ending.home
  const socket = connect(port)
  const question = JSON.stringify({ query: '{ businessDay { date } }' })
  const head = `POST /graphql HTTP/1.1\r\nHost: here\r\nContent-Type: application/json\r\nContent-Length: ${question.length}\r\n`
  socket.write(`${head}Expect: 100-continue\r\n\r\n`)
  await once(socket, 'readable')
  const begin = performance.now()
  const closed = ending.close()
  const knock = () =>
    fetch(`http://localhost:${port}/healthz`).then(
      () => 'open',
      () => 'closed',
    )
  await expect.poll(knock).toBe('closed')
  socket.write(`${question}${head}\r\n${question}${head}\r\n${question}`)
  const answers = Buffer.concat(await socket.toArray()).toString()
  expect(answers.match(/"date"/g)).toHaveLength(2)
  await closed
  expect(performance.now() - begin).toBeLessThan(5000)
})

test("the pages run no code and open no connection but their own, and in nobody else's frame", async () => {
  const { headers } = await send('/', { Host: 'kaloran.test:80', 'X-Forwarded-Proto': 'https' })
  const policy = String(headers['content-security-policy'])
  expect(policy).toContain("default-src 'self';")
  expect(policy).toContain("script-src 'self' 'wasm-unsafe-eval';")
  expect(policy).toContain("frame-ancestors 'none'")
  for (const { port } of server.regions) expect(policy).toContain(`wss://kaloran.test:${port}`)
  expect(headers['strict-transport-security']).toBeDefined()
})

test('mails of a development server are shown to its own network only, under its own name', async () => {
  const { status } = await send('/dev/mails.json', { 'X-Forwarded-For': '192.168.1.20' })
  const stranger = await send('/dev/mails.json', { 'X-Forwarded-For': '192.168.1.20, 203.0.113.9' })
  const renamed = await send('/dev/mails.json', { Host: 'rebound.example.org' })
  expect([status, stranger.status, renamed.status]).toEqual([200, 403, 403])
})

test('phones learn which apps open links to a game or an invitation', async () => {
  const read = async (name: string) => JSON.parse(String((await send(`/.well-known/${name}`)).body))
  const [{ target }] = await read('assetlinks.json')
  expect(target).toMatchObject({ package_name: 'net.kaloran.app', sha256_cert_fingerprints: ['AB:CD'] })
  const [apple] = (await read('apple-app-site-association')).applinks.details
  expect(apple).toEqual({
    appIDs: ['ABCDE12345.net.kaloran.app'],
    components: [{ '/': '/play/*' }, { '/': '/watch/*' }, { '/': '/i/*' }],
  })
})

describe('the built app', () => {
  test('every page of the app is index.html, asked for anew each time', async () => {
    for (const page of ['/', '/play/r1', '/g/game.', '/settings/rank?from=%2Fhome']) {
      const { status, headers, body } = await send(page)
      expect([status, headers['content-type'], String(body)]).toEqual([
        200,
        'text/html; charset=utf-8',
        '<!doctype html><title>Kaloran</title>',
      ])
      expect(headers['cache-control']).toBe('no-cache')
      expect((await send(page, { 'If-None-Match': String(headers.etag) })).status).toBe(304)
    }
  })

  test('scripts are packed and kept for good', async () => {
    const { headers, body } = await send('/static/app-1a2b.js', { 'Accept-Encoding': 'gzip, deflate, br' })
    expect(headers).toMatchObject({
      'content-encoding': 'br',
      'content-type': 'text/javascript; charset=utf-8',
      'cache-control': 'public, max-age=31536000, immutable',
    })
    expect(String(brotliDecompressSync(body))).toBe(script)
    expect(String((await send('/static/app-1a2b.js')).body)).toBe(script)
  })

  test('a file that a new build has only copied is not sent again', async () => {
    const picture = path.join(dist, 'icon.svg')
    writeFileSync(picture, '<svg/>')
    const { headers } = await send('/icon.svg')
    utimesSync(picture, 1, 1)
    expect((await send('/icon.svg', { 'If-None-Match': String(headers.etag) })).status).toBe(304)
  })

  test('who opened it before the last update still gets its files', async () => {
    expect(String((await send('/static/app-0f9e.js')).body)).toBe(script)
  })

  test('it is the one that this process was started with, while an update has built the next one', async () => {
    const [page, next] = ['<!doctype html><title>Kaloran</title>', '<!doctype html><title>Next</title>']
    const build = (now: string, before: string) => {
      writeFileSync(path.join(dist, 'index.html'), now)
      writeFileSync(path.join(`${dist}-old`, 'index.html'), before)
    }
    build(next, page)
    expect(String((await send('/home')).body)).toBe(page)
    expect(String((await send('/static/app-1a2b.js')).body)).toBe(script)
    // After one more build its own is gone.
    build(next, '<!doctype html><title>Between</title>')
    expect(String((await send('/home')).body)).toBe(next)
    build(page, page)
  })

  test('a page that could not be read on a busy day comes the next time', async () => {
    writeFileSync(path.join(dist, 'late.html'), '<title>Kaloran</title>')
    const read = vi.spyOn(promises, 'readFile').mockRejectedValueOnce(new Error('EMFILE: too many open files'))
    syncBuiltinESMExports()
    const silent = vi.spyOn(console, 'error').mockImplementation(() => {})
    const open = async () => (await send('/late.html', { 'Accept-Encoding': 'br' })).status
    expect([await open(), await open()]).toEqual([500, 200])
    read.mockRestore()
    silent.mockRestore()
    syncBuiltinESMExports()
  })

  test.each([
    ['bytes=2-4', 206, '234', 'bytes 2-4/10'],
    ['bytes=7-', 206, '789', 'bytes 7-9/10'],
    ['bytes=-2', 206, '89', 'bytes 8-9/10'],
    ['bytes=10-', 416, '', 'bytes */10'],
  ])('a sound is sent in parts: %s', async (range, status, text, sent) => {
    const { body, ...answer } = await send('/stone.wav', { Range: range })
    expect([answer.status, String(body), answer.headers['content-range']]).toEqual([status, text, sent])
  })

  test('a file is closed when its download breaks off', async () => {
    writeFileSync(path.join(dist, 'long.wav'), '')
    truncateSync(path.join(dist, 'long.wav'), 50_000_000)
    const opened = vi.spyOn(fs, 'createReadStream')
    syncBuiltinESMExports()
    const options = { port: server.home.port, path: '/long.wav', agent: false }
    await new Promise<void>((resolve) => {
      get(options, (response) => response.once('data', () => response.destroy()).once('close', resolve))
    })
    await expect.poll(() => opened.mock.results[0]?.value.closed).toBe(true)
    opened.mockRestore()
    syncBuiltinESMExports()
  })

  test('opens the app for who comes with a code, and lets the browser tell nobody of that address', async () => {
    const { status, headers } = await send('/api/auth/app-handoff?token=sg-main.abc&next=%2Fhome')
    expect([status, headers['referrer-policy']]).toEqual([200, 'no-referrer'])
  })

  test.each([
    '/static/gone.js',
    `/../${path.basename(dist)}.txt`,
    `/..%2f${path.basename(dist)}.txt`,
    '/%00.js',
    '/api/none',
  ])('finds nothing at %s', async (target) => {
    expect((await send(target)).status).toBe(404)
  })
})
