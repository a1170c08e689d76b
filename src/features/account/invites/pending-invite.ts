import { provider } from '#core/container.ts'
import { type Preferences, preferencesProvider } from '#core/platform/preferences.ts'
import { normalizeInviteCode } from './invite-code.ts'

const codeKey = 'invite.pending_code.v1'
const savedAtKey = 'invite.pending_saved_at.v1'

/** An invitation is good for a week. */
const goodFor = 7 * 24 * 60 * 60 * 1000

/** The invite code of a link, kept until there is an account that can use it. */
export class PendingInvite {
  constructor(private readonly preferences: Preferences) {}

  async readPendingInviteCode(): Promise<string | undefined> {
    const code = normalizeInviteCode(await this.preferences.readText(codeKey))
    const savedAt = await this.preferences.readNumber(savedAtKey)
    if (!code || savedAt === undefined) return undefined
    const age = Date.now() - savedAt
    if (age >= 0 && age <= goodFor) return code
    await this.clearPendingInviteCode()
    return undefined
  }

  async savePendingInviteCode(code: string): Promise<void> {
    await this.preferences.write(codeKey, code)
    await this.preferences.write(savedAtKey, Date.now())
  }

  async clearPendingInviteCode(): Promise<void> {
    await this.preferences.remove(codeKey)
    await this.preferences.remove(savedAtKey)
  }
}

export const pendingInviteProvider = provider((get) => new PendingInvite(get(preferencesProvider)))
