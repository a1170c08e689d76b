import { createServer } from 'vite'
import { besideOthers } from '../server/beside-others.ts'
import { readSettings } from '../server/settings.ts'
import { openDatabase, start } from '../server/start.ts'

/** The app from its sources, reloaded as they change, with a server of its own beside it. */
const settings = await besideOthers(readSettings(process.env), process.env)
const server = await start(settings, await openDatabase(settings))
process.env.VITE_API_ORIGIN = `http://localhost:${server.regions[0]!.port}`
const app = await createServer({ clearScreen: false })
await app.listen()
console.log(app.resolvedUrls?.local[0])
