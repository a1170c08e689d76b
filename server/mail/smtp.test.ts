import { once } from 'node:events'
import { type AddressInfo, createServer } from 'node:net'
import { afterAll, expect, test, vi } from 'vitest'
import { createAccount } from '../players/players.ts'
import { ask } from '../testing/server.ts'
import { testServer } from '../testing/test-server.ts'
import { smtpServer } from './smtp.ts'

/** A mail server that takes all it is told. */
const told: string[] = []
let greetingMs = 0
/** What it answers to the next recipients. */
const refusals: string[] = []
const mailServer = createServer((socket) => {
  let isMail = false
  setTimeout(() => socket.write('220 here\r\n'), greetingMs)
  socket.on('data', (data) => {
    const text = String(data)
    told.push(text)
    if (isMail && !text.endsWith('\r\n.\r\n')) return
    isMail = !isMail && text.startsWith('DATA')
    const refusal = text.startsWith('RCPT') && refusals.shift()
    socket.write(isMail ? '354 go on\r\n' : refusal || '250 fine\r\n')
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

test('a mail that was refused for the moment comes later', async () => {
  refusals.push('451 4.7.1 Try again later\r\n')
  await requestCode('cleo@example.org')
  await vi.waitFor(() => expect(told.join('')).toContain('To: cleo@example.org'), 15_000)
})

test('who asks for a mail while none go out is told so, whoever has an account', async () => {
  expect(await smtpServer('smtp://localhost:1?from=go%40kaloran.test').isThere()).toBe(false)
  const known = 'dora@example.org'
  await createAccount(server.home, { email: known, emailVerified: true })
  const { outbox } = server.home
  vi.spyOn(outbox!, 'canSend').mockResolvedValue(false)
  const reset = `mutation requestPasswordReset($input: PasswordResetRequestInput!) {
    requestPasswordReset(input: $input) { ok } }`
  for (const email of [known, 'nobody@example.org']) {
    expect((await ask(server.home, reset, { input: { email } })).code).toBe('REGISTRATION_EMAIL_UNAVAILABLE')
    expect((await requestCode(email)).code).toBe('REGISTRATION_EMAIL_UNAVAILABLE')
  }
  vi.restoreAllMocks()
})

test('the server ends once a mail on its way has arrived', async () => {
  greetingMs = 1500
  await requestCode('ben@example.org')
  await server.restart()
  expect(told.join('')).toContain('To: ben@example.org')
})
