import type { ReactNode } from 'react'
import { classNames } from '../class-names.ts'
import { LoadingState } from '../message.tsx'
import { StoneDuel } from './stone-duel-view.tsx'

/** The two stones of the launch fill the place of a game that is on its way. */
export const LoadingDuel = ({ text, className }: { text?: ReactNode; className?: string }) => (
  <div className={classNames('relative grid', className)}>
    <StoneDuel bare className="absolute inset-0" />
    <LoadingState text={text} className="relative justify-end! [&>:first-child]:hidden" />
  </div>
)
