import { observer } from 'mobx-react-lite'
import { useEffect, useMemo } from 'react'
import { newNarrator } from '#core/narrator.ts'
import { lifecycleProvider } from '#core/platform/lifecycle.ts'
import { deviceScreenProvider } from '#core/platform/screen.ts'
import { soundEffectsProvider } from '#core/platform/sound-effects.ts'
import { useController } from '#ui/controller.ts'
import type { CoachFigureEntry } from '#ui/kit/coach/coach-portrait.tsx'
import { isTabletSize, useScreenLayout } from '#ui/layout.ts'
import { useService } from '#ui/services.ts'
import { useAppLocale, useSay } from '#ui/texts.ts'
import type { LessonContent, LessonSegment } from '../content/lesson.ts'
import { learnRepositoryProvider } from '../data/learn-repository.ts'
import type { StepQuality } from '../player/lesson-question.ts'
import { Battle } from './battle.ts'
import { BattleView } from './battle-view.tsx'
import type { RpgStage } from './stage.ts'
import { readBattle } from './stage-reader.ts'
import { battleTexts } from './texts.ts'

export interface BattlePlayProps {
  readonly stage: RpgStage
  readonly coach: CoachFigureEntry
  readonly onWon: (quality: StepQuality) => void
  readonly onNext: () => void
  readonly onClose: () => void
}

interface BattleStepProps extends Omit<BattlePlayProps, 'stage'> {
  readonly lesson: LessonContent
  readonly step: LessonSegment
}

/** A step of a lesson that is fought out, in the place of its question. */
export default function BattleStep({ lesson, step, ...play }: BattleStepProps) {
  const locale = useAppLocale()
  const coach = play.coach.id
  const stage = useMemo(() => readBattle(lesson, step, locale, coach), [lesson, step, locale, coach])
  return <BattlePlay {...play} stage={stage} />
}

export const BattlePlay = observer(function BattlePlay({ stage, onWon, ...view }: BattlePlayProps) {
  const locale = useAppLocale()
  const say = useSay()
  const screen = useService(deviceScreenProvider)
  const { isSideways } = useScreenLayout()
  const battle = useController((get) => {
    const learn = get(learnRepositoryProvider)
    const narrator = newNarrator(get, { findClip: (clip) => learn.findAudio(clip) })
    const lifecycle = get(lifecycleProvider)
    return new Battle(stage, { sounds: get(soundEffectsProvider), narrator, lifecycle, won: onWon })
  }, `${stage.key} ${locale}`)
  useEffect(() => {
    // A fight may be looked at from any side; the rest of the app stands upright on a phone.
    screen.lockOrientation('any')
    return () => {
      if (!isTabletSize(window.innerWidth, window.innerHeight)) screen.lockOrientation('portrait')
    }
  }, [screen])
  const { position, frame, phase, tried, verdict } = battle
  return (
    <BattleView
      {...view}
      stage={stage}
      phase={phase}
      branch={battle.branch}
      frameIndex={battle.frameIndex}
      autoplay={battle.autoplay}
      probePlaced={tried !== undefined}
      seenIds={battle.seen}
      line={say(battle.line)}
      banner={
        frame?.banner ??
        (verdict && {
          kind: verdict,
          title: say(verdict === 'fail' ? battleTexts.missed : battleTexts.found),
          subtitle: battle.branch!.title,
        })
      }
      expression={battle.expression}
      speaking={battle.isSpeaking}
      count={battle.count}
      muted={battle.isMuted}
      board={{
        stones: position.at.stones,
        combat: position.combat,
        lastMove: position.lastMove,
        moveNumbers: position.moveNumbers,
        marks: frame?.marks,
        focusPoint: battle.isHintShown ? stage.hintPoint : frame?.tesujiPoint,
        callout: tried ? { ...tried, text: say(battleTexts.aTry), style: 'info' } : frame?.callout,
        camera: frame?.camera ?? (phase === 'setup' ? stage.setupCamera : stage.focusCamera),
        hitKey: `${battle.branch?.id} ${battle.frameIndex} ${tried?.column} ${tried?.row}`,
        onTap: battle.tap,
      }}
      onStart={battle.begin}
      onHint={battle.showHint}
      onReveal={battle.reveal}
      onRestart={battle.restart}
      onStepBack={battle.stepBack}
      onStepForward={battle.stepForward}
      onPlayPause={battle.playPause}
      onPlayBranch={battle.playBranch}
      onMute={battle.toggleMuted}
      onReplay={battle.replayOpening}
      onRotate={screen.hasSystemBars ? () => screen.lockOrientation(isSideways ? 'portrait' : 'landscape') : undefined}
    />
  )
})
