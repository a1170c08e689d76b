import { makeAutoObservable } from 'mobx'
import { explain } from '#core/net/explain.ts'
import { Task } from '#core/task.ts'
import type { SnackBars } from '#ui/kit/overlay/snack-bars.ts'
import type { GroupsService } from './groups-service.ts'
import { groupTexts } from './texts.ts'

const refusals = { TEXT_TOO_LONG: groupTexts.textIsTooLong }

/** Founding a club. */
export class NewGroup {
  isOpen = false
  name = ''
  description = ''
  isPublic = true
  readonly saving = new Task()

  constructor(
    private readonly service: Pick<GroupsService, 'createGroup'>,
    private readonly snackBars: Pick<SnackBars, 'show'>,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  start() {
    return this.saving.leave
  }

  open() {
    this.name = ''
    this.description = ''
    this.isPublic = true
    this.isOpen = true
  }

  close() {
    this.isOpen = false
  }

  setName(name: string) {
    this.name = name
  }

  setDescription(description: string) {
    this.description = description
  }

  setPublic(isPublic: boolean) {
    this.isPublic = isPublic
  }

  async submit() {
    const { name, description, isPublic, saving } = this
    if (!name.trim() || saving.isRunning) return
    const isDone = await saving.run(() =>
      this.service.createGroup({ name: name.trim(), description: description.trim(), isPublic }),
    )
    if (isDone) {
      this.close()
      this.snackBars.show('clubCreated')
    } else if (saving.error) this.snackBars.show(explain(saving.error, refusals, 'failedToCreatePleaseTryAgain'))
  }
}

/** Telling a club something. */
export class GroupPost {
  text = ''
  readonly posting = new Task()

  constructor(
    private readonly groupId: string,
    private readonly service: Pick<GroupsService, 'publishNews'>,
    private readonly snackBars: Pick<SnackBars, 'show'>,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  start() {
    return this.posting.leave
  }

  setText(text: string) {
    this.text = text
  }

  async submit() {
    const { text, posting } = this
    if (!text.trim() || posting.isRunning) return
    if (await posting.run(() => this.service.publishNews(this.groupId, text.trim()))) {
      // On a slow line the next one may have been begun.
      if (this.text === text) this.setText('')
      this.snackBars.show('postPublished')
    } else if (posting.error) this.snackBars.show(explain(posting.error, refusals, 'failedToPostPleaseTryAgain'))
  }
}
