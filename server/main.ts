import { besideOthers } from './beside-others.ts'
import { logEvent } from './log.ts'
import { readSettings } from './settings.ts'
import { openDatabase, start } from './start.ts'
import { testPlayer } from './test-player.ts'

const settings = await besideOthers(readSettings(process.env), process.env)
const database = await openDatabase(settings)
const server = await start(settings, database)

if (settings.development) {
  const { name, email, password } = testPlayer
  console.log(`http://localhost:${server.regions[0]!.port}  (sign in as ${name}: ${email}, password ${password})`)
}

for (const region of server.regions) logEvent(region, 'started', { port: region.port })

let closing = false
for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.on(signal, async () => {
    if (closing) return
    closing = true
    await server.close()
    await database.close()
    process.exit(0)
  })
}
