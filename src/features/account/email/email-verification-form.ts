import { makeAutoObservable, runInAction } from 'mobx'
import type { Sayable } from '#core/l10n/say.ts'
import { explain, type Refusals } from '#core/net/explain.ts'
import { Task } from '#core/task.ts'
import type { AuthRepository } from '../auth-repository.ts'
import { digitsIn, type Fault, mailedCodeFault, readMailedCode } from '../field-faults.ts'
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
    private readonly session: Pick<SessionController, 'viewer' | 'refreshViewer' | 'verifyEmail'>,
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
    this.code = digitsIn(text)
  }

  /** Answers whether the address is confirmed already, maybe on another device: then the backend sends no mail. */
  async sendCode(): Promise<boolean> {
    const { cooldownKey } = this
    if (this.cooldown.secondsLeft(cooldownKey) > 0) return false
    let isConfirmed = false
    const isDone = await this.sending.run(async () => {
      try {
        await Promise.all([this.accounts.requestEmailVerification(), this.session.refreshViewer()])
      } catch (error) {
        if (isCodeRateLimited(error)) this.cooldown.startCooldown(cooldownKey)
        throw error
      }
      isConfirmed = this.session.viewer?.emailVerified === true
      if (isConfirmed) return
      this.cooldown.startCooldown(cooldownKey)
      runInAction(() => {
        this.codeSent = true
        // What was wrong with the last code is no word about this one.
        this.codeFault = undefined
        this.verifying.error = undefined
      })
    })
    return isDone && isConfirmed
  }

  /** Answers whether the address is confirmed now. */
  async verify(): Promise<boolean> {
    if (this.verifying.isRunning) return false
    this.codeFault = mailedCodeFault(this.code)
    return !this.codeFault && this.verifying.run(() => this.session.verifyEmail(readMailedCode(this.code)))
  }
}
