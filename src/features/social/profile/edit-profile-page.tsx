import { observer } from 'mobx-react-lite'
import { apiClientProvider } from '#core/net/api-client.ts'
import { imagePickerProvider } from '#core/platform/images.ts'
import { authRepositoryProvider } from '#features/account/auth-repository.ts'
import { emailVerificationPromptProvider } from '#features/account/email/email-verification.ts'
import { updateProfile } from '#features/account/profile-update.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { useController } from '#ui/controller.ts'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useSay } from '#ui/texts.ts'
import { avatarApiProvider } from './avatar-api.ts'
import { EditProfileView } from './edit-profile-view.tsx'
import { ProfileEditor } from './profile-editor.ts'

export default observer(function EditProfilePage() {
  const say = useSay()
  const navigation = useNavigation()
  const { viewer } = useService(sessionControllerProvider)
  const emailPrompt = useService(emailVerificationPromptProvider)
  const editor = useController(
    (get) =>
      new ProfileEditor({
        session: get(sessionControllerProvider),
        fetchViewer: () => get(authRepositoryProvider).fetchViewer(),
        updateProfile: (profile) => updateProfile(get(apiClientProvider), profile),
        avatars: get(avatarApiProvider),
        images: get(imagePickerProvider),
        snackBars: get(snackBarsProvider),
      }),
  )
  const { gender, groups, groupCode, batch, applyingResourceId, loadingCatalogue } = editor
  return (
    <EditProfileView
      state={editor.isLoaded ? 'ready' : editor.loading.error ? 'failed' : 'loading'}
      onRetry={editor.load}
      avatarUrl={viewer?.avatarUrl}
      fallbackName={viewer?.displayName || viewer?.email || 'U'}
      avatarBusy={editor.changingAvatar.isRunning}
      displayName={editor.displayName}
      onDisplayName={editor.setDisplayName}
      nameFault={editor.fault && say(editor.fault)}
      saving={editor.saving.isRunning}
      onSave={async () => {
        if (await editor.save()) navigation.back('/more')
      }}
      catalogue={{
        isLoading: loadingCatalogue.isRunning,
        hasFailed: loadingCatalogue.error !== undefined,
        gender,
        groups,
        groupCode,
        batch,
        applyingResourceId,
      }}
      onRetryCatalogue={editor.loadCatalogue}
      onGender={editor.setGender}
      onGroup={editor.setGroup}
      onNextBatch={editor.showNextBatch}
      onChoose={editor.choose}
      onRandom={editor.chooseRandom}
      onUpload={editor.upload}
      unconfirmedEmail={viewer?.emailVerified ? undefined : viewer?.email}
      onVerifyEmail={() => void emailPrompt.promptEmailVerification('settings')}
      onDeleteAccount={viewer && (() => navigation.push('/settings/delete-account'))}
    />
  )
})
