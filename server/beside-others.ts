import { createServer, type Server } from 'node:net'
import { isFolderTaken } from './database/folder-lock.ts'
import type { Settings } from './settings.ts'

/** A development server's ports and folder, where nobody asked for them, give way to a server that runs here already. */
export async function besideOthers(settings: Settings, env: NodeJS.ProcessEnv): Promise<Settings> {
  if (!settings.development) return settings
  let { port, dataFolder } = settings
  let doors: Server[] | undefined
  while (!env.PORT && !doors) {
    doors = await takePorts(port, settings.regions.length)
    if (!doors) port += 10
  }
  for (let copy = 2; dataFolder && !env.DATA_FOLDER && (await isFolderTaken(dataFolder)); copy++) {
    dataFolder = `${settings.dataFolder}-${copy}`
  }
  return { ...settings, port, doors, dataFolder }
}

/** All of them or none. They are kept from now on: others may be choosing at the same time. */
async function takePorts(first: number, count: number): Promise<Server[] | undefined> {
  const doors: Server[] = []
  while (doors.length < count) {
    const door = await takePort(first + doors.length)
    if (!door) {
      for (const taken of doors) taken.close()
      return undefined
    }
    doors.push(door)
  }
  return doors
}

/** Until it serves, whoever calls is turned away. */
function takePort(port: number): Promise<Server | undefined> {
  return new Promise((resolve) => {
    const door = createServer((socket) => socket.destroy())
    door.once('error', () => resolve(undefined)).listen(port, () => resolve(door))
  })
}
