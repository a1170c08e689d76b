import { ChevronLeft, LockOpen } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { lifecycleProvider } from '#core/platform/lifecycle.ts'
import { Button, IconButton } from '#ui/kit/button.tsx'
import { classNames } from '#ui/kit/class-names.ts'
import { coachAppearances } from '#ui/kit/coach/appearance.ts'
import { type PreparedCoachOutfit, paintCoachFigure } from '#ui/kit/coach/paint-figure.ts'
import type { ExpressionCode } from '#ui/kit/coach/paint-mouth.ts'
import type { OutfitLoadout, WardrobeCatalog, WardrobeItem, WardrobeSlot } from '#ui/kit/coach/wardrobe.ts'
import { waveSeconds } from '#ui/kit/coach/wave.ts'
import { Coin } from '#ui/kit/coin.tsx'
import { ErrorState, LoadingState } from '#ui/kit/message.tsx'
import { useMotionAllowed } from '#ui/kit/motion.ts'
import { useScreenSize } from '#ui/layout.ts'
import { useService } from '#ui/services.ts'
import { useOwnTexts, useTexts } from '#ui/texts.ts'
import { wardrobeTexts } from '../texts.ts'
import { BackdropSheet } from './backdrop-sheet.tsx'
import type { Tilt } from './figure-motion.ts'
import { Panel } from './panel.tsx'
import { Stage } from './stage.tsx'
import { type UnsavedOutfit, unsavedOutfit } from './unsaved.ts'
import { Expressions, ViewControls, type VoicePreview } from './view-controls.tsx'
import './wardrobe.css'

/** How the player looks at the coach; nothing of it is saved. */
export interface WardrobeView {
  readonly selectedSlot: WardrobeSlot
  readonly expressionIndex: ExpressionCode
  readonly wardrobeOpen: boolean
  readonly closeUp: boolean
  readonly backdropKey: string
}

export interface WardrobeScreenProps {
  /** Those who can be dressed. */
  readonly coachIds: readonly string[]
  readonly selectedCoachId: string
  readonly goldBalance?: number | undefined
  /** The edited outfit with its pictures. Nothing yet: it loads, or did not come. */
  readonly outfit: PreparedCoachOutfit | undefined
  readonly hasFailed: boolean
  readonly sessionCatalog: WardrobeCatalog | undefined
  readonly savedLoadout: OutfitLoadout
  readonly ownedItemIds: ReadonlySet<string>
  readonly samples: ReadonlySet<string>
  readonly busy: boolean
  readonly view: WardrobeView
  readonly backdrop?: HTMLImageElement | undefined
  readonly voice: VoicePreview
  readonly speech?: (() => { readonly open: number; readonly shape: number } | undefined) | undefined
  readonly deviceTilt?: (() => Tilt) | undefined
  readonly onView: (change: Partial<WardrobeView>) => void
  readonly onBack: () => void
  readonly onCoach: (id: string) => void
  readonly onItem: (item: WardrobeItem) => void
  readonly onSave: () => void
  readonly onRevert: () => void
  readonly onVoice: () => void
  readonly onMute: () => void
  readonly onRetry: () => void
}

/** The dressing room: a coach on a stage, and what hangs beside them. */
export function WardrobeScreen(props: WardrobeScreenProps) {
  const { outfit, sessionCatalog, hasFailed, onRetry } = props
  const own = useOwnTexts(wardrobeTexts)
  return (
    <main data-key="wardrobe.page" data-accent="review" className="wardrobe">
      {outfit && sessionCatalog ? (
        <Room {...props} outfit={outfit} sessionCatalog={sessionCatalog} />
      ) : (
        <div className="page-background flex h-full flex-col">
          <div className="app-bar">
            <Back onBack={props.onBack} />
          </div>
          {hasFailed ? <ErrorState text={own.couldNotLoad} onRetry={onRetry} /> : <LoadingState />}
        </div>
      )}
    </main>
  )
}

function Back({ onBack }: { onBack: () => void }) {
  const texts = useTexts()
  return (
    <IconButton label={texts.back} kind="raised" data-key="app_bar.back" onClick={onBack}>
      <ChevronLeft />
    </IconButton>
  )
}

type RoomProps = WardrobeScreenProps & {
  readonly outfit: PreparedCoachOutfit
  readonly sessionCatalog: WardrobeCatalog
}

