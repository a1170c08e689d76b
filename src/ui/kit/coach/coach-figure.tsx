import { type CSSProperties, useEffect, useRef, useState } from 'react'
import { isTabletSize } from '#ui/layout.ts'
import { usePageInSight } from '#ui/page-element.ts'
import { classNames } from '../class-names.ts'
import { useFrames, useMotionAllowed } from '../motion.ts'
import { type CoachFigureEntry, PlainPortrait } from './coach-portrait.tsx'
import { DressedPortrait } from './dressed-portrait.tsx'
import { useCoachOutfit } from './outfits.ts'
import { figureSize, type PreparedCoachOutfit, paintCoachFigure } from './paint-figure.ts'
import type { ExpressionCode } from './paint-mouth.ts'
import { waveGesture, waveSeconds } from './wave.ts'

export interface CoachFigureProps {
  coach: CoachFigureEntry
  /** The name of a coach's expression; those that the pictures don't know look encouraging. */
  expression?: string
  /** The voice is heard. */
  talking?: boolean
  /** Another number for each thing said: the coach moves with it. */
  count?: number
  /** Side of the portrait, or height of the whole figure. */
  size: number
  /** From head to foot. */
  full?: boolean
  className?: string
  style?: CSSProperties
}

const moodClasses: Readonly<Record<string, ExpressionCode>> = {
  idle: 0,
  greeting: 1,
  happy: 1,
  impressed: 1,
  thinking: 2,
  bored: 2,
}

const coachMoodClass = (expression: string): ExpressionCode => moodClasses[expression] ?? 3

/** The part of the drawn figure that is shown. */
const viewport = { x: 90, y: 0, width: 390, height: 840 }
export const figureProportion = viewport.width / viewport.height

const nodMs = 440

/** Somebody who teaches: blinks, speaks with the voice, and moves when there is something new to say. */
export function CoachFigure({ full = false, ...props }: CoachFigureProps) {
  return full ? <FullFigure {...props} /> : <LivePortrait {...props} />
}

type FigureProps = Omit<CoachFigureProps, 'full'>

function LivePortrait({ coach, expression = 'idle', talking = false, count = 0, size, className, style }: FigureProps) {
  const animates = useMotionAllowed() && coach.portraitAsset !== ''
  const outfit = useCoachOutfit(coach.id, false)
  const sheet = useSheet(animates ? `/assets/coach/portraits/${coach.id}.webp` : undefined)
  const shut = useBlink(animates && !talking)
  const speaks = useMouth(animates && talking)
  const nodding = useNod(animates, count, -0.055 * size)
  const column = (speaks ? 2 : 0) + (shut ? 1 : 0)
  return (
    <span
      ref={nodding}
      data-key="coach.avatar"
      className={classNames('block flex-none overflow-hidden', className)}
      style={{ ...style, width: size, height: size }}
    >
      {outfit ? (
        <DressedPortrait
          outfit={outfit}
          expression={animates ? coachMoodClass(expression) : 0}
          isBlinking={shut}
          isSpeaking={speaks}
        />
      ) : sheet ? (
        <span
          className="block size-full bg-[length:400%_400%]"
          style={{
            backgroundImage: `url(${sheet})`,
            backgroundPosition: `${(column * 100) / 3}% ${(coachMoodClass(expression) * 100) / 3}%`,
          }}
        />
      ) : (
        <PlainPortrait coach={coach} />
      )}
    </span>
  )
}

function FullFigure({ coach, expression = 'idle', talking = false, count = 0, size, className, style }: FigureProps) {
  const animates = useMotionAllowed() && coach.portraitAsset !== ''
  const outfit = useCoachOutfit(coach.id, true)
  const nodding = useNod(animates, count, -0.02 * size)
  return (
    <span
      ref={nodding}
      data-key="coach.avatar.full_body"
      className={classNames('relative block flex-none overflow-hidden', className)}
      style={{ ...style, width: size * figureProportion, height: size }}
    >
      {outfit ? (
        <DressedFigure
          outfit={outfit}
          size={size}
          expression={animates ? coachMoodClass(expression) : 0}
          greets={animates && expression === 'greeting'}
          count={count}
          talking={animates && talking}
          animates={animates}
        />
      ) : (
        <StandInFigure coach={coach} />
      )}
    </span>
  )
}

/** The coach as drawn once, until the clothes are there. */
function StandInFigure({ coach }: { coach: CoachFigureEntry }) {
  const [failed, setFailed] = useState(false)
  if (failed) return null
  return (
    <img
      src={`/assets/coach/outfits/stage/${coach.id}.webp`}
      alt=""
      draggable={false}
      onError={() => setFailed(true)}
      className="absolute top-0 h-full max-w-none"
      style={{ left: `${(-viewport.x / viewport.width) * 100}%` }}
    />
  )
}

