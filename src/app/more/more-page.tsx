import { LogIn, LogOut } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { regionServiceProvider } from '#core/net/regions.ts'
import { inviteServiceProvider } from '#features/account/invites/invite-service.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { useSignOut } from '#features/account/sign-out.tsx'
import { useNamedTesters } from '#features/account/testers.ts'
import { viewerDisplayLabel } from '#features/account/viewer.ts'
import { rankLabel } from '#features/ranks/rank.ts'
import { LanguageRow } from '#features/settings/language-row.tsx'
import { ThemePicker } from '#features/settings/theme-picker.tsx'
import { outfitShopProvider } from '#features/wardrobe/outfit-shop.ts'
import { useAnswer } from '#ui/answer.ts'
import { AccentIconBadge } from '#ui/kit/accent.tsx'
import { wholeWords } from '#ui/kit/letter-size.ts'
import { ListGroup, ListRow } from '#ui/kit/list.tsx'
import { useConfirm } from '#ui/kit/overlay/confirm.tsx'
import { Page } from '#ui/kit/page.tsx'
import { ProfileAvatar } from '#ui/kit/picture/avatar.tsx'
import { StonesTurning } from '#ui/kit/stones.tsx'
import { useScreenLayout } from '#ui/layout.ts'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { activityEntries, type MoreEntry, settingsEntries } from './entries.ts'

/** The app's menu of everything beside playing and learning. */
export default function MorePage() {
  const texts = useTexts()
  const { isWide } = useScreenLayout()
  const activity = <Entries title={texts.personalContent} entries={activityEntries} />
  const settings = <Entries title={texts.settingsSupport} entries={settingsEntries} />
  const look = (
    <>
      <ThemePicker />
      <ListGroup>
        <LanguageRow />
      </ListGroup>
      <SignInOrOut />
    </>
  )
  return (
    <Page title={texts.more} back={false} width={isWide ? 'wide' : 'narrow'} className={isWide ? '' : 'gap-6'}>
      {isWide ? (
        <div className="grid grid-cols-2 items-start gap-6">
          <Column>
            <Profile />
            {look}
          </Column>
          <Column>
            {activity}
            {settings}
          </Column>
        </div>
      ) : (
        <>
          <Profile />
          {activity}
          {settings}
          {look}
        </>
      )}
    </Page>
  )
}

function Column({ children }: { children: ReactNode }) {
  return <div className="flex min-w-0 flex-col gap-6">{children}</div>
}

const Profile = observer(function Profile() {
  const texts = useTexts()
  const navigation = useNavigation()
  const { viewer } = useService(sessionControllerProvider)
  const name = viewer ? viewerDisplayLabel(viewer) : texts.guest
  const email = viewer?.email === name ? undefined : viewer?.email
  return (
    <ListGroup>
      <ListRow
        data-key="more.edit_profile"
        icon={<ProfileAvatar name={name} avatarUrl={viewer?.avatarUrl} />}
        title={
          <span className="@container block text-lg font-semibold">
            <span style={{ fontSize: wholeWords(name) }}>{name}</span>
          </span>
        }
        subtitle={
          email && (
            <>
              {email.slice(0, email.lastIndexOf('@'))}
              <wbr />
              {email.slice(email.lastIndexOf('@'))}
            </>
          )
        }
        value={viewer?.goRank && <b className="font-display text-xl text-ink">{rankLabel(texts, viewer.goRank)}</b>}
        className="py-4"
        onClick={() => navigation.push(viewer ? '/settings/edit-profile' : '/login')}
      />
    </ListGroup>
  )
})

const Entries = observer(function Entries({ title, entries }: { title: string; entries: readonly MoreEntry[] }) {
  const texts = useTexts()
  const navigation = useNavigation()
  const { viewer } = useService(sessionControllerProvider)
  const regionCount = useService(regionServiceProvider).knownRegionCandidates.length
  const shop = useService(outfitShopProvider)
  const outfits = useAnswer(['coach-outfits'], () => shop.isOpen(), { enabled: viewer !== undefined })
  const service = useService(inviteServiceProvider)
  const invites = useAnswer(['invites'], () => service.myInvite(), { enabled: viewer !== undefined })
  const around = {
    viewer,
    testersAreNamed: useNamedTesters(),
    regionCount,
    sellsOutfits: outfits.data === true,
    invites: invites.data != null,
  }
  return (
    <ListGroup title={title} className="[--indent:62px]">
      {entries
        .filter(({ isFor }) => isFor?.(around) ?? true)
        .map(({ key, path, label, icon: Icon, accent }) => (
          <ListRow
            key={key}
            data-key={key}
            icon={<AccentIconBadge icon={<Icon />} accent={accent} size={36} />}
            title={texts[label]}
            onClick={() => navigation.push(path)}
          />
        ))}
    </ListGroup>
  )
})

const SignInOrOut = observer(function SignInOrOut() {
  const texts = useTexts()
  const navigation = useNavigation()
  const { viewer } = useService(sessionControllerProvider)
  const { signOut, isSigningOut } = useSignOut()
  const [ask, question] = useConfirm()

  const askAndSignOut = async () => {
    const isSure = await ask({
      title: texts.signOutAsk,
      message: texts.youWillNeedToSignIn,
      confirm: texts.signOut,
      danger: true,
    })
    if (isSure) await signOut()
  }
  return (
    <ListGroup>
      {viewer ? (
        <ListRow
          data-key="more.logout"
          icon={<LogOut />}
          title={texts.signOut}
          tone="danger"
          end={isSigningOut && <StonesTurning className="text-2xl" />}
          disabled={isSigningOut}
          onClick={askAndSignOut}
        />
      ) : (
        <ListRow
          data-key="more.login"
          icon={<LogIn />}
          title={texts.signIn}
          onClick={() => navigation.push('/login')}
        />
      )}
      {question}
    </ListGroup>
  )
})
