import { useEffect, useState } from 'react'
import { ErrorState, LoadingState } from '#ui/kit/message.tsx'
import { Page } from '#ui/kit/page.tsx'
import { replacePage, useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { roomInviteServiceProvider } from './room-invites.ts'

/** Behind an invitation's link: takes the seat and goes on into the room. */
export default function RoomInvitationPage({ token, region }: { token: string; region?: string | undefined }) {
  const texts = useTexts()
  const navigation = useNavigation()
  const invites = useService(roomInviteServiceProvider)
  const [failed, setFailed] = useState(false)
  useEffect(() => {
    let here = true
    invites.joinFriendRoomInvite(token, region).then(
      (roomId) => here && replacePage(navigation, `/play/${encodeURIComponent(roomId)}`, undefined, '/play'),
      () => here && setFailed(true),
    )
    return () => {
      here = false
    }
  }, [invites, navigation, token, region])
  return (
    <Page title={texts.playWithFriends} back="/play">
      {failed ? <ErrorState text={texts.theInvitationExpired} /> : <LoadingState text={texts.enteringGame} />}
    </Page>
  )
}
