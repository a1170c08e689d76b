import { observer } from 'mobx-react-lite'
import { sessionControllerProvider } from '#features/account/session.ts'
import { useAnswer } from '#ui/answer.ts'
import { usePagedList } from '#ui/kit/paged-list.ts'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useAppLocale } from '#ui/texts.ts'
import type { FeaturedGameSummary } from './featured-game.ts'
import { featuredGamesProvider } from './featured-service.ts'
import { SpectateHallView } from './spectate-hall-view.tsx'

const keyOf = ({ id }: FeaturedGameSummary) => id

export default observer(function SpectateHallPage() {
  const navigation = useNavigation()
  const locale = useAppLocale()
  const games = useService(featuredGamesProvider)
  const { viewer } = useService(sessionControllerProvider)
  const hall = useAnswer(['featured-games', 'hall'], () => games.isHallOpen(), { enabled: viewer !== undefined })
  const isOpen = hall.data === true
  const featured = usePagedList({
    key: ['featured-games', locale],
    load: (after: string | undefined) => games.list(locale, after),
    keyOf,
    enabled: isOpen,
  })
  return (
    <SpectateHallView
      featured={isOpen ? featured : undefined}
      onOpen={(id) => navigation.push(`/spectate/${encodeURIComponent(id)}`)}
      onWatch={({ roomId, token, region }) => {
        const query = new URLSearchParams({ token, r: region })
        navigation.push(`/watch/${encodeURIComponent(roomId)}?${query}`)
      }}
    />
  )
})
