import { useQueryClient } from '@tanstack/react-query'
import { observer } from 'mobx-react-lite'
import { describeResult } from '#core/go/game-result.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { outdate } from '#ui/answer.ts'
import { useDayText } from '#ui/day-text.ts'
import { usePagedList } from '#ui/kit/paged-list.ts'
import { useNavigation } from '#ui/navigation.ts'
import { usePageReturn } from '#ui/page-element.ts'
import { useService } from '#ui/services.ts'
import { useSay } from '#ui/texts.ts'
import { type KeptGame, keptGamesProvider, toneFor } from './kept-game.ts'
import { RecordList } from './record-list.tsx'

const keyOf = ({ id }: KeptGame) => id

const RecordListPage = observer(function RecordListPage() {
  const say = useSay()
  const { moment } = useDayText()
  const navigation = useNavigation()
  const games = useService(keptGamesProvider)
  const { viewer } = useService(sessionControllerProvider)
  const list = usePagedList({
    key: ['game-records'],
    load: (after: string | undefined) => games.list(after),
    keyOf,
  })
  const client = useQueryClient()
  // The whole list, as far as it was read: the place in it stays.
  usePageReturn(() => void outdate(client, 'game-records'))
  const shown = (game: KeptGame) => ({
    ...game,
    tone: toneFor(game, viewer?.id),
    result: game.result && say(describeResult(game.result)),
    date: game.playedAt && moment(game.playedAt),
  })
  return (
    <RecordList
      list={{ ...list, items: list.items.map(shown) }}
      onOpen={(id) => navigation.push(`/game-records/${encodeURIComponent(id)}`)}
      onPlay={() => navigation.go('/play')}
    />
  )
})

export default RecordListPage
