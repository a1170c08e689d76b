import { useEffect, useState } from 'react'
import { clamp } from '#core/clamp.ts'
import { accelerometerProvider } from '#core/platform/accelerometer.ts'
import { lifecycleProvider } from '#core/platform/lifecycle.ts'
import { useService } from '#ui/services.ts'
import type { Tilt } from './figure-motion.ts'

const farthest = 0.85
const level: Tilt = { x: 0, y: 0 }

/** How the device is held, against how it is usually held: the figure leans with it. Asked before each frame. */
export function useStageTilt(): () => Tilt {
  const accelerometer = useService(accelerometerProvider)
  const lifecycle = useService(lifecycleProvider)
  const [held] = useState(() => ({ tilt: level, usual: undefined as Tilt | undefined }))
  useEffect(() => {
    const stops = [
      accelerometer.listen(({ x, y }) => {
        const { usual = { x: -x, y } } = held
        held.usual = { x: usual.x + (-x - usual.x) * 0.015, y: usual.y + (y - usual.y) * 0.015 }
        held.tilt = {
          x: clamp((-x - held.usual.x) / 3.2, -farthest, farthest),
          y: clamp((y - held.usual.y) / 3.2, -farthest, farthest),
        }
      }),
      // Whoever comes back may hold it in another way.
      lifecycle.listen((state) => {
        if (state === 'paused') held.usual = undefined
      }),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  }, [accelerometer, lifecycle, held])
  return () => held.tilt
}
