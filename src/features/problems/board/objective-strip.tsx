import type { ReactNode } from 'react'
import type { StoneColor } from '#core/go/stone.ts'
import type { Problem } from '#core/problems/problem.ts'
import { classNames } from '#ui/kit/class-names.ts'
import { Stone } from '#ui/kit/stones.tsx'
import { useTexts } from '#ui/texts.ts'
import { difficultyLabel } from '../cards/grades.ts'

/** Whose turn it is, how hard the problem is, and what else there is to know at a glance. */
export function ObjectiveStrip({
  problem,
  tries,
  children,
}: {
  problem: Problem
  /** Whose stone comes next while moves are only tried. */
  tries?: StoneColor | undefined
  children?: ReactNode
}) {
  const texts = useTexts()
  const isWhite = (tries ?? problem.playerToMove) === 'white'
  const question = isWhite ? texts.whiteToPlay : texts.blackToPlay
  const trying = isWhite ? texts.tryPlayWhiteToPlay : texts.tryPlayBlackToPlay
  return (
    <div
      data-key="rpg.practice.objective"
      className={classNames(
        // What finds no room wraps out of sight: the last comes first to go.
        'mx-auto flex h-[calc(1lh+12px)] w-fit max-w-full flex-wrap content-start items-center justify-center gap-2.5 overflow-clip rounded-full px-4 py-1.5 text-sm whitespace-nowrap',
        tries ? 'bg-primary-soft text-on-primary-soft' : 'bg-surface-mid',
      )}
    >
      <span className="flex max-w-full items-center gap-2.5">
        <span data-key="rpg.practice.objective.stone" className="flex">
          <Stone black={!isWhite} className="text-[20px]" />
        </span>
        <b className="truncate font-semibold">{tries ? trying : question}</b>
      </span>
      {children}
      {problem.difficulty && problem.difficulty !== 'unrated' && (
        <span className="border-l border-outline/50 pl-2.5 text-muted">
          {difficultyLabel(texts, problem.difficulty)}
        </span>
      )}
    </div>
  )
}
