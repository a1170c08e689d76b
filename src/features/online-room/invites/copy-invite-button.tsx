import { Link } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useController } from '#ui/controller.ts'
import { Button, type ButtonProps } from '#ui/kit/button.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { RoomInvitation } from './room-invites.ts'

/** Copies the link that brings a friend into this room. */
export const CopyInviteButton = observer(function CopyInviteButton({
  roomId,
  ...button
}: ButtonProps & { roomId: string }) {
  const texts = useTexts()
  const snackBars = useService(snackBarsProvider)
  const invite = useController((get) => new RoomInvitation(get, roomId))
  const send = async () => {
    if (await invite.copy()) snackBars.show('inviteCopied')
    else if (invite.sending.error !== undefined) snackBars.show('somethingWentWrongTryAgainLater')
  }
  return (
    <Button icon={<Link />} busy={invite.sending.isRunning} onClick={send} {...button}>
      {texts.inviteFriends}
    </Button>
  )
})
