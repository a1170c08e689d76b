import { observer } from 'mobx-react-lite'
import type { SubmitEvent } from 'react'
import { apiClientProvider } from '#core/net/api-client.ts'
import { useController } from '#ui/controller.ts'
import { Button } from '#ui/kit/button.tsx'
import { TextField } from '#ui/kit/fields/text-field.tsx'
import { FormError } from '#ui/kit/message.tsx'
import { Page } from '#ui/kit/page.tsx'
import { Phrase } from '#ui/kit/phrase.tsx'
import { PlayerAvatar } from '#ui/kit/picture/avatar.tsx'
import { useService } from '#ui/services.ts'
import { useSay, useTexts } from '#ui/texts.ts'
import { updateProfile } from '../profile-update.ts'
import { sessionControllerProvider } from '../session.ts'
import { SignOutButton } from '../sign-out.tsx'
import { ProfileSetupForm } from './profile-setup.ts'

const ProfileSetupPage = observer(function ProfileSetupPage() {
  const texts = useTexts()
  const say = useSay()
  const session = useService(sessionControllerProvider)
  const form = useController(
    (get) => new ProfileSetupForm(session, (profile) => updateProfile(get(apiClientProvider), profile)),
  )
  const { isRunning: isSaving, error } = form.saving
  const save = (event: SubmitEvent) => {
    event.preventDefault()
    void form.save()
  }
  return (
    <Page title={texts.confirmDisplayName} back={false}>
      <form noValidate onSubmit={save} className="flex flex-1 flex-col gap-6">
        <p className="text-lg text-balance">
          <Phrase>{texts.chooseTheNameOtherPlayersWill}</Phrase>
        </p>
        <div className="flex flex-col items-center gap-3 py-4">
          <PlayerAvatar
            name={form.displayName}
            imageUrl={session.viewer?.avatarUrl}
            size={112}
            className="shadow-lg ring-4 ring-surface"
          />
          <p aria-hidden className="min-h-9 max-w-full truncate font-display text-2xl font-semibold">
            {form.displayName}
          </p>
        </div>
        <TextField
          data-key="onboarding.profile.displayName"
          label={texts.displayName}
          hint={texts.thisNameAppearsInGamesAnd}
          error={form.fault && say(form.fault)}
          value={form.displayName}
          onValueChange={form.setDisplayName}
          readOnly={isSaving}
          maxLength={48}
          autoComplete="nickname"
          enterKeyHint="done"
        />
        {error !== undefined && <FormError>{texts.saveFailed}</FormError>}
        <div className="mt-auto flex flex-col gap-1">
          <Button wide size="large" type="submit" data-key="onboarding.profile.submit" busy={isSaving}>
            {texts.continue}
          </Button>
          <SignOutButton disabled={isSaving} />
        </div>
      </form>
    </Page>
  )
})

export default ProfileSetupPage
