import { useQueryClient } from '@tanstack/react-query'
import { observer } from 'mobx-react-lite'
import { useEffect, useRef, useState } from 'react'
import type { Get } from '#core/container.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { useCoachSpeech } from '#features/coach/use-coach-speech.ts'
import { goldServiceProvider } from '#features/gold/gold-service.ts'
import { outdate, useAnswer } from '#ui/answer.ts'
import { useController } from '#ui/controller.ts'
import { coachAppearances } from '#ui/kit/coach/appearance.ts'
import { coachOutfitsProvider, loadWardrobeImage } from '#ui/kit/coach/outfits.ts'
import type { WardrobeSlot } from '#ui/kit/coach/wardrobe.ts'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { useNavigation } from '#ui/navigation.ts'
import { usePageReturn } from '#ui/page-element.ts'
import { useService } from '#ui/services.ts'
import { useAppLocale } from '#ui/texts.ts'
import { slotToShow } from './dressing.ts'
import { DressingRoom } from './dressing-room.ts'
import { outfitOrdersProvider, outfitShopProvider } from './outfit-shop.ts'
import { UnlockDialog } from './screen/unlock-dialog.tsx'
import { useStageTilt } from './screen/use-stage-tilt.ts'
import { useVoicePreview } from './screen/use-voice-preview.ts'
import { WardrobeScreen, type WardrobeView } from './screen/wardrobe-screen.tsx'
import { WardrobeEntry } from './wardrobe-entry.tsx'

/** The way into the dressing room: nobody buys anything while an earlier purchase has no answer. */
const WardrobePage = observer(function WardrobePage() {
  const shop = useService(outfitShopProvider)
  const orders = useService(outfitOrdersProvider)
  const isOpen = useAnswer(['coach-outfits'], () => shop.isOpen())
  const speech = useCoachSpeech('home')
  const { viewer } = useService(sessionControllerProvider)
  const coaches = speech.choice.coaches.flatMap(({ id }) => (coachAppearances.has(id) ? id : []))
  usePageReturn(() => void isOpen.refresh())
  const [wasIn, setIn] = useState(false)

  const hasPendingPurchase = orders.waiting.length > 0
  // Once inside, the room itself tells what becomes of a purchase.
  const mayEnter = isOpen.data === true && coaches.length > 0 && (wasIn || !hasPendingPurchase)
  useEffect(() => setIn(mayEnter), [mayEnter])
  useEffect(() => void orders.retry(), [orders])
  if (mayEnter) return <Room key={[viewer?.id, ...coaches].join()} coaches={coaches} />
  return (
    <WardrobeEntry
      isOpen={isOpen}
      hasPendingPurchase={hasPendingPurchase}
      resuming={orders.isSending}
      onResume={() => void orders.retry()}
    />
  )
})

const Room = observer(function Room({ coaches }: { coaches: readonly string[] }) {
  const navigation = useNavigation()
  const client = useQueryClient()
  const locale = useAppLocale()
  const newRoom = (get: Get) =>
    new DressingRoom(coaches, {
      shop: get(outfitShopProvider),
      orders: get(outfitOrdersProvider),
      balance: () => get(goldServiceProvider).balance(),
      locale,
      tell: (what) => (what ? get(snackBarsProvider).show(what) : get(snackBarsProvider).dismiss()),
      saved: (coach) => {
        get(coachOutfitsProvider).forget(coach)
        void outdate(client, 'gold', 'gold-history')
      },
    })
  const dressing = useController(newRoom, locale)
  const { room, outfit, coach, changing, loading, question } = dressing
  const [view, setView] = useState<Omit<WardrobeView, 'selectedSlot'> & { selectedSlot?: WardrobeSlot }>({
    expressionIndex: 0,
    wardrobeOpen: true,
    closeUp: false,
    backdropKey: '',
  })
  const backdrop = useBackdrop(view.backdropKey)
  const voice = useVoicePreview(coach)
  const asked = useRef(question)
  if (question) asked.current = question
  return (
    <>
      <WardrobeScreen
        coachIds={coaches}
        selectedCoachId={coach}
        goldBalance={dressing.balance}
        outfit={outfit}
        hasFailed={loading.error !== undefined}
        sessionCatalog={room?.catalog}
        savedLoadout={room?.loadout ?? coachAppearances.get(coach)!.defaultLoadout}
        ownedItemIds={room?.owned ?? new Set()}
        samples={room?.samples ?? new Set()}
        busy={changing.isRunning}
        view={{
          ...view,
          selectedSlot: room ? slotToShow(room.catalog, coach, room.garments, view.selectedSlot) : 'dress',
        }}
        backdrop={backdrop}
        voice={voice}
        speech={voice.mouth}
        deviceTilt={useStageTilt()}
        onView={(change) => setView({ ...view, ...change })}
        onBack={() => navigation.back('/more')}
        onCoach={(id) => void dressing.choose(id)}
        onItem={(item) => void dressing.tap(item)}
        onSave={() => void dressing.save()}
        onRevert={dressing.revert}
        onVoice={voice.toggle}
        onMute={voice.toggleMute}
        onRetry={() => void dressing.load()}
      />
      <UnlockDialog
        open={question !== undefined}
        price={asked.current?.price ?? 0}
        balance={asked.current?.balance}
        item={asked.current?.item}
        onConfirm={() => dressing.answerQuestion(true)}
        onClose={() => dressing.answerQuestion(false)}
      />
    </>
  )
})

/** The picture behind the coach, as soon as it is there. */
function useBackdrop(key: string): HTMLImageElement | undefined {
  const [backdrop, setBackdrop] = useState<HTMLImageElement>()
  useEffect(() => {
    if (!key) {
      setBackdrop(undefined)
      return
    }
    let isOver = false
    loadWardrobeImage(key).then(
      (image) => isOver || setBackdrop(image),
      () => {},
    )
    return () => {
      isOver = true
    }
  }, [key])
  return backdrop
}

export default WardrobePage
