import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { Button } from '#ui/kit/button.tsx'
import { TextField } from '#ui/kit/fields/text-field.tsx'
import { ListRow } from '#ui/kit/list.tsx'
import { Dialog } from '#ui/kit/overlay/dialog.tsx'
import { useTexts } from '#ui/texts.ts'
import { longestNote, type PinnedMistake } from '../data/pins.ts'
import type { PinBoard } from './pin-board.ts'

/** Which pin gives way to the fourth, and what the player wants to remember. */
export const PinDialogs = observer(function PinDialogs({ pins }: { pins: PinBoard }) {
  const texts = useTexts()
  const { waiting, edited } = pins
  const nameOf = ({ note, isOnlyMove }: PinnedMistake) =>
    note || (isOnlyMove ? texts.onlyOneOrTwoMovesHeld : texts.noteMistake)
  return (
    <>
      <Dialog
        open={waiting !== undefined}
        onClose={() => pins.replace()}
        title={texts.youCanPinUpTo3}
        actions={
          <Button kind="secondary" onClick={() => pins.replace()}>
            {texts.cancel}
          </Button>
        }
      >
        {pins.pins?.map((pin) => (
          <ListRow
            key={pin.key}
            title={texts.replaceMoveXX(pin.number, nameOf(pin))}
            data-key={`training.pin_replace.${pin.number}`}
            onClick={() => pins.replace(pin.key)}
          />
        ))}
      </Dialog>
      {edited && <NoteDialog key={edited.key} pins={pins} note={edited.note} />}
    </>
  )
})

function NoteDialog({ pins, note }: { pins: PinBoard; note: string }) {
  const texts = useTexts()
  const [text, setText] = useState(note)
  const cancel = () => pins.edit(undefined)
  return (
    <Dialog
      open
      onClose={cancel}
      title={texts.note}
      actions={
        <>
          <Button kind="secondary" onClick={cancel}>
            {texts.cancel}
          </Button>
          <Button data-key="training.pin_save" onClick={() => pins.setNote(text)}>
            {texts.save}
          </Button>
        </>
      }
    >
      <TextField
        label={texts.aNoteForYourNextGame}
        value={text}
        onValueChange={setText}
        maxLength={longestNote}
        data-key="training.pin_note_field"
      />
    </Dialog>
  )
}
