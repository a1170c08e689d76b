import { Page } from '#ui/kit/page.tsx'
import { useTexts } from '#ui/texts.ts'
import { NoGame } from './no-game.tsx'

const words = {
  room: { title: 'onlinePlay', why: 'thisRoomIsInAnotherRegion' },
  watch: { title: 'watchALiveGame', why: 'thisGameIsInAnotherRegion' },
} as const

/** Behind a link to a game that another region keeps. */
export default function RegionMismatchPage({ kind }: { kind: 'room' | 'watch' }) {
  const texts = useTexts()
  const { title, why } = words[kind]
  return (
    <Page title={texts[title]} back="/play">
      <NoGame why={texts[why]} />
    </Page>
  )
}
