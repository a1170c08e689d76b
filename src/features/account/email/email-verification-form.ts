import { makeAutoObservable, runInAction } from 'mobx'
import type { Sayable } from '#core/l10n/say.ts'
import { explain, type Refusals } from '#core/net/explain.ts'
import { Task } from '#core/task.ts'
import type { AuthRepository } from '../auth-repository.ts'
import { type Fault, mailedCodeFault } from '../field-faults.ts'
import type { SessionController } from '../session.ts'
import type { EmailCodeCooldown } from './email-code-cooldown.ts'
import { isCodeRateLimited, mailSendErrorMessage } from './mail-send-error.ts'

const refusals: Refusals = { EMAIL_VERIFICATION_CODE_INVALID: 'thatCodeIsWrongOrHas' }

export class EmailVerificationForm {
  code = ''
  codeSent = false
  readonly sending = new Task()
  readonly verifying = new Task()

  private codeFault: Fault

  constructor(
    private readonly session: Pick<SessionController, 'viewer' | 'verifyEmail'>,
    private readonly accounts: Pick<AuthRepository, 'requestEmailVerification'>,
    private readonly cooldown: EmailCodeCooldown,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  start(): () => void {
    return () => {
      this.sending.leave()
      this.verifying.leave()
    }
  }

  get sendError(): Sayable | undefined {
    const { error } = this.sending
    return error === undefined ? undefined : mailSendErrorMessage(error, 'emailVerification')
  }

  get verifyError(): Sayable | undefined {
    const { error } = this.verifying
    return this.codeFault ?? (error === undefined ? undefined : explain(error, refusals))
  }

  get cooldownKey(): string {
    return `verify:${this.session.viewer?.id ?? ''}`
  }

  setCode(text: string) {
    this.code = text.replace(/\D/g, '')
  }

  async sendCode() {
    const { cooldownKey } = this
    if (this.cooldown.secondsLeft(cooldownKey) > 0) return
    await this.sending.run(async () => {
      try {
        await this.accounts.requestEmailVerification()
      } catch (error) {
        if (isCodeRateLimited(error)) this.cooldown.startCooldown(cooldownKey)
        throw error
      }
      this.cooldown.startCooldown(cooldownKey)
      runInAction(() => {
        this.codeSent = true
        // What was wrong with the last code is no word about this one.
        this.codeFault = undefined
        this.verifying.error = undefined
      })
    })
  }

  /** Answers whether the address is confirmed now. */
  async verify(): Promise<boolean> {
    if (this.verifying.isRunning) return false
    this.codeFault = mailedCodeFault(this.code)
    return !this.codeFault && this.verifying.run(() => this.session.verifyEmail(this.code))
  }
}
