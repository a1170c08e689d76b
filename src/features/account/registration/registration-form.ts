import { makeAutoObservable, reaction, runInAction } from 'mobx'
import { provider } from '#core/container.ts'
import type { Sayable } from '#core/l10n/say.ts'
import type { PlainTextId } from '#core/l10n/table.ts'
import { type CurrentRegionEndpoints, currentRegionEndpoints } from '#core/net/endpoints.ts'
import { explain } from '#core/net/explain.ts'
import { apiErrorCode } from '#core/net/failure.ts'
import { Task } from '#core/task.ts'
import { normalizeInviteCode } from '#features/account/invites/invite-code.ts'
import { type PendingInvite, pendingInviteProvider } from '#features/account/invites/pending-invite.ts'
import { type AuthRepository, authRepositoryProvider, type RegistrationEmailMode } from '../auth-repository.ts'
import { suggestEmailDomain } from '../email/email-address.ts'
import { type EmailCodeCooldown, emailCodeCooldownProvider } from '../email/email-code-cooldown.ts'
import { addressFault, isCodeRateLimited, mailSendErrorMessage } from '../email/mail-send-error.ts'
import {
  digitsIn,
  displayNameFault,
  emailFault,
  mailedCodeFault,
  newPasswordFault,
  readMailedCode,
} from '../field-faults.ts'
import { LegalConsent } from '../legal/legal-consent.ts'
import { legalRepositoryProvider } from '../legal/legal-repository.ts'
import { type SessionController, sessionControllerProvider } from '../session.ts'
import { accountTexts } from '../texts.ts'

type Field = 'email' | 'password' | 'displayName' | 'verificationCode' | 'inviteCode'

/** What is wrong, as texts: with a field, or with the registration as a whole. */
export type RegistrationErrors = Readonly<Partial<Record<Field | 'general', Sayable | undefined>>>

const emailTaken: PlainTextId = 'thisEmailAlreadyHasAnAccountSignInOr'

const refusals: Readonly<Record<string, RegistrationErrors>> = {
  REGISTRATION_CODE_INVALID: { verificationCode: 'enterAValidSixDigitCode' },
  EMAIL_ALREADY_REGISTERED: { email: emailTaken },
  ACCOUNT_EXISTS_IN_ANOTHER_REGION: { email: 'thisAccountIsRegisteredInAnother' },
  PASSWORD_TOO_SHORT: { password: 'passwordMustBeAtLeast8' },
  PASSWORD_TOO_LONG: { password: 'passwordMustNotExceed72Utf' },
  PASSWORD_TOO_EASY: { password: accountTexts.passwordTooEasy },
  DISPLAY_NAME_INVALID: { displayName: 'enterADisplayNameWith1' },
  RATE_LIMITED: { general: 'tooManyAttemptsTryAgainLater' },
}

/** Older servers refuse without a code. */
const codesOfMessages: Readonly<Record<string, string>> = {
  'Invalid email address': 'EMAIL_INVALID',
  'Password must contain at least 8 characters': 'PASSWORD_TOO_SHORT',
  'Password must not exceed 72 UTF-8 bytes': 'PASSWORD_TOO_LONG',
  'Display name must contain 1 to 24 visible characters': 'DISPLAY_NAME_INVALID',
  'Email already registered': 'EMAIL_ALREADY_REGISTERED',
}

export interface RegistrationServices {
  readonly session: Pick<SessionController, 'registerAccount'>
  readonly accounts: Pick<AuthRepository, 'registrationConfig' | 'requestRegistrationCode'>
  readonly cooldown: EmailCodeCooldown
  readonly region: Pick<CurrentRegionEndpoints, 'value'>
  readonly invites: Pick<PendingInvite, 'readPendingInviteCode' | 'clearPendingInviteCode'>
}

export class RegistrationForm {
  email: string
  password = ''
  displayName = ''
  verificationCode = ''
  /** Missing until somebody wants to enter one. */
  inviteCode: string | undefined

  emailMode: RegistrationEmailMode = 'deferred'
  codeSent = false
  readonly entering = new Task<'code' | 'registration' | 'provider'>()

  private faults: RegistrationErrors = {}

