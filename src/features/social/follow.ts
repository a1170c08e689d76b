import { makeAutoObservable, runInAction } from 'mobx'
import { Task } from '#core/task.ts'
import type { UserApi } from './user-api.ts'
import { isFollowed } from './user-summary.ts'

/** Following whom the player has just met at a board. */
export class OpponentFollow {
  isFollowing = false
  readonly asking = new Task()

  constructor(
    private readonly users: UserApi,
    private readonly roomId: string,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  start() {
    return this.asking.leave
  }

  follow() {
    return this.asking.run(async () => {
      const { followState } = await this.users.followRoomOpponent(this.roomId)
      runInAction(() => {
        this.isFollowing = isFollowed(followState)
      })
    })
  }
}
