import type { Figures } from '../tools/figure.ts'
import { testPlayer } from './test-player.ts'
import { ask, startTestServer } from './testing/server.ts'

const requests = 2000
const atOnce = 20

export const figures: Figures = {
  /** Signed-in requests over HTTP, each checked against its session in the embedded database. */
  async 'server.requests'() {
    const server = await startTestServer()
    const { data } = await ask(
      server.home,
      'mutation login($input: LoginInput!) { login(input: $input) { accessToken } }',
      { input: { email: testPlayer.email, password: testPlayer.password } },
    )
    const send = async (count: number) => {
      for (let n = 0; n < count; n++) {
        await ask(server.home, 'query viewer { viewer { id displayName goRank } }', {}, { token: data.accessToken })
      }
    }
    await send(200)
    const start = performance.now()
    await Promise.all(Array.from({ length: atOnce }, () => send(requests / atOnce)))
    const seconds = (performance.now() - start) / 1000
    await server.close()
    return { value: requests / seconds, unit: 'requests/s' }
  },
}
