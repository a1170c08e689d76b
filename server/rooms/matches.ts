import { type Context, signedIn } from '../context.ts'
import { roomsOf } from './all.ts'
import { sessionOf } from './game/wire.ts'
import { matchTopic } from './matchmaker.ts'

interface TicketNotice {
  readonly type: string
  readonly ticketId: string
  readonly status: string
  readonly roomId: string | null
}

export const subscriptions = {
  matchEvents: {
    follow: (_: unknown, context: Context) => context.region.events.follow(matchTopic(signedIn(context).id)),
    async answer(notice: TicketNotice, _: unknown, context: Context) {
      const room = notice.roomId ? await roomsOf(context.region).find(notice.roomId) : undefined
      return { ...notice, session: room && sessionOf(room, signedIn(context).id, Date.now()) }
    },
  },
}
