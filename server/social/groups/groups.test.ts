/*
 * Checks clubs and their news through GraphQL: who sees and writes what, in which order clubs are
 * listed, how repeated commands are recognised, which input is refused and what becomes of clubs
 * when the founder leaves. All tests use one server, so they look for their own clubs by name or
 * clear away what would crowd the list. Where time or number matters, rows are written or aged
 * directly in the database.
 */
import { expect, test } from 'vitest'
import { closeAccount } from '../../leaving/deletion.ts'
import { newSeatedPlayer, type SeatedPlayer } from '../../testing/players.ts'
import { testServer } from '../../testing/test-server.ts'

const server = testServer()

/**
 * The input goes as plain JSON, so a test can also send what is no object at all.
 */
const create = (player: SeatedPlayer, input: object) =>
  player.ask('mutation createGroup($input: JSON!) { createGroup(input: $input) }', { input })
const post = (player: SeatedPlayer, groupId: string, content: string) =>
  player.ask(
    'mutation publishGroupNews($groupId: ID!, $input: JSON!) { publishGroupNews(groupId: $groupId, input: $input) }',
    { groupId, input: { content } },
  )
const names = async (player: SeatedPlayer) =>
  (await player.ask('query groups { groups }')).data.map(({ name }: { name: string }) => name)
const news = (player: SeatedPlayer, groupId: string) =>
  player.ask('query groupNews($groupId: ID!) { groupNews(groupId: $groupId) }', { groupId })

test('everybody reads and writes in a public club; a private one is its founder’s alone', async () => {
  const [ann, bob] = [await newSeatedPlayer(server.home, { name: 'Ann' }), await newSeatedPlayer(server.home)]
  const open = (await create(ann, { name: ' Tengen ', description: '', isPublic: true })).data.id
  const own = (await create(ann, { name: 'Notes', description: 'Mine', isPublic: false })).data.id
  // Both clubs are Ann's own, so only their age decides, and the newer one leads.
  expect(await names(ann)).toEqual(['Notes', 'Tengen'])
  expect(await names(bob)).toEqual(['Tengen'])

  expect((await post(bob, open, ' Hello ')).code).toBeUndefined()
  // The content has lost its surrounding spaces, and Ken is the name of a player seated without
  // one.
  expect((await news(ann, open)).data).toMatchObject([{ authorName: 'Ken', content: 'Hello', likes: 0 }])
  // The same code as for a club that does not exist, so that Bob cannot tell the difference.
  expect((await news(bob, own)).code).toBe('GROUP_NOT_FOUND')
  expect((await post(bob, own, 'Hello')).code).toBe('GROUP_NOT_FOUND')
  // Asking for a single club answers null where the other requests refuse.
  expect((await bob.ask('query group($id: ID!) { group(id: $id) }', { id: own })).data).toBeNull()
  const members = 'query groupMembers($groupId: ID!) { groupMembers(groupId: $groupId) }'
  // Bob has posted here and still is no member; the founder alone is listed.
  expect((await bob.ask(members, { groupId: open })).data).toMatchObject([{ displayName: 'Ann', role: 'owner' }])
})

test('a club stays in sight of who writes there, however many newer ones there are', async () => {
  const [ann, bob, eve] = await Promise.all([1, 2, 3].map(() => newSeatedPlayer(server.home)))
  const club = (await create(ann!, { name: 'Sunday Stones' })).data.id
  await post(bob!, club, 'Hello')
  // A hundred newer clubs are as many as the list shows, so sorting by age alone would push the
  // older one out.
  await server.home.database.query(
    `insert into groups (id, founder_id, name, description, is_public)
     select 'new ' || n, $1, 'New', '', true from generate_series(1, 100) as n`,
    [eve!.id],
  )
  await create(bob!, { name: 'Mine' })
  // First the player's own club, then the one where he has written, and only then the newest of
  // the others.
  expect((await names(bob!)).slice(0, 3)).toEqual(['Mine', 'Sunday Stones', 'New'])
  // Eve's own hundred clubs take every place of her list.
  expect(await names(eve!)).not.toContain('Sunday Stones')
  // Left in place, they would fill the list that players of later tests get to see.
  await server.home.database.query('delete from groups where founder_id = $1', [eve!.id])
})

test('what is asked for again, because the answer was lost, is done once; later the same may be meant anew', async () => {
  const ann = await newSeatedPlayer(server.home)
  // Both requests are sent at once, so the second may arrive while the first is still at work;
  // equal ids show that only one was carried out.
  const twice = async (command: () => Promise<{ data: { id: string } }>) => {
    const [first, second] = await Promise.all([command(), command()])
    expect(second.data.id).toBe(first.data.id)
    return first.data.id
  }
  const found = () => create(ann, { name: 'Twins', description: '' })
  const club = await twice(found)
  expect((await names(ann)).filter((name: string) => name === 'Twins')).toHaveLength(1)
  await twice(() => post(ann, club, 'Anybody for a game?'))
  // Makes the remembered commands too old to count as the same request, so the next pair adds a
  // second post.
  await server.home.database.query(`update commands set made_at = now() - interval '6 minutes'`)
  await twice(() => post(ann, club, 'Anybody for a game?'))
  expect((await news(ann, club)).data).toHaveLength(2)
  // Nor is it a repetition after somebody has written in between.
  await post(await newSeatedPlayer(server.home), club, 'Me! Now?')
  // Two posts of Ann's, the reply and this one make four.
  await twice(() => post(ann, club, 'Anybody for a game?'))
  expect((await news(ann, club)).data).toHaveLength(4)
})

// A name that is blank once trimmed, one of 41 characters against a limit of 40, and a bare
// string, from which no name can be read and which is therefore refused like a blank one.
test.each([
  [{ name: '  ' }, 'INVALID_REQUEST'],
  [{ name: 'x'.repeat(41) }, 'TEXT_TOO_LONG'],
  ['Tengen', 'INVALID_REQUEST'],
])('founds no club of %j', async (input, code) => {
  expect((await create(await newSeatedPlayer(server.home), input as object)).code).toBe(code)
})

test('a founder is told that the clubs go with the account, and then they do', async () => {
  const [ann, bob] = [await newSeatedPlayer(server.home), await newSeatedPlayer(server.home)]
  await create(ann, { name: 'Short life' })
  const preview = 'query accountDeletionPreview { accountDeletionPreview { allowed ownedGroups } }'
  expect((await ann.ask(preview)).data).toEqual({ allowed: true, ownedGroups: 1 })
  await closeAccount(server.home, ann.id)
  // The list shows clubs only while their founder's account is open, so closing it takes this one
  // out of Bob's sight.
  expect(await names(bob)).not.toContain('Short life')
})
