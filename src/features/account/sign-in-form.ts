import { makeAutoObservable, runInAction } from 'mobx'
import { CurrentRun } from '#core/current-run.ts'
import { AuthApiException } from './auth-api-exception.ts'
import type { SessionController } from './session.ts'

/** Why nobody was let in; `message` is the server's own word. */
export interface SignInFailure {
  readonly kind: 'connection' | 'server' | 'credentials' | 'tooManyAttempts' | 'refused' | 'unknown'
  readonly message: string
}

export class SignInForm {
  email: string
  password = ''
  /** What is running; everything else waits. */
  busy: 'email' | 'guest' | 'provider' | undefined
  failure: SignInFailure | undefined

  private readonly runs = new CurrentRun()

  constructor(
    private readonly session: Pick<SessionController, 'signInWithEmail' | 'continueAsGuest'>,
    initialEmail = '',
  ) {
    this.email = initialEmail.trim()
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  /** Once stopped, a running sign-in no longer leads anywhere. */
  start(): () => void {
    return () => this.runs.cancel()
  }

  setEmail(email: string) {
    this.email = email
  }

  setPassword(password: string) {
    this.password = password
  }

  /** Answers whether the player is in. */
  signInWithEmail(): Promise<boolean> {
    return this.run('email', () => this.session.signInWithEmail(this.email.trim(), this.password))
  }

  continueAsGuest(): Promise<boolean> {
    return this.run('guest', async () => {
      if (!(await this.session.continueAsGuest())) throw new AuthApiException('No guest session')
    })
  }

  setProviderBusy(isBusy: boolean) {
    this.busy = isBusy ? 'provider' : undefined
    if (isBusy) this.failure = undefined
  }

  /** Shows why Google or Apple did not let the player in. */
  showProviderFailure(message: string) {
    this.failure = { kind: 'refused', message }
  }

  private async run(what: 'email' | 'guest', enter: () => Promise<void>): Promise<boolean> {
    if (this.busy) return false
    const isCurrent = this.runs.begin()
    this.busy = what
    this.failure = undefined
    try {
      await enter()
      return isCurrent()
    } catch (error) {
      runInAction(() => {
        this.failure = describeFailure(error)
      })
      return false
    } finally {
      runInAction(() => {
        this.busy = undefined
      })
    }
  }
}

function describeFailure(error: unknown): SignInFailure {
  return { kind: failureKind(error), message: error instanceof Error ? error.message : String(error) }
}

function failureKind(error: unknown): SignInFailure['kind'] {
  if (!(error instanceof AuthApiException)) return 'unknown'
  if (error.requiresCaptcha) return 'tooManyAttempts'
  if (error.code === 'INVALID_CREDENTIALS') return 'credentials'
  if (error.httpStatus === undefined) return 'connection'
  return error.httpStatus >= 500 ? 'server' : 'refused'
}
