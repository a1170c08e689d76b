import './matchmaking.css'
import { useEffect, useState } from 'react'
import { useMotionAllowed } from '#ui/kit/motion.ts'

const faces = [1, 2, 3, 4].map((number) => `/assets/play/matchmaking/player-0${number}.png`)

/** In another order each time, and never the same face twice in a row. */
function shuffled(last?: string): string[] {
  const order = faces.map((face) => [Math.random(), face] as const).sort(([a], [b]) => a - b)
  const next = order.map(([, face]) => face)
  if (next[0] === last) next.push(next.shift()!)
  return next
}

const faceTime = 1400

/** Faces that take turns in front of breathing rings while somebody is looked for. */
export function QueuePortrait({ size, animate }: { size: number; animate: boolean }) {
  const isMoving = useMotionAllowed() && animate
  const [queue, setQueue] = useState(() => shuffled())
  useEffect(() => {
    if (!isMoving) return
    const timer = setInterval(
      () => setQueue(([shown, ...next]) => (next.length > 0 ? next : shuffled(shown))),
      faceTime,
    )
    return () => clearInterval(timer)
  }, [isMoving])
  return (
    <div
      data-key="play.queue_portrait"
      className="queue-portrait"
      data-moving={isMoving || undefined}
      style={{ width: size }}
    >
      <i />
      <i />
      <i />
      <div data-key="play.queue_portrait_frame">
        {faces.map((face) => (
          <img key={face} src={face} alt="" draggable={false} data-shown={face === queue[0] || undefined} />
        ))}
      </div>
    </div>
  )
}
