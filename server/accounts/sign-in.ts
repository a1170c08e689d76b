import { type Context, signedIn } from '../context.ts'
import { logEvent } from '../log.ts'
import { countTry, triesAt } from '../players/limits.ts'
import { addressKey, findPlayerByEmail, getPlayer, lockPlayer } from '../players/players.ts'
import { endSession, endSessions, openSession, refreshSession, type Session, sessionsOf } from '../players/sessions.ts'
import { Refusal } from '../refusal.ts'

export const queries = {
  mySessions: (_: unknown, context: Context) => sessionsOf(context.region, signedIn(context).id),
}

const wrongCredentials = () =>
  new Refusal('INVALID_CREDENTIALS', 'The email or password is not correct', { httpStatus: 403 })

export const mutations = {
  async login({ input }: { input: { email: string; password: string } }, { region, client }: Context) {
    const email = addressKey(input.email)
    const player = await findPlayerByEmail(region, email)
    const { counts, isKnown } = await triesAt(region, 'login', email, client, player)
    const isWrong = await countTry(
      region,
      counts,
      async () => !(await region.passwords.isRight(input.password, player?.password_hash, isKnown)),
    )
    if (isWrong || !player) {
      logEvent(region, 'sign-in refused', { player: player?.id, network: client.address })
      throw wrongCredentials()
    }
    const entered = await region.database.transaction(async () => {
      // The password may have been changed while this one was checked.
      const { password_hash } = await lockPlayer(region, player.id)
      if (password_hash !== player.password_hash) throw wrongCredentials()
      return { playerId: player.id, ...(await openSession(region, player.id, client, 'PASSWORD')) }
    })
    logEvent(region, 'signed in', { player: player.id, network: client.address })
    return entered
  },

  refreshSession: ({ input }: { input: { refreshToken: string } }, { region }: Context) =>
    refreshSession(region, input.refreshToken),

  async logout(_: unknown, context: Context) {
    await endSession(context.region, signedIn(context).sessionId)
    return { ok: true }
  },

  async logoutAllSessions(_: unknown, context: Context) {
    await endSessions(context.region, signedIn(context).id)
    return { ok: true }
  },

  async revokeMySession({ sessionId }: { sessionId: string }, context: Context) {
    // One that has ended, or is gone, is signed out: who lost the answer asks again.
    const others = await context.region.database.query('select 1 from sessions where id = $1 and player_id <> $2', [
      sessionId,
      signedIn(context).id,
    ])
    if (others.length > 0) {
      throw new Refusal('SESSION_NOT_FOUND', 'No device of yours is signed in like this', { httpStatus: 404 })
    }
    await endSession(context.region, sessionId, 'DEVICE_SESSION_REVOKED')
    return { ok: true }
  },
}

/** Whoever signs in has no session yet when asking. */
const ofThisDevice = ({ session }: { session: Session }) => ({ ...session, current: true })

export const types = {
  SignIn: {
    session: ofThisDevice,
    user: ({ playerId }: { playerId: string }, _: unknown, { region }: Context) => getPlayer(region, playerId),
  },
  Renewal: { session: ofThisDevice },
  UserSession: {
    current: (session: Session & { current?: boolean }, _: unknown, { caller }: Context) =>
      session.current ?? session.id === caller?.sessionId,
  },
}
