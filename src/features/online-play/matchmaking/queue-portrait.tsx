import './matchmaking.css'
import { useEffect, useMemo, useState } from 'react'
import { avatarApiProvider } from '#features/social/profile/avatar-api.ts'
import type { AvatarResource } from '#features/social/profile/avatars.ts'
import { useAnswer } from '#ui/answer.ts'
import { useMotionAllowed } from '#ui/kit/motion.ts'
import { PlayerAvatar } from '#ui/kit/picture/avatar.tsx'
import { useService } from '#ui/services.ts'

/** Until the catalogue is there, and where it has none. */
const spareFaces = [1, 2, 3, 4].map((number) => `/assets/play/matchmaking/player-0${number}.png`)

/** Those of people; the catalogue has others too. */
function facesIn(catalogue: readonly AvatarResource[] = []): readonly string[] {
  const faces = new Set(catalogue.flatMap(({ gender, url }) => (url && gender !== 'other' ? url : [])))
  return faces.size > 2 ? [...faces] : spareFaces
}

/** In another order each time; who was only just seen comes last. */
function shuffled(faces: readonly string[], seen: readonly string[] = []): readonly string[] {
  const order = faces.map((face) => [Math.random() + Number(seen.includes(face)), face] as const)
  return order.sort(([a], [b]) => a - b).map(([, face]) => face)
}

const faceTime = 1400

/** Faces that take turns in front of breathing rings while somebody is looked for. */
export function QueuePortrait({ size, animate }: { size: number; animate: boolean }) {
  const isMoving = useMotionAllowed() && animate
  const avatars = useService(avatarApiProvider)
  const { data: catalogue } = useAnswer(['avatars'], () => avatars.avatarResources())
  const faces = useMemo(() => facesIn(catalogue), [catalogue])
  /** The one that goes, the one that is seen, and those that come. */
  const [queue, setQueue] = useState(() => shuffled(spareFaces))
  useEffect(() => setQueue(([gone, seen]) => [gone!, seen!, ...shuffled(faces, [gone!, seen!])]), [faces])
  useEffect(() => {
    if (!isMoving) return
    const timer = setInterval(
      () => setQueue(([, ...rest]) => (rest.length > 2 ? rest : [...rest, ...shuffled(faces, rest)])),
      faceTime,
    )
    return () => clearInterval(timer)
  }, [isMoving, faces])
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
        {queue.slice(0, 3).map((face, index) => (
          <span key={face} data-shown={index === 1 || undefined}>
            <PlayerAvatar
              imageUrl={face}
              fallbackAsset={spareFaces[Math.max(0, faces.indexOf(face)) % spareFaces.length]!}
              showLoading
              size={0.58 * size - 8}
            />
          </span>
        ))}
      </div>
    </div>
  )
}
