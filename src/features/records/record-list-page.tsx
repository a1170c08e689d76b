import { observer } from 'mobx-react-lite'
import { describeResult } from '#core/go/game-result.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { useAnswer } from '#ui/answer.ts'
import { useDayText } from '#ui/day-text.ts'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useSay } from '#ui/texts.ts'
import { keptGamesProvider, toneFor } from './kept-game.ts'
import { RecordList } from './record-list.tsx'

const RecordListPage = observer(function RecordListPage() {
  const say = useSay()
  const { moment } = useDayText()
  const navigation = useNavigation()
  const games = useService(keptGamesProvider)
  const snackBars = useService(snackBarsProvider)
  const { viewer } = useService(sessionControllerProvider)
  const { data, state, refresh } = useAnswer(['game-records'], () => games.list())
  return (
    <RecordList
      records={data?.map((game) => ({
        ...game,
        tone: toneFor(game, viewer?.id),
        result: game.result && say(describeResult(game.result)),
        date: game.playedAt && moment(game.playedAt),
      }))}
      hasFailed={state === 'failed'}
      onRetry={refresh}
      onRefresh={async () => {
        if (!(await refresh())) snackBars.show('failedToLoadPleaseTryAgain')
      }}
      onOpen={(id) => navigation.push(`/game-records/${encodeURIComponent(id)}`)}
      onPlay={() => navigation.go('/play')}
    />
  )
})

export default RecordListPage
