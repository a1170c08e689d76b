import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { cleanUp } from '../housekeeping.ts'
import { closeAccount } from '../leaving/deletion.ts'
import { createAccount } from '../players/players.ts'
import { closeTestPlayer, testPlayer } from '../test-player.ts'
import { ask, device, newPlayer, startTestServer } from '../testing/server.ts'
import { testServer } from '../testing/test-server.ts'

vi.spyOn(console, 'log').mockImplementation(() => {})

const server = testServer({ trustProxy: true })

const signInFields = `accessToken refreshToken inviteRejected
  session { id deviceLabel current } evictedSession { id } user { id email displayName emailVerified rankConfigured }`
const register = `mutation register($input: RegisterInput!) { register(input: $input) { ${signInFields} } }`
const login = `mutation login($input: LoginInput!) { login(input: $input) { ${signInFields} } }`
const refresh = `mutation refreshSession($input: RefreshTokenInput!) {
  refreshSession(input: $input) { accessToken refreshToken session { id } } }`
const viewer = 'query viewer { viewer { id displayName emailVerified profileVersion } }'
const guestPass = `mutation issueGuestToken($input: IssueGuestTokenInput!) {
  issueGuestToken(input: $input) { guestToken guestId } }`
const consent = 'query legalConsentStatus($locale: String!) { legalConsentStatus(locale: $locale) { pendingIds } }'

const password = 'eight-or-more'
let people = 0
const newEmail = () => `player${++people}@example.org`

async function join(email = newEmail(), own = device(), guest?: string, region = server.home) {
  const input = { email, password, displayName: 'Ken' }
  const { data } = await ask(region, register, { input }, { device: own, token: guest })
  return {
    email,
    device: own,
    token: data.accessToken as string,
    refreshToken: data.refreshToken as string,
    ...data.user,
  }
}

const codeMailedTo = (email: string) => {
  const mail = server.home.outbox?.mails.find(({ to }) => to === email)
  return /\b\d{6}\b/.exec(mail?.text ?? '')?.[0] ?? ''
}

