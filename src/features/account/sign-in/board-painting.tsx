import './board-painting.css'
import { memo } from 'react'
import { starPointsFor } from '#core/go/star-points.ts'

/** The opening of a game: points by column and row, black first. */
const moves =
  'dd pd dq pp nq oq np pn jp lr kq nr cl cc cd dc ec eb fc fb gc dp cp eq do ep cq gp bd gb hc bc gm fn el dn co io kn im hk fm fl dm bm jl hq'.split(
    ' ',
  )

/** These lie on the board from the start; the others are played while somebody looks. */
const played = 32

const at = (letter: string) => letter.charCodeAt(0) - 97
const lines = Array.from({ length: 19 }, (_, line) => `M0 ${line}H18M${line} 0V18`).join('')
const grain = Array.from({ length: 46 }, (_, ring) => {
  const x = -1 + ring * 0.44 + 0.2 * Math.sin(ring * 2.3)
  const bend = 0.5 * Math.sin(ring * 0.31)
  return `M${x.toFixed(2)} -1c${bend.toFixed(2)} 6 ${(-bend).toFixed(2)} 13 ${(bend / 2).toFixed(2)} 20`
}).join('')

/** A board seen by somebody who sits at it, and a quiet game that goes on. */
export const BoardPainting = memo(function BoardPainting() {
  return (
    <div className="board-painting">
      <svg aria-hidden viewBox="-1 -1 20 20">
        <defs>
          <radialGradient id="painted-black" cx="0.36" cy="0.3" r="0.75">
            <stop offset="0" stopColor="#7d848f" />
            <stop offset="0.28" stopColor="#3c4149" />
            <stop offset="1" stopColor="#0d0f12" />
          </radialGradient>
          <radialGradient id="painted-white" cx="0.38" cy="0.32" r="0.8">
            <stop offset="0" stopColor="#fff" />
            <stop offset="0.5" stopColor="#f7f5ee" />
            <stop offset="1" stopColor="#c3c2bd" />
          </radialGradient>
          <radialGradient id="painted-shadow">
            <stop offset="0.55" stopColor="#2a1604" stopOpacity="0.6" />
            <stop offset="1" stopColor="#2a1604" stopOpacity="0" />
          </radialGradient>
        </defs>
        <rect x="-1" y="-1" width="20" height="20" className="painted-wood" />
        <path d={grain} className="painted-grain" />
        <path d={lines} className="painted-lines" />
        {starPointsFor(19).map(({ column, row }) => (
          <circle key={`${column} ${row}`} cx={column} cy={row} r="0.1" className="painted-point" />
        ))}
        {moves.map((point, turn) => (
          <g key={point} transform={`translate(${at(point[0]!)} ${at(point[1]!)})`}>
            <g
              className={turn < played ? undefined : 'painted-move'}
              style={{ animationDelay: `${1.2 + (turn - played) * 1.9}s` }}
            >
              <circle cx="0.12" cy="0.16" r="0.58" fill="url(#painted-shadow)" />
              <circle r="0.47" fill={turn % 2 === 0 ? '#07080a' : '#a9a79f'} />
              <circle
                cx="-0.03"
                cy="-0.07"
                r="0.46"
                fill={turn % 2 === 0 ? 'url(#painted-black)' : 'url(#painted-white)'}
              />
            </g>
          </g>
        ))}
      </svg>
    </div>
  )
})
