import { Container } from '#core/container.ts'
import { type SessionController, sessionControllerProvider } from '#features/account/session.ts'
import { photoQuotaProvider } from '#features/photo-scoring/photo-scoring.ts'
import PhotoScoringPage from '#features/photo-scoring/photo-scoring-page.tsx'
import { Stage } from './stage.tsx'

const quota = {
  ...{ resourceCode: 'PHOTO_BOARD_SCORING', mode: 'LIMITED', used: 0, limit: 1, remaining: 1, resetsAt: undefined },
}

const container = new Container()
  .set(sessionControllerProvider, { viewer: { id: 'me' } } as SessionController)
  .set(photoQuotaProvider, async () => quota)

/** Players can't open it: nothing knows stones on photos yet. */
export default function PhotoScoringDemo() {
  return (
    <Stage container={container}>
      <PhotoScoringPage />
    </Stage>
  )
}