describe('registering', () => {
  test.each([
    [{ email: 'nobody@nowhere' }, 'EMAIL_INVALID'],
    [{ password: 'sevench' }, 'PASSWORD_TOO_SHORT'],
    [{ password: '围'.repeat(25) }, 'PASSWORD_TOO_LONG'],
    [{ displayName: '🙂'.repeat(25) }, 'DISPLAY_NAME_INVALID'],
    [{ displayName: '  ' }, 'DISPLAY_NAME_INVALID'],
  ])('refuses %o', async (wrong, code) => {
    const input = { email: newEmail(), password, displayName: 'Ken', ...wrong }
    expect((await ask(server.home, register, { input })).code).toBe(code)
  })

  test('an address has one account, however it is spelt', async () => {
    const { email } = await join()
    const again = await ask(server.home, register, { input: { email: email.toUpperCase(), password } })
    expect(again.code).toBe('EMAIL_ALREADY_REGISTERED')
  })

  test.each([
    ['where they are', 0],
    ['in another region', 1],
  ])('a guest who registers %s keeps what is theirs, and the old pass opens nothing any more', async (_, index) => {
    const own = device()
    const input = { installId: `installation-of-ken-${index}` }
    const there = server.regions[index]!
    const enter = async (region = there) => (await ask(region, guestPass, { input }, { device: own })).data
    const pass = await enter(server.home)
    const asGuest = { token: pass.guestToken, device: own }
    const { data: status } = await ask(server.home, consent, { locale: 'ja' }, asGuest)
    await ask(
      server.home,
      `mutation acceptLegalDocuments($locale: String!, $ids: [ID!]!) {
        acceptLegalDocuments(locale: $locale, documentIds: $ids) { pendingIds } }`,
      { locale: 'ja', ids: status.pendingIds },
      asGuest,
    )

    // Whoever knows only the device's id gets nothing of the guest's.
    expect((await join(newEmail(), own)).id).not.toBe(pass.guestId)
    const player = await join(newEmail(), own, (await enter()).guestToken, there)
    expect(player.id).toBe(pass.guestId)
    expect((await ask(there, consent, { locale: 'en' }, player)).data.pendingIds).toEqual([])
    expect((await ask(server.home, consent, { locale: 'en' }, asGuest)).code).toBe('INVALID_GUEST_TOKEN')
    expect((await enter()).guestId).not.toBe(pass.guestId)
  })

  test('a guest whom the server has forgotten is the same again, but nobody becomes whom they once were', async () => {
    const input = { installId: 'installation-of-joe-01' }
    const own = device()
    const enter = async (region = server.home, guestToken?: string) =>
      (await ask(region, guestPass, { input: { ...input, guestToken } }, { device: own })).data
    const pass = await enter()
    await server.home.database.query('delete from players where id = $1', [pass.guestId])
    // The pass is of another region, and so tells nothing there by itself.
    const again = await enter(server.regions[1]!, pass.guestToken)
    expect(again.guestId).toBe(pass.guestId)
    expect((await enter(server.home, `${pass.guestToken}x`)).guestId).toBe(pass.guestId)

    const { guestToken } = await enter()
    expect((await join(newEmail(), own, guestToken)).id).toBe(pass.guestId)
    expect((await enter(server.regions[1]!, guestToken)).guestId).not.toBe(pass.guestId)
  })

  test('an installation that asks two regions at the same moment is one guest', async () => {
    const input = { installId: 'installation-of-one-01' }
    const passes = await Promise.all(
      Array.from({ length: 10 }, (_, turn) => ask(server.regions[turn % 2]!, guestPass, { input })),
    )
    expect(new Set(passes.map(({ data }) => data.guestId)).size).toBe(1)
  })

  test('two who register on one device at the same moment get an account each', async () => {
    const { home } = server
    const { data: pass } = await ask(home, guestPass, { input: { installId: 'installation-of-two-01' } })
    const accounts = await Promise.all(
      [newEmail(), newEmail(), newEmail()].map((email) =>
        createAccount(home, { email, emailVerified: false }, pass.guestId),
      ),
    )
    expect(new Set(accounts.map(({ id }) => id)).size).toBe(3)
  })

  test('an invite code is taken with the registration, and a wrong one does not stop it', async () => {
    const inviter = await join()
    const { data: invite } = await ask(server.home, 'query myInvite { myInvite { code canInvite } }', {}, inviter)
    const withCode = (inviteCode: string, region = server.home) =>
      ask(region, register, { input: { email: newEmail(), password, inviteCode } })
    expect((await withCode('AAAAAAAA')).data.inviteRejected).toBe('CODE_INVALID')
    expect((await withCode(invite.code.toLowerCase())).data.inviteRejected).toBeNull()
    // The friend may have got another region.
    const abroad = await withCode(invite.code, server.regions[1])
    const by = 'query myInvite { myInvite { invitedBy { displayName } } }'
    const { data: own } = await ask(server.regions[1]!, by, {}, { token: abroad.data.accessToken })
    expect(own.invitedBy).toEqual({ displayName: 'Ken' })
    const friends = 'query myInvite { myInvite { invites(first: 20) { totalCount items { status } } } }'
    const { data } = await ask(server.home, friends, {}, inviter)
    expect(data.invites).toEqual({ totalCount: 2, items: [{ status: 'BOUND' }, { status: 'BOUND' }] })
  })
})

test.each([
  [undefined, 'https://play.example.org'],
  ['https://www.example.org', 'https://www.example.org'],
])('with the website %s friends are invited to %s', async (website, address) => {
  const regions = [{ id: 'sg-main', origin: 'https://play.example.org' }]
  const server = await startTestServer({ regions, website })
  onTestFinished(server.close)
  const { data } = await ask(server.home, 'query myInvite { myInvite { code link } }', {}, await newPlayer(server.home))
  expect(data.link).toBe(`${address}/i/${data.code}`)
})

