import { Button } from '#ui/kit/button.tsx'
import { TextField, type TextFieldProps } from '#ui/kit/fields/text-field.tsx'
import { useTexts } from '#ui/texts.ts'
import { useCooldownSeconds } from './email-code-cooldown.ts'

export interface MailedCodeFieldProps extends Omit<TextFieldProps, 'label'> {
  /** Whose wait for the next code is shown. */
  cooldownKey: string
  isSending: boolean
  canSend: boolean
  onSend: () => void
  sendKey: string
}

/** Six digits from a mail, and the button that has them sent. */
export function MailedCodeField({ cooldownKey, isSending, canSend, onSend, sendKey, ...rest }: MailedCodeFieldProps) {
  const texts = useTexts()
  const seconds = useCooldownSeconds(cooldownKey)
  return (
    <TextField
      label={texts.emailVerificationCode}
      inputMode="numeric"
      autoComplete="one-time-code"
      size={6}
      maxLength={12}
      enterKeyHint="done"
      end={
        <Button
          kind="quiet"
          size="small"
          data-key={sendKey}
          busy={isSending}
          disabled={!canSend || seconds > 0}
          onClick={onSend}
          className="tabular-nums"
        >
          {!isSending && (seconds > 0 ? `${seconds}s` : texts.sendVerificationCode)}
        </Button>
      }
      {...rest}
    />
  )
}
