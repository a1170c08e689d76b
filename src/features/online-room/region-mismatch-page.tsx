import { CenteredMessage } from '#ui/kit/message.tsx'
import { Page } from '#ui/kit/page.tsx'
import { useTexts } from '#ui/texts.ts'

const words = { room: 'thisRoomIsInAnotherRegion', watch: 'thisGameIsInAnotherRegion' } as const

/** Behind a link to a game that another region keeps. */
export default function RegionMismatchPage({ kind }: { kind: 'room' | 'watch' }) {
  const texts = useTexts()
  return (
    <Page title="" back="/play">
      <CenteredMessage>{texts[words[kind]]}</CenteredMessage>
    </Page>
  )
}
