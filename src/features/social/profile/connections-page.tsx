import { useQueryClient } from '@tanstack/react-query'
import { observer } from 'mobx-react-lite'
import { whenRenewed } from '#ui/answer.ts'
import { useController } from '#ui/controller.ts'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { usePagedList } from '#ui/kit/paged-list.ts'
import { useService } from '#ui/services.ts'
import { type FollowDirection, userApiProvider } from '../user-api.ts'
import type { UserSummary } from '../user-summary.ts'
import { ConnectionsView, type SocialConnection } from './connections-view.tsx'
import { FollowChanges } from './follow-changes.ts'

const keyOf = ({ userId }: UserSummary) => userId

function useConnections(direction: FollowDirection): SocialConnection {
  const users = useService(userApiProvider)
  const people = usePagedList({
    key: ['people', direction],
    load: (after: string | undefined) => users.socialConnections(direction, after),
    keyOf,
  })
  return { people, totalCount: Math.max(people.total ?? 0, people.items.length) }
}

export default observer(function ConnectionsPage() {
  const client = useQueryClient()
  const changes = useController(
    (get) => new FollowChanges(get(userApiProvider), get(snackBarsProvider), () => whenRenewed(client, 'people')),
  )
  return (
    <ConnectionsView
      following={useConnections('FOLLOWING')}
      followers={useConnections('FOLLOWERS')}
      busyUserIds={new Set(changes.busyUserIds)}
      onFollow={changes.follow}
      onUnfollow={changes.unfollow}
    />
  )
})
