import { makeAutoObservable } from 'mobx'
import type { Sayable } from '#core/l10n/say.ts'
import { explain, SayableError } from '#core/net/explain.ts'
import { Task } from '#core/task.ts'
import { AuthApiException } from '../auth-api-exception.ts'
import type { SessionController } from '../session.ts'
import { signInTexts } from './texts.ts'

export class SignInForm {
  email: string
  password = ''
  readonly entering = new Task<'email' | 'guest' | 'provider'>()

  constructor(
    private readonly session: Pick<SessionController, 'signInWithEmail' | 'continueAsGuest'>,
    initialEmail = '',
  ) {
    this.email = initialEmail.trim()
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  start(): () => void {
    return this.entering.leave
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
    return this.entering.run(() => this.session.signInWithEmail(this.email.trim(), this.password), 'email')
  }

  /** Answers whether the player is in. */
  continueAsGuest(): Promise<boolean> {
    return this.entering.run(async () => {
      if (!(await this.session.continueAsGuest())) throw new SayableError('cantConnectCheckYourConnectionAnd')
    }, 'guest')
  }
}

function sayRefusal({ requiresCaptcha, code, httpStatus = 0, message }: AuthApiException): Sayable {
  if (requiresCaptcha) return 'tooManyAttemptsTryAgainLater'
  if (code === 'INVALID_CREDENTIALS') return signInTexts.wrongCredentials
  return httpStatus >= 500 ? 'serverIsTemporarilyUnavailablePleaseTry' : () => message
}
