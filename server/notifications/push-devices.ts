import { type Context, signedIn } from '../context.ts'

export const mutations = {
  unregisterPushDevice(_: unknown, context: Context) {
    signedIn(context)
    return { ok: true }
  },
}
