import { type ReactNode, useState } from 'react'
import { useTexts } from '#ui/texts.ts'
import { Button } from '../button.tsx'
import { Dialog } from './dialog.tsx'

export interface Question {
  title: ReactNode
  message?: ReactNode
  /** What the main button says; "Confirm" without it. */
  confirm?: string
  cancel?: string
  /** The answer destroys something. */
  danger?: boolean
  /** `false`: only the buttons answer, not a tap beside the dialog. */
  dismissible?: boolean
  'data-key'?: string
  /** Names the main button. */
  confirmKey?: string
}

export interface ConfirmDialogProps extends Question {
  open: boolean
  busy?: boolean
  onConfirm: () => void
  onClose: () => void
}

/** Asks before something happens. */
export function ConfirmDialog({
  open,
  message,
  confirm,
  cancel,
  danger,
  dismissible = true,
  confirmKey = 'confirm.accept',
  busy,
  onConfirm,
  onClose,
  ...rest
}: ConfirmDialogProps) {
  const texts = useTexts()
  return (
    <Dialog
      open={open}
      onClose={onClose}
      dismissible={dismissible && !busy}
      actions={
        <>
          <Button kind="secondary" disabled={busy} data-key="confirm.cancel" onClick={onClose}>
            {cancel ?? texts.cancel}
          </Button>
          <Button kind={danger ? 'danger' : 'primary'} busy={busy} data-key={confirmKey} onClick={onConfirm}>
            {confirm ?? texts.confirm}
          </Button>
        </>
      }
      {...rest}
    >
      {message}
    </Dialog>
  )
}

/**
 * Asks from inside a handler.
 *
 *     const [ask, question] = useConfirm()
 *     const remove = async () => (await ask({ title: texts.deleteAsk, danger: true })) && list.remove(item)
 *     return <>…{question}</>
 */
export function useConfirm(): [ask: (question: Question) => Promise<boolean>, dialog: ReactNode] {
  const [asked, setAsked] = useState<{ question: Question; answer: (yes: boolean) => void }>()
  const [open, setOpen] = useState(false)

  const ask = (question: Question) =>
    new Promise<boolean>((answer) => {
      asked?.answer(false)
      setAsked({ question, answer })
      setOpen(true)
    })
  const close = (yes: boolean) => {
    setOpen(false)
    asked?.answer(yes)
  }
  return [
    ask,
    asked && (
      <ConfirmDialog {...asked.question} open={open} onConfirm={() => close(true)} onClose={() => close(false)} />
    ),
  ]
}
