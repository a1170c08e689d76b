import type { Region } from '../region.ts'
import { concludeGame } from './conclude.ts'
import { Rooms } from './store.ts'

const rooms = new WeakMap<Region, Rooms>()

/** The rooms of a region, as this process sees them. */
export function roomsOf(region: Region): Rooms {
  const known = rooms.get(region) ?? new Rooms(region, concludeGame)
  rooms.set(region, known)
  return known
}
