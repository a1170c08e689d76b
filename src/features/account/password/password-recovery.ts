import { makeAutoObservable, runInAction } from 'mobx'
import type { Sayable } from '#core/l10n/say.ts'
import { explain, type Refusals } from '#core/net/explain.ts'
import { Task } from '#core/task.ts'
import { AuthApiException } from '../auth-api-exception.ts'
import type { AuthRepository } from '../auth-repository.ts'
import { type Fault, mailedCodeFault, newPasswordFault, readMailedCode } from '../field-faults.ts'
import { accountTexts } from '../texts.ts'

/** Asks for a mail with a code. The server does not tell whether the address has an account. */
export class ForgotPasswordForm {
  email: string
  readonly sending = new Task()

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

  start(): () => void {
    return this.sending.leave
  }

  /** Answers whether a mail is on its way. */
  async send(): Promise<boolean> {
    const email = this.email.trim()
    return email !== '' && this.sending.run(() => this.accounts.requestPasswordReset(email))
  }
}

const refusals: Refusals = {
  RESET_CODE_INVALID: 'resetFailedCheckWhetherTheVerification',
  PASSWORD_TOO_SHORT: 'newPasswordMustBeAtLeast',
  PASSWORD_TOO_LONG: 'passwordMustNotExceed72Utf',
  PASSWORD_TOO_EASY: accountTexts.passwordTooEasy,
  RATE_LIMITED: 'tooManyAttemptsTryAgainLater',
}

type Field = 'email' | 'code' | 'newPassword' | 'confirmation'

/** Sets a new password with the code from the mail. Nobody is signed in by it. */
export class ResetPasswordForm {
  email: string
  code = ''
  newPassword = ''
  confirmation = ''
  isDone = false
  readonly resetting = new Task()

  private fault: Fault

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

  start(): () => void {
    return this.resetting.leave
  }

  /** The first thing that is wrong. */
  get error(): Sayable | undefined {
    const { error } = this.resetting
    if (this.fault || error === undefined) return this.fault
    return explain(error, refusals, error instanceof AuthApiException ? sayOwnWords(error) : undefined)
  }

  async reset() {
    if (this.resetting.isRunning) return
    this.fault = this.findFault()
    if (this.fault) return
    const isDone = await this.resetting.run(() =>
      this.accounts.resetPassword(this.email.trim(), readMailedCode(this.code), this.newPassword),
    )
    runInAction(() => {
      this.isDone = isDone
    })
  }

  private findFault(): Fault {
    if (!this.email.trim() || mailedCodeFault(this.code)) return 'enterTheEmailAndSixDigit'
    if (this.newPassword.length < 8) return 'newPasswordMustBeAtLeast'
    if (this.confirmation !== this.newPassword) return 'theNewPasswordsDoNotMatch'
    return newPasswordFault(this.newPassword)
  }
}

function sayOwnWords({ message }: AuthApiException): Sayable {
  return message ? () => message : 'resetFailedCheckWhetherTheVerification'
}