  constructor(
    private readonly services: RegistrationServices,
    readonly consent: LegalConsent,
    initialEmail = '',
  ) {
    this.email = initialEmail.trim()
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  get isBusy(): boolean {
    return this.entering.isRunning || this.consent.isLoading
  }

  /** What is wrong with the fields, and why nobody was let in. */
  get errors(): RegistrationErrors {
    const { error } = this.entering
    return error === undefined ? this.faults : { ...this.faults, general: explain(error) }
  }

  get isEmailTaken(): boolean {
    return this.errors.email === emailTaken
  }

  get suggestedDomain(): string | undefined {
    return suggestEmailDomain(this.email.trim())
  }

  start(): () => void {
    void this.prepare()
    const stopFollowing = reaction(() => this.services.region.value.id, this.forgetCode)
    return () => {
      stopFollowing()
      this.entering.leave()
    }
  }

  async prepare() {
    const { accounts, invites } = this.services
    const [emailMode, inviteCode] = await Promise.all([
      accounts.registrationConfig(),
      invites.readPendingInviteCode().catch(() => undefined),
    ])
    runInAction(() => {
      this.emailMode = emailMode
      this.inviteCode ||= inviteCode
    })
  }

  /** Each region sends codes of its own. */
  get cooldownKey(): string {
    return `${this.services.region.value.id}:${this.email.trim()}`
  }

  private forgetCode() {
    this.verificationCode = ''
    this.codeSent = false
  }

  fill(field: Field, value: string) {
    this[field] = field === 'verificationCode' ? digitsIn(value) : value
    this.faults = { ...this.faults, [field]: undefined }
  }

  /** `language` is the tag of the language for the mail. */
  async sendCode(language: string) {
    const { accounts, cooldown } = this.services
    const email = this.email.trim()
    const { cooldownKey } = this
    if (this.isBusy || cooldown.secondsLeft(cooldownKey) > 0) return
    const fault = emailFault(email)
    this.faults = { ...this.faults, email: fault, verificationCode: undefined }
    if (fault) return
    await this.entering.run(async () => {
      try {
        await accounts.requestRegistrationCode(email, language)
        cooldown.startCooldown(cooldownKey)
        runInAction(() => {
          this.codeSent = true
        })
      } catch (error) {
        if (isCodeRateLimited(error)) cooldown.startCooldown(cooldownKey)
        const aboutAddress = addressFault(error)
        this.find(
          aboutAddress
            ? { email: aboutAddress }
            : { verificationCode: mailSendErrorMessage(error, 'registrationCode') },
        )
      }
    }, 'code')
  }

  /** Answers whether there is an account now, with the player signed in. */
  async register(): Promise<boolean> {
    const { session, invites } = this.services
    if (this.isBusy) return false
    this.faults = this.findFaults()
    const isAgreed = this.consent.demand()
    if (!isAgreed || Object.values(this.faults).some(Boolean)) return false
    return this.entering.run(async () => {
      if (!(await this.consent.confirm())) return false
      try {
        await session.registerAccount({
          email: this.email.trim(),
          password: this.password,
          displayName: this.displayName.trim(),
          inviteCode: normalizeInviteCode(this.inviteCode),
          verificationCode: this.emailMode === 'upfront' ? readMailedCode(this.verificationCode) : undefined,
        })
      } catch (error) {
        this.explain(error)
        return false
      }
      // The account stands, whatever becomes of the code that it came with.
      await invites.clearPendingInviteCode().catch(() => {})
    }, 'registration')
  }

  private find(faults: RegistrationErrors) {
    this.faults = { ...this.faults, ...faults }
  }

  private findFaults(): RegistrationErrors {
    const isInviteWrong = this.inviteCode?.trim() && !normalizeInviteCode(this.inviteCode)
    return {
      email: emailFault(this.email),
      password: newPasswordFault(this.password),
      displayName: displayNameFault(this.displayName),
      verificationCode: this.emailMode === 'upfront' ? mailedCodeFault(this.verificationCode) : undefined,
      inviteCode: isInviteWrong ? 'thatInviteCodeDoesntLookRight' : undefined,
    }
  }

  private explain(error: unknown) {
    const code = apiErrorCode(error) ?? codesOfMessages[error instanceof Error ? error.message : '']
    const aboutAddress = addressFault(error)
    if (code === 'REGISTRATION_CODE_INVALID') this.emailMode = 'upfront'
    this.find(
      aboutAddress
        ? { email: aboutAddress }
        : (refusals[code ?? ''] ?? { general: explain(error, {}, 'registrationFailedTryAgainLater') }),
    )
  }
}

/** Makes the form of one page, in the language of a tag. */
export const registrationFormProvider = provider((get) => (language: string, initialEmail?: string) => {
  const services = {
    session: get(sessionControllerProvider),
    accounts: get(authRepositoryProvider),
    cooldown: get(emailCodeCooldownProvider),
    region: get(currentRegionEndpoints),
    invites: get(pendingInviteProvider),
  }
  return new RegistrationForm(services, new LegalConsent(get(legalRepositoryProvider), language), initialEmail)
})
