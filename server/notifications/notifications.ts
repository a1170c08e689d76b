import { type Context, known } from '../context.ts'

export const queries = {
  /** Nothing writes to players yet. */
  notificationUnreadCount(_: unknown, context: Context): number {
    known(context)
    return 0
  },
}
