interface EvaluationBarProps {
  /** The lower colour's share, from 0 to 1. */
  readonly ratio: number
  readonly upperColor: string
  readonly lowerColor: string
  readonly gloss?: boolean
  readonly className?: string
}

const glossLight = 'linear-gradient(to right, #ffffff28, #ffffff0a 35%, #00000000 65%, #00000024)'

/** An upright bar that two sides share; the border between them glides. */
export function EvaluationBar({ ratio, upperColor, lowerColor, gloss = false, className }: EvaluationBarProps) {
  return (
    <div
      className={`relative overflow-hidden forced-color-adjust-none ${className ?? ''}`}
      style={{ background: upperColor }}
    >
      <div
        className="absolute inset-0 transition-transform duration-300"
        style={{ transform: `translateY(${100 - 100 * ratio}%)`, background: lowerColor }}
      >
        <div
          className="absolute inset-x-0 top-0 -translate-y-1/2 bg-[#f59e0b]"
          style={{ height: gloss ? 2 : 1.5, boxShadow: gloss ? '0 1px 1px #00000040' : undefined }}
        />
      </div>
      {gloss && <div className="absolute inset-0" style={{ background: glossLight }} />}
    </div>
  )
}
