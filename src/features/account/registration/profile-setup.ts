import { makeAutoObservable } from 'mobx'
import { SayableError } from '#core/net/explain.ts'
import { Task } from '#core/task.ts'
import { displayNameFault, type Fault } from '../field-faults.ts'
import type { ProfileUpdate } from '../profile-update.ts'
import type { SessionController } from '../session.ts'
import type { Viewer } from '../viewer.ts'

/** A new player's first step: a name that others see. */
export class ProfileSetupForm {
  displayName: string
  fault: Fault
  readonly saving = new Task()

  constructor(
    private readonly session: Pick<SessionController, 'viewer' | 'refreshViewer' | 'replaceViewer'>,
    private readonly update: (profile: ProfileUpdate) => Promise<Viewer>,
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
    if (this.saving.isRunning || !viewer) return
    this.fault = displayNameFault(this.displayName)
    if (this.fault) return
    await this.saving.run(async () => {
      const saved = await this.update({
        displayName: this.displayName.trim(),
        biography: viewer.biography ?? null,
        preferredLanguage: viewer.preferredLanguage ?? 'system',
        expectedVersion: viewer.profileVersion,
      }).catch(() => undefined)
      if (saved) this.session.replaceViewer(saved)
      else await this.session.refreshViewer()
      if (!this.session.viewer?.profileCompleted) throw new SayableError('saveFailed')
    })
  }
}
