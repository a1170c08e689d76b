import { observer } from 'mobx-react-lite'
import { apiClientProvider } from '#core/net/api-client.ts'
import { useAnswer } from '#ui/answer.ts'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { rankLabel } from '../rank.ts'
import { standingText } from '../rating/rating-history.ts'
import { useMyRating } from '../rating-card.tsx'
import { fetchUserStats } from '../user-stats.ts'
import { MyDataView } from './my-data-view.tsx'

export default observer(function MyDataPage() {
  const texts = useTexts()
  const navigation = useNavigation()
  const api = useService(apiClientProvider)
  const stats = useAnswer(['rating', 'games'], () => fetchUserStats(api))
  const { data: rating } = useMyRating()
  const { goRank } = stats.data ?? {}
  return (
    <MyDataView
      isLoading={stats.state === 'loading'}
      games={stats.data}
      rating={
        rating?.configured
          ? standingText(texts, rating.goRank, rating.rankPoints)
          : goRank
            ? rankLabel(texts, goRank)
            : '-'
      }
      onRating={() => navigation.push('/rating')}
    />
  )
})
