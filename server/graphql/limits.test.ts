import { expect, test, vi } from 'vitest'
import { passDoor } from '../players/limits.ts'
import { whereTheRoomIs } from '../rooms/across/ways.ts'
import { ask, newPlayer, startTestServer } from '../testing/server.ts'
import { Operations } from './execute.ts'
import { commandLimits } from './limits.ts'
import { loadSchema } from './schema.ts'

test.each([
  ['one list under two names', '{ gameSession(roomId: "1") { moves { moveNo } again: moves { moveNo } } }', false],
  [
    'one behind a fragment',
    'query a { gameSession(roomId: "1") { moves { moveNo } ...again } } fragment again on GameSession { m: moves { color } }',
    false,
  ],
  ['one in two parts', '{ gameSession(roomId: "1") { moves { a: captured } moves { b: captured } } }', false],
  ['more of what it asks for anyway', '{ gameSession(roomId: "1") { moves { moveNo } moves { color } } }', true],
])('a text may ask for %s: %#', async (_, text, isAllowed) => {
  const operations = new Operations(await loadSchema(whereTheRoomIs))
  if (isAllowed) expect(operations.document(text)).toBeDefined()
  else expect(() => operations.document(text)).toThrow('twice')
})

test('who sends commands without end is refused for a while, but may still read, and others go on', async () => {
  const server = await startTestServer()
  const [player, other] = [await newPlayer(server.home), await newPlayer(server.home)]
  const command = (who = player) =>
    ask(server.home, 'mutation reportAppLanguage { reportAppLanguage(language: "none") }', {}, who)
  const codes: (string | undefined)[] = []
  for (let sent = 0; sent < 620; sent += 20) {
    const answers = await Promise.all(Array.from({ length: 20 }, () => command()))
    codes.push(...answers.map(({ code }) => code))
  }
  expect(codes.filter((code) => !code).length).toBe(600)
  expect(codes.at(-1)).toBe('RATE_LIMITED')
  expect((await ask(server.home, 'query viewer { viewer { id } }', {}, player)).data.id).toBe(player.id)
  expect((await command(other)).code).toBeUndefined()
  await server.close()
})

test('nobody sends all day long as much as in a busy minute', () => {
  vi.useFakeTimers({ toFake: ['performance'] })
  const limits = commandLimits()
  let sent = 0
  const sendOn = () => {
    for (;;) {
      for (const limit of limits) limit.count('player')
      if (++sent % 600 === 0) vi.advanceTimersByTime(60_000)
    }
  }
  expect(sendOn).toThrow('Too many commands')
  expect(sent).toBe(50_000)
  vi.useRealTimers()
})

test('who begins games and series of problems without end has to wait', async () => {
  const server = await startTestServer()
  const player = await newPlayer(server.home)
  const begin = [
    `createRoomSession(input: { mode: "CASUAL", creatorColor: "BLACK", boardSize: 9, rules: "chinese" }) { id }`,
    `startQuickGame(input: { boardSize: 9, playerColor: "BLACK", opponentRank: "9k", rules: "chinese" }) { id }`,
    `enqueueMatch(input: { kind: "RANKED", boardSize: 9, rules: "chinese" }) { ticketId }`,
    `startPracticeSessionV2(input: { idempotencyKey: "key" }) { sessionId }`,
    `startLadderGroup(groupNo: 1) { sessionId }`,
  ]
  for (let begun = 0; begun < 300; begun++) await passDoor(server.home, 'begin', player.id)
  for (const text of begin) {
    const name = /^\w+/.exec(text)![0]
    expect([name, (await ask(server.home, `mutation ${name} { ${text} }`, {}, player)).code]).toEqual([
      name,
      'RATE_LIMITED',
    ])
  }
  await server.close()
})