interface DressedFigureProps {
  outfit: PreparedCoachOutfit
  size: number
  expression: ExpressionCode
  greets: boolean
  count: number
  talking: boolean
  animates: boolean
}

function DressedFigure({ outfit, size, expression, greets, count, talking, animates }: DressedFigureProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const shut = useBlink(animates && !talking)
  const waving = useWave(greets, count)
  const scale = (size / figureSize.height) * Math.min(devicePixelRatio, 3)
  const width = Math.round(figureSize.width * scale)
  const height = Math.round(figureSize.height * scale)

  const draw = (seconds: number) => {
    const context = canvas.current?.getContext('2d')
    if (!context) return
    const waveTime = waving ? seconds : undefined
    const smiles = expression === 0 && waving && waveGesture(seconds).raisedHigh
    context.clearRect(0, 0, width, height)
    paintCoachFigure(context, outfit, {
      width,
      height,
      framing: 'fullBody',
      expression: smiles ? 1 : expression,
      blink: shut ? 2 : 0,
      speech: talking ? mouthAt(seconds) : undefined,
      waveTime,
    })
  }
  useFrames(talking || waving, draw)
  useEffect(() => {
    if (!talking && !waving) draw(0)
  })
  return (
    <canvas
      ref={canvas}
      width={width}
      height={height}
      className="absolute top-0 h-full max-w-none"
      style={{ left: `${(-viewport.x / viewport.width) * 100}%` }}
    />
  )
}

/** Syllables, without the voice's own track: some four a second, none like the last. */
function mouthAt(seconds: number) {
  const syllable = Math.abs(Math.sin(seconds * 12.4))
  const stress = 0.62 + 0.38 * Math.sin(seconds * 5.1 + 1) * Math.sin(seconds * 2.3)
  return { open: syllable * stress, shape: Math.sin(seconds * 7.7) * 0.6 }
}

/** The address of a picture once it can be shown without a gap. */
function useSheet(address: string | undefined): string | undefined {
  const [loaded, setLoaded] = useState<string>()
  useEffect(() => {
    if (!address) return
    let gone = false
    const image = new Image()
    image.src = address
    image.decode().then(
      () => !gone && setLoaded(address),
      () => {},
    )
    return () => {
      gone = true
    }
  }, [address])
  return loaded === address ? address : undefined
}

const eyesMs = { open: 4200, shut: 110 }

/** True for a moment every few seconds, while the page is in sight. */
function useBlink(animates: boolean): boolean {
  const running = usePageInSight() && animates
  const [shut, setShut] = useState(false)
  useEffect(() => {
    if (!running) return setShut(false)
    const timer = setTimeout(() => setShut(!shut), shut ? eyesMs.shut : eyesMs.open)
    return () => clearTimeout(timer)
  }, [running, shut])
  return running && shut
}

const mouthMs = 240

/** Opens and closes while the voice is heard. */
function useMouth(running: boolean): boolean {
  const [open, setOpen] = useState(false)
  useEffect(() => {
    if (!running) return setOpen(false)
    const timer = setTimeout(() => setOpen(!open), mouthMs)
    return () => clearTimeout(timer)
  }, [running, open])
  return running && open
}

/** A small movement with each thing said, on phones. */
function useNod(animates: boolean, count: number, distance: number) {
  const element = useRef<HTMLSpanElement>(null)
  const last = useRef(count)
  useEffect(() => {
    if (last.current === count) return
    last.current = count
    if (!animates || isTabletSize(innerWidth, innerHeight)) return
    const up = { transform: `translateY(${distance}px)` }
    // Chromium may else move the coach in a style of before: hidden, as when another page lay above.
    element.current?.style.setProperty('--nods', `${count}`)
    element.current?.animate([{ transform: 'none' }, up, { transform: 'none' }], {
      duration: nodMs,
      easing: 'ease-in-out',
    })
  }, [animates, count, distance])
  return element
}

/** Waves once for each greeting. */
function useWave(greets: boolean, count: number): boolean {
  const [waving, setWaving] = useState(false)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another greeting waves again
  useEffect(() => {
    if (!greets) return
    setWaving(true)
    const timer = setTimeout(() => setWaving(false), waveSeconds * 1000)
    return () => {
      clearTimeout(timer)
      setWaving(false)
    }
  }, [greets, count])
  return waving
}