test('of two who invite each other, only one has invited the other', async () => {
  const claim = 'mutation claimInvite($code: String!) { claimInvite(code: $code) { invitedBy { displayName } } }'
  const meet = async () => {
    const players = [await newPlayer(server.home), await newPlayer(server.home)]
    const codes = ['AAAA', 'BBBB'].map((start) => start + String(++people).padStart(4, '2'))
    for (const [index, { id }] of players.entries()) {
      await server.home.database.query('update players set invite_code = $2 where id = $1', [id, codes[index]])
    }
    const claimAll = () =>
      Promise.all(players.map((player, index) => ask(server.home, claim, { code: codes[1 - index] }, player)))
    const answers = await claimAll()
    // Who asks again, because the answer was lost, gets the same one.
    expect((await claimAll()).map(({ data }) => data)).toEqual(answers.map(({ data }) => data))
    return answers.map(({ code = 'taken' }) => code).sort()
  }
  const outcomes = await Promise.all(Array.from({ length: 10 }, meet))
  expect(outcomes).toEqual(outcomes.map(() => ['INVITE_NOT_ELIGIBLE', 'taken']))
})

describe('sessions', () => {
  const renew = (refreshToken: string) => ask(server.home, refresh, { input: { refreshToken } })

  test('a lost answer signs nobody out: a refresh token is good until its successor is used', async () => {
    const { refreshToken } = await join()
    const [lost, arrived] = await Promise.all([renew(refreshToken), renew(refreshToken)])
    expect(lost.code).toBeUndefined()
    const next = await renew(arrived.data.refreshToken)
    expect((await ask(server.home, viewer, {}, { token: next.data.accessToken })).data.displayName).toBe('Ken')
    expect((await renew(next.data.refreshToken)).code).toBeUndefined()
  })

  test.each(['the owner', 'the thief'])('a copied refresh token ends the session when %s is first', async (first) => {
    const { refreshToken, token } = await join()
    const owner = (await renew(refreshToken)).data.refreshToken
    const thief = (await renew(refreshToken)).data.refreshToken
    const [fast, slow] = first === 'the owner' ? [owner, thief] : [thief, owner]
    const newest = (await renew(fast)).data
    expect((await renew(slow)).code).toBe('REFRESH_SESSION_INVALID')
    expect((await renew(newest.refreshToken)).code).toBe('SESSION_REVOKED')
    expect((await ask(server.home, viewer, {}, { token })).code).toBe('SESSION_REVOKED')
  })

  test('a session has a last day, however often it is renewed', async () => {
    const { refreshToken } = await join()
    const { session } = (await renew(refreshToken)).data
    const { database } = server.home
    await database.query(`update sessions set created_at = now() - interval '364 days' where id = $1`, [session.id])
    await renew(refreshToken)
    const [row] = await database.query<{ days: string }>(
      'select extract(epoch from expires_at - now()) / 86400 as days from sessions where id = $1',
      [session.id],
    )
    expect(Number(row?.days)).toBeCloseTo(1, 1)
  })

  test('a sixth device pushes out the one unseen for longest, which learns why', async () => {
    const { email, token: oldest } = await join()
    const devices = []
    for (let n = 2; n <= 6; n++) devices.push(await ask(server.home, login, { input: { email, password } }))
    expect(devices.map(({ data }) => data.evictedSession !== null)).toEqual([false, false, false, false, true])
    expect((await ask(server.home, viewer, {}, { token: oldest })).code).toBe('DEVICE_SESSION_REVOKED')
  })

  test('the list shows each device once; one can be signed out, or all', async () => {
    const { email, token, device: own } = await join()
    await ask(server.home, login, { input: { email, password } }, { device: own })
    const tablet = { 'X-Device-Brand': 'Acme', 'X-Device-Model': 'Slate 9' }
    const { data } = await ask(server.home, login, { input: { email, password } }, { headers: tablet })
    const here = { token: data.accessToken }
    const list = 'query mySessions { mySessions { id deviceLabel current } }'
    const { data: sessions } = await ask(server.home, list, {}, here)
    expect(sessions).toHaveLength(2)
    expect(sessions[0]).toEqual({ id: data.session.id, deviceLabel: 'Acme Slate 9', current: true })

    const revoke = 'mutation revokeMySession($id: ID!) { revokeMySession(sessionId: $id) { ok } }'
    const stranger = await join()
    expect((await ask(server.home, revoke, { id: sessions[1].id }, stranger)).code).toBe('SESSION_NOT_FOUND')
    // Again, after a lost answer.
    for (let n = 0; n < 2; n++) {
      expect((await ask(server.home, revoke, { id: sessions[1].id }, here)).data.ok).toBe(true)
    }
    expect((await ask(server.home, viewer, {}, { token })).code).toBe('SESSION_REVOKED')
    await ask(server.home, 'mutation logoutAllSessions { logoutAllSessions { ok } }', {}, here)
    expect((await ask(server.home, viewer, {}, here)).code).toBe('SESSION_REVOKED')
  })

  test('tokens of another region, or made up, are refused whatever they ask for', async () => {
    const { token } = await join()
    const elsewhere = server.regions[1]!
    expect((await ask(elsewhere, viewer, {}, { token })).code).toBe('UNAUTHENTICATED')
    const day = 'query businessDay { businessDay { date } }'
    expect((await ask(server.home, day, {}, { token: `${token}x` })).errors?.[0]?.extensions.httpStatus).toBe(401)
  })
})

