import { makeAutoObservable, runInAction } from 'mobx'
import { explain } from '#core/net/explain.ts'
import { apiErrorCode } from '#core/net/failure.ts'
import type { ImagePicker } from '#core/platform/images.ts'
import { Task } from '#core/task.ts'
import { displayNameFault, type Fault } from '#features/account/field-faults.ts'
import type { ProfileUpdate } from '#features/account/profile-update.ts'
import type { SessionController } from '#features/account/session.ts'
import type { Viewer } from '#features/account/viewer.ts'
import type { SnackBars } from '#ui/kit/overlay/snack-bars.ts'
import { socialTexts } from '../texts.ts'
import type { AvatarApi } from './avatar-api.ts'
import {
  AvatarBatchPicker,
  type AvatarGenderFilter,
  type AvatarGroup,
  type AvatarResource,
  avatarGenders,
} from './avatars.ts'

/** What the backend refuses of a picture, where the player can do something about it. */
const pictureRefusals = {
  AVATAR_UNREADABLE: socialTexts.pictureIsUnreadable,
  AVATAR_TOO_LARGE: socialTexts.pictureIsTooLarge,
}

interface ProfileServices {
  readonly session: Pick<SessionController, 'viewer' | 'replaceViewer'>
  readonly fetchViewer: () => Promise<Viewer>
  readonly updateProfile: (profile: ProfileUpdate) => Promise<Viewer>
  readonly avatars: Pick<
    AvatarApi,
    'avatarGroups' | 'avatarResources' | 'selectAvatarResource' | 'randomizeAvatar' | 'uploadAvatarImage'
  >
  readonly images: ImagePicker
  readonly snackBars: Pick<SnackBars, 'show' | 'dismiss'>
}

/** How the player wants others to see them: a name, which is saved, and a face, which changes at once. */
export class ProfileEditor {
  displayName = ''
  fault: Fault
  gender: AvatarGenderFilter = 'male'
  groupCode = 'default'
  batch: readonly AvatarResource[] = []
  applyingResourceId: string | undefined
  readonly loading = new Task()
  readonly loadingCatalogue = new Task()
  readonly saving = new Task()
  readonly changingAvatar = new Task()
  /** As the backend last knew it: what this page does not show goes back as it came. */
  private profile: Viewer | undefined
  private allGroups: readonly AvatarGroup[] = []
  private resources: readonly AvatarResource[] = []
  private readonly picker = new AvatarBatchPicker()

  constructor(private readonly services: ProfileServices) {
    makeAutoObservable<this, 'services' | 'picker'>(
      this,
      { services: false, picker: false },
      { autoBind: true, deep: false },
    )
  }

  start() {
    void this.load()
    return () => {
      for (const task of [this.loading, this.loadingCatalogue, this.saving, this.changingAvatar]) task.leave()
    }
  }

  get isLoaded(): boolean {
    return this.profile !== undefined
  }

  /** Those that have faces of the chosen gender. */
  get groups(): readonly AvatarGroup[] {
    const codes = new Set(this.ofGender.map(({ groupCode }) => groupCode))
    return this.allGroups.filter(({ code }) => codes.has(code))
  }

  private get ofGender(): readonly AvatarResource[] {
    return this.resources.filter(({ gender }) => gender === this.gender)
  }

  async load() {
    await this.loading.run(async () => {
      const { session, fetchViewer } = this.services
      const profile = await fetchViewer()
      // The address may have been confirmed on another device.
      if (session.viewer?.id === profile.id) session.replaceViewer(profile)
      runInAction(() => {
        this.profile = profile
        this.displayName = profile.displayName ?? ''
      })
    })
    if (this.isLoaded) await this.loadCatalogue()
  }

