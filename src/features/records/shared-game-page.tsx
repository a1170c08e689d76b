import { useAnswer } from '#ui/answer.ts'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useOwnTexts } from '#ui/texts.ts'
import { GameReplay } from './game-replay.tsx'
import { keptGamesProvider } from './kept-game.ts'
import { recordTexts } from './texts.ts'

/** A game for somebody who was sent its address, with or without the app. */
export default function SharedGamePage({ token }: { token: string }) {
  const games = useService(keptGamesProvider)
  const navigation = useNavigation()
  const { noLongerShown } = useOwnTexts(recordTexts)
  const answer = useAnswer(['shared-game', token], () => games.findShared(token))
  return (
    <GameReplay answer={answer} missing={noLongerShown} from="end" back={false} onPlay={() => navigation.go('/play')} />
  )
}
