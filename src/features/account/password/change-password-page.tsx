import { observer } from 'mobx-react-lite'
import type { SubmitEvent } from 'react'
import { apiClientProvider } from '#core/net/api-client.ts'
import { useController } from '#ui/controller.ts'
import { Button } from '#ui/kit/button.tsx'
import { TextField } from '#ui/kit/fields/text-field.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { Page } from '#ui/kit/page.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { sessionControllerProvider } from '../session.ts'
import { changePassword, PasswordChangeForm } from './password-change.ts'

const ChangePasswordPage = observer(function ChangePasswordPage() {
  const texts = useTexts()
  const navigation = useNavigation()
  const { viewer } = useService(sessionControllerProvider)
  const snackBars = useService(snackBarsProvider)
  const form = useController(
    (get) => new PasswordChangeForm((...passwords) => changePassword(get(apiClientProvider), ...passwords)),
  )
  const isSaving = form.saving.isRunning

  const submit = async (event: SubmitEvent) => {
    event.preventDefault()
    const outcome = await form.submit()
    if (!outcome) return
    snackBars.show(outcome)
    if (outcome === 'passwordChanged') navigation.back('/more')
  }
  const fields = [
    { name: 'current', label: texts.currentPassword, autoComplete: 'current-password', enterKeyHint: 'next' },
    { name: 'next', label: texts.newPassword, autoComplete: 'new-password', enterKeyHint: 'next' },
    { name: 'confirmation', label: texts.confirmNewPassword, autoComplete: 'new-password', enterKeyHint: 'done' },
  ] as const
  return (
    <Page title={texts.changePassword} back="/more">
      <form noValidate onSubmit={submit} className="flex flex-col gap-4">
        {/* Tells password managers whose password changes. */}
        <input type="email" autoComplete="username" value={viewer?.email ?? ''} readOnly hidden />
        {fields.map(({ name, ...field }) => (
          <TextField
            key={name}
            {...field}
            type="password"
            data-key={`change_password.${name}`}
            value={form[name]}
            onValueChange={(value) => form.fill(name, value)}
            readOnly={isSaving}
          />
        ))}
        <Button wide type="submit" data-key="change_password.submit" busy={isSaving} className="mt-2">
          {isSaving ? texts.saving : texts.changePassword}
        </Button>
      </form>
    </Page>
  )
})

export default ChangePasswordPage
