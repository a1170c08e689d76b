import { makeAutoObservable, runInAction } from 'mobx'
import { explain } from '#core/net/explain.ts'
import { Task } from '#core/task.ts'
import type { SnackBars } from '#ui/kit/overlay/snack-bars.ts'
import type { UserApi } from '../user-api.ts'
import { isFollowed, type UserSummary } from '../user-summary.ts'

/** Where two players have met: a stranger is followed by the game they share. */
export interface Meeting {
  readonly roomId?: string | undefined
  readonly recordId?: string | undefined
}

/** Following one player, and leaving them again. */
export class PlayerFollow {
  /** The player as the last change left them. */
  changed: UserSummary | undefined
  readonly changing = new Task()

  constructor(
    private readonly users: Pick<
      UserApi,
      'followUser' | 'unfollowUser' | 'followRoomOpponent' | 'followGameRecordOpponent'
    >,
    private readonly snackBars: Pick<SnackBars, 'show'>,
    private readonly meeting: Meeting,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  start() {
    return this.changing.leave
  }

  async toggle(player: Pick<UserSummary, 'userId' | 'followState'>) {
    const isDone = await this.changing.run(async () => {
      const changed = await this.change(player)
      runInAction(() => {
        this.changed = changed
      })
    })
    if (!isDone && this.changing.error) this.snackBars.show(explain(this.changing.error))
  }

  private change({ userId, followState }: Pick<UserSummary, 'userId' | 'followState'>): Promise<UserSummary> {
    const { roomId, recordId } = this.meeting
    if (isFollowed(followState)) return this.users.unfollowUser(userId)
    if (followState === 'FOLLOWS_YOU') return this.users.followUser(userId)
    if (roomId) return this.users.followRoomOpponent(roomId)
    return recordId ? this.users.followGameRecordOpponent(recordId) : this.users.followUser(userId)
  }
}
