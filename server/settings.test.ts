import { randomBytes } from 'node:crypto'
import { expect, test } from 'vitest'
import { readSettings } from './settings.ts'

const production = { NODE_ENV: 'production', DATABASE_URL: 'postgres://localhost/kaloran' }

test.each([undefined, 'x', 'x'.repeat(64), 'changeme'.repeat(8)])(
  'a server for the public does not start with the key %s',
  (TOKEN_KEY) => {
    expect(() => readSettings({ ...production, TOKEN_KEY })).toThrow('TOKEN_KEY')
    expect(readSettings({ TOKEN_KEY }).development).toBe(true)
  },
)

test.each(['base64', 'base64url', 'hex'] as const)('it takes 32 random bytes as %s', (form) => {
  const TOKEN_KEY = randomBytes(32).toString(form)
  expect(readSettings({ ...production, TOKEN_KEY }).tokenKey).toBe(TOKEN_KEY)
})

test.each([
  ['REGIONS', { TRUST_PROXY: '1' }],
  ['REGIONS', { TRUST_PROXY: '1', REGIONS: 'sg-main=https://play.example.org,us-west' }],
  ['REGIONS', { REGIONS: 'sg-main=play.example.org' }],
  ['VITE_WEB_ORIGIN', { VITE_WEB_ORIGIN: 'www.example.org' }],
  ['TRUST_PROXY', { TRUST_PROXY: 'true' }],
  ['DATABASE_URL', { DATABASE_URL: '' }],
  ['MAIL_SERVER', { MAIL_SERVER: 'smtp.example.org:587?from=go%40example.org' }],
  ['MAIL_SERVER', { MAIL_SERVER: 'smtps://go:secret@smtp.example.org' }],
  ['MAIL_SERVER', { MAIL_SERVER: 'smtps://go:sec/ret@smtp.example.org?from=go%40example.org' }],
])('it asks for a good %s when it has only %j', (name, env) => {
  const TOKEN_KEY = randomBytes(32).toString('hex')
  expect(() => readSettings({ ...production, TOKEN_KEY, ...env })).toThrow(name)
})
