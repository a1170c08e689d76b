import { AppIcon } from '#ui/kit/app-icon.tsx'
import { PageBackground } from '#ui/kit/page.tsx'

/** Stands while the app finds out who is here. */
export function SplashPage() {
  return (
    <PageBackground className="grid h-full place-items-center" data-key="splash">
      <AppIcon size={88} />
    </PageBackground>
  )
}