describe('passwords and codes', () => {
  const change = `mutation changePassword($old: String!, $new: String!) {
    changePassword(oldPassword: $old, newPassword: $new) { accessToken refreshToken } }`

  test('a changed password keeps this device signed in and no other', async () => {
    const { email, token, refreshToken } = await join()
    const other = await ask(server.home, login, { input: { email, password } })
    const wrong = await ask(server.home, change, { old: 'not this one', new: 'another-password' }, { token })
    expect(wrong.code).toBe('CURRENT_PASSWORD_INVALID')
    const { data } = await ask(server.home, change, { old: password, new: 'another-password' }, { token })
    expect((await ask(server.home, viewer, {}, { token: data.accessToken })).code).toBeUndefined()
    // The old token asks for a refresh, which this device can do, instead of ending the session.
    expect((await ask(server.home, viewer, {}, { token })).code).toBe('UNAUTHENTICATED')
    expect((await ask(server.home, viewer, {}, { token: other.data.accessToken })).code).toBe('SESSION_REVOKED')
    expect((await ask(server.home, login, { input: { email, password } })).code).toBe('INVALID_CREDENTIALS')
    // A copy from before opens nothing either, and whoever shows it ends what they had.
    const renewed = await ask(server.home, refresh, { input: { refreshToken: data.refreshToken } })
    expect(renewed.code).toBeUndefined()
    expect((await ask(server.home, refresh, { input: { refreshToken } })).code).toBe('REFRESH_SESSION_INVALID')
  })

  test('who loses the answer to a new password stays signed in and may ask again', async () => {
    const { email, token, refreshToken } = await join()
    const renew = (refreshToken: string) => ask(server.home, refresh, { input: { refreshToken } })
    const see = async (token: string) => (await ask(server.home, viewer, {}, { token })).code
    const wanted = { old: password, new: 'another-password' }
    // A browser sends a broken request again at once.
    const lost = await Promise.all([1, 2].map(() => ask(server.home, change, wanted, { token })))
    expect(lost.map(({ code }) => code)).toEqual([undefined, undefined])
    expect(await see(token)).toBeUndefined()
    const before = (await renew(refreshToken)).data
    const other = await ask(server.home, login, { input: { email, password: wanted.new } })
    expect((await ask(server.home, change, { ...wanted, new: 'third-password' }, { token })).code).toBe(
      'CURRENT_PASSWORD_INVALID',
    )
    const { data } = await ask(server.home, change, wanted, { token: before.accessToken })
    expect(await see(data.accessToken)).toBeUndefined()
    // What was handed out for the old tokens went with them, to whomever.
    expect([await see(token), await see(before.accessToken)]).toEqual(['UNAUTHENTICATED', 'UNAUTHENTICATED'])
    expect(await see(other.data.accessToken)).toBe('SESSION_REVOKED')
    expect((await renew(data.refreshToken)).code).toBeUndefined()
    expect((await renew(before.refreshToken)).code).toBe('REFRESH_SESSION_INVALID')
  })

  test('who never uses the tokens of a new password goes on with those from before, whose copies are found', async () => {
    const { token, refreshToken } = await join()
    const renew = (refreshToken: string) => ask(server.home, refresh, { input: { refreshToken } })
    await ask(server.home, change, { old: password, new: 'another-password' }, { token })
    const copy = (await renew(refreshToken)).data.refreshToken
    await server.home.database.query(`update sessions set refreshed_at = now() - interval '11 minutes'`)
    expect((await ask(server.home, viewer, {}, { token })).code).toBe('UNAUTHENTICATED')
    expect((await renew(refreshToken)).code).toBeUndefined()
    expect((await renew(copy)).code).toBe('REFRESH_SESSION_INVALID')
  })

  const requestReset = `mutation requestPasswordReset($input: PasswordResetRequestInput!) {
    requestPasswordReset(input: $input) { ok message } }`
  const reset = 'mutation resetPassword($input: ResetPasswordInput!) { resetPassword(input: $input) { ok } }'

  test('a forgotten password is reset with the mailed code, once', async () => {
    const { email, token } = await join()
    const phone = { device: device() }
    const unknown = await ask(server.home, requestReset, { input: { email: newEmail() } })
    expect(await ask(server.home, requestReset, { input: { email } }, phone)).toEqual(unknown)
    const input = { email, code: codeMailedTo(email), newPassword: 'remembered-now' }
    expect((await ask(server.home, reset, { input })).code).toBe('RESET_CODE_INVALID')
    // Its answer may be lost, and a browser or the player sends it again.
    const both = await Promise.all([1, 2].map(() => ask(server.home, reset, { input }, phone)))
    expect(both.map(({ data }) => data.ok)).toEqual([true, true])
    expect((await ask(server.home, viewer, {}, { token })).code).toBe('SESSION_REVOKED')
    const { data } = await ask(server.home, login, { input: { email, password: 'remembered-now' } })
    expect(data.user.emailVerified).toBe(true)

    const again = async (other: object, from = phone) =>
      (await ask(server.home, reset, { input: { ...input, ...other } }, from)).code
    expect(await again({})).toBeUndefined()
    expect(await again({ newPassword: 'another-password' })).toBe('RESET_CODE_INVALID')
    expect(await again({ code: '000000' })).toBe('RESET_CODE_INVALID')
    expect(await again({}, { device: device() })).toBe('RESET_CODE_INVALID')
    expect((await ask(server.home, viewer, {}, { token: data.accessToken })).code).toBeUndefined()
    // Five tries are all there are, as with any code.
    await again({ code: '000001' })
    expect(await again({})).toBe('RESET_CODE_INVALID')
  })

  test.each([
    ['another domain that a database takes for the same', 'maİl', 0],
    ['the same domain in other letters', 'Mail', 1],
  ])('the code goes to the address that is kept, never to %s', async (_, domain, mails) => {
    const email = `mina${++people}@mail.example`
    await join(email)
    const typed = email.replace('mail', domain)
    expect((await ask(server.home, requestReset, { input: { email: typed } })).data.ok).toBe(true)
    const { outbox } = server.home
    expect(outbox!.mails.filter(({ to }) => to === typed)).toEqual([])
    expect(outbox!.mails.filter(({ to }) => to === email)).toHaveLength(mails)
  })

  test('the old password opens nothing once it is changed, not even for whoever was at the door', async () => {
    const { email, id } = await join()
    const { database, passwords } = server.home
    const { isRight } = passwords
    vi.spyOn(passwords, 'isRight').mockImplementationOnce(async (...asked) => {
      await database.query('update players set password_hash = null where id = $1', [id])
      return isRight.apply(passwords, asked)
    })
    expect((await ask(server.home, login, { input: { email, password } })).code).toBe('INVALID_CREDENTIALS')
  })

  test('five wrong codes spoil the right one, but only for the device that asked for it', async () => {
    const { email } = await join()
    const [phone, stranger] = [{ device: device() }, { device: device() }]
    const attempt = (code: string, from = phone) =>
      ask(server.home, reset, { input: { email, code, newPassword: 'remembered-now' } }, from)
    await ask(server.home, requestReset, { input: { email } }, stranger)
    const theirs = codeMailedTo(email)
    await ask(server.home, requestReset, { input: { email } }, phone)
    const mine = codeMailedTo(email)
    const wrong = ['000000', '000001', '000002'].find((code) => code !== theirs && code !== mine)!
    await Promise.all(Array.from({ length: 5 }, () => attempt(wrong, stranger)))
    expect((await attempt(theirs, stranger)).code).toBe('RESET_CODE_INVALID')
    expect((await attempt(mine)).data.ok).toBe(true)
  })

  test('nobody can use up the mails that a player needs', async () => {
    const { email, device: own } = await join()
    const from = (address: string, more = {}) => ({ ...more, headers: { 'X-Forwarded-For': address } })
    for (let n = 0; n < 30; n++) {
      await ask(server.home, requestReset, { input: { email } }, from(`203.0.113.${n % 6}`))
    }
    const blocked = await ask(server.home, requestReset, { input: { email } }, from('203.0.113.1'))
    expect(blocked.code).toBe('RATE_LIMITED')
    const mails = () => server.home.outbox!.mails.filter(({ to }) => to === email).length
    const before = mails()
    await ask(server.home, requestReset, { input: { email } }, from('203.0.113.1', { device: own }))
    await ask(server.home, requestReset, { input: { email } }, from('203.0.113.99'))
    expect(mails()).toBe(before + 2)
  })

  test('the address is confirmed with a code; a second mail has to wait, and leaves the first one good', async () => {
    const player = await join()
    const send = 'mutation requestEmailVerification { requestEmailVerification { ok } }'
    const verify = 'mutation verifyEmail($code: String!) { verifyEmail(code: $code) { emailVerified } }'
    expect((await ask(server.home, send, {}, player)).data.ok).toBe(true)
    expect((await ask(server.home, send, {}, player)).code).toBe('REGISTRATION_CODE_RATE_LIMITED')
    expect((await ask(server.home, verify, { code: '12345' }, player)).code).toBe('EMAIL_VERIFICATION_CODE_INVALID')
    const first = codeMailedTo(player.email)
    const { database } = server.home
    await database.query(`update mail_codes set sent_at = sent_at - interval '2 minutes' where asker = $1`, [player.id])
    expect((await ask(server.home, send, {}, player)).data.ok).toBe(true)
    expect(codeMailedTo(player.email)).toBe(first)
    const { data } = await ask(server.home, verify, { code: first }, player)
    expect(data.emailVerified).toBe(true)
  })

  test('guessing a password ends at a locked door, for this address only', async () => {
    const { email } = await join()
    const guess = (typed: string) => ask(server.home, login, { input: { email, password: typed } })
    const codes = await Promise.all(Array.from({ length: 11 }, (_, n) => guess(`guess number ${n}`)))
    expect(codes.filter(({ code }) => code === 'RATE_LIMITED')).toHaveLength(1)
    const locked = await guess(password)
    expect(locked.errors?.[0]?.extensions).toMatchObject({ code: 'RATE_LIMITED', requiresCaptcha: true })
  })

  test('who has guessed too often gets in with the password that a mailed code has set', async () => {
    const { email, device: own } = await join()
    const [known, fresh] = [{ device: own }, { device: device() }]
    const enter = async (typed: string, from = fresh) =>
      (await ask(server.home, login, { input: { email, password: typed } }, from)).code
    for (const from of [known, fresh]) {
      for (let n = 0; n < 10; n++) await enter(`guess number ${n}`, from)
      expect(await enter(password, from)).toBe('RATE_LIMITED')
    }
    await ask(server.home, requestReset, { input: { email } }, known)
    const input = { email: email.toUpperCase(), code: codeMailedTo(email), newPassword: 'remembered-now' }
    expect((await ask(server.home, reset, { input }, known)).data.ok).toBe(true)
    expect([await enter('remembered-now', known), await enter('remembered-now')]).toEqual([undefined, undefined])
  })

  test('whoever guesses does not lock the owner out, from however many networks', async () => {
    const { email, device: own } = await join()
    const enter = (typed: string, address: string, device?: string) =>
      ask(
        server.home,
        login,
        { input: { email, password: typed } },
        { device, headers: { 'X-Forwarded-For': `10.0.0.1, ${address}` } },
      )
    const networks = Array.from({ length: 8 }, (_, n) => `2001:db8:${n}:1::1`)
    await Promise.all(networks.flatMap((address) => Array.from({ length: 10 }, (_, n) => enter(`guess ${n}`, address))))
    expect((await enter(password, networks[0]!)).code).toBe('RATE_LIMITED')
    // A device of the owner, even in the same network, and a new one elsewhere.
    expect((await enter(password, networks[0]!, own)).code).toBeUndefined()
    expect((await enter(password, '2001:db8:99:1::1')).code).toBeUndefined()
    // By now each further network has two tries, not ten.
    const further = [await enter('x', '2001:db8:98:1::1'), await enter('x', '2001:db8:98:1::1')]
    expect(further.map(({ code }) => code)).toEqual(['INVALID_CREDENTIALS', 'INVALID_CREDENTIALS'])
    expect((await enter('x', '2001:db8:98:1::1')).code).toBe('RATE_LIMITED')
  })

  test('whoever owns a whole range of addresses has few guesses at a password, and orders few codes', async () => {
    const { email, device: own } = await join()
    const from = (site: number, n: number) => ({
      headers: { 'X-Forwarded-For': `2001:db9:${site}:${n.toString(16)}::1` },
    })
    const guess = (site: number) => async (_: unknown, n: number) =>
      (await ask(server.home, login, { input: { email, password: `guess ${n}` } }, from(site, n * 257))).code
    const count = (codes: unknown[], wanted: string) => codes.filter((code) => code === wanted).length
    const one = await Promise.all(Array.from({ length: 100 }, guess(1)))
    expect(count(one, 'INVALID_CREDENTIALS')).toBeLessThanOrEqual(40)
    for (let site = 2; site < 40; site++) await Promise.all(Array.from({ length: 10 }, guess(site)))
    expect(await guess(99)(undefined, 0)).toBe('RATE_LIMITED')
    const known = await ask(server.home, login, { input: { email, password } }, { device: own })
    expect(known.code).toBeUndefined()

    const order = (_: unknown, n: number) =>
      ask(server.home, requestReset, { input: { email } }, from(n, n)).then(({ code }) => code ?? 'SENT')
    expect(count(await Promise.all(Array.from({ length: 100 }, order)), 'SENT')).toBeLessThanOrEqual(20)
    expect((await ask(server.home, requestReset, { input: { email } }, { device: own })).code).toBeUndefined()
  })

  test('a class signs in behind one address', async () => {
    const school = { headers: { 'X-Forwarded-For': '198.51.100.7' } }
    const { email } = await join()
    for (let n = 0; n < 40; n++) {
      const asking = { ...school, device: device() }
      expect((await ask(server.home, login, { input: { email, password } }, asking)).code).toBeUndefined()
    }
  })
})

