import './practice-backdrop.css'

const boards = Array.from({ length: 15 }, (_, index) => 72 * (index - 7))
const joints = [0.14, 0.28, 0.46, 0.68, 0.9]

/** The room in which one practises: a wall, and a floor whose boards lead away from the player. */
export function PracticeBackdrop() {
  return (
    <div className="practice-backdrop">
      <svg aria-hidden="true" className="practice-floor">
        {/* Its own zero lies below the point where all boards meet. */}
        <svg aria-hidden="true" className="practice-boards" overflow="visible">
          {boards.map((end) => (
            <line key={end} y1="-38%" x2={end} y2="100%" />
          ))}
        </svg>
        <svg aria-hidden="true" className="practice-joints" overflow="visible">
          {joints.map((share) => (
            <line key={share} x2="100%" y1={`${100 * share}%`} y2={`${100 * share}%`} />
          ))}
        </svg>
      </svg>
    </div>
  )
}
