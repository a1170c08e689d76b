import './puzzle-path.css'
import { ArrowDown, ArrowUp, Layers, Puzzle } from 'lucide-react'
import { type IObservableValue, observable, runInAction } from 'mobx'
import { observer } from 'mobx-react-lite'
import { type ReactNode, type RefCallback, type RefObject, useCallback, useEffect, useRef, useState } from 'react'
import { Alarm } from '#core/alarm.ts'
import { IconButton } from '#ui/kit/button.tsx'
import { useTexts } from '#ui/texts.ts'
import { type HexColor, wearInk, wearTint } from '#ui/tint.ts'
import type { OffScreenDirection } from './scene/journey.ts'
import { PuzzlePathSceneView, type PuzzlePathSceneViewProps, type SceneHandle } from './scene/scene-view.tsx'

export interface PuzzlePathViewProps extends Omit<PuzzlePathSceneViewProps, 'ref' | 'direction'> {
  /** What was done is known, as far as it could be read. */
  readonly loaded: boolean
  /** The path is being looked up again. */
  readonly refreshing?: boolean
  readonly failure?: 'content' | 'progress' | undefined
  readonly onRetry: () => void
  /** A step lies open on another page. */
  readonly busy?: boolean
  /** The coach and what they say; out of the way while one scrolls. */
  readonly coach?: ReactNode
  readonly onPracticeMenu: () => void
  /** How dialogs of the page bring a chapter into view. */
  readonly sceneRef?: RefObject<SceneHandle | null>
}

/** How long the coach stays away after one has scrolled. */
const coachReturnsMs = 450

/** A journey through a painted land, from problem to problem. */
export function PuzzlePathView(props: PuzzlePathViewProps) {
  const { loaded, refreshing, failure, onRetry, busy = false, coach, onPracticeMenu, sceneRef, ...shown } = props
  const { steps, onSceneStepTapped, onTint, onScroll, onOffScreenDirection } = shown
  const texts = useTexts()
  const page = useRef<HTMLDivElement>(null)
  const ownScene = useRef<SceneHandle>(null)
  const scene = sceneRef ?? ownScene
  const [direction] = useState(() => observable.box<OffScreenDirection>(0))
  const worn = useRef<HexColor>(undefined)
  const [tinted] = useState(() => new Set<HTMLElement>())
  const wearsTint = useCallback(
    (element: HTMLElement | null) => {
      if (!element) return
      tinted.add(element)
      if (worn.current) wearTint(element, worn.current)
      return () => void tinted.delete(element)
    },
    [tinted],
  )
  const coachPlace = useRef<HTMLDivElement>(null)
  const [alarm] = useState(() => new Alarm())
  useEffect(() => () => alarm.clear(), [alarm])

  // Straight to the elements, as with the coach below: nothing is drawn anew while one scrolls.
  const wear = (tint: HexColor) => {
    worn.current = tint
    for (const element of tinted) wearTint(element, tint)
    if (page.current) wearInk(page.current, tint)
    onTint(tint)
  }
  const sendCoachAway = (isAway: boolean) => {
    const place = coachPlace.current
    if (!place || place.inert === isAway) return
    place.inert = isAway
    place.toggleAttribute('data-away', isAway)
  }
  const hearScroll = () => {
    sendCoachAway(true)
    alarm.set(coachReturnsMs, () => sendCoachAway(false))
    onScroll()
  }
  const next = steps.find(({ isPlayable, isDone }) => isPlayable && !isDone) ?? steps.findLast(({ isDone }) => isDone)
  const solve = () => {
    scene.current?.scrollSceneToCurrent()
    if (next) onSceneStepTapped([next])
  }
  return (
    <div ref={page} data-key="puzzle_path.page" className="path-page">
      <div ref={wearsTint} className="path-ground" />
      <div className="path-column">
        {refreshing && (
          <div role="progressbar" aria-label={texts.loading} className="path-refreshing">
            <i />
          </div>
        )}
        {failure && (
          <div role="alert" className="path-failure">
            <span className="min-w-0 flex-1">
              {failure === 'progress' ? texts.failedToLoadProgressPleaseTry : texts.couldntLoadTryAgain}
            </span>
            <button type="button" data-key="puzzle_path.retry" onClick={onRetry}>
              {texts.retry}
            </button>
          </div>
        )}
        <div className="relative min-h-0 flex-1">
          {loaded && (
            <PuzzlePathSceneView
              {...shown}
              direction={direction}
              ref={scene}
              onOffScreenDirection={(now) => {
                runInAction(() => direction.set(now))
                onOffScreenDirection(now)
              }}
              onTint={wear}
              onScroll={hearScroll}
            />
          )}
          <div ref={wearsTint} data-key="scene-bottom-fade" className="path-fade" />
          {coach && (
            <div ref={coachPlace} data-key="scene-coach-visibility" className="path-coach">
              {coach}
            </div>
          )}
          <ReturnButton
            direction={direction}
            wearsTint={wearsTint}
            onReturn={() => scene.current?.scrollSceneToCurrent()}
          />
        </div>
        <div data-key="scene-action-bar" className="path-bar">
          <IconButton
            label={texts.practice}
            data-key="scene-practice-menu"
            className="path-practice"
            disabled={busy}
            onClick={onPracticeMenu}
          >
            <Layers />
          </IconButton>
          <button type="button" data-key="scene-solve" className="path-solve" disabled={busy || !next} onClick={solve}>
            <Puzzle aria-hidden className="size-7 flex-none" />
            {texts.solve}
          </button>
        </div>
      </div>
    </div>
  )
}

interface ReturnButtonProps {
  readonly direction: IObservableValue<OffScreenDirection>
  readonly wearsTint: RefCallback<HTMLElement>
  readonly onReturn: () => void
}

/** Leads back to the traveller. It comes while the path flies past: nothing else is drawn for it. */
const ReturnButton = observer(function ReturnButton({ direction, wearsTint, onReturn }: ReturnButtonProps) {
  const texts = useTexts()
  if (direction.get() === 0) return null
  const Arrow = direction.get() < 0 ? ArrowUp : ArrowDown
  return (
    <button type="button" data-key="scene-return-current" className="path-return" ref={wearsTint} onClick={onReturn}>
      <Arrow aria-hidden className="size-4.5" />
      {texts.locateYourPiece}
    </button>
  )
})
