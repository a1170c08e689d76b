import { createHmac } from 'node:crypto'
import { type Context, signedIn } from '../../context.ts'
import { sameBytes } from '../../players/tokens.ts'
import { Refusal } from '../../refusal.ts'
import type { Region } from '../../region.ts'
import { type LateEvent, LateGame } from './late-game.ts'

interface Ticket {
  readonly roomId: string
  readonly token: string
}

/** What lets somebody watch a game; only this region can have written it. */
export const watchToken = ({ keys }: Region, roomId: string): string =>
  createHmac('sha256', keys.codes).update(`watch:${roomId}`).digest('base64url').slice(0, 32)

/** Those that somebody watches. One reading serves all who watch the same game. */
const games = new WeakMap<Region, Map<string, Promise<LateGame>>>()

function enter({ roomId, token }: Ticket, context: Context): Promise<LateGame> {
  const { region } = context
  signedIn(context)
  if (!sameBytes(Buffer.from(token), Buffer.from(watchToken(region, roomId)))) {
    throw new Refusal('SPECTATE_FORBIDDEN', 'This link leads to no game', { httpStatus: 403 })
  }
  const open = games.get(region) ?? new Map<string, Promise<LateGame>>()
  games.set(region, open)
  const known = open.get(roomId)
  if (known) return known
  const forget = () => {
    // Another one may have taken its place.
    if (open.get(roomId) === game) open.delete(roomId)
  }
  const game = LateGame.open(region, roomId, forget)
  open.set(roomId, game)
  game.catch(forget)
  return game
}

export const queries = {
  spectateGame: async (ticket: Ticket, context: Context) => (await enter(ticket, context)).picture(),
}

const spectatorToken = ({ roomId }: Pick<Ticket, 'roomId'>, _: unknown, { region }: Context) =>
  watchToken(region, roomId)

/** Whoever sees a game may let others see it. */
export const types = {
  GameSession: { spectatorToken },
  RoomSnapshot: { spectatorToken },
}

export const subscriptions = {
  spectateChannel: {
    async follow({ afterSequence, ...ticket }: Ticket & { afterSequence?: number }, context: Context) {
      const game = await enter(ticket, context)
      return game.follow(Math.max(afterSequence ?? 0, 0))
    },
    answer: (event: LateEvent) => event.told(),
  },
}