test('the player of a development server is gone once the same database serves the public', async () => {
  const { email, password } = testPlayer
  const signIn = () => ask(server.home, login, { input: { email, password } })
  expect((await signIn()).code).toBeUndefined()
  await closeTestPlayer(server.home)
  expect((await signIn()).code).toBe('INVALID_CREDENTIALS')
})

test('a refused sign-in is told in the language of the device', async () => {
  const refusal = async (languages: string) => {
    const asking = { headers: { 'Accept-Language': languages } }
    const { errors } = await ask(server.home, login, { input: { email: newEmail(), password } }, asking)
    return errors?.[0]?.message
  }
  expect(await refusal('de, ja-JP;q=0.8, en;q=0.5')).toMatch(/^メールアドレス/)
  expect(await refusal('*, en-abcd-efgh')).toMatch(/^The email/)
})

test('a profile is changed by whoever saw its newest version', async () => {
  const player = await join()
  const update = `mutation updateProfile($input: UpdateProfileInput!) {
    updateProfile(input: $input) { displayName preferredLanguage profileVersion } }`
  const input = { displayName: ' Kenji ', biography: null, preferredLanguage: 'zh-TW', expectedVersion: 0 }
  const { data } = await ask(server.home, update, { input }, player)
  expect(data).toEqual({ displayName: 'Kenji', preferredLanguage: 'zh-TW', profileVersion: 1 })
  // The same once more: its answer was lost.
  expect((await ask(server.home, update, { input }, player)).data).toEqual(data)
  for (const other of [{ displayName: 'Ken' }, { biography: 'I play' }, { preferredLanguage: 'ja' }]) {
    const late = { input: { ...input, ...other } }
    expect((await ask(server.home, update, late, player)).code).toBe('VERSION_CONFLICT')
  }
  const nameless = { ...input, displayName: ' ', expectedVersion: 1 }
  expect((await ask(server.home, update, { input: nameless }, player)).code).toBe('DISPLAY_NAME_INVALID')
  const unknown = { ...input, preferredLanguage: 'tlh', expectedVersion: 1 }
  expect((await ask(server.home, update, { input: unknown }, player)).code).toBe('LANGUAGE_INVALID')
})

