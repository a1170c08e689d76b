import { useState } from 'react'
import { soundEffectsProvider } from '#core/platform/sound-effects.ts'
import { MilestoneCelebrationPage } from '#features/gold/streak/milestone-view.tsx'
import { pictureOf } from '#ui/kit/picture/picture.ts'
import { useService } from '#ui/services.ts'
import { Stage } from './stage.tsx'

const asked = new URLSearchParams(location.search)

/** "?milestone&days=30": the moment itself. "Share" shows the picture; "Close" plays it again. */
export default function MilestonePage() {
  return (
    <Stage>
      <Milestone />
    </Stage>
  )
}

function Milestone() {
  const sounds = useService(soundEffectsProvider)
  const [times, setTimes] = useState(0)
  const [picture, setPicture] = useState<string>()
  const share = async (card: HTMLElement) => setPicture(URL.createObjectURL(await pictureOf(card, 2)))
  if (picture) return <img src={picture} alt="" data-key="dev.picture" className="mx-auto w-90" />
  return (
    <MilestoneCelebrationPage
      key={times}
      milestone={Number(asked.get('days') ?? 30)}
      granted={Number(asked.get('coins') ?? 50)}
      sharing={false}
      onShare={(card) => void share(card)}
      onClose={() => setTimes(times + 1)}
      onStone={() => void sounds.play('stonePlace')}
    />
  )
}
