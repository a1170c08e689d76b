import { makeAutoObservable, runInAction } from 'mobx'
import { jsonMapOrEmpty } from '#core/json.ts'
import type { ApiClient } from '#core/net/api-client.ts'
import { gql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { Task } from '#core/task.ts'

const playerSummary =
  'userId displayName avatarUrl goRank followState canFollow title { titleId kind seasonKey division current }'

const followRoomOpponent = gql`
  mutation followRoomOpponent($roomId: ID!) { followRoomOpponent(roomId: $roomId) { target { ${playerSummary} } } }`

/** Following whom the player has just met at a board. */
export class OpponentFollow {
  isFollowing = false
  readonly asking = new Task()

  constructor(
    private readonly api: ApiClient,
    private readonly roomId: string,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  start() {
    return this.asking.leave
  }

  follow() {
    return this.asking.run(async () => {
      const state = await runGraphQlRequest(this.api, followRoomOpponent, {
        variables: { roomId: this.roomId },
        parse: (value) => jsonMapOrEmpty(jsonMapOrEmpty(value).target).followState,
      })
      runInAction(() => {
        this.isFollowing = state === 'FOLLOWING' || state === 'MUTUAL'
      })
    })
  }
}
