import { issueGuestToken } from '../accounts/guests.ts'
import { isPassword } from '../accounts/passwords.ts'
import { findPlayer, findPlayerByEmail } from '../accounts/players.ts'
import { endSession, openSession, refreshSession, type Session } from '../accounts/sessions.ts'
import { type Context, signedIn } from '../context.ts'
import { Refusal } from '../refusal.ts'

export const mutations = {
  issueGuestToken({ input }: { input: { installId: string } }, { region, client }: Context) {
    if (!/^[\w-]{16,64}$/.test(input.installId))
      throw new Refusal('INVALID_INSTALL_ID', 'This installation has no proper id')
    return issueGuestToken(region, client, input.installId)
  },

  async login({ input }: { input: { email: string; password: string } }, { region, client }: Context) {
    const player = await findPlayerByEmail(region, input.email.trim())
    if (!(await isPassword(input.password, player?.password_hash)) || !player) {
      throw new Refusal('INVALID_CREDENTIALS', 'The email or password is not correct', { httpStatus: 403 })
    }
    const { session, evictedSession, ...tokens } = await openSession(region, player.id, client, 'PASSWORD')
    return { ...tokens, session, evictedSession, user: await findPlayer(region, player.id) }
  },

  refreshSession: ({ input }: { input: { refreshToken: string } }, { region }: Context) =>
    refreshSession(region, input.refreshToken),

  async logout(_: unknown, context: Context) {
    await endSession(context.region, signedIn(context).sessionId)
    return { ok: true }
  },
}

export const types = {
  UserSession: {
    clientType: (session: Session) => session.client_type,
    deviceLabel: (session: Session) => session.device_label,
    clientVersion: (session: Session) => session.client_version,
    loginProvider: (session: Session) => session.login_provider,
    current: (session: Session, _: unknown, { caller }: Context) => session.id === caller?.sessionId,
    createdAt: (session: Session) => session.created_at,
    lastSeenAt: (session: Session) => session.last_seen_at,
    expiresAt: (session: Session) => session.expires_at,
  },
}
