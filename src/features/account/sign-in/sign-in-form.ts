import { makeAutoObservable } from 'mobx'
import { pause } from '#core/alarm.ts'
import { CurrentRun } from '#core/current-run.ts'
import type { Sayable } from '#core/l10n/say.ts'
import { explain, SayableError } from '#core/net/explain.ts'
import { Task } from '#core/task.ts'
import { AuthApiException } from '../auth-api-exception.ts'
import { guestLimit, type SessionController } from '../session.ts'
import { signInTexts } from './texts.ts'

export class SignInForm {
  email: string
  password = ''
  readonly entering = new Task<'email' | 'guest' | 'provider'>()
  private readonly guestEntry = new CurrentRun()

  constructor(
    private readonly session: Pick<SessionController, 'signInWithEmail' | 'continueAsGuest'>,
    initialEmail = '',
  ) {
    this.email = initialEmail.trim()
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  start(): () => void {
    return () => {
      this.entering.leave()
      this.guestEntry.cancel()
    }
  }

  /** Why nobody was let in. */
  get failure(): Sayable | undefined {
    const { error } = this.entering
    if (error === undefined) return undefined
    return error instanceof AuthApiException ? sayRefusal(error) : explain(error)
  }

  setEmail(email: string) {
    this.email = email
  }

  setPassword(password: string) {
    this.password = password
  }

  signInWithEmail(): Promise<boolean> {
    this.guestEntry.cancel()
    return this.entering.run(() => this.session.signInWithEmail(this.email.trim(), this.password), 'email')
  }

  /**
   * Answers whether the player is in. When it takes long they are told so and may do something else; whoever just waits
   * gets in all the same.
   */
  async continueAsGuest(): Promise<boolean> {
    if (this.entering.isRunning) return false
    const isWanted = this.guestEntry.begin()
    const answer = this.session.continueAsGuest()
    const enter = async () => {
      if (!(await answer)) throw new SayableError('cantConnectCheckYourConnectionAnd')
    }
    const tellThatItTakesLong = async () => {
      await pause(guestLimit)
      throw new SayableError(signInTexts.notConnectedYet)
    }
    if (await this.entering.run(() => Promise.race([enter(), tellThatItTakesLong()]), 'guest')) return true
    await answer
    return isWanted() && this.entering.run(enter, 'guest')
  }
}

function sayRefusal({ requiresCaptcha, code, httpStatus = 0, message }: AuthApiException): Sayable {
  if (requiresCaptcha) return 'tooManyAttemptsTryAgainLater'
  if (code === 'INVALID_CREDENTIALS') return signInTexts.wrongCredentials
  return httpStatus >= 500 ? 'serverIsTemporarilyUnavailablePleaseTry' : () => message
}
