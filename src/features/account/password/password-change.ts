import { makeAutoObservable } from 'mobx'
import { FormatError, jsonMapOrEmpty, optionalText } from '#core/json.ts'
import type { Sayable } from '#core/l10n/say.ts'
import type { ApiClient } from '#core/net/api-client.ts'
import { loudGql } from '#core/net/document.ts'
import { explain } from '#core/net/explain.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { Task } from '#core/task.ts'
import { newPasswordFault } from '../field-faults.ts'
import { accountTexts } from '../texts.ts'

const changePasswordOperation = loudGql`
  mutation changePassword($oldPassword: String!, $newPassword: String!) {
    changePassword(oldPassword: $oldPassword, newPassword: $newPassword) { accessToken refreshToken }
  }`

/** Changes the password and goes on with the tokens that belong to the new one; the old ones are good no longer. */
export async function changePassword(api: ApiClient, oldPassword: string, newPassword: string): Promise<void> {
  const current = await api.tokens.readAccessToken()
  if (!current) throw new Error('Password change requires an active access token')
  const { accessToken, refreshToken } = await runGraphQlRequest(api, changePasswordOperation, {
    variables: { oldPassword, newPassword },
    parse: (value) => {
      const { accessToken, refreshToken } = jsonMapOrEmpty(value)
      return { accessToken: optionalText(accessToken), refreshToken: optionalText(refreshToken) }
    },
  })
  if (!accessToken || !refreshToken) throw new FormatError('Password change response has no access token')
  await api.tokens.replaceTokensIfNewer(current, accessToken, refreshToken)
}

type Field = 'current' | 'next' | 'confirmation'

export class PasswordChangeForm {
  current = ''
  next = ''
  confirmation = ''
  readonly saving = new Task()

  constructor(private readonly change: (oldPassword: string, newPassword: string) => Promise<void>) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  start(): () => void {
    return this.saving.leave
  }

  fill(field: Field, value: string) {
    this[field] = value
  }

  /** Answers what to tell the player, if they are still here. */
  async submit(): Promise<Sayable | undefined> {
    if (this.saving.isRunning) return undefined
    if (this.next.length < 8) return 'newPasswordMustBeAtLeast'
    if (this.confirmation !== this.next) return 'theNewPasswordsDoNotMatch'
    const fault = newPasswordFault(this.next)
    if (fault) return fault
    if (await this.saving.run(() => this.change(this.current, this.next))) return 'passwordChanged'
    const { error } = this.saving
    if (error === undefined) return undefined
    return explain(error, { PASSWORD_TOO_EASY: accountTexts.passwordTooEasy }, 'passwordChangeFailed')
  }
}
