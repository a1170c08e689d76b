import { Container } from '#core/container.ts'
import { ChannelFailure } from '#core/platform/channels.ts'
import { imagePickerProvider } from '#core/platform/images.ts'
import { type SessionController, sessionControllerProvider } from '#features/account/session.ts'
import { photoQuotaProvider } from '#features/photo-scoring/photo-scoring.ts'
import PhotoScoringPage from '#features/photo-scoring/photo-scoring-page.tsx'
import { SnackBarHost } from '#ui/kit/overlay/snack-bar-host.tsx'
import { asked } from './people/people.ts'
import { Stage } from './stage.tsx'

const quota = {
  ...{ resourceCode: 'PHOTO_BOARD_SCORING', mode: 'LIMITED', used: 0, limit: 1, remaining: 1, resetsAt: undefined },
  isGuest: false,
}

const container = new Container()
  .set(sessionControllerProvider, { viewer: { id: 'me' } } as SessionController)
  .set(photoQuotaProvider, async () => quota)

if (asked.has('refused')) {
  const refuse = () => Promise.reject(new ChannelFailure('camera_access_denied', 'The camera is not allowed'))
  container.set(imagePickerProvider, { pick: refuse })
}

/** Players can't open it: nothing knows stones on photos yet. "?photo-scoring&refused" has a camera that is not allowed. */
export default function PhotoScoringDemo() {
  return (
    <Stage container={container}>
      <PhotoScoringPage />
      <SnackBarHost />
    </Stage>
  )
}
