// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { Container } from '#core/container.ts'
import { Services } from '#ui/services.ts'
import { coachAppearances } from './appearance.ts'
import { CoachOutfits, coachOutfitsProvider, useCoachOutfit } from './outfits.ts'
import type { PreparedCoachOutfit } from './paint-figure.ts'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

let worn: PreparedCoachOutfit | undefined
function Coach({ id }: { id: string }) {
  worn = useCoachOutfit(id, false)
  return null
}

test('clothes that come late, after somebody else has come, are not put on', async () => {
  const [coach, appearance] = [...coachAppearances][0]!
  const answers: ((outfit?: PreparedCoachOutfit) => void)[] = []
  const outfits = new CoachOutfits()
  vi.spyOn(outfits, 'chosenOutfit').mockImplementation(() => new Promise((answer) => answers.push(answer)))
  const root = createRoot(document.createElement('div'))
  onTestFinished(() => act(() => root.unmount()))
  const container = new Container().set(coachOutfitsProvider, outfits)
  await act(async () =>
    root.render(
      <Services value={container}>
        <Coach id={coach} />
      </Services>,
    ),
  )
  await act(async () => outfits.forget())
  await act(async () => answers[1]!())
  await act(async () => answers[0]!({ appearance } as PreparedCoachOutfit))
  expect(worn).toBeUndefined()
})
