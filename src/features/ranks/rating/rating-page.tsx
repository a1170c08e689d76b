import { observer } from 'mobx-react-lite'
import { apiClientProvider } from '#core/net/api-client.ts'
import { usePagedList } from '#ui/kit/paged-list.ts'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useMyRating } from '../rating-card.tsx'
import type { RatingHistoryEntry } from './rating-history.ts'
import { fetchRatingHistory } from './rating-lists.ts'
import { RatingView } from './rating-view.tsx'

const keyOf = ({ id }: RatingHistoryEntry) => id

export default observer(function RatingPage() {
  const navigation = useNavigation()
  const api = useService(apiClientProvider)
  const rating = useMyRating()
  const history = usePagedList({ key: ['rating', 'history'], load: (after) => fetchRatingHistory(api, after), keyOf })
  return (
    <RatingView
      rating={rating}
      history={history}
      onSetRank={() => navigation.push('/onboarding/rank')}
      onLeaderboard={() => navigation.push('/rating/leaderboard')}
      onCalculator={() => navigation.push('/rating-calculator')}
      onOpenRecord={(id) => navigation.push(`/game-records/${encodeURIComponent(id)}`)}
    />
  )
})
