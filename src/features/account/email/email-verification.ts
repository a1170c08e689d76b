import { makeAutoObservable, reaction } from 'mobx'
import { provider } from '#core/container.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { type SessionController, sessionControllerProvider } from '../session.ts'

/** Why the player is asked: something needs a confirmed address, or they came from the settings. */
export type EmailVerificationReason = 'feature' | 'settings'

/** Asks the signed-in player to confirm the e-mail address, in a dialog over whatever page stands. */
export class EmailVerificationPrompt {
  isOpen = false
  reason: EmailVerificationReason = 'feature'

  private answer = (_isVerified: boolean) => {}

  constructor(
    private readonly session: Pick<SessionController, 'viewer'>,
    private readonly gate: Pick<ApiClient['emailVerification'], 'handler'>,
  ) {
    makeAutoObservable<this, 'gate'>(this, { gate: false }, { autoBind: true, deep: false })
  }

  /** Lets refused requests wait for the player's answer; returns what ends it. */
  start(): () => void {
    this.gate.handler = async () => this.session.viewer !== undefined && this.promptEmailVerification()
    const stopFollowing = reaction(
      () => this.session.viewer?.id,
      () => this.close(false),
    )
    return () => {
      this.gate.handler = undefined
      stopFollowing()
      this.close(false)
    }
  }

  /** Answers whether the address is confirmed now. */
  promptEmailVerification(reason: EmailVerificationReason = 'feature'): Promise<boolean> {
    this.answer(false)
    this.reason = reason
    this.isOpen = true
    return new Promise((resolve) => {
      this.answer = resolve
    })
  }

  close(isVerified: boolean) {
    this.isOpen = false
    this.answer(isVerified)
  }
}

export const emailVerificationPromptProvider = provider(
  (get) => new EmailVerificationPrompt(get(sessionControllerProvider), get(apiClientProvider).emailVerification),
)
