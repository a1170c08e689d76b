/*
 * Checks the one-time code that carries a signed-in player from one client into a new session on
 * another. Each test gets a code through codeOf, or makes one up, then reads it with the look
 * query or spends it with enter. Order matters: looking leaves a code usable, while a completed
 * entry, or an attempt with a different path, ends it. A refused look answers null data, whereas a
 * refused entry answers the code HANDOFF_INVALID.
 */
import { expect, test } from 'vitest'
import { renewTokens, sessionsOf } from '../players/sessions.ts'
import { ask, device, newPlayer } from '../testing/server.ts'
import { testServer } from '../testing/test-server.ts'

const server = testServer()

const path = '/ja/download'
const begin = 'mutation beginAppHandoff($path: String!) { beginAppHandoff(path: $path) { token } }'
const look = 'query appHandoff($input: AppHandoffInput!) { appHandoff(input: $input) { displayName email } }'
const complete = `mutation completeAppHandoff($input: AppHandoffInput!) {
  completeAppHandoff(input: $input) { accessToken user { id } } }`

type Player = Awaited<ReturnType<typeof newPlayer>>

/**
 * The player supplies the credentials for the request. The root field's value arrives directly as
 * data, so a refused request has no token to read; tests that expect refusal call ask themselves.
 */
async function codeOf(player: Player): Promise<string> {
  return (await ask(server.home, begin, { path }, player)).data.token
}

/**
 * Sends a new device and no access token on each call, so entry rests on the code and path alone.
 */
const enter = (input: object, region = server.home) => ask(region, complete, { input }, { device: device() })

test('a code says whose it is and opens one session; the database could not tell it', async () => {
  const player = await newPlayer(server.home, { name: 'Yuki' })
  const token = await codeOf(player)
  const kept = JSON.stringify(await server.home.database.query('select * from app_handoffs'))
  // The part after the first dot must not appear anywhere in the stored rows, so reading the table
  // is not enough to rebuild a code.
  expect(kept).not.toContain(token.split('.')[1])

  const input = { token, path }
  const whose = { displayName: 'Yuki', email: expect.stringContaining('@example.org') }
  expect((await ask(server.home, look, { input })).data).toEqual(whose)
  // Both entries race for one code, and either may win. Sorting puts undefined last, which makes
  // the expected pair independent of the winner; the successful answer is then found by its
  // missing error code.
  const answers = await Promise.all([enter(input), enter(input)])
  expect(answers.map(({ code }) => code).sort()).toEqual(['HANDOFF_INVALID', undefined])
  const { data } = answers.find(({ code }) => !code)!
  expect(data.user.id).toBe(player.id)
  const viewer = 'query viewer { viewer { id } }'
  expect((await ask(server.home, viewer, {}, { token: data.accessToken })).data.id).toBe(player.id)
  expect((await ask(server.home, viewer, {}, player)).data.id).toBe(player.id)
  expect((await ask(server.home, look, { input })).data).toBeNull()
})

// Each row's function gets the player and the code and does one thing that must void it. Passing
// codeOf itself issues a second code, which cancels the first. The expiry update has no where
// clause, so it ages every row in the table.
test.each<[string, (player: Player, token: string) => Promise<unknown>]>([
  [
    'older than a minute',
    async () => server.home.database.query(`update app_handoffs set expires_at = expires_at - interval '1 minute'`),
  ],
  ['followed by another', codeOf],
  [
    'from a device that was signed out',
    async (player) => ask(server.home, 'mutation logout { logout { ok } }', {}, player),
  ],
  [
    'tried for another page',
    async (_, token) => expect((await enter({ token, path: '/home' })).code).toBe('HANDOFF_INVALID'),
  ],
])('a code is worth nothing when it is %s', async (_, spoil) => {
  const player = await newPlayer(server.home)
  const token = await codeOf(player)
  await spoil(player, token)
  expect((await ask(server.home, look, { input: { token, path } })).data).toBeNull()
  expect((await enter({ token, path })).code).toBe('HANDOFF_INVALID')
})

test('tokens from before a new password open no other session, though they are good for a moment', async () => {
  const player = await newPlayer(server.home)
  const [session] = await sessionsOf(server.home, player.id)
  const { accessToken } = await renewTokens(server.home, session!.id)
  // This code is requested with the player's earlier token after the session was renewed. It is
  // issued, but must be refused both before and after the renewed token is used.
  const input = { token: await codeOf(player), path }
  expect((await enter(input)).code).toBe('HANDOFF_INVALID')
  expect((await ask(server.home, 'query viewer { viewer { id } }', {}, { token: accessToken })).data.id).toBe(player.id)
  expect((await enter(input)).code).toBe('HANDOFF_INVALID')
  const fresh = await codeOf({ ...player, token: accessToken })
  expect((await enter({ token: fresh, path })).code).toBeUndefined()
})

test('nobody enters with a made-up code', async () => {
  // The cases are an empty string, nothing after the dot, a wrong second part, and a different
  // first part. All must give the ordinary refusal.
  for (const token of ['', 'sg-main.', 'sg-main.AAAA', 'nowhere.AAAA']) {
    expect((await ask(server.home, look, { input: { token, path } })).data).toBeNull()
    expect((await enter({ token, path })).code).toBe('HANDOFF_INVALID')
  }
})

test('guests get no code, and none leads away from the website', async () => {
  const guest =
    'mutation issueGuestToken($input: IssueGuestTokenInput!) { issueGuestToken(input: $input) { guestToken } }'
  const { data } = await ask(server.home, guest, { input: { installId: device() } })
  expect((await ask(server.home, begin, { path }, { token: data.guestToken })).code).toBe('UNAUTHENTICATED')
  const player = await newPlayer(server.home)
  // Browsers read a leading double slash as another host and treat a backslash like a slash, so a
  // check for one leading slash would not suffice. The last value has no leading slash at all.
  for (const elsewhere of ['https://evil.example/', '//evil.example', '/\\evil.example', 'download']) {
    expect((await ask(server.home, begin, { path: elsewhere }, player)).code).toBe('INVALID_PATH')
  }
})

test('the website of one region leads to the account in another', async () => {
  const player = await newPlayer(server.home, { name: 'Yuki' })
  const input = { token: await codeOf(player), path }
  const website = server.regions[1]!
  expect((await ask(website, look, { input })).data.displayName).toBe('Yuki')
  // Another region can show whose code it is, but entry there only names the home region. The
  // redirect must not spend the code, since the same input then succeeds at home.
  const { errors } = await enter(input, website)
  expect(errors?.[0]?.extensions).toMatchObject({ code: 'REGION_REDIRECT', regionId: server.home.id })
  expect((await enter(input)).data.user.id).toBe(player.id)
})
