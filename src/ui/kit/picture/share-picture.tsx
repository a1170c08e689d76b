import { Share2 } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { shareSheetProvider } from '#core/platform/share.ts'
import { Task } from '#core/task.ts'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { Button } from '../button.tsx'
import { FormError } from '../message.tsx'
import { Dialog } from '../overlay/dialog.tsx'
import { pictureOf } from './picture.ts'

export interface SharePictureProps {
  readonly open: boolean
  readonly onClose: () => void
  readonly title: string
  /** Asked for when the picture is sent. */
  readonly fileName: () => string
  readonly shareKey: string
  readonly failedKey?: string
  /** The card still waits for something to show. */
  readonly preparing?: boolean
  /** A card of 360 by 480 pixels. */
  readonly children: ReactNode
}

const card = { width: 360, height: 480 }

/** Shows a card and hands it on as a picture. */
export const SharePicture = observer(function SharePicture(props: SharePictureProps) {
  const { open, onClose, title, preparing = false } = props
  const texts = useTexts()
  const shareSheet = useService(shareSheetProvider)
  const [sharing] = useState(() => new Task())
  const shown = useRef<HTMLDivElement>(null)

  const share = () =>
    sharing.run(async () => {
      const picture = await pictureOf(shown.current!)
      const files = [new File([picture], props.fileName(), { type: 'image/png' })]
      if ((await shareSheet.share({ title, files })) === 'failed') throw new Error('The picture could not be shared')
    })
  return (
    <Dialog
      open={open}
      onClose={onClose}
      title={title}
      actions={
        <>
          <Button kind="secondary" onClick={onClose}>
            {texts.close}
          </Button>
          <Button
            icon={<Share2 />}
            busy={sharing.isRunning || preparing}
            data-key={props.shareKey}
            onClick={() => void share()}
          >
            {texts.share}
          </Button>
        </>
      }
    >
      <Fitted>
        <div ref={shown} style={card} className="overflow-clip text-ink">
          {props.children}
        </div>
      </Fitted>
      {sharing.error !== undefined && (
        <FormError data-key={props.failedKey}>{texts.couldntCreateThePosterPleaseTry}</FormError>
      )}
    </Dialog>
  )
})

/** Shows a card as large as there is room for it, without laying it out anew. */
function Fitted({ children }: { children: ReactNode }) {
  const place = useRef<HTMLDivElement>(null)
  const [scale, setScale] = useState(0)
  useLayoutEffect(() => {
    const observer = new ResizeObserver(([entry]) => setScale(entry!.contentRect.width / card.width))
    observer.observe(place.current!)
    return () => observer.disconnect()
  }, [])
  return (
    <div ref={place} className="relative mx-auto aspect-3/4 w-full max-w-[45dvh] rounded-lg">
      <div className="absolute origin-top-left" style={{ ...card, transform: `scale(${scale})` }}>
        {children}
      </div>
    </div>
  )
}