function Room(props: RoomProps) {
  const { outfit, sessionCatalog, selectedCoachId, savedLoadout, ownedItemIds, samples, busy, view, voice } = props
  const { onView, onSave, onRevert } = props
  const { wardrobeOpen, closeUp, expressionIndex, backdropKey, selectedSlot } = view
  const own = useOwnTexts(wardrobeTexts)
  const { width, height } = useScreenSize()
  const [isPicking, setPicking] = useState(false)
  const { waves, isWaving, wave } = useWaves()
  const isLandscape = width > height
  const panelWidth = Math.min(460, Math.max(176, 0.44 * width))
  const editedLoadout = outfit.loadout
  const unsaved = unsavedOutfit({ catalog: sessionCatalog, editedLoadout, savedLoadout, ownedItemIds, samples })
  return (
    <>
      <Stage
        outfit={outfit}
        expression={expressionIndex}
        closeUp={closeUp}
        panelOpen={wardrobeOpen}
        waves={waves}
        backdrop={props.backdrop}
        speech={voice.playing && !voice.muted ? props.speech : undefined}
        deviceTilt={props.deviceTilt}
        sides={isLandscape ? { left: 136, panel: panelWidth } : undefined}
      />
      <TopBar {...props} />
      <div className="view-side">
        <div className="view-column">
          <MiniFigure
            outfit={outfit}
            expression={expressionIndex === 0 && isWaving ? 1 : expressionIndex}
            closeUp={closeUp}
            onTap={() => onView({ closeUp: !closeUp })}
          />
          <ViewControls
            closeUp={closeUp}
            panelOpen={wardrobeOpen}
            hasBackdrop={backdropKey !== ''}
            isWaving={isWaving}
            voice={voice}
            onCloseUp={() => onView({ closeUp: !closeUp })}
            onPanel={() => onView({ wardrobeOpen: !wardrobeOpen })}
            onBackdrop={() => setPicking(true)}
            onWave={wave}
            onVoice={props.onVoice}
            onMute={props.onMute}
          />
        </div>
        <Expressions value={expressionIndex} onChange={(next) => onView({ expressionIndex: next })} />
      </div>
      <Panel
        coachId={selectedCoachId}
        catalog={sessionCatalog}
        slot={selectedSlot}
        editedLoadout={editedLoadout}
        savedLoadout={savedLoadout}
        ownedItemIds={ownedItemIds}
        samples={samples}
        open={wardrobeOpen}
        unsaved={unsaved}
        busy={busy}
        onSlot={(slot) => onView({ selectedSlot: slot })}
        onItem={props.onItem}
        onSave={onSave}
        onRevert={onRevert}
        onClose={() => onView({ wardrobeOpen: false })}
      />
      {!wardrobeOpen && (
        <>
          <button
            type="button"
            aria-label={own.showWardrobe}
            data-key="wardrobe.handle"
            className="wardrobe-handle raised"
            onClick={() => onView({ wardrobeOpen: true })}
          >
            <ChevronLeft aria-hidden className="size-5" />
            {own.clothes}
          </button>
          {unsaved && !unsaved.hasSamples && <FloatingSave unsaved={unsaved} busy={busy} onSave={onSave} />}
        </>
      )}
      <BackdropSheet
        open={isPicking}
        value={backdropKey}
        onPick={(key) => {
          setPicking(false)
          if (key !== backdropKey) onView({ backdropKey: key })
        }}
        onClose={() => setPicking(false)}
      />
    </>
  )
}

function TopBar({ coachIds, selectedCoachId, goldBalance, busy, onBack, onCoach }: WardrobeScreenProps) {
  const texts = useTexts()
  return (
    <header className="wardrobe-bar">
      <Back onBack={onBack} />
      <section aria-label={texts.chooseCoach} className="coach-tabs raised">
        {coachIds.map((id) => (
          <button
            key={id}
            type="button"
            aria-pressed={id === selectedCoachId}
            aria-disabled={busy}
            data-key={`wardrobe.coach.${id}`}
            className="coach-tab"
            onClick={() => onCoach(id)}
          >
            {coachAppearances.get(id)?.displayName ?? id}
          </button>
        ))}
      </section>
      {goldBalance !== undefined && (
        <span className="balance-chip raised" data-key="wardrobe.balance">
          <Coin /> {goldBalance}
          <span className="sr-only">{texts.coins}</span>
        </span>
      )}
    </header>
  )
}

function FloatingSave({ unsaved, busy, onSave }: { unsaved: UnsavedOutfit; busy: boolean; onSave: () => void }) {
  const own = useOwnTexts(wardrobeTexts)
  return (
    <Button
      busy={busy}
      icon={unsaved.items > 0 && <LockOpen />}
      data-key="wardrobe.floating_save"
      className="absolute! end-3 bottom-[calc(14px+env(safe-area-inset-bottom))]"
      onClick={onSave}
    >
      {unsaved.items === 0 ? own.saveOutfit : own.unlockX.replace('{price}', `${unsaved.price}`)}
    </Button>
  )
}

interface MiniFigureProps {
  readonly outfit: PreparedCoachOutfit
  readonly expression: ExpressionCode
  readonly closeUp: boolean
  readonly onTap: () => void
}

/** The face in the mirror; a tap brings the coach close. */
function MiniFigure({ outfit, expression, closeUp, onTap }: MiniFigureProps) {
  const own = useOwnTexts(wardrobeTexts)
  const canvas = useRef<HTMLCanvasElement>(null)
  useEffect(() => {
    const context = canvas.current!.getContext('2d')!
    context.clearRect(0, 0, 192, 192)
    paintCoachFigure(context, outfit, { width: 192, height: 192, framing: 'closeUp', expression, blink: 0 })
  }, [outfit, expression])
  return (
    <button
      type="button"
      aria-label={closeUp ? own.fullBody : own.closeUp}
      data-key="wardrobe.mini_figure"
      className={classNames('mini-figure raised sinks', closeUp && 'mini-figure-close')}
      onClick={onTap}
    >
      <canvas ref={canvas} width={192} height={192} className="size-full" />
    </button>
  )
}

/** Counts how often the coach was asked to wave, and says while they do. */
function useWaves() {
  const moves = useMotionAllowed()
  const [waves, setWaves] = useState(0)
  const [isWaving, setWaving] = useState(false)
  useEffect(() => {
    if (waves === 0) return
    setWaving(true)
    const timer = setTimeout(() => setWaving(false), waveSeconds * 1000)
    return () => clearTimeout(timer)
  }, [waves])
  const lifecycle = useService(lifecycleProvider)
  useEffect(
    () =>
      lifecycle.listen((state) => {
        if (state === 'resumed') return
        setWaves(0)
        setWaving(false)
      }),
    [lifecycle],
  )
  return { waves, isWaving, wave: moves ? () => setWaves(waves + 1) : undefined }
}