test('a rank is chosen once for each command', async () => {
  const player = await join()
  const choose = (selectedRank: string, expectedRankVersion: number, idempotencyKey: string) =>
    ask(
      server.home,
      `mutation confirmSelfSelectedRank($input: ConfirmSelfSelectedRankInput!) {
        confirmSelfSelectedRank(input: $input) { consumedSlot idempotentReplay state { currentRank rankVersion } } }`,
      { input: { selectedRank, expectedRankVersion, idempotencyKey } },
      player,
    )
  const state = { currentRank: '30k', rankVersion: 1 }
  expect((await choose('31k', 0, 'rank-0')).code).toBe('RANK_INVALID')
  expect((await choose('30k', 0, 'rank-1')).data).toEqual({ consumedSlot: 'INITIAL', idempotentReplay: false, state })
  expect((await choose('30k', 0, 'rank-1')).data).toEqual({ consumedSlot: 'INITIAL', idempotentReplay: true, state })
  expect((await choose('9d', 0, 'rank-1')).code).toBe('IDEMPOTENCY_CONFLICT')
  expect((await choose('9d', 0, 'rank-2')).code).toBe('VERSION_CONFLICT')
  expect((await choose('9d', 1, 'rank-2')).data.state.currentRank).toBe('9d')
})

test('whoever signs in to a disabled account is told so', async () => {
  const { email, id } = await join()
  await server.home.database.query(`update players set state = 'DISABLED' where id = $1`, [id])
  const { code, errors } = await ask(server.home, login, { input: { email, password } })
  expect([code, errors?.[0]?.message]).toEqual(['ACCOUNT_DISABLED', 'This account has been disabled.'])
})

