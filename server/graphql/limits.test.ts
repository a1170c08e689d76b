import { expect, test } from 'vitest'
import { passDoor } from '../accounts/limits.ts'
import { ask, newPlayer, startTestServer } from '../testing/server.ts'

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
