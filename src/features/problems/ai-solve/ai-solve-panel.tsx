import { Bot, X } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { formatPointLabel } from '#core/go/notation.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import { joinSentences } from '#core/l10n/say.ts'
import type { PlainTextId } from '#core/l10n/table.ts'
import { Button, IconButton } from '#ui/kit/button.tsx'
import { StonesTurning } from '#ui/kit/stones.tsx'
import { useTexts } from '#ui/texts.ts'
import type { AiHelpOutcome } from './ai-help.ts'
import { type AiSolve, candidateColor } from './ai-solve.ts'

const messages: Readonly<Partial<Record<AiHelpOutcome, PlainTextId>>> = {
  engineBusy: 'theAiIsBusyTryAgain',
  positionLimit: 'thisProblemHasReachedTodaysAi',
  unsupportedRegion: 'aiSolveIsntAvailableForThis',
  analyzed: 'theAiFoundNoLocalCandidates',
}

/** The engine's moves for the position on the board. */
export const AiSolvePanel = observer(function AiSolvePanel({
  ai,
  moves,
  boardSize,
}: {
  ai: AiSolve
  moves: readonly BoardPoint[]
  boardSize: number
}) {
  const texts = useTexts()
  const { isAnalyzing, hasFailed, outcome, selected, status } = ai
  const candidates = ai.candidatesFor(moves)
  const isBusy = hasFailed || outcome === 'engineBusy'
  const message = isBusy ? 'theAiIsBusyTryAgain' : candidates.length === 0 && outcome ? messages[outcome] : undefined
  return (
    <section data-key="problems.aiSolve.panel" className="flex flex-col gap-2 rounded-lg bg-surface/55 py-2 pr-1 pl-3">
      <header className="flex items-center gap-2">
        <Bot aria-hidden className="size-4.5 flex-none" />
        <h2 className="flex-1 text-sm font-semibold">
          {isAnalyzing
            ? texts.aiIsAnalyzing
            : status
              ? texts.xAnalysesLeftForThisProblem(status.analysesLeft)
              : texts.aiSolve}
        </h2>
        {isAnalyzing && <StonesTurning />}
        <IconButton label={texts.close} data-key="problems.aiSolve.close" onClick={ai.close}>
          <X />
        </IconButton>
      </header>
      {candidates.length > 0 && (
        <div className="flex flex-wrap gap-1">
          {candidates.map(({ order, row, column, visitShare }, index) => (
            <button
              key={order}
              type="button"
              aria-pressed={selected === index}
              data-key={`problems.aiSolve.candidate.${index}`}
              className="flex min-h-9 items-center gap-2 rounded-full bg-surface-mid px-3 text-sm tabular-nums aria-pressed:bg-primary-soft aria-pressed:text-on-primary-soft"
              onClick={() => ai.toggle(index)}
            >
              <span aria-hidden className="size-3 rounded-full" style={{ background: candidateColor(index) }} />
              {texts.aiCandidateLine(order, formatPointLabel(boardSize, column, row), Math.round(visitShare * 100))}
            </button>
          ))}
        </div>
      )}
      {message && !isAnalyzing && (
        <p className="flex items-center gap-2 text-sm text-muted">
          {texts[message]}
          {isBusy && (
            <Button kind="quiet" size="small" data-key="problems.aiSolve.retry" onClick={ai.retry}>
              {texts.retry}
            </Button>
          )}
        </p>
      )}
      <p className="pr-2 text-xs text-muted">
        {candidates.length > 0
          ? joinSentences(texts.tapACandidateToSeeIts, texts.aiCandidatesAreForReferenceOnly)
          : texts.aiCandidatesAreForReferenceOnly}
      </p>
    </section>
  )
})
