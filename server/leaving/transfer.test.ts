import { expect, test, vi } from 'vitest'
import { endSessions } from '../players/sessions.ts'
import { testPlayer } from '../test-player.ts'
import { ask, device } from '../testing/server.ts'
import { testServer } from '../testing/test-server.ts'
import { closeAccount } from './deletion.ts'
import { resumeTransfers } from './move.ts'

vi.spyOn(console, 'log').mockImplementation(() => {})

const server = testServer()

const { email, password } = testPlayer
const login = 'mutation login($input: LoginInput!) { login(input: $input) { accessToken refreshToken } }'
const signIn = async (region = server.home) => (await ask(region, login, { input: { email, password } })).data
const settings = 'query userSettings { userSettings { version rulePreference } }'
const precheck = `query regionTransferPrecheck($targetRegion: ID!) {
  regionTransferPrecheck(targetRegion: $targetRegion) { allowed blockers { code availableAt } } }`
const request = `mutation requestRegionTransfer($input: RequestRegionTransferInput!) {
  requestRegionTransfer(input: $input) { transferId statusToken } }`
const status = `query regionTransferStatus($statusToken: String!) {
  regionTransferStatus(statusToken: $statusToken) { phase handoffCode targetRegion { id apiOrigin } } }`
const complete = `mutation completeRegionTransfer($input: CompleteRegionTransferInput!) {
  completeRegionTransfer(input: $input) { accessToken refreshToken user { displayName goRank } } }`

test('an account moves with what belongs to it, and its player is signed in on the other side', async () => {
  const [source, target] = server.regions as [typeof server.home, typeof server.home]
  const { accessToken: token, refreshToken } = await signIn()
  const change = `mutation updateUserSettings($input: UpdateUserSettingsInput!) {
    updateUserSettings(input: $input) { version } }`
  await ask(source, change, { input: { rulePreference: 'JAPANESE', expectedVersion: 0 } }, { token })
  const report = `mutation reportClientError($input: ReportClientErrorInput!) {
    reportClientError(input: $input) { accepted } }`
  const told = { kind: 'crash', typeName: 'Error', message: 'no', appVersion: '1', platform: 'web' }
  await ask(source, report, { input: { ...told, clientOccurredAt: '2026-01-02T03:04:05Z' } }, { token })

  expect((await ask(source, precheck, { targetRegion: source.id }, { token })).data.allowed).toBe(false)
  expect((await ask(source, precheck, { targetRegion: target.id }, { token })).data).toEqual({
    allowed: true,
    blockers: [],
  })
  const wrong = await ask(source, request, { input: { targetRegion: target.id, password: 'not this one' } }, { token })
  expect(wrong.code).toBe('CURRENT_PASSWORD_INVALID')

  const move = () => ask(source, request, { input: { targetRegion: target.id, password } }, { token })
  const { data: transfer } = await move()
  // The answer may be lost.
  expect((await move()).data).toEqual(transfer)
  const standing = async (region: typeof source, { statusToken }: { statusToken: string }) =>
    (await ask(region, status, { statusToken })).data
  await expect.poll(async () => (await standing(source, transfer)).phase).toBe('DONE')
  const done = await standing(source, transfer)
  expect(done.targetRegion).toEqual({ id: target.id, apiOrigin: `http://localhost:${target.port}` })
  expect((await ask(source, settings, {}, { token })).code).toBe('SESSION_REVOKED')
  expect((await move()).data).toEqual(transfer)
  expect((await ask(source, login, { input: { email, password } })).code).toBe('INVALID_CREDENTIALS')

  const input = { handoffCode: done.handoffCode }
  expect((await ask(source, complete, { input })).code).toBe('HANDOFF_INVALID')
  const phone = { device: device() }
  await ask(target, complete, { input }, phone)
  // The same device may have lost the answer.
  const { data: arrived } = await ask(target, complete, { input }, phone)
  expect(arrived.user).toEqual({ displayName: 'Sora', goRank: '12k' })
  expect((await ask(target, complete, { input })).code).toBe('HANDOFF_INVALID')
  const here = { token: arrived.accessToken }
  expect((await ask(target, settings, {}, here)).data).toEqual({ version: 1, rulePreference: 'JAPANESE' })
  const refresh =
    'mutation refreshSession($input: RefreshTokenInput!) { refreshSession(input: $input) { accessToken } }'
  expect((await ask(target, refresh, { input: { refreshToken } })).code).toBe('REFRESH_SESSION_INVALID')

  const lookup = `query lookupAccountRegion($email: String) {
    lookupAccountRegion(input: {kind: EMAIL, email: $email}) { id } }`
  expect((await ask(source, lookup, { email })).data.id).toBe(target.id)
  expect((await ask(source, lookup, { email: 'nobody@example.org' })).data.id).toBe(source.id)
  const register = 'mutation register($input: RegisterInput!) { register(input: $input) { accessToken } }'
  const again = await ask(source, register, { input: { email, password, displayName: 'Sora' } })
  expect(again.code).toBe('ACCOUNT_EXISTS_IN_ANOTHER_REGION')

  // Back only after a day; then the remains of the first stay are in nobody's way.
  const early = await ask(target, request, { input: { targetRegion: source.id, password } }, here)
  expect(early.code).toBe('REGION_TRANSFER_BLOCKED')
  expect(early.errors?.[0]?.extensions.blockers).toMatchObject([{ code: 'COOLDOWN' }])
  await target.database.query(`update players set arrived_at = now() - interval '25 hours'`)
  const { data: back } = await ask(target, request, { input: { targetRegion: source.id, password } }, here)
  await expect.poll(async () => (await standing(target, back)).phase).toBe('DONE')
  const home = await signIn()
  expect((await ask(source, settings, {}, { token: home.accessToken })).data.rulePreference).toBe('JAPANESE')
})

