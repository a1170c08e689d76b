import { ChevronRight, Eye } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { formatPointLabel } from '#core/go/notation.ts'
import type { PlainTextId } from '#core/l10n/table.ts'
import type { CoachSpeechController } from '#features/coach/speech/speech-controller.ts'
import { Button } from '#ui/kit/button.tsx'
import { AppCard } from '#ui/kit/card.tsx'
import { SwitchRow } from '#ui/kit/fields/switch-row.tsx'
import { Verdict } from '#ui/kit/game/verdict.tsx'
import { ListRow } from '#ui/kit/list.tsx'
import { PressableSurface } from '#ui/kit/pressable.tsx'
import { useTexts } from '#ui/texts.ts'
import type { CoachPlayController } from './coach-play-controller.ts'
import type { HintCandidate } from './hints.ts'

interface CoachGameDetailsProps {
  play: CoachPlayController
  speech: CoachSpeechController
  onVariation: (candidate: HintCandidate) => void
}

/**
 * Below the board: how the game ended, else the moves that the coach suggests, else how much the coach says. All are of
 * one height, so that the board keeps its place.
 */
export const CoachGameDetails = observer(function CoachGameDetails(props: CoachGameDetailsProps) {
  const texts = useTexts()
  const { record, game, hint } = props.play
  if (game.isFinished) return <Result play={props.play} />
  const [own, other] = record.playerColor === 'black' ? [texts.black, texts.white] : [texts.white, texts.black]
  return (
    <div className="flex flex-col gap-2 px-3 pt-1 pb-3">
      {hint.stage === 'ready' ? (
        <Button
          wide
          kind="soft"
          className="min-h-14"
          icon={<Eye />}
          data-key="coach_play.hint_show"
          onClick={props.play.revealHint}
        >
          {texts.showSuggestedMoves}
        </Button>
      ) : hint.shown.length ? (
        <Candidates {...props} />
      ) : (
        <SpeechSwitches {...props} />
      )}
      <p className="text-center text-sm text-muted [@media(height<720px)]:hidden">
        {texts.xXYouXAiX(game.settings.size, own, other)}
        <br />
        {texts.coachHint}: {record.hints} · {texts.undo}: {record.undos}
      </p>
    </div>
  )
})

const SpeechSwitches = observer(function SpeechSwitches({ play, speech }: CoachGameDetailsProps) {
  const texts = useTexts()
  return (
    <AppCard className="divide-y divide-line">
      <SwitchRow
        title={texts.occasionalReminders}
        checked={play.record.reminders}
        disabled={play.busy}
        onCheckedChange={play.setReminders}
      />
      {speech.isRecorded && (
        <SwitchRow
          title={texts.autoplayCoachSpeech}
          checked={speech.voiceEnabled}
          onCheckedChange={speech.setVoiceEnabled}
        />
      )}
      {speech.isRecorded && speech.currentItem && (
        <ListRow title={texts.playThisMessage} disabled={speech.textOnlyMode} onClick={speech.replay} />
      )}
    </AppCard>
  )
})

const Candidates = observer(function Candidates({ play, onVariation }: CoachGameDetailsProps) {
  const texts = useTexts()
  const { hint, game } = play
  return (
    <fieldset aria-label={texts.aiRecommendedVariation} className="flex gap-2">
      {hint.shown.map((candidate, index) => {
        const { point } = candidate
        const name = point ? formatPointLabel(game.settings.size, point.column, point.row) : texts.pass
        return (
          <PressableSurface
            key={name}
            data-key={`coach_play.candidate.${index + 1}`}
            className="card raised flex min-h-14 flex-1 items-center justify-center gap-2 px-2"
            onTap={play.canPlayerMove ? () => onVariation(candidate) : undefined}
          >
            <b className="grid size-6 place-items-center rounded-full bg-[#f59e0b] text-sm text-white">{index + 1}</b>
            <span className="font-semibold">{name}</span>
            <ChevronRight aria-hidden className="size-4 text-muted rtl:rotate-180" />
          </PressableSurface>
        )
      })}
    </fieldset>
  )
})

function resultOf({ game, record }: CoachPlayController): PlainTextId {
  if (game.winner) return game.winner === record.playerColor ? 'youWin' : 'youLose'
  return game.moves.length > 10 ? 'draw' : 'gameOverTitle'
}

const Result = observer(function Result({ play }: { play: CoachPlayController }) {
  const texts = useTexts()
  const { game, record } = play
  const { points, resignedBy, moves, winner } = game
  return (
    <AppCard data-key="coach_play.result" className="mx-3 mt-1 mb-3 p-3 text-center">
      <h2>
        <Verdict winner={winner} className="justify-center text-xl">
          {texts[resultOf(play)]}
        </Verdict>
      </h2>
      {moves.length <= 10 && <p>{texts.invalidGame10MovesOrFewer}</p>}
      {points && (
        <>
          <p>{texts.roughScoreBlackXWhiteX(points.black.toFixed(1), points.white.toFixed(1))}</p>
          <p className="text-sm text-muted">{texts.scoredUnderTheGameRules}</p>
        </>
      )}
      {resignedBy && winner && (
        <p>{resignedBy === record.playerColor ? texts.aPlayerResigned : texts.opponentResigned}</p>
      )}
    </AppCard>
  )
})
