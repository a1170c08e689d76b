/*
 * Signs in with Google and Apple against a test server, using key pairs made here in place of the
 * providers' own. The server gets Google's key as the address of a key set and Apple's as PEM
 * text, so both kinds of source are tried. A test usually fetches a nonce with `begin`, puts it in
 * claims, has `identityToken` sign them and sends the result with `login`. All tests share one
 * server, so a test that needs a new account takes a subject and an address not used before.
 */
import { createHash, generateKeyPairSync, type KeyObject, sign } from 'node:crypto'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { ask, device, startTestServer, type TestServer } from '../../testing/server.ts'

vi.spyOn(console, 'log').mockImplementation(() => {})

const google = generateKeyPairSync('rsa', { modulusLength: 2048 })
const apple = generateKeyPairSync('ec', { namedCurve: 'P-256' })
/**
 * Answers every path with the same set. Its `kid` is the one that `identityToken` writes by
 * default, by which the key is found. Port 0 lets the system pick a free port, which the settings
 * below read back.
 */
const keySet = createServer((_, response) => {
  response.end(JSON.stringify({ keys: [{ ...google.publicKey.export({ format: 'jwk' }), kid: 'g1', alg: 'RS256' }] }))
}).listen(0)

let server: TestServer
beforeAll(async () => {
  server = await startTestServer({
    emailCodeFirst: true,
    providers: {
      GOOGLE: { audiences: ['kaloran'], keys: `http://localhost:${(keySet.address() as AddressInfo).port}` },
      APPLE: { audiences: ['net.kaloran.app'], keys: String(apple.publicKey.export({ type: 'spki', format: 'pem' })) },
    },
  })
})
afterAll(async () => {
  keySet.close()
  await server.close()
})

/**
 * Builds the token by hand, so that a test can put any `alg` in the header: the signature follows
 * the type of the key, not what the header says.
 */
function identityToken(
  claims: object,
  key: KeyObject = google.privateKey,
  header: object = { alg: 'RS256', kid: 'g1' },
) {
  const text = [header, claims].map((part) => Buffer.from(JSON.stringify(part)).toString('base64url')).join('.')
  const hash = key.asymmetricKeyType === 'ec' ? 'SHA256' : 'RSA-SHA256'
  // A token wants the two numbers of an ECDSA signature side by side, 64 bytes for P-256, where
  // Node.js would give DER. RSA keys ignore the option.
  return `${text}.${sign(hash, Buffer.from(text), { key, dsaEncoding: 'ieee-p1363' }).toString('base64url')}`
}

const soon = () => Math.floor(Date.now() / 1000) + 300
/**
 * `more` comes last, so a test can replace any claim.
 */
const ofGoogle = (nonce: string, more: object = {}) => ({
  iss: 'https://accounts.google.com',
  aud: 'kaloran',
  exp: soon(),
  sub: 'google-1',
  email: 'mina@example.org',
  email_verified: true,
  nonce,
  ...more,
})

/**
 * Provider and purpose are written into the text because GraphQL enum values stand there without
 * quotes.
 */
const begin = async (provider: string, purpose = 'LOGIN', token?: string) => {
  const text = `mutation beginProviderAuth { beginProviderAuth(provider: ${provider}, purpose: ${purpose}) { nonce } }`
  return (await ask(server.home, text, {}, { token })).data.nonce as string
}
const login = `mutation loginWithProvider($input: ProviderLoginInput!) {
  loginWithProvider(input: $input) { accessToken user { id email displayName emailVerified identities { provider } } } }`

