import { observer } from 'mobx-react-lite'
import { type Ref, useId } from 'react'
import { Checkbox } from '#ui/kit/fields/checkbox.tsx'
import { StonesTurning } from '#ui/kit/stones.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useTexts } from '#ui/texts.ts'
import type { LegalConsent } from './legal-consent.ts'

export interface LegalConsentRowProps {
  consent: LegalConsent
  enabled: boolean
  ref?: Ref<HTMLDivElement>
}

export const LegalConsentRow = observer(function LegalConsentRow({ consent, enabled, ref }: LegalConsentRowProps) {
  const texts = useTexts()
  const navigation = useNavigation()
  const id = useId()
  const documentLink = (label: string) => (
    <button
      type="button"
      className="font-semibold text-primary underline underline-offset-3"
      disabled={!enabled}
      onClick={() => navigation.push('/legal')}
    >
      {label}
    </button>
  )
  return (
    <div ref={ref}>
      <div className="flex items-center gap-1">
        {consent.isLoading ? (
          <span className="grid size-11 flex-none place-items-center">
            <StonesTurning className="text-[22px]" />
          </span>
        ) : (
          <Checkbox
            id={id}
            data-key="register.legalConsent"
            aria-label={texts.iHaveReadAndAgreeToTheTerms}
            aria-invalid={consent.error ? true : undefined}
            aria-describedby={consent.error ? `${id}-note` : undefined}
            checked={consent.isGiven}
            disabled={!enabled}
            onCheckedChange={consent.toggle}
          />
        )}
        <label htmlFor={id} data-key="register.legal" className="min-w-0 flex-1 py-2 text-sm leading-7">
          {texts.iHaveReadAndAgreeToThe} {documentLink(texts.termsOfService)} {texts.and}{' '}
          {documentLink(texts.privacyPolicy)}
        </label>
      </div>
      {consent.error && (
        <p id={`${id}-note`} role="alert" data-key="register.legalError" className="px-3 pb-2 text-sm text-red">
          {texts[consent.error]}
        </p>
      )}
    </div>
  )
})
