import { Share2 } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type ReactNode, useState } from 'react'
import type { GamePosition } from '#core/go/game-position.ts'
import { nameOfCoach } from '#features/coach/catalogue/coach.ts'
import { CoachPicker } from '#features/coach/coach-picker.tsx'
import type { CoachSpeechController } from '#features/coach/speech/speech-controller.ts'
import { BoardView } from '#ui/board/board-view.tsx'
import { AppBar } from '#ui/kit/app-bar.tsx'
import { IconButton } from '#ui/kit/button.tsx'
import { CoachFigure } from '#ui/kit/coach/coach-figure.tsx'
import { SpeechBubble } from '#ui/kit/coach/speech-bubble.tsx'
import { PageBackground } from '#ui/kit/page.tsx'
import { Phrase } from '#ui/kit/phrase.tsx'
import { useScreenLayout } from '#ui/layout.ts'
import { languageOf, useAppLocale, useTexts } from '#ui/texts.ts'
import { ReviewLayout } from '../workspace/review-layout.tsx'

interface GuideFrameProps {
  readonly speech: CoachSpeechController
  /** What there is to do, in words. */
  readonly task: string
  readonly board: ReactNode
  /** What can be done with it. */
  readonly panel: ReactNode
  readonly drawer?: ReactNode
  /** Where things scroll, another step begins with the coach and the board in sight. */
  readonly step?: string
  readonly onBack: () => void
  readonly onShare?: (() => void) | undefined
}

/** A coach with a board, whether there is something to lead through already or not. */
export function GuideFrame({ speech, task, board, panel, drawer, step, onBack, onShare }: GuideFrameProps) {
  const texts = useTexts()
  const [isOpen, setOpen] = useState(false)
  const [picksCoach, setPicksCoach] = useState(false)
  const share = onShare && (
    <IconButton label={texts.share} data-key="review.share" onClick={onShare}>
      <Share2 />
    </IconButton>
  )
  return (
    <PageBackground className="h-full" data-key="review_guide.page">
      <ReviewLayout
        topIsTall
        bar={<AppBar title={texts.gameReview} onBack={onBack} actions={share} />}
        top={<Voice speech={speech} task={task} onCoach={() => setPicksCoach(true)} />}
        board={board}
        map={panel}
        drawer={drawer}
        subject={step}
        isDrawerOpen={isOpen}
        onDrawer={setOpen}
      />
      <CoachPicker speech={speech} open={picksCoach} onClose={() => setPicksCoach(false)} />
    </PageBackground>
  )
}

/** The game as it stood, to look at. */
export function GameBoard({ position }: { position: GamePosition }) {
  const { board, stones, move } = position
  return (
    <BoardView dataKey="review_guide.board" boardSize={board.size} stones={stones} lastMove={move?.point ?? null} />
  )
}

interface VoiceProps extends Pick<GuideFrameProps, 'speech' | 'task'> {
  /** Somebody else shall lead. */
  readonly onCoach: () => void
}

/** The coach beside what there is to do and what they say of it; on a tablet they stand above it. */
const Voice = observer(function Voice({ speech, task, onCoach }: VoiceProps) {
  const texts = useTexts()
  const locale = useAppLocale()
  const { height, isTabletLandscape } = useScreenLayout()
  const { profile, expression, currentItem: item, isTalking } = speech
  const person = (
    <CoachFigure
      coach={profile}
      expression={expression}
      talking={isTalking}
      count={item?.sequenceNo ?? 0}
      full={isTabletLandscape}
      size={isTabletLandscape ? Math.min(280, height - 500) : height < 736 ? 64 : 88}
      {...(!isTabletLandscape && { className: 'rounded-full' })}
    />
  )
  const portrait = (
    <button type="button" data-key="coach.avatar_button" aria-label={texts.changeCoach} onClick={onCoach}>
      {person}
    </button>
  )
  const instruction = (
    <p
      data-key="review-guide-instruction"
      aria-live="polite"
      className="flex-none px-1 text-sm text-muted [@media(max-height:46rem)]:text-xs"
    >
      {task}
    </p>
  )
  const says = item && item.text !== task && (
    <SpeechBubble
      id={`guide-${item.sequenceNo}`}
      title={nameOfCoach(profile, locale)}
      onTap={speech.replay}
      below={isTabletLandscape}
    >
      <span lang={languageOf(item.text)} className="line-clamp-3 in-[.review-column]:line-clamp-none">
        <Phrase>{item.text}</Phrase>
      </span>
    </SpeechBubble>
  )
  if (isTabletLandscape) {
    return (
      <div className="flex flex-col items-center gap-3 text-center">
        {portrait}
        {instruction}
        {says && <div className="w-full text-start">{says}</div>}
      </div>
    )
  }
  return (
    <div className="guide-voice">
      {says && instruction}
      <div className="mt-auto flex items-end gap-2">
        {portrait}
        <div className="min-w-0 flex-1">{says || instruction}</div>
      </div>
    </div>
  )
})
