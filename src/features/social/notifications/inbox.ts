import { makeAutoObservable, observable } from 'mobx'
import { explain } from '#core/net/explain.ts'
import { Task } from '#core/task.ts'
import type { SnackBars } from '#ui/kit/overlay/snack-bars.ts'
import type { AppNotification, NotificationsService } from './notifications.ts'

/** What the player has read since the list came: it shows at once, whatever the network does. */
export class Inbox {
  readonly markingAll = new Task()
  private readonly read = observable.map<string, string>()

  constructor(
    private readonly service: Pick<NotificationsService, 'markRead' | 'markAllRead'>,
    private readonly snackBars: Pick<SnackBars, 'show'>,
  ) {
    makeAutoObservable<this, 'read'>(this, { read: false }, { autoBind: true })
  }

  start() {
    return this.markingAll.leave
  }

  /** The notification as the player knows it. */
  seen(notification: AppNotification): AppNotification {
    const readAt = notification.readAt ?? this.read.get(notification.id)
    return readAt === notification.readAt ? notification : { ...notification, readAt }
  }

  open(notification: AppNotification) {
    if (this.seen(notification).readAt) return
    this.read.set(notification.id, new Date().toISOString())
    // The next list tells whether it arrived.
    this.service.markRead(notification.id).catch(() => undefined)
  }

  async markAllRead(shown: readonly AppNotification[]) {
    if (this.markingAll.isRunning) return
    const fresh = shown.filter((notification) => !this.seen(notification).readAt)
    const now = new Date().toISOString()
    for (const { id } of fresh) this.read.set(id, now)
    await this.markingAll.run(() => this.service.markAllRead())
    if (this.markingAll.error === undefined) return
    for (const { id } of fresh) this.read.delete(id)
    this.snackBars.show(explain(this.markingAll.error))
  }
}
