import { PageBackground } from '#ui/kit/page.tsx'

/** Stands while the app finds out who is here. */
export function SplashPage() {
  return (
    <PageBackground className="grid h-full place-items-center" data-key="splash">
      <img src="/assets/icon/app_icon.png" alt="" width={88} height={88} className="rounded-xl" />
    </PageBackground>
  )
}