test('a move that a stopped server left open is finished by the next one', async () => {
  const [source, target] = server.regions as [typeof server.home, typeof server.home]
  const mover = 'mover-1'
  await source.database.query(
    `insert into players (id, kind, state, email) values ($1, 'FULL', 'TRANSFERRING', 'mover@example.org')`,
    [mover],
  )
  await source.database.query('insert into transfers (id, player_id, target) values ($1, $1, $2)', [mover, target.id])
  await resumeTransfers(source)
  const [player] = await target.database.query('select state, email from players where id = $1', [mover])
  expect(player).toEqual({ state: 'ACTIVE', email: 'mover@example.org' })
})

test('an account that moves cannot be deleted on the way, and the way in ends when all are signed out', async () => {
  const [source, target] = server.regions as [typeof server.home, typeof server.home]
  const id = 'mover-2'
  await source.database.query(`insert into players (id, kind, state) values ($1, 'FULL', 'TRANSFERRING')`, [id])
  await source.database.query('insert into transfers (id, player_id, target) values ($1, $1, $2)', [id, target.id])
  await expect(closeAccount(source, id)).rejects.toThrow("can't be deleted")
  await resumeTransfers(source)
  await expect(closeAccount(source, id)).rejects.toThrow("can't be deleted")

  const arrivals = () => target.database.query('select 1 from arrivals where player_id = $1', [id])
  expect(await arrivals()).toHaveLength(1)
  await endSessions(target, id)
  expect(await arrivals()).toEqual([])
})

test('a move that fails leaves the account where it was', async () => {
  const [source, target] = server.regions as [typeof server.home, typeof server.home]
  const silent = vi.spyOn(console, 'error').mockImplementation(() => {})
  const address = 'twice@example.org'
  for (const region of [source, target]) {
    await region.database.query(`insert into players (id, kind, state, email) values ($1, 'FULL', $2, $3)`, [
      `${region.id}-twice`,
      region === source ? 'TRANSFERRING' : 'ACTIVE',
      address,
    ])
  }
  const id = `${source.id}-twice`
  await source.database.query('insert into transfers (id, player_id, target) values ($1, $1, $2)', [id, target.id])
  await resumeTransfers(source)
  expect(await source.database.query('select state, email from players where id = $1', [id])).toEqual([
    { state: 'ACTIVE', email: address },
  ])
  silent.mockRestore()
})
