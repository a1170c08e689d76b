import { type Context, signedIn } from '../context.ts'

/** The topic of a player's match tickets. A notice holds `type`, `ticketId`, `status` and, once there is one, `roomId`. */
export const matchTopic = (playerId: string) => `match:${playerId}`

export const subscriptions = {
  matchEvents: {
    follow: (_: unknown, context: Context) => context.region.events.follow(matchTopic(signedIn(context).id)),
    answer: (notice: { type: string; ticketId: string; status: string; roomId?: string }) => notice,
  },
}
