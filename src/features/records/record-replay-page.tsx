import { useAnswer } from '#ui/answer.ts'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useOwnTexts } from '#ui/texts.ts'
import { GameReplay } from './game-replay.tsx'
import { keptGamesProvider } from './kept-game.ts'
import { recordTexts } from './texts.ts'

/** One of the player's finished games, to be stepped through. */
export default function RecordReplayPage({ recordId }: { recordId: string }) {
  const games = useService(keptGamesProvider)
  const navigation = useNavigation()
  const { notAmongYours } = useOwnTexts(recordTexts)
  const answer = useAnswer(['game-record', recordId], () => games.find(recordId))
  const openReport = () => navigation.push(`/game-records/${encodeURIComponent(recordId)}/report`)
  return <GameReplay answer={answer} missing={notAmongYours} from="start" onReport={openReport} />
}
