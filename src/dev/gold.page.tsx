import { useState } from 'react'
import { type BoardThemeOffer, type GoldEntry, GoldLedgerView } from '#features/gold/gold-ledger-view.tsx'
import { BoardThemePurchaseDialog } from '#features/gold/themes/purchase-dialog.tsx'
import { useTexts } from '#ui/texts.ts'
import { asked, sampleAnswer, sampleList } from './people/people.ts'
import { Stage } from './stage.tsx'

const isEmpty = asked.has('state')

/** "?gold", "&state=empty | loading | failed", "&long" for long names, "&buy", "&buy=poor". */
export default function GoldPage() {
  return (
    <Stage>
      <Gold />
    </Stage>
  )
}

function Gold() {
  const texts = useTexts()
  const isLong = asked.has('long')
  const offers: readonly BoardThemeOffer[] = [
    {
      itemId: 'board.theme.inkJade',
      name: texts.inkGold,
      theme: 'inkJade',
      stoneStyle: 'jade',
      price: 300,
      isOwned: false,
    },
    {
      itemId: 'board.theme.galaxy',
      name: texts.galaxyAmber,
      theme: 'galaxy',
      stoneStyle: 'amber',
      price: 480,
      isOwned: false,
    },
    { itemId: 'board.theme.cartoon', name: texts.cartoon, theme: 'cartoon', price: 200, isOwned: true },
    { itemId: 'stone.style.jade', name: texts.jadePearl, stoneStyle: 'jade', price: 160, isOwned: false },
    { itemId: 'stone.style.amber', name: texts.redAmberIvory, stoneStyle: 'amber', isOwned: false },
  ]
  const entries: readonly GoldEntry[] = [
    { id: '1', title: texts.reward, delta: 5, time: 'Jan 21, 7:42 PM' },
    { id: '2', title: texts.learningStreak, delta: 50, time: 'Jan 21, 7:40 PM' },
    { id: '3', title: texts.streakProtectionCard, delta: -80, time: 'Jan 20, 8:15 PM', isProtection: true },
    { id: '4', title: texts.reward, delta: 0, time: 'Jan 20, 8:02 PM', reason: texts.dailyCoinLimitReached },
    { id: '5', title: texts.purchase, delta: -200, time: 'Jan 18, 6:30 PM' },
    { id: '6', title: texts.reward, delta: 10, time: 'Jan 18, 6:12 PM' },
  ]
  const [buying, setBuying] = useState<BoardThemeOffer | undefined>(asked.has('buy') ? offers[1] : undefined)
  const [isOpen, setOpen] = useState(asked.has('buy'))
  const longName = (name: string) => (isLong ? `${name} for very long evenings at the board` : name)
  return (
    <>
      <GoldLedgerView
        balance={sampleAnswer(isEmpty ? 0 : isLong ? 1_234_567 : 340)}
        lastBalance={isEmpty || isLong ? undefined : 285}
        hasProtection
        offers={offers.map((offer) => ({ ...offer, name: longName(offer.name) }))}
        history={sampleList(
          entries.map((entry) => ({ ...entry, title: longName(entry.title) })),
          true,
        )}
        onProtection={() => {}}
        onOffer={(offer) => {
          setBuying(offer)
          setOpen(true)
        }}
      />
      <BoardThemePurchaseDialog
        open={isOpen}
        name={buying?.name ?? ''}
        price={buying?.price ?? 0}
        theme={buying?.theme}
        stoneStyle={buying?.stoneStyle}
        busy={false}
        done={asked.get('buy') === 'poor'}
        message={asked.get('buy') === 'poor' ? texts.youDoNotHaveEnoughGold : undefined}
        onBuy={() => setOpen(false)}
        onClose={() => setOpen(false)}
      />
    </>
  )
}
