import { useEffect, useState } from 'react'
import { tryOnItem } from '#features/wardrobe/dressing.ts'
import { UnlockDialog } from '#features/wardrobe/screen/unlock-dialog.tsx'
import { WardrobeScreen, type WardrobeView } from '#features/wardrobe/screen/wardrobe-screen.tsx'
import { wardrobeTexts } from '#features/wardrobe/texts.ts'
import { WardrobeEntry } from '#features/wardrobe/wardrobe-entry.tsx'
import { coachAppearances } from '#ui/kit/coach/appearance.ts'
import { loadWardrobeImage, prepareCoachOutfit } from '#ui/kit/coach/outfits.ts'
import type { PreparedCoachOutfit } from '#ui/kit/coach/paint-figure.ts'
import type { OutfitLoadout, WardrobeCatalog, WardrobeItem } from '#ui/kit/coach/wardrobe.ts'
import { SnackBarHost } from '#ui/kit/overlay/snack-bar-host.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { useService } from '#ui/services.ts'
import { useAppLocale } from '#ui/texts.ts'
import { asked, sampleAnswer } from './people/people.ts'
import { Stage } from './stage.tsx'
import { wardrobeSample } from './wardrobe-sample.ts'

const state = asked.get('state')
const entry = asked.get('entry')
const first = asked.get('coach') ?? 'mia'

/**
 * "?dressing-room", "&coach=spark", "&slot=hair", "&closed", "&close-up", "&state=loading | failed", "&long", "&gold=60".
 * Before its door: "&entry=purchase | closed".
 */
export default function DressingRoomPage() {
  return (
    <Stage>
      {entry ? (
        <WardrobeEntry
          isOpen={sampleAnswer(entry !== 'closed')}
          hasPendingPurchase
          resuming={false}
          onResume={() => {}}
        />
      ) : (
        <DressingRoom />
      )}
      <SnackBarHost />
    </Stage>
  )
}

function DressingRoom() {
  const snackBars = useService(snackBarsProvider)
  const locale = useAppLocale()
  const [coach, setCoach] = useState(first)
  const [catalog, setCatalog] = useState<WardrobeCatalog>()
  const [saved, setSaved] = useState(coachAppearances.get(first)!.defaultLoadout)
  const [edited, setEdited] = useState(saved)
  const [owned, setOwned] = useState<ReadonlySet<string>>(new Set(['mia_hair_double_buns', 'outfit.black-frames']))
  const [gold, setGold] = useState(Number(asked.get('gold') ?? 340))
  const [outfit, setOutfit] = useState<PreparedCoachOutfit>()
  const [backdrop, setBackdrop] = useState<HTMLImageElement>()
  const [asking, setAsking] = useState<{ item: WardrobeItem; loadout: OutfitLoadout }>()
  const [isAsking, setIsAsking] = useState(false)
  const [voice, setVoice] = useState({ playing: false, muted: false, starting: false })
  const [view, setView] = useState<WardrobeView>({
    selectedSlot: (asked.get('slot') as WardrobeView['selectedSlot'] | null) ?? 'top',
    expressionIndex: 0,
    wardrobeOpen: !asked.has('closed'),
    closeUp: asked.has('close-up'),
    backdropKey: asked.get('backdrop') ?? '',
  })

  useEffect(() => {
    if (state) return
    void wardrobeSample(coach, locale, asked.has('long')).then(setCatalog)
  }, [coach, locale])
  useEffect(() => {
    if (!catalog) return
    let isOver = false
    void prepareCoachOutfit(coachAppearances.get(coach)!, catalog, edited).then((next) => isOver || setOutfit(next))
    return () => {
      isOver = true
    }
  }, [catalog, coach, edited])
  useEffect(() => {
    if (!view.backdropKey) setBackdrop(undefined)
    else void loadWardrobeImage(view.backdropKey).then(setBackdrop)
  }, [view.backdropKey])

  const tap = (item: WardrobeItem) => {
    const samples = new Set(['mia_top_ink_tailored'])
    const fitting = tryOnItem({ loadout: edited, ownedItemIds: owned, samples }, item)
    if (fitting.does === 'refuse') snackBars.show(wardrobeTexts[fitting.why])
    else if (fitting.does === 'wear') setEdited(fitting.loadout)
    else {
      setAsking({ item, loadout: fitting.loadout })
      setIsAsking(true)
    }
  }
  const buy = () => {
    setIsAsking(false)
    setGold(gold - asking!.item.priceGold)
    setOwned(new Set([...owned, asking!.item.id]))
    setEdited(asking!.loadout)
    setSaved(asking!.loadout)
  }
  return (
    <>
      <WardrobeScreen
        coachIds={['mia', 'ethan', 'spark', 'atlas']}
        selectedCoachId={coach}
        goldBalance={gold}
        outfit={outfit}
        hasFailed={state === 'failed'}
        sessionCatalog={catalog}
        savedLoadout={saved}
        ownedItemIds={owned}
        samples={new Set(['mia_top_ink_tailored'])}
        busy={false}
        view={view}
        backdrop={backdrop}
        voice={voice}
        speech={() => {
          const t = performance.now() / 1000
          return { open: Math.abs(Math.sin(t * 12.4)) * (0.6 + 0.4 * Math.sin(t * 5)), shape: 0.6 * Math.sin(t * 7.7) }
        }}
        onView={(change) => setView({ ...view, ...change })}
        onBack={() => {}}
        onCoach={(id) => {
          const { defaultLoadout } = coachAppearances.get(id)!
          setCoach(id)
          setSaved(defaultLoadout)
          setEdited(defaultLoadout)
        }}
        onItem={tap}
        onSave={() => setSaved(edited)}
        onRevert={() => setEdited(saved)}
        onVoice={() => setVoice({ ...voice, playing: !voice.playing })}
        onMute={() => setVoice({ ...voice, muted: !voice.muted })}
        onRetry={() => {}}
      />
      <UnlockDialog
        open={isAsking}
        price={asking?.item.priceGold ?? 0}
        balance={gold}
        item={asking?.item}
        onConfirm={buy}
        onClose={() => setIsAsking(false)}
      />
    </>
  )
}
