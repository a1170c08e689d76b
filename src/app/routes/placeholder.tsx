import { AppBar } from '#ui/kit/app-bar.tsx'
import { StonesTurning } from '#ui/kit/stones.tsx'
import { usePlace } from '#ui/navigation.ts'
import { useTexts } from '#ui/texts.ts'
import { tabPaths } from './table.ts'

/** Stands where a page is not there yet. A tab has nothing to go back to. */
export function PlaceholderPage() {
  const texts = useTexts()
  const { path } = usePlace()
  const isTab = (tabPaths as readonly string[]).includes(path)
  return (
    <div className="flex min-h-full flex-col">
      <AppBar title="" back={isTab ? false : '/home'} />
      <div className="grid flex-1 place-items-center content-center gap-4 p-8 text-center text-muted">
        <StonesTurning className="text-3xl" />
        <p data-key="placeholder.message">{texts.notAvailableYet}</p>
      </div>
    </div>
  )
}