  async loadCatalogue() {
    const { avatars } = this.services
    await this.loadingCatalogue.run(async () => {
      const [groups, resources] = await Promise.all([avatars.avatarGroups(), avatars.avatarResources()])
      runInAction(() => {
        this.allGroups = groups
        this.resources = resources
        this.setGender(avatarGenders.find((gender) => resources.some((face) => face.gender === gender)) ?? 'male')
      })
    })
    const { error } = this.loadingCatalogue
    if (error !== undefined) console.debug(`Failed to load avatar resources: ${error}`)
  }

  setDisplayName(name: string) {
    this.displayName = name
    this.fault = undefined
  }

  setGender(gender: AvatarGenderFilter) {
    if (this.changingAvatar.isRunning) return
    this.gender = gender
    const { groups, groupCode } = this
    const isThere = groups.some(({ code }) => code === groupCode)
    this.setGroup(isThere ? groupCode : (groups[0]?.code ?? this.ofGender[0]?.groupCode ?? 'default'))
  }

  setGroup(code: string) {
    this.groupCode = code
    this.showNextBatch()
  }

  showNextBatch() {
    const faces = this.ofGender.filter(({ groupCode }) => groupCode === this.groupCode)
    this.batch = this.picker.next(`${this.groupCode}\u001f${this.gender}`, faces)
  }

  /** Answers whether the profile is saved. */
  save(): Promise<boolean> {
    const { session, updateProfile, snackBars } = this.services
    const { profile } = this
    if (!profile) return Promise.resolve(false)
    return this.saving.run(async () => {
      try {
        const saved = await updateProfile({
          displayName: this.displayName.trim(),
          biography: profile.biography ?? null,
          preferredLanguage: profile.preferredLanguage ?? 'system',
          expectedVersion: profile.profileVersion,
        })
        session.replaceViewer(saved)
        this.keep(saved)
        // An earlier try may have failed a moment ago.
        snackBars.dismiss()
      } catch (error) {
        snackBars.show(explain(error, {}, 'saveFailed'))
        // Which names may be is the backend's to say, and why not, the field's.
        runInAction(() => {
          this.fault = displayNameFault(this.displayName)
        })
        // Changed elsewhere meanwhile: the next try knows of it.
        if (apiErrorCode(error) === 'VERSION_CONFLICT') this.keep(await this.services.fetchViewer())
        throw error
      }
    })
  }

  chooseRandom() {
    return this.changeAvatar(() => this.services.avatars.randomizeAvatar())
  }

  async choose(resourceId: string) {
    if (this.changingAvatar.isRunning) return
    this.applyingResourceId = resourceId
    await this.changeAvatar(() => this.services.avatars.selectAvatarResource(resourceId))
    runInAction(() => {
      this.applyingResourceId = undefined
    })
  }

  async upload() {
    const picture = await this.services.images.pick({ source: 'gallery', mostPixels: 512 })
    if (!picture) return
    await this.changeAvatar(
      async () => this.services.avatars.uploadAvatarImage(new Uint8Array(await picture.arrayBuffer())),
      { done: 'avatarUploadedSuccessfully', failed: 'failedToUploadAvatar' },
    )
  }

  private async changeAvatar(
    change: () => Promise<Viewer>,
    texts = { done: 'avatarSelectedSuccessfully', failed: 'failedToSetAvatar' } as
      | { readonly done: 'avatarSelectedSuccessfully'; readonly failed: 'failedToSetAvatar' }
      | { readonly done: 'avatarUploadedSuccessfully'; readonly failed: 'failedToUploadAvatar' },
  ) {
    const { session, snackBars } = this.services
    const isDone = await this.changingAvatar.run(async () => {
      const viewer = await change()
      session.replaceViewer(viewer)
      this.keep(viewer)
    })
    if (isDone) snackBars.show(texts.done)
    else if (this.changingAvatar.error) {
      snackBars.show(explain(this.changingAvatar.error, pictureRefusals, texts.failed))
    }
  }

  private keep(profile: Viewer) {
    this.profile = profile
  }
}