test('Google signs in: first with a new account, then with the same one', async () => {
  const signIn = async () => {
    const nonce = await begin('GOOGLE')
    const input = { provider: 'GOOGLE', proof: identityToken(ofGoogle(nonce)), nonce, displayName: 'Mina' }
    return { input, ...(await ask(server.home, login, { input })) }
  }
  const first = await signIn()
  const identities = [{ provider: 'GOOGLE' }]
  expect(first.data.user).toMatchObject({
    email: 'mina@example.org',
    displayName: 'Mina',
    emailVerified: true,
    identities,
  })
  expect((await signIn()).data.user.id).toBe(first.data.user.id)
  // The token itself has not run out, but its nonce is spent, so a copied request opens nothing.
  expect((await ask(server.home, login, { input: first.input })).code).toBe('PROVIDER_NONCE_INVALID')

  const taken = await begin('GOOGLE')
  // Another subject with the address of the first account is refused, not let into that account.
  const proof = identityToken(ofGoogle(taken, { sub: 'google-2' }))
  const other = await ask(server.home, login, { input: { provider: 'GOOGLE', proof, nonce: taken } })
  expect(other.code).toBe('PROVIDER_EMAIL_IN_USE')
})

test('an address that the provider has not confirmed is not taken, so that its owner can still have it', async () => {
  const nonce = await begin('GOOGLE')
  const claims = { sub: 'google-3', email: 'stranger@example.org', email_verified: false }
  // The name begins with a right-to-left override, so `aniM` would be shown as `Mina`.
  const input = { provider: 'GOOGLE', proof: identityToken(ofGoogle(nonce, claims)), nonce, displayName: '\u202EaniM' }
  const { data } = await ask(server.home, login, { input })
  // Nor is a name that isn't seen as it is.
  expect(data.user).toMatchObject({ email: null, emailVerified: false, displayName: null })
})

test('two first sign-ins at the same moment make one account', async () => {
  const ids = await Promise.all(
    [1, 2, 3].map(async () => {
      // Each sign-in has a nonce of its own, so what they race for is the account of `google-4`
      // and not the nonce.
      const nonce = await begin('GOOGLE')
      const proof = identityToken(ofGoogle(nonce, { sub: 'google-4', email: 'haste@example.org' }))
      const { data } = await ask(server.home, login, { input: { provider: 'GOOGLE', proof, nonce } })
      return data.user.id
    }),
  )
  expect(new Set(ids).size).toBe(1)
})

test.each([
  ['another app', { aud: 'other' }],
  ['another issuer', { iss: 'https://example.org' }],
  ['an old token', { exp: 1 }],
  ['another nonce', { nonce: 'x' }],
])('refuses a token for %s', async (_, wrong) => {
  const nonce = await begin('GOOGLE')
  // Each case spoils one claim of a good token. The nonce beside it stays the real one, so `x`
  // fails as a wrong token and not as an unknown nonce.
  const input = { provider: 'GOOGLE', proof: identityToken(ofGoogle(nonce, wrong)), nonce }
  expect((await ask(server.home, login, { input })).code).toBe('PROVIDER_TOKEN_INVALID')
})

test('refuses a token that somebody else signed, or nobody', async () => {
  const stranger = generateKeyPairSync('rsa', { modulusLength: 2048 }).privateKey
  // The first token names the known `kid` but has a stranger's signature. The others name
  // algorithms that are not allowed; `constructor` is also a name that every plain object
  // inherits, so a careless lookup would find something. They are functions because the nonce is
  // known only inside the loop.
  for (const make of [
    (nonce: string) => identityToken(ofGoogle(nonce), stranger),
    (nonce: string) => identityToken(ofGoogle(nonce), google.privateKey, { alg: 'none' }),
    (nonce: string) => identityToken(ofGoogle(nonce), google.privateKey, { alg: 'constructor', kid: 'g1' }),
  ]) {
    const nonce = await begin('GOOGLE')
    const input = { provider: 'GOOGLE', proof: make(nonce), nonce }
    expect((await ask(server.home, login, { input })).code).toBe('PROVIDER_TOKEN_INVALID')
  }
})

