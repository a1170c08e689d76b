import { observer } from 'mobx-react-lite'
import { type SubmitEvent, useEffect, useRef } from 'react'
import { appUiLocales } from '#core/l10n/locale.ts'
import { keepReturnPath } from '#core/return-path.ts'
import { useController } from '#ui/controller.ts'
import { Button } from '#ui/kit/button.tsx'
import { AppCard } from '#ui/kit/card.tsx'
import { TextField } from '#ui/kit/fields/text-field.tsx'
import { FormError } from '#ui/kit/message.tsx'
import { comeIntoSight } from '#ui/kit/motion.ts'
import { Page } from '#ui/kit/page.tsx'
import { useNavigation, usePlace } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useAppLocale, useOwnTexts, useSay, useTexts } from '#ui/texts.ts'
import { EmailField } from '../email/email-field.tsx'
import { MailedCodeField } from '../email/mailed-code-field.tsx'
import { LegalConsentRow } from '../legal/legal-consent-row.tsx'
import { ServiceRegionPicker } from '../region/service-region-picker.tsx'
import { ProviderSignInPanel } from '../sign-in/provider-sign-in-panel.tsx'
import { accountTexts } from '../texts.ts'
import { useInviteRejectionNotice } from './invite-rejection-notice.ts'
import { registrationFormProvider } from './registration-form.ts'

/** Once there is an account, the router leads on: through the first steps, then to where the player wanted to go. */
const RegistrationPage = observer(function RegistrationPage({ initialEmail }: { initialEmail?: string }) {
  const texts = useTexts()
  const { inviteCodeHelp } = useOwnTexts(accountTexts)
  const say = useSay()
  const navigation = useNavigation()
  const { query } = usePlace()
  const language = appUiLocales[useAppLocale()].tag
  const makeForm = useService(registrationFormProvider)
  const form = useController(() => makeForm(language, initialEmail))
  const { consent, errors, isBusy } = form
  const tellInviteRejection = useInviteRejectionNotice()
  const consentRow = useRef<HTMLDivElement>(null)
  useEffect(() => void consent.setLocale(language), [consent, language])

  const signIn = () => navigation.go(keepReturnPath('/login', query), form.email.trim())
  const register = async (event: SubmitEvent<HTMLFormElement>) => {
    event.preventDefault()
    const fields = event.currentTarget
    const isRegistered = await form.register()
    tellInviteRejection()
    if (isRegistered) return
    if (consent.error) comeIntoSight(consentRow.current, { block: 'center' })
    else fields.querySelector<HTMLInputElement>('[aria-invalid]')?.focus()
  }
  const field = (name: 'email' | 'password' | 'displayName' | 'verificationCode' | 'inviteCode') => ({
    'data-key': `register.${name}`,
    value: form[name] ?? '',
    onValueChange: (value: string) => form.fill(name, value),
    error: errors[name] && say(errors[name]),
    readOnly: isBusy,
  })

  return (
    <Page title={texts.register} back="/login" className="items-center">
      <div className="flex w-full max-w-105 flex-col gap-4">
        <ProviderSignInPanel
          contextPrefix="register"
          entering={form.entering}
          enabled={!isBusy}
          beforeSignIn={consent.recordIfGiven}
          footer={
            <p className="flex items-center gap-3 text-sm text-muted before:h-px before:flex-1 before:bg-line after:h-px after:flex-1 after:bg-line">
              {texts.orSignUpWithEmail}
            </p>
          }
        />
        <form noValidate onSubmit={register} className="flex flex-col gap-4">
          <AppCard className="flex flex-col gap-4 p-5">
            <EmailField
              autoComplete="email"
              hint={form.suggestedDomain && texts.didYouMeanX(form.suggestedDomain)}
              {...field('email')}
            />
            {form.isEmailTaken && (
              <div className="-mt-3 -ml-4 flex flex-wrap">
                <Button kind="quiet" size="small" data-key="register.emailTaken.login" onClick={signIn}>
                  {texts.signIn}
                </Button>
                <Button
                  kind="quiet"
                  size="small"
                  data-key="register.emailTaken.reset"
                  onClick={() => navigation.push(keepReturnPath('/forgot-password', query), form.email.trim())}
                >
                  {texts.forgotPasswordAsk}
                </Button>
              </div>
            )}
            <TextField
              label={texts.password}
              type="password"
              autoComplete="new-password"
              enterKeyHint="next"
              {...field('password')}
            />
            <TextField
              label={texts.displayName}
              autoComplete="nickname"
              enterKeyHint={form.emailMode === 'upfront' ? 'next' : 'done'}
              {...field('displayName')}
            />
            {form.emailMode === 'upfront' && (
              <MailedCodeField
                cooldownKey={form.cooldownKey}
                isSending={form.entering.running === 'code'}
                canSend={!isBusy}
                onSend={() => form.sendCode(language)}
                sendKey="register.sendCode"
                hint={form.codeSent && texts.codeSentCheckYourInboxAnd}
                {...field('verificationCode')}
              />
            )}
            {form.inviteCode === undefined ? (
              <Button
                kind="quiet"
                size="small"
                className="-my-2 -ml-4 self-start"
                data-key="register.inviteToggle"
                disabled={isBusy}
                onClick={() => form.fill('inviteCode', '')}
              >
                {texts.haveAnInviteCode}
              </Button>
            ) : (
              <TextField
                label={texts.inviteCodeOptional}
                hint={inviteCodeHelp}
                maxLength={24}
                autoComplete="off"
                autoCapitalize="characters"
                autoCorrect="off"
                spellCheck={false}
                enterKeyHint="done"
                {...field('inviteCode')}
              />
            )}
          </AppCard>
          <ServiceRegionPicker disabled={isBusy} />
          <LegalConsentRow ref={consentRow} consent={consent} enabled={!isBusy} />
          {errors.general && <FormError>{say(errors.general)}</FormError>}
          <Button
            wide
            type="submit"
            data-key="register.submit"
            busy={form.entering.running === 'registration'}
            disabled={isBusy}
          >
            {texts.registerButton}
          </Button>
          <Button kind="quiet" data-key="register.goLogin" disabled={isBusy} onClick={signIn}>
            {texts.alreadyHaveAnAccountSignIn}
          </Button>
        </form>
      </div>
    </Page>
  )
})

export default RegistrationPage
