import { CircleAlert, type LucideIcon } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type ComponentProps, type ReactNode, type SubmitEvent, useId } from 'react'
import { Button, type ButtonProps } from '#ui/kit/button.tsx'
import { AppCard } from '#ui/kit/card.tsx'
import { Checkbox } from '#ui/kit/fields/checkbox.tsx'
import { TextField } from '#ui/kit/fields/text-field.tsx'
import { FormError } from '#ui/kit/message.tsx'
import { SectionTitle } from '#ui/kit/page.tsx'
import { useSay, useTexts } from '#ui/texts.ts'
import type { AccountChangeForm, AccountChangePreview, ProofKind } from './account-change-form.ts'
import { sayRefusal } from './account-refusal.ts'
import type { SayBlocker, TransferBlocker } from './blocker.ts'

export interface ConsequencesProps {
  title: string
  consequences: readonly (readonly [icon: LucideIcon, text: string])[]
  note?: string
}

/** What becomes of everything that belongs to the account. */
export function Consequences({ title, consequences, note }: ConsequencesProps) {
  return (
    <>
      <SectionTitle>{title}</SectionTitle>
      <AppCard className="flex flex-col gap-3 p-4">
        <ul className="flex flex-col gap-3">
          {consequences.map(([Icon, text]) => (
            <li key={text} className="flex gap-3">
              <Icon aria-hidden className="mt-0.75 size-4.5 flex-none text-primary" />
              <span className="min-w-0">{text}</span>
            </li>
          ))}
        </ul>
        {note && <p className="text-sm text-muted">{note}</p>}
      </AppCard>
    </>
  )
}

/** Something that the player has to know or to clear away first. */
export function Obstacle({ children, ...rest }: ComponentProps<'div'>) {
  return (
    <AppCard className="flex gap-3 p-4" {...rest}>
      <CircleAlert aria-hidden className="size-6 flex-none text-red" />
      <div className="flex min-w-0 flex-1 flex-col items-start gap-1">{children}</div>
    </AppCard>
  )
}

/** Leads to where it is done. */
export function ObstacleLink(props: ComponentProps<'button'>) {
  return <Button kind="quiet" size="small" className="-mb-2 -ml-4" {...props} />
}

export interface ObstaclesProps {
  title: string
  blockers: readonly TransferBlocker[]
  explain: SayBlocker
  /** What else there is to say or to do about one. */
  more?: (blocker: TransferBlocker) => ReactNode
  onRetry: () => void
}

/** Why it cannot be now. */
export function Obstacles({ title, blockers, explain, more, onRetry }: ObstaclesProps) {
  const texts = useTexts()
  const say = useSay()
  return (
    <>
      <SectionTitle>{title}</SectionTitle>
      {blockers.map((blocker) => (
        <Obstacle key={blocker.code}>
          <p>{say(explain(blocker.code))}</p>
          {more?.(blocker)}
        </Obstacle>
      ))}
      <Button kind="soft" className="self-center" onClick={onRetry}>
        {texts.retry}
      </Button>
    </>
  )
}

export interface ConsentProps<Preview extends AccountChangePreview> {
  form: AccountChangeForm<Preview>
  /** Begins the keys of all that can be touched. */
  name: string
  /** What the player agrees to. */
  accept: string
  /** What the button of each proof says. */
  actions: Readonly<Partial<Record<ProofKind, string>>>
  explain: SayBlocker
  onSubmit: (kind: ProofKind) => void
}

/** Asks for the player's word and for a proof of who gives it. */
export const Consent = observer(function Consent<Preview extends AccountChangePreview>({
  form,
  name,
  accept,
  actions,
  explain,
  onSubmit,
}: ConsentProps<Preview>) {
  const texts = useTexts()
  const say = useSay()
  const acceptId = useId()
  const { proofs } = form
  const { running, isRunning, error: refusal } = form.asking
  const error = refusal !== undefined && say(sayRefusal(refusal, explain))
  const takesPassword = proofs.includes('PASSWORD')

  const submit = (event: SubmitEvent) => {
    event.preventDefault()
    onSubmit('PASSWORD')
  }
  const button = (kind: ProofKind, look: ButtonProps, key = kind.toLowerCase()) => (
    <Button wide data-key={`${name}.${key}`} busy={running === kind} disabled={!form.canSubmit(kind)} {...look}>
      {actions[kind]}
    </Button>
  )
  return (
    <form noValidate onSubmit={submit} className="flex flex-col gap-4">
      <AppCard>
        <label htmlFor={acceptId} className="list-row gap-1 px-2">
          <Checkbox
            id={acceptId}
            data-key={`${name}.accept`}
            checked={form.isAccepted}
            disabled={isRunning}
            onCheckedChange={form.setAccepted}
          />
          <span className="font-semibold">{accept}</span>
        </label>
      </AppCard>
      <SectionTitle>{texts.confirmItsYou}</SectionTitle>
      {proofs.length === 0 && <p data-key={`${name}.no_reauth`}>{texts.weCantConfirmItsYouHere}</p>}
      {proofs.includes('APPLE') && (
        <>
          <p data-key={`${name}.apple_required`}>{texts.thisAccountUsesSignInWith}</p>
          {button('APPLE', { className: 'min-h-13', onClick: () => onSubmit('APPLE') })}
        </>
      )}
      {takesPassword && (
        <>
          <TextField
            label={texts.accountPassword}
            type="password"
            autoComplete="current-password"
            enterKeyHint="go"
            className="transition-opacity has-[input:disabled]:opacity-45"
            data-key={`${name}.password`}
            value={form.password}
            onValueChange={form.setPassword}
            disabled={!form.isAccepted || isRunning}
            error={error}
          />
          {button('PASSWORD', { type: 'submit', kind: 'danger' }, 'submit')}
        </>
      )}
      {proofs.includes('GOOGLE') && button('GOOGLE', { kind: 'secondary', onClick: () => onSubmit('GOOGLE') })}
      {error && !takesPassword && <FormError>{error}</FormError>}
    </form>
  )
})
