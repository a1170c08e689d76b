import { Share2 } from 'lucide-react'
import { useEffect, useState } from 'react'
import { outdate } from '#ui/answer.ts'
import { Button, IconButton } from '#ui/kit/button.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { queryClientProvider } from '#ui/query-client.ts'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { ShareGame } from './share-game.tsx'

interface AfterGameProps {
  readonly recordId: string
  readonly isLost: boolean
  readonly mayShare: boolean
}

/** What can be done with a game that has just been kept: show it to somebody, and after a loss see where it turned. */
export function AfterGame({ recordId, isLost, mayShare }: AfterGameProps) {
  const texts = useTexts()
  const navigation = useNavigation()
  const client = useService(queryClientProvider)
  const [isSharing, setSharing] = useState(false)
  useEffect(() => void outdate(client, 'game-records'), [client])
  const share = () => setSharing(true)
  return (
    <div className="flex items-center gap-2">
      {isLost && (
        <Button
          kind="secondary"
          size="small"
          className="flex-1"
          data-key="game_result.challenge"
          onClick={() => navigation.push(`/game-records/${encodeURIComponent(recordId)}?focus=analysis`)}
        >
          {texts.seeYourBiggestMistakes}
        </Button>
      )}
      {isLost ? (
        <IconButton label={texts.sharePoster} data-key="game_result.share_poster" onClick={share}>
          <Share2 />
        </IconButton>
      ) : (
        <Button kind="secondary" wide icon={<Share2 />} data-key="game_result.share_poster" onClick={share}>
          {texts.sharePoster}
        </Button>
      )}
      <ShareGame recordId={recordId} open={isSharing} onClose={() => setSharing(false)} mayShare={mayShare} />
    </div>
  )
}
