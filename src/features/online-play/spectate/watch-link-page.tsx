import { Link } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import type { PlainTextId } from '#core/l10n/table.ts'
import { Button } from '#ui/kit/button.tsx'
import { TextField } from '#ui/kit/fields/text-field.tsx'
import { EmptyState } from '#ui/kit/message.tsx'
import { Dialog } from '#ui/kit/overlay/dialog.tsx'
import { Page } from '#ui/kit/page.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useTexts } from '#ui/texts.ts'
import { parseWatchInput } from './watch-link.ts'

const faults: Readonly<Record<'noRoom' | 'noToken', PlainTextId>> = {
  noRoom: 'enterAValidRoomCodeOr',
  noToken: 'pasteTheFullSpectatorLinkIncluding',
}

/** Where somebody who was sent a link to a game comes to watch it. */
export default function WatchLinkPage() {
  const texts = useTexts()
  const navigation = useNavigation()
  const [isOpen, setOpen] = useState(false)
  const [input, setInput] = useState('')
  const [fault, setFault] = useState<PlainTextId>()
  const close = () => setOpen(false)

  const watch = (event?: FormEvent) => {
    event?.preventDefault()
    const target = parseWatchInput(input)
    if (typeof target === 'string') return setFault(faults[target])
    close()
    const query = new URLSearchParams({ token: target.token, r: target.region })
    navigation.push(`/watch/${encodeURIComponent(target.roomId)}?${query}`)
  }
  return (
    <Page title={texts.spectate} back="/more">
      <EmptyState
        title={texts.watchALiveGame}
        text={texts.pasteTheSpectatorLinkYouReceived}
        action={
          <Button data-key="spectate.open_link" icon={<Link />} onClick={() => setOpen(true)}>
            {texts.enterLink}
          </Button>
        }
      />
      <Dialog
        open={isOpen}
        onClose={close}
        title={texts.watchALiveGame}
        actions={
          <>
            <Button kind="secondary" onClick={close}>
              {texts.cancel}
            </Button>
            <Button data-key="play.watch_start" onClick={() => watch()}>
              {texts.startWatching}
            </Button>
          </>
        }
      >
        <form onSubmit={watch} className="flex flex-col gap-3">
          <p>{texts.pasteTheSpectatorLinkYouReceived}</p>
          <TextField
            data-key="play.watch_input"
            label={texts.roomCodeOrSpectatorLink}
            value={input}
            onValueChange={(text) => {
              setInput(text)
              setFault(undefined)
            }}
            error={fault && texts[fault]}
            autoCapitalize="off"
            autoComplete="off"
            spellCheck={false}
          />
        </form>
      </Dialog>
    </Page>
  )
}
