import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { apiClientProvider } from '#core/net/api-client.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { usePagedList } from '#ui/kit/paged-list.ts'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useMyRating } from '../rating-card.tsx'
import { LeaderboardView } from './leaderboard-view.tsx'
import { fetchLeaderboard, type RatingLeaderboardEntry } from './rating-lists.ts'

const keyOf = ({ userId }: RatingLeaderboardEntry) => userId

export default observer(function LeaderboardPage() {
  const navigation = useNavigation()
  const api = useService(apiClientProvider)
  const { viewer } = useService(sessionControllerProvider)
  const rating = useMyRating()
  const [region, setRegion] = useState({ regionId: '', rankedPlayers: 0 })
  const list = usePagedList({
    key: ['rating', 'leaderboard'],
    load: async (after: string | undefined) => {
      const { regionId, rankedPlayers, ...part } = await fetchLeaderboard(api, after)
      setRegion({ regionId, rankedPlayers })
      return part
    },
    keyOf,
  })
  const refresh = async () => (await Promise.all([rating.refresh(), list.refresh()])).every(Boolean)
  return (
    <LeaderboardView
      list={{ ...list, refresh }}
      {...region}
      me={
        viewer && rating.data?.configured
          ? { userId: viewer.id, displayName: viewer.displayName ?? '', rating: rating.data }
          : undefined
      }
      onOpen={(userId) => navigation.push(`/users/${encodeURIComponent(userId)}`)}
    />
  )
})
