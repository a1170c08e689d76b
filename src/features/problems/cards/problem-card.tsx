import type { ReactNode } from 'react'
import type { ProblemSummary } from '#core/problems/lists.ts'
import { problemKey } from '#core/problems/problem.ts'
import { AccentChip } from '#ui/kit/accent.tsx'
import { RemoteImage } from '#ui/kit/picture/remote-image.tsx'
import { useTexts } from '#ui/texts.ts'
import { EmptyBoard } from '../board/problem-preview.tsx'
import { difficultyLabel } from './grades.ts'

/** The position of a problem as a small picture. */
function ProblemThumbnail({ problem }: { problem: ProblemSummary }) {
  const address = `/api/problems/${encodeURIComponent(problemKey(problem))}/thumbnail`
  return (
    <span className="block aspect-square overflow-clip rounded-lg border border-line bg-wood">
      <RemoteImage key={address} src={address} fallback={<EmptyBoard />} />
    </span>
  )
}

/** A problem in a grid. `end` is a control of its own beside the card's tap. */
export function ProblemCard({
  problem,
  wrongCount = 0,
  end,
  onOpen,
}: {
  problem: ProblemSummary
  wrongCount?: number
  end?: ReactNode
  onOpen: () => void
}) {
  const texts = useTexts()
  const { difficulty, moveCount, boardSize, source, sourceMoveNumber, collectionTitle } = problem
  const isFromGame = source === 'GAME_REVIEW'
  const about = isFromGame ? texts.gameReview : collectionTitle
  return (
    <div className="raised relative mb-1 flex flex-col rounded-lg">
      <button type="button" className="flex flex-1 flex-col gap-2 rounded-lg p-3 text-start" onClick={onOpen}>
        <span className={`flex min-h-8 items-center gap-2 ${end ? 'pr-9' : ''}`}>
          {difficulty && <AccentChip accent="problems">{difficultyLabel(texts, difficulty)}</AccentChip>}
        </span>
        <ProblemThumbnail problem={problem} />
        <span className="line-clamp-4 text-sm font-semibold">{problem.title}</span>
        <span className="mt-auto flex flex-wrap gap-1 text-xs text-muted">
          <span className="rounded-full bg-surface-mid px-2 py-0.5">{texts.boardSizeName(boardSize)}</span>
          {moveCount > 0 && <span className="rounded-full bg-surface-mid px-2 py-0.5">{texts.xMoves(moveCount)}</span>}
          {about && <span className="rounded-full bg-surface-mid px-2 py-0.5">{about}</span>}
          {wrongCount > 0 && <AccentChip accent="review">{texts.wrongX(wrongCount)}</AccentChip>}
          {isFromGame && (
            <AccentChip accent="review">
              {sourceMoveNumber === undefined ? texts.gameReview : texts.moveX(sourceMoveNumber)}
            </AccentChip>
          )}
        </span>
      </button>
      {end && <span className="absolute top-1.5 right-1">{end}</span>}
    </div>
  )
}

export function ProblemGrid({ children }: { children: ReactNode }) {
  return <div className="grid grid-cols-[repeat(auto-fill,minmax(150px,1fr))] gap-3">{children}</div>
}
