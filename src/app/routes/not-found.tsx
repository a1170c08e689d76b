import { AppBar } from '#ui/kit/app-bar.tsx'
import { Button } from '#ui/kit/button.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useTexts } from '#ui/texts.ts'

/** An address that leads nowhere in this app. */
export function NotFoundPage() {
  const texts = useTexts()
  const navigation = useNavigation()
  return (
    <div className="flex min-h-full flex-col" data-key="not_found">
      <AppBar title="" />
      <div className="grid flex-1 place-items-center content-center gap-6 p-8 text-center">
        <p className="text-muted">{texts.thatIsntALinkOrCode}</p>
        <Button onClick={() => navigation.go('/home')}>{texts.backToHome}</Button>
      </div>
    </div>
  )
}
