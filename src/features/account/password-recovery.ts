import { makeAutoObservable, runInAction } from 'mobx'
import type { PlainTextId } from '#core/l10n/table.ts'
import { AuthApiException } from './auth-api-exception.ts'
import type { AuthRepository } from './auth-repository.ts'
import { mailedCodeFault } from './field-faults.ts'

/** Asks for a mail with a code. The server does not tell whether the address has an account. */
export class ForgotPasswordForm {
  email: string
  isBusy = false
  hasFailed = false

  constructor(
    private readonly accounts: Pick<AuthRepository, 'requestPasswordReset'>,
    initialEmail = '',
  ) {
    this.email = initialEmail.trim()
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  setEmail(email: string) {
    this.email = email
  }

  /** Answers whether a mail is on its way. */
  async send(): Promise<boolean> {
    if (this.isBusy || !this.email.trim()) return false
    this.isBusy = true
    this.hasFailed = false
    try {
      await this.accounts.requestPasswordReset(this.email.trim())
      return true
    } catch {
      runInAction(() => {
        this.hasFailed = true
      })
      return false
    } finally {
      runInAction(() => {
        this.isBusy = false
      })
    }
  }
}

const refusals: Readonly<Record<string, PlainTextId>> = {
  RESET_CODE_INVALID: 'thatCodeIsWrongOrHas',
  PASSWORD_TOO_SHORT: 'newPasswordMustBeAtLeast',
  PASSWORD_TOO_LONG: 'passwordMustNotExceed72Utf',
  RATE_LIMITED: 'tooManyAttemptsTryAgainLater',
}

type Field = 'email' | 'code' | 'newPassword' | 'confirmation'

/** Sets a new password with the code from the mail. Nobody is signed in by it. */
export class ResetPasswordForm {
  email: string
  code = ''
  newPassword = ''
  confirmation = ''
  isBusy = false
  isDone = false
  /** The first thing that is wrong: a text of ours, or what the server said. */
  error: { readonly text: PlainTextId } | { readonly message: string } | undefined

  constructor(
    private readonly accounts: Pick<AuthRepository, 'resetPassword'>,
    email = '',
  ) {
    this.email = email.trim()
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  fill(field: Field, value: string) {
    this[field] = value
  }

  async reset() {
    if (this.isBusy) return
    const fault = this.findFault()
    this.error = fault && { text: fault }
    if (fault) return
    this.isBusy = true
    try {
      await this.accounts.resetPassword(this.email.trim(), this.code.trim(), this.newPassword)
      runInAction(() => {
        this.isDone = true
      })
    } catch (error) {
      runInAction(() => {
        this.error = describeRefusal(error)
      })
    } finally {
      runInAction(() => {
        this.isBusy = false
      })
    }
  }

  private findFault(): PlainTextId | undefined {
    if (!this.email.trim() || mailedCodeFault(this.code)) return 'enterTheEmailAndSixDigit'
    if (this.newPassword.length < 8) return 'newPasswordMustBeAtLeast'
    if (this.confirmation !== this.newPassword) return 'theNewPasswordsDoNotMatch'
    return undefined
  }
}

function describeRefusal(error: unknown): ResetPasswordForm['error'] {
  if (!(error instanceof AuthApiException)) return { text: 'somethingWentWrongTryAgainLater' }
  if (error.httpStatus === undefined) return { text: 'cantConnectCheckYourConnectionAnd' }
  const text = refusals[error.code ?? '']
  if (text) return { text }
  return error.message ? { message: error.message } : { text: 'resetFailedCheckWhetherTheVerification' }
}
