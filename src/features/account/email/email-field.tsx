import { TextField, type TextFieldProps } from '#ui/kit/fields/text-field.tsx'
import { useTexts } from '#ui/texts.ts'

/** An address, which password managers take for the name of an account unless `autoComplete` says otherwise. */
export function EmailField(props: Omit<TextFieldProps, 'label' | 'type'>) {
  const texts = useTexts()
  return (
    <TextField
      label={texts.email}
      type="email"
      inputMode="email"
      autoComplete="username email"
      autoCapitalize="none"
      autoCorrect="off"
      spellCheck={false}
      enterKeyHint="next"
      {...props}
    />
  )
}
