import { UpdatePrompt } from '#features/settings/update/update-prompt.tsx'
import { Awards } from './home/awards.tsx'
import { OwnedLooks } from './owned-looks.tsx'

export function OverPages() {
  return (
    <>
      <UpdatePrompt />
      <Awards />
      <OwnedLooks />
    </>
  )
}
