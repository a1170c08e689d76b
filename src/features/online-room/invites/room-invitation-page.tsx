import { observer } from 'mobx-react-lite'
import { useController } from '#ui/controller.ts'
import { Button } from '#ui/kit/button.tsx'
import { LoadingState } from '#ui/kit/message.tsx'
import { Page } from '#ui/kit/page.tsx'
import { replacePage, useNavigation } from '#ui/navigation.ts'
import { useSay, useTexts } from '#ui/texts.ts'
import { NoGame } from '../no-game.tsx'
import { RoomArrival, roomInviteServiceProvider } from './room-invites.ts'

/** Behind an invitation's link: takes the seat and goes on into the room, or says what stands in the way. */
const RoomInvitationPage = observer(function RoomInvitationPage({
  token,
  region,
}: {
  token: string
  region?: string | undefined
}) {
  const texts = useTexts()
  const say = useSay()
  const navigation = useNavigation()
  const arrival = useController(
    (get) =>
      new RoomArrival(get(roomInviteServiceProvider), { token, region }, (roomId) =>
        replacePage(navigation, `/play/${encodeURIComponent(roomId)}`, undefined, '/play'),
      ),
    `${region} ${token}`,
  )
  const { failure } = arrival
  return (
    <Page title={texts.playWithFriends} back="/play">
      {failure === undefined ? (
        <LoadingState text={texts.enteringGame} />
      ) : (
        <NoGame
          why={say(failure)}
          action={
            arrival.mayTryAgain && (
              <div className="flex flex-col gap-3">
                {arrival.isBusy && (
                  // It keeps this page: who has finished the game goes back to the invitation.
                  <Button data-key="invitation.other_game" onClick={() => navigation.push('/play')}>
                    {texts.returnToGame}
                  </Button>
                )}
                <Button kind="secondary" data-key="invitation.retry" onClick={arrival.join}>
                  {texts.retry}
                </Button>
              </div>
            )
          }
        />
      )}
    </Page>
  )
})

export default RoomInvitationPage
