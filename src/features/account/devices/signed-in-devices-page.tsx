import { Globe, LogOut, type LucideIcon, Monitor, Smartphone } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type ReactNode, useEffect } from 'react'
import { appUiLocales } from '#core/l10n/locale.ts'
import { clientIdentityProvider } from '#core/net/client-identity.ts'
import { explain } from '#core/net/explain.ts'
import { useAnswer } from '#ui/answer.ts'
import { useController } from '#ui/controller.ts'
import { Button, IconButton } from '#ui/kit/button.tsx'
import { AppCard } from '#ui/kit/card.tsx'
import { EmptyState } from '#ui/kit/message.tsx'
import { useConfirm } from '#ui/kit/overlay/confirm.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { Page } from '#ui/kit/page.tsx'
import { SkeletonRows } from '#ui/kit/skeleton.tsx'
import { useService } from '#ui/services.ts'
import { useAppLocale, useTexts } from '#ui/texts.ts'
import { authRepositoryProvider } from '../auth-repository.ts'
import { sessionControllerProvider } from '../session.ts'
import type { UserSession } from '../user-session.ts'
import { DeviceSignOut, signedInDevices } from './signed-in-devices.ts'
import { SwipeAway } from './swipe-away.tsx'

const SignedInDevicesPage = observer(function SignedInDevicesPage() {
  const texts = useTexts()
  const accounts = useService(authRepositoryProvider)
  const identity = useService(clientIdentityProvider)
  const snackBars = useService(snackBarsProvider)
  const devices = useAnswer(['signed-in-devices'], () => signedInDevices(accounts, identity))
  const signOut = useController((get) => new DeviceSignOut(accounts, get(sessionControllerProvider)))
  const { isRunning, error } = signOut.working
  const [ask, question] = useConfirm()

  useEffect(() => {
    if (error !== undefined) snackBars.show(explain(error, {}, 'theActionFailedTryAgainLater'))
  }, [error, snackBars])
  const signOutDevice = async (device: UserSession) => {
    if (isRunning) return
    const isSure = await ask({
      title: texts.signOutThisDevice,
      message: texts.signOutX(device.deviceLabel),
      confirm: texts.signOutThisDevice,
    })
    if (isSure && (await signOut.signOutDevice(device))) await devices.refresh()
  }
  const signOutEverywhere = async () => {
    const isSure = await ask({
      title: texts.signOutAllDevices,
      message: texts.everyDeviceIncludingThisOneWill,
      confirm: texts.signOutAllDevices,
      danger: true,
    })
    if (isSure) await signOut.signOutEverywhere()
  }

  return (
    <Page title={texts.signedInDevices} back="/more" onRefresh={devices.refresh}>
      {devices.state === 'loading' ? (
        <SkeletonRows rows={4} />
      ) : (
        <div data-key="login_devices.list" className="flex flex-1 flex-col gap-2">
          {devices.state === 'failed' ? (
            <EmptyState
              title={texts.couldntLoadSignedInDevicesTry}
              action={
                <Button data-key="login_devices.retry" onClick={devices.refresh}>
                  {texts.retry}
                </Button>
              }
            />
          ) : (
            <>
              {devices.data?.map((device) => (
                <SwipeAway
                  key={device.id}
                  data-key={`login_devices.swipe.${device.id}`}
                  label={texts.signOutThisDevice}
                  disabled={device.current || isRunning}
                  onSwipe={() => signOutDevice(device)}
                >
                  <SessionRow
                    session={device}
                    end={
                      !device.current && (
                        <IconButton
                          label={texts.signOutThisDevice}
                          className="-mr-2 text-muted"
                          disabled={isRunning}
                          onClick={() => signOutDevice(device)}
                        >
                          <LogOut />
                        </IconButton>
                      )
                    }
                  />
                </SwipeAway>
              ))}
              <Button
                kind="secondary"
                icon={<LogOut />}
                className="mt-4"
                data-key="login_devices.logout_all"
                disabled={isRunning}
                onClick={signOutEverywhere}
              >
                {texts.signOutAllDevices}
              </Button>
            </>
          )}
        </div>
      )}
      {question}
    </Page>
  )
})

export default SignedInDevicesPage

const icons: Readonly<Record<string, LucideIcon>> = { android: Smartphone, ios: Smartphone, web: Globe }

function SessionRow({ session, end }: { session: UserSession; end: ReactNode }) {
  const texts = useTexts()
  const { tag } = appUiLocales[useAppLocale()]
  const { id, clientType, deviceLabel, current, lastSeenAt } = session
  const Icon = icons[clientType.toLowerCase()] ?? Monitor
  const day = lastSeenAt.toLocaleDateString(tag)
  const time = lastSeenAt.toLocaleTimeString(tag, { hour: 'numeric', minute: 'numeric' })
  return (
    <AppCard data-key={`login_devices.session.${id}`} className="flex items-center gap-4 p-4">
      <Icon aria-hidden className="size-7 flex-none text-primary" />
      <div className="min-w-0 flex-1">
        <p className="flex flex-wrap items-center gap-x-2">
          <span className="line-clamp-2 font-semibold">{deviceLabel}</span>
          {current && (
            <span className="flex-none rounded-full bg-green-soft px-2.5 py-0.5 text-xs font-semibold text-on-green-soft">
              {texts.currentDevice}
            </span>
          )}
        </p>
        <p className="text-sm break-keep text-muted">{texts.lastActiveX(`${day} ${time}`)}</p>
      </div>
      {end}
    </AppCard>
  )
}
