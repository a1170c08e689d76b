import { makeAutoObservable, runInAction } from 'mobx'
import type { PlainTextId } from '#core/l10n/table.ts'
import { AuthApiException } from './auth-api-exception.ts'
import type { AuthRepository } from './auth-repository.ts'
import type { EmailCodeCooldown } from './email-code-cooldown.ts'
import { mailedCodeFault } from './field-faults.ts'
import { isCodeRateLimited, mailSendErrorMessage } from './mail-send-error.ts'
import type { SessionController } from './session.ts'

export class EmailVerificationForm {
  code = ''
  codeSent = false
  isSending = false
  isVerifying = false
  sendError: PlainTextId | undefined
  verifyError: PlainTextId | undefined

  constructor(
    private readonly session: Pick<SessionController, 'viewer' | 'verifyEmail'>,
    private readonly accounts: Pick<AuthRepository, 'requestEmailVerification'>,
    private readonly cooldown: EmailCodeCooldown,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  get cooldownKey(): string {
    return `verify:${this.session.viewer?.id ?? ''}`
  }

  setCode(text: string) {
    this.code = text.replace(/\D/g, '')
  }

  async sendCode() {
    const { cooldownKey } = this
    if (this.isSending || this.cooldown.secondsLeft(cooldownKey) > 0) return
    this.isSending = true
    this.sendError = undefined
    try {
      await this.accounts.requestEmailVerification()
      this.cooldown.startCooldown(cooldownKey)
      runInAction(() => {
        this.codeSent = true
      })
    } catch (error) {
      if (isCodeRateLimited(error)) this.cooldown.startCooldown(cooldownKey)
      runInAction(() => {
        this.sendError = mailSendErrorMessage(error, 'emailVerification')
      })
    } finally {
      runInAction(() => {
        this.isSending = false
      })
    }
  }

  /** Answers whether the address is confirmed now. */
  async verify(): Promise<boolean> {
    if (this.isVerifying) return false
    this.verifyError = mailedCodeFault(this.code)
    if (this.verifyError) return false
    this.isVerifying = true
    try {
      await this.session.verifyEmail(this.code)
      return true
    } catch (error) {
      runInAction(() => {
        this.verifyError = verifyErrorMessage(error)
      })
      return false
    } finally {
      runInAction(() => {
        this.isVerifying = false
      })
    }
  }
}

function verifyErrorMessage(error: unknown): PlainTextId {
  if (!(error instanceof AuthApiException)) return 'somethingWentWrongTryAgainLater'
  if (error.code === 'EMAIL_VERIFICATION_CODE_INVALID') return 'thatCodeIsWrongOrHas'
  return error.httpStatus === undefined ? 'cantConnectCheckYourConnectionAnd' : 'somethingWentWrongTryAgainLater'
}
