// @ts-nocheck Drawings: nearly every value is a coordinate.
// Draws the server's own players and the faces that take turns in the queue into public/assets: `node tools/players/build.mjs`.
import path from 'node:path'
import { house, waiting } from './cast.mjs'
import { portrait } from './portrait.mjs'
import { studio } from './studio.mjs'

const s = await studio(path.join(import.meta.dirname, '../../public/assets'))
const no = (n, digits) => String(n).padStart(digits, '0')
let sum = 0
for (const p of house)
  sum += await s.save(`rank_assessment/robots/robot-avatar-${no(p.n, 3)}.png`, portrait(p, { round: true }), 192)
for (const [i, p] of waiting.entries())
  sum += await s.save(`play/matchmaking/player-${no(i + 1, 2)}.png`, portrait(p), 400)
await s.close()
console.log(`${house.length + waiting.length} portraits, ${Math.round(sum / 1000)} kB`)
