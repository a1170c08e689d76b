import { observer } from 'mobx-react-lite'
import { useAnswer } from '#ui/answer.ts'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { useService } from '#ui/services.ts'
import { ChatBubbles } from './chat-bubbles.tsx'
import type { GameChatFeed } from './chat-feed.ts'
import { closedChat, gameChatServiceProvider } from './chat-service.ts'
import { ChatSheet } from './chat-sheet.tsx'

/** The sheet in which a player reads and speaks. */
export const RoomChat = observer(function RoomChat({ feed, roomId }: { feed: GameChatFeed; roomId: string }) {
  const service = useService(gameChatServiceProvider)
  const snackBars = useService(snackBarsProvider)
  const { data, state } = useAnswer(['opponent', roomId, 'chat'], () => service.capability(roomId), {
    enabled: feed.isPanelOpen,
  })
  return (
    <ChatSheet
      open={feed.isPanelOpen && state !== 'loading'}
      onClose={feed.closePanel}
      messages={feed.entries}
      capability={data ?? closedChat}
      sending={feed.sending.isRunning}
      onSend={async (presetCode) => {
        const refusal = await feed.send(presetCode)
        feed.closePanel()
        if (refusal) snackBars.show(refusal)
      }}
    />
  )
})

/** What either side has just said, over the board. */
export const RoomBubbles = observer(function RoomBubbles({ feed }: { feed: GameChatFeed }) {
  return feed.isOpen ? <ChatBubbles {...feed.said} /> : null
})
