import type { ReactNode } from 'react'
import type { Problem } from '#core/problems/problem.ts'
import { Stone } from '#ui/kit/stones.tsx'
import { useTexts } from '#ui/texts.ts'
import { difficultyLabel } from '../cards/grades.ts'

/** Whose turn it is, how hard the problem is, and what else there is to know at a glance. */
export function ObjectiveStrip({ problem, children }: { problem: Problem; children?: ReactNode }) {
  const texts = useTexts()
  const isWhite = problem.playerToMove === 'white'
  return (
    <div
      data-key="rpg.practice.objective"
      className="mx-auto flex w-fit max-w-full items-center gap-2.5 rounded-full bg-surface-mid px-4 py-1.5 text-sm"
    >
      <span data-key="rpg.practice.objective.stone" className="flex">
        <Stone black={!isWhite} className="text-[20px]" />
      </span>
      <b className="font-semibold">{isWhite ? texts.whiteToPlay : texts.blackToPlay}</b>
      {problem.difficulty && problem.difficulty !== 'unrated' && (
        <span className="border-l border-outline/50 pl-2.5 text-muted">
          {difficultyLabel(texts, problem.difficulty)}
        </span>
      )}
      {children}
    </div>
  )
}