test('Apple signs the digest of the nonce, and confirms who deletes an account', async () => {
  const proofFor = (nonce: string) => {
    const claims = { iss: 'https://appleid.apple.com', aud: 'net.kaloran.app', exp: soon(), sub: 'apple-1' }
    const digest = createHash('sha256').update(nonce).digest('hex')
    // No `kid` is needed, as Apple's setting here is a single key and not a set.
    return identityToken({ ...claims, nonce: digest }, apple.privateKey, { alg: 'ES256' })
  }
  const nonce = await begin('APPLE')
  const { data } = await ask(server.home, login, { input: { provider: 'APPLE', proof: proofFor(nonce), nonce } })
  const token = data.accessToken

  const preview = 'query accountDeletionPreview { accountDeletionPreview { allowed reauth retentionDays } }'
  const { data: offered } = await ask(server.home, preview, {}, { token })
  // The account was made by this sign-in and has no password, so Apple is the only way offered.
  expect(offered).toEqual({ allowed: true, reauth: ['APPLE'], retentionDays: 7 })
  const remove = `mutation requestAccountDeletion($input: RequestAccountDeletionInput!) {
    requestAccountDeletion(input: $input) { ok } }`
  expect((await ask(server.home, remove, { input: { password: 'x' } }, { token })).code).toBe('APPLE_REAUTH_REQUIRED')
  // A nonce for signing in confirms nothing.
  for (const [purpose, answer] of [
    ['LOGIN', { code: 'REAUTH_FAILED' }],
    ['REAUTH', { data: { ok: true } }],
  ] as const) {
    // Both rounds send the same access token, so only the purpose differs. `REAUTH` has to come
    // last, since it succeeds and the deletion is then requested.
    const fresh = await begin('APPLE', purpose, token)
    const input = { provider: 'APPLE', proof: proofFor(fresh), nonce: fresh }
    expect(await ask(server.home, remove, { input }, { token })).toMatchObject(answer)
  }
})

test('with a code first, only the owner of an address learns that it has an account', async () => {
  const sendCode = `mutation requestRegistrationCode($input: PasswordResetRequestInput!) {
    requestRegistrationCode(input: $input) { ok } }`
  const register = 'mutation register($input: RegisterInput!) { register(input: $input) { user { emailVerified } } }'
  // `find` takes the first match, and the test counts on that being the newest mail: the same
  // search gives the code at first and the notice later.
  const mailTo = (email: string) => server.home.outbox!.mails.find(({ to }) => to === email)!
  const input = { email: 'yuna@example.org', password: 'eight-or-more', displayName: 'Yuna' }
  expect((await ask(server.home, register, { input })).code).toBe('REGISTRATION_CODE_INVALID')

  // A code is good only for the device that asked for it, so the same one is sent with each call
  // that uses the code.
  const phone = { device: device() }
  await ask(server.home, sendCode, { input: { email: input.email, language: 'ko-KR' } }, phone)
  expect(mailTo(input.email).subject).toMatch(/^\d{6} Kaloran 인증 코드/)
  const verificationCode = /\d{6}/.exec(mailTo(input.email).subject)?.[0]
  const { data } = await ask(server.home, register, { input: { ...input, verificationCode } }, phone)
  expect(data.user.emailVerified).toBe(true)
  // The answer may be lost: the same device asks again, with the code that is spent.
  const again = await ask(server.home, register, { input: { ...input, verificationCode } }, phone)
  expect(again.data.user.emailVerified).toBe(true)
  // The repeat is answered only for the password that the account was made with. Otherwise a spent
  // code would still tell, or give, something to whoever holds it.
  const guess = { ...input, verificationCode, password: 'another-password' }
  expect((await ask(server.home, register, { input: guess }, phone)).code).toBe('REGISTRATION_CODE_INVALID')

  // Codes are kept for each asker, so a new device is not held up by the mail that the phone asked
  // for less than a minute ago.
  const stranger = { device: device() }
  const request = { input: { email: input.email, language: 'en' } }
  expect((await ask(server.home, sendCode, request, stranger)).data.ok).toBe(true)
  // The address is taken, yet the answers are `ok` and then the limit, as for a free one. Only the
  // mail tells the difference, and that reaches the owner alone.
  expect((await ask(server.home, sendCode, request, stranger)).code).toBe('REGISTRATION_CODE_RATE_LIMITED')
  expect(mailTo(input.email).subject).toBe('You already have a Kaloran account')
  // The same code as at the start, when the address had no account.
  expect((await ask(server.home, register, { input })).code).toBe('REGISTRATION_CODE_INVALID')
})
