import { makeAutoObservable, observable } from 'mobx'
import { explain } from '#core/net/explain.ts'
import type { SnackBars } from '#ui/kit/overlay/snack-bars.ts'
import type { UserApi } from '../user-api.ts'

/** Following and leaving people out of a list, several at once. */
export class FollowChanges {
  /** Whose button was just tapped, until the list shows what has come of it. */
  readonly busyUserIds = observable.set<string>()

  constructor(
    private readonly users: Pick<UserApi, 'followUser' | 'unfollowUser'>,
    private readonly snackBars: Pick<SnackBars, 'show'>,
    private readonly whenListed: () => Promise<unknown>,
  ) {
    makeAutoObservable(this, { busyUserIds: false }, { autoBind: true })
  }

  follow(userId: string) {
    return this.change(userId, this.users.followUser)
  }

  unfollow(userId: string) {
    return this.change(userId, this.users.unfollowUser)
  }

  private async change(userId: string, how: (userId: string) => Promise<unknown>) {
    if (this.busyUserIds.has(userId)) return
    this.busyUserIds.add(userId)
    try {
      await how(userId)
      await this.whenListed()
    } catch (error) {
      this.snackBars.show(explain(error))
    } finally {
      this.busyUserIds.delete(userId)
    }
  }
}
