import type { ReactNode } from 'react'
import { ProblemPreviewBoard } from '#features/problems/board/problem-preview.tsx'
import { MiniBoard } from '#ui/board/mini-board.tsx'
import { AccentCard, type AccentKind } from '#ui/kit/accent.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useSay, useTexts } from '#ui/texts.ts'
import learnPicture from './learn.svg'
import pathPicture from './path.svg'
import { Steady } from './steady.tsx'
import type { HomeDaily } from './use-home.ts'

/** The ways to get better: on a phone one beside the other, to be pushed along. */
export function ModeCards({ daily, isWide }: { daily: HomeDaily; isWide: boolean }) {
  const texts = useTexts()
  const navigation = useNavigation()
  const problems = <ProblemsCard daily={daily} />
  const others = (
    <>
      <ModeCard
        data-key="home.open_learn"
        accent="learn"
        title={texts.learn}
        subtitle={texts.skillTreeAndLessons}
        picture={<Picture src={learnPicture} />}
        onTap={() => navigation.go('/learn')}
      />
      <ModeCard
        data-key="home.open_puzzle_path"
        accent="challenge"
        title={texts.puzzlePath}
        subtitle={texts.takeOnTheNextLevel}
        picture={<Picture src={pathPicture} />}
        onTap={() => navigation.go('/puzzle-path')}
      />
    </>
  )
  if (isWide) {
    return (
      <div className="grid grid-cols-2 gap-3 *:first:col-span-2">
        {problems}
        {others}
      </div>
    )
  }
  return (
    <div className="-mx-4 flex snap-x scroll-px-4 gap-3 overflow-x-auto px-4 pb-1 [scrollbar-width:none] *:grow *:basis-61 *:shrink-0 *:snap-start">
      {problems}
      {others}
    </div>
  )
}

function Picture({ src }: { src: string }) {
  return <img src={src} alt="" draggable={false} className="size-full" />
}

interface ModeCardProps {
  accent: AccentKind
  title: string
  subtitle: ReactNode
  picture: ReactNode
  onTap: () => void
  children?: ReactNode
  'data-key': string
}

function ModeCard({ title, subtitle, picture, children, ...card }: ModeCardProps) {
  return (
    <AccentCard className="flex min-h-34 items-center gap-3 p-3" {...card}>
      <span className="pointer-events-none size-27 flex-none">{picture}</span>
      <span className="flex flex-1 flex-col gap-1">
        <span className="line-clamp-4 font-display text-lg/5.5 font-semibold">{title}</span>
        <span className="text-sm text-muted">{subtitle}</span>
        {children}
      </span>
    </AccentCard>
  )
}

/** Today's problems: the next one as it stands on the board, and what is solved as stones. */
function ProblemsCard({ daily: { card, failure } }: { daily: HomeDaily }) {
  const texts = useTexts()
  const say = useSay()
  const navigation = useNavigation()
  const progress =
    card && (card.completed ? `🎉 ${texts.allXProblemsSolved(8)}` : texts.xXCompleted(card.solvedCount, 8))
  return (
    <ModeCard
      data-key="home.open_problems"
      accent="problems"
      title={texts.dailyPuzzles}
      subtitle={<Steady as={texts.xXCompleted(8, 8)}>{failure ? say(failure) : (progress ?? texts.loading)}</Steady>}
      picture={card?.preview ? <ProblemPreviewBoard preview={card.preview} /> : <MiniBoard boardSize={9} cells="" />}
      onTap={() => navigation.push('/problems/daily')}
    >
      {!failure && <SolvedStones count={card?.solvedCount ?? 0} />}
    </ModeCard>
  )
}

const slots = [0, 1, 2, 3, 4, 5, 6, 7]

function SolvedStones({ count }: { count: number }) {
  return (
    <span aria-hidden className="mt-1 grid w-fit grid-cols-4 gap-1 text-[13px]">
      {slots.map((slot) => (
        <i
          key={slot}
          className={
            slot < count
              ? 'stone stone-black dark:bg-(image:--white-stone)'
              : 'size-[1em] rounded-full border border-outline/60'
          }
        />
      ))}
    </span>
  )
}
