import { expect, test } from 'vitest'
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
