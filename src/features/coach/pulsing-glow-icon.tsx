import type { LucideIcon } from 'lucide-react'
import { useMotionAllowed } from '#ui/kit/motion.ts'
import './pulsing-glow-icon.css'

/** An icon that glows and breathes, to lead the eye to what begins here. */
export function PulsingGlowIcon({ icon: Icon }: { icon: LucideIcon }) {
  const moves = useMotionAllowed()
  return (
    <span className="pulsing-glow" data-still={!moves || undefined}>
      <Icon className="pulsing-glow-halo" size={29.9} />
      <Icon className="pulsing-glow-icon" size={26} />
    </span>
  )
}