test('a deleted account is closed at once and frees its address', async () => {
  const { email, token } = await join()
  const remove = `mutation requestAccountDeletion($input: RequestAccountDeletionInput!) {
    requestAccountDeletion(input: $input) { ok } }`
  expect((await ask(server.home, remove, { input: {} }, { token })).code).toBe('REAUTH_FAILED')
  expect((await ask(server.home, remove, { input: { password } }, { token })).data.ok).toBe(true)
  expect((await ask(server.home, viewer, {}, { token })).code).toBe('ACCOUNT_DELETED')
  // Who lost the answer asks for the same again. Nothing else is answered.
  expect((await ask(server.home, remove, { input: { password } }, { token })).data.ok).toBe(true)
  expect((await ask(server.home, remove, { input: { password: 'a guess' } }, { token })).code).toBe('ACCOUNT_DELETED')
  expect((await ask(server.home, login, { input: { email, password } })).code).toBe('INVALID_CREDENTIALS')
  expect((await join(email)).email).toBe(email)
})

test('what is left of a deleted account is erased after a week', async () => {
  const [erased, kept] = [await join(), await join()]
  const { database } = server.home
  for (const [{ id }, days] of [[erased, 8] as const, [kept, 6] as const]) {
    await closeAccount(server.home, id)
    await database.query('update players set closed_at = now() - make_interval(days => $2) where id = $1', [id, days])
  }
  await cleanUp(server.home)
  const left = await database.query('select id, email, password_hash from players where id = any($1)', [
    [erased.id, kept.id],
  ])
  expect(left).toEqual([{ id: kept.id, email: null, password_hash: null }])
})

test('a server for the public notes who came in and who was refused, without names, addresses or secrets', async () => {
  const said = vi.spyOn(console, 'log').mockImplementation(() => {})
  const open = await startTestServer({ development: false, tokenKey: 'k'.repeat(43) })
  said.mockClear()
  const email = newEmail()
  const { data } = await ask(open.home, register, { input: { email, password, displayName: 'Ken' } })
  await ask(open.home, login, { input: { email, password: 'not this one' } })
  await open.close()
  const lines = said.mock.calls.map(([line]) => String(line))
  expect(lines.map((line) => JSON.parse(line))).toMatchObject([
    { event: 'registered', region: open.home.id, player: data.user.id },
    { event: 'sign-in refused', player: data.user.id },
  ])
  for (const secret of [email, password, 'not this one', 'Ken']) expect(lines.join()).not.toContain(secret)
})
