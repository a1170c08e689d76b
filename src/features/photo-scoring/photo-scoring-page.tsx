import { Camera, Images, ScanLine, ShieldCheck } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { nativeChannelsProvider } from '#core/platform/channels.ts'
import { hapticsProvider } from '#core/platform/haptics.ts'
import { imagePickerProvider, isCameraAccessFailure } from '#core/platform/images.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { useController } from '#ui/controller.ts'
import { Button } from '#ui/kit/button.tsx'
import { useConfirm } from '#ui/kit/overlay/confirm.tsx'
import { Sheet } from '#ui/kit/overlay/dialog.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { Page } from '#ui/kit/page.tsx'
import { StonesTurning } from '#ui/kit/stones.tsx'
import { useHoldBack, useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useSay, useTexts } from '#ui/texts.ts'
import { loadBoardPhotoProvider } from './board-photo.ts'
import { CornerView } from './corner-view.tsx'
import { boardRecognizerProvider, PhotoScoring, photoQuotaProvider } from './photo-scoring.ts'

const PhotoScoringPage = observer(function PhotoScoringPage() {
  const texts = useTexts()
  const navigation = useNavigation()
  const [ask, question] = useConfirm()
  const scoring = useController(
    (get) =>
      new PhotoScoring(
        get(sessionControllerProvider).viewer?.id,
        get(photoQuotaProvider),
        get(imagePickerProvider),
        get(loadBoardPhotoProvider),
        get(boardRecognizerProvider),
      ),
  )
  const leave = async () => {
    const isSure =
      !scoring.isUnderWay ||
      (await ask({ title: texts.exitThisScoringSession, message: texts.thePhotoAndYourChangesWill }))
    if (!isSure) return
    scoring.restart()
    navigation.back('/more')
  }
  useHoldBack(scoring.isUnderWay, leave)
  const { photo } = scoring
  return (
    <Page
      title={texts.scoreFromPhoto}
      onBack={leave}
      width={photo ? 'full' : 'narrow'}
      className={photo && 'h-full p-0'}
    >
      {photo ? (
        <CornerView photo={photo} onCancel={scoring.dropPhoto} onConfirm={scoring.confirmCorners} />
      ) : (
        <StartPanel scoring={scoring} />
      )}
      <CameraRefusal scoring={scoring} />
      {question}
    </Page>
  )
})

/** Tells whoever has kept the camera from the app where to allow it; other failures pass with a word. */
const CameraRefusal = observer(function CameraRefusal({ scoring }: { scoring: PhotoScoring }) {
  const texts = useTexts()
  const snackBars = useService(snackBarsProvider)
  const channels = useService(nativeChannelsProvider)
  const [open, setOpen] = useState(false)
  const { error } = scoring.picking
  const isRefusal = isCameraAccessFailure(error, scoring.source)
  useEffect(() => {
    setOpen(isRefusal)
    if (error !== undefined && !isRefusal) snackBars.show('actionFailedTryAgain')
  }, [error, isRefusal, snackBars])
  const close = () => setOpen(false)
  const openSettings = async () => {
    close()
    const settings = channels.channel('net.kaloran.app/photo_image_codec').invoke('openSettings')
    await settings.catch(() => snackBars.show('actionFailedTryAgain'))
  }
  return (
    <Sheet
      open={open}
      onClose={close}
      title={texts.cameraUnavailable}
      data-key="photo_scoring.camera_refused"
      actions={
        <>
          <Button kind="quiet" onClick={close}>
            {texts.cancel}
          </Button>
          <Button onClick={openSettings}>{texts.openSystemSettings}</Button>
        </>
      }
    >
      <p className="px-4">{texts.allowCameraAccessInSystemSettings}</p>
    </Sheet>
  )
})

const StartPanel = observer(function StartPanel({ scoring }: { scoring: PhotoScoring }) {
  const texts = useTexts()
  const say = useSay()
  const navigation = useNavigation()
  const { viewer } = useService(sessionControllerProvider)
  const haptics = useService(hapticsProvider)
  const { phase, canPick } = scoring
  const pick = (source: 'camera' | 'gallery') => () => {
    haptics.play('selection')
    void scoring.pick(source)
  }
  return (
    <div className="grid gap-6 pt-6">
      <div className="grid justify-items-center gap-3 text-center">
        {scoring.isBusy ? <StonesTurning className="text-[64px]" /> : <ScanLine className="size-16 text-blue" />}
        <h2 className="font-display text-2xl font-semibold">{texts.scoreFromPhoto}</h2>
        <p role="status">{say(scoring.status)}</p>
        <p className="text-sm text-muted">{texts.captureTheFull19x19BoardWith}</p>
      </div>
      <div className="grid gap-3">
        <Button data-key="photo_scoring.choose_camera" icon={<Camera />} disabled={!canPick} onClick={pick('camera')}>
          {texts.takeBoardPhoto}
        </Button>
        <Button
          kind="secondary"
          data-key="photo_scoring.choose_photo"
          icon={<Images />}
          disabled={!canPick}
          onClick={pick('gallery')}
        >
          {texts.chooseFromLibrary}
        </Button>
        {phase === 'quotaUnavailable' && (
          <Button kind="secondary" data-key="photo_scoring.retry" onClick={scoring.loadQuota}>
            {texts.retry}
          </Button>
        )}
        {phase === 'unavailable' && (
          <Button kind="secondary" data-key="photo_scoring.retry_recognition" onClick={scoring.restart}>
            {texts.retry}
          </Button>
        )}
        {!viewer && (
          <Button kind="secondary" onClick={() => navigation.push('/login?from=/tools/photo-scoring')}>
            {texts.signIn}
          </Button>
        )}
      </div>
      <p className="flex items-center justify-center gap-2 text-sm text-muted">
        <ShieldCheck className="size-5 shrink-0" />
        {texts.recognitionStaysOnThisDeviceThe}
      </p>
    </div>
  )
})

export default PhotoScoringPage
