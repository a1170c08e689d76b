import { makeAutoObservable, runInAction } from 'mobx'
import { displayNameFault, type Fault } from './field-faults.ts'
import type { ProfileUpdate } from './profile-update.ts'
import type { SessionController } from './session.ts'

/** A new player's first step: a name that others see. */
export class ProfileSetupForm {
  displayName: string
  saving = false
  fault: Fault
  failed = false

  constructor(
    private readonly session: Pick<SessionController, 'viewer' | 'refreshViewer'>,
    private readonly update: (profile: ProfileUpdate) => Promise<void>,
  ) {
    this.displayName = session.viewer?.displayName ?? ''
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  setDisplayName(name: string) {
    this.displayName = name
    this.fault = undefined
  }

  /** Once the player's record is complete, the app leads them on; whether this request's answer came matters less. */
  async save() {
    const { viewer } = this.session
    if (this.saving || !viewer) return
    this.fault = displayNameFault(this.displayName)
    if (this.fault) return
    this.saving = true
    this.failed = false
    try {
      await this.update({
        displayName: this.displayName.trim(),
        biography: viewer.biography ?? null,
        preferredLanguage: viewer.preferredLanguage ?? 'system',
        expectedVersion: viewer.profileVersion,
      }).catch(() => {})
      await this.session.refreshViewer()
    } finally {
      runInAction(() => {
        this.failed = this.session.viewer?.profileCompleted !== true
        this.saving = false
      })
    }
  }
}
