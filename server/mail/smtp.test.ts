import { once } from 'node:events'
import { type AddressInfo, createServer } from 'node:net'
import { afterAll, expect, test, vi } from 'vitest'
import { ask } from '../testing/server.ts'
import { testServer } from '../testing/test-server.ts'

/** A mail server that takes all it is told. */
const told: string[] = []
let greetingMs = 0
const mailServer = createServer((socket) => {
  let isMail = false
  setTimeout(() => socket.write('220 here\r\n'), greetingMs)
  socket.on('data', (data) => {
    const text = String(data)
    told.push(text)
    if (isMail && !text.endsWith('\r\n.\r\n')) return
    isMail = !isMail && text.startsWith('DATA')
    socket.write(isMail ? '354 go on\r\n' : '250 fine\r\n')
  })
}).listen(0)
afterAll(() => mailServer.close())
await once(mailServer, 'listening')
const { port } = mailServer.address() as AddressInfo
const server = testServer({ mailServer: `smtp://localhost:${port}?from=go%40kaloran.test` })

const requestCode = (email: string) =>
  ask(
    server.home,
    'mutation requestRegistrationCode($input: PasswordResetRequestInput!) { requestRegistrationCode(input: $input) { ok } }',
    { input: { email } },
  )

test('codes are mailed', async () => {
  expect((await requestCode('anna@example.org')).code).toBeUndefined()
  await vi.waitFor(() =>
    expect(told.join('')).toMatch(/From: go@kaloran\.test[\s\S]*To: anna@example\.org[\s\S]*\d{6}/),
  )
})

test('the server ends once a mail on its way has arrived', async () => {
  greetingMs = 1500
  await requestCode('ben@example.org')
  await server.restart()
  expect(told.join('')).toContain('To: ben@example.org')
})
