import { useEffect, useState } from 'react'
import { readList, readNumber } from '#core/json.ts'
import { newNarrator } from '#core/narrator.ts'
import { lifecycleProvider } from '#core/platform/lifecycle.ts'
import { useController } from '#ui/controller.ts'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { useService } from '#ui/services.ts'
import { wardrobeTexts } from '../texts.ts'

interface Mouth {
  /** From 0 to 1. */
  readonly open: number
  /** From -1, round, to 1, wide. */
  readonly shape: number
}

const folder = 'coach/wardrobe/speech'
/** Milliseconds between two entries of the track. */
const step = 20
const closed: Mouth = { open: 0, shape: 0 }

async function loadTrack(): Promise<readonly Mouth[]> {
  const response = await fetch(`/assets/${folder}.json`)
  return readList(await response.json()).map((entry) => {
    const [open, shape] = readList(entry).map((value) => readNumber(value))
    return { open: open ?? 0, shape: shape ?? 0 }
  })
}

/** How the mouth stands so many milliseconds into the recording. */
export function mouthAt(track: readonly Mouth[], position: number): Mouth {
  const place = Math.max(0, position / step)
  const before = track[Math.floor(place)]
  if (!before) return closed
  const after = track[Math.floor(place) + 1] ?? closed
  const share = place % 1
  return {
    open: before.open + (after.open - before.open) * share,
    shape: before.shape + (after.shape - before.shape) * share,
  }
}

/** For views that observe: the coach tries out their voice. */
export function useVoicePreview(coach: string) {
  const narrator = useController(newNarrator, coach)
  const lifecycle = useService(lifecycleProvider)
  const snackBars = useService(snackBarsProvider)
  const [track, setTrack] = useState<readonly Mouth[]>([])
  const [heard] = useState({ position: 0, at: 0 })
  useEffect(
    () =>
      lifecycle.listen((state) => {
        if (state === 'paused') narrator.pause()
      }),
    [lifecycle, narrator],
  )

  const begin = () => {
    narrator.play([{ text: '', clip: `asset:${folder}.wav` }], {
      onFailure: () => snackBars.show(wardrobeTexts.voiceFailed),
    })
    if (track.length === 0) loadTrack().then(setTrack, () => {})
  }
  /** The player tells its position now and then; in between the clock goes on. */
  const mouth = () => {
    const now = performance.now()
    if (narrator.position !== heard.position) Object.assign(heard, { position: narrator.position, at: now })
    return mouthAt(track, heard.position + now - heard.at)
  }
  return {
    playing: narrator.state !== 'idle' && !narrator.isPaused,
    muted: narrator.isMuted,
    starting: narrator.state === 'preparing',
    mouth: narrator.state === 'speaking' ? mouth : undefined,
    toggle() {
      if (narrator.isPaused) narrator.resume()
      else if (narrator.state === 'idle') begin()
      else narrator.pause()
    },
    toggleMute: () => narrator.setMuted(!narrator.isMuted),
  }
}
