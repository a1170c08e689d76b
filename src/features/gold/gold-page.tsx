import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { provider } from '#core/container.ts'
import type { Sayable } from '#core/l10n/say.ts'
import type { PlainTextId } from '#core/l10n/table.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { boardAppearanceProvider } from '#features/settings/board-appearance.ts'
import { useDayText } from '#ui/day-text.ts'
import { Page } from '#ui/kit/page.tsx'
import { usePagedList } from '#ui/kit/paged-list.ts'
import { useNavigation } from '#ui/navigation.ts'
import { usePageReturn } from '#ui/page-element.ts'
import { useService } from '#ui/services.ts'
import { useSay, useTexts } from '#ui/texts.ts'
import { type GoldEntry, GoldLedgerView } from './gold-ledger-view.tsx'
import { type GoldHistoryEntry, goldServiceProvider } from './gold-service.ts'
import { goldTexts } from './texts.ts'
import { looks, useThemePurchase } from './themes/board-shop.tsx'
import type { ThemeOnSale } from './themes/theme-shop.ts'
import { useThemesOnSale } from './themes/themes-on-sale.ts'
import { useGoldBalance, useGoldFeatures } from './use-gold.ts'

/** What each player saw in their wallet last, as long as the app runs. */
const seenBalancesProvider = provider(() => new Map<string, number>())

/** The player's gold: what there is, what it buys and where it came from. */
const GoldPage = observer(function GoldPage() {
  const navigation = useNavigation()
  const { viewer } = useService(sessionControllerProvider)
  const board = useService(boardAppearanceProvider)
  const seen = useService(seenBalancesProvider)
  const features = useGoldFeatures()
  const balance = useGoldBalance()
  const { data: themes = [], state } = useThemesOnSale()
  const say = useSay()
  const [buy, purchase] = useThemePurchase()
  const history = useGoldHistory(themes, features.goldWallet)
  const texts = useTexts()
  usePageReturn(() => void (features.goldWallet && Promise.all([balance.refresh(), history.refresh()])))

  const owner = viewer?.id ?? ''
  const [lastBalance] = useState(() => seen.get(owner))
  const { data } = balance
  useEffect(() => {
    if (data !== undefined) seen.set(owner, data)
  }, [seen, owner, data])
  const offers = themes.map((theme) => ({
    ...looks[theme.itemId],
    itemId: theme.itemId,
    name: say(theme.name),
    price: theme.offer?.price,
    isOwned: theme.isOwned,
  }))
  const buyAndLay = async ({ itemId, name }: { itemId: string; name: string }) => {
    if (!(await buy(themes.find((theme) => theme.itemId === itemId)!, name))) return
    const { theme: boardTexture, stoneStyle } = looks[itemId] ?? {}
    // A board brings its stones along, if they are the player's too.
    const hasStones =
      !boardTexture || offers.some((each) => !each.theme && each.isOwned && each.stoneStyle === stoneStyle)
    await board.updateBoardAppearance({ boardTexture, stoneStyle: hasStones ? stoneStyle : undefined })
  }
  if (!features.goldWallet) return <Page title={texts.coins}>{null}</Page>
  return (
    <>
      <GoldLedgerView
        balance={balance}
        lastBalance={lastBalance}
        hasProtection={features.streakFreeze}
        offers={state === 'loading' ? undefined : offers}
        history={history}
        onProtection={() => navigation.push('/streak')}
        onOffer={(offer) => void buyAndLay(offer)}
      />
      {purchase}
    </>
  )
})

function useGoldHistory(themes: readonly ThemeOnSale[], enabled: boolean) {
  const gold = useService(goldServiceProvider)
  const say = useSay()
  const { shortDay, time } = useDayText()
  const detailOf = ({ sourceRef }: GoldHistoryEntry) => {
    const theme = themes.find(({ itemId }) => itemId === sourceRef)
    const detail = details.find(([start]) => sourceRef.startsWith(start))?.[1]
    const name = theme?.name ?? detail
    return name && say(name)
  }
  const shown = (entry: GoldHistoryEntry): GoldEntry => ({
    id: entry.id,
    title: say(titleOf(entry)),
    delta: entry.delta,
    time: [detailOf(entry), `${shortDay(entry.createdAt)} ${time(entry.createdAt)}`].filter(Boolean).join(' · '),
    reason: entry.reason && Object.hasOwn(reasons, entry.reason) ? say(reasons[entry.reason]!) : undefined,
    isProtection: entry.sourceRef === protection,
  })
  const list = usePagedList({
    key: ['gold-history'],
    load: async (before: string | undefined) => {
      const { entries, next } = await gold.history(before)
      return { items: entries, next }
    },
    keyOf: ({ id }) => id,
    enabled,
  })
  return { ...list, items: list.items.map(shown) }
}

const protection = 'streak-freeze'

const titleOf = ({ sourceRef, isPurchase }: GoldHistoryEntry): Sayable => {
  if (sourceRef === protection) return 'streakProtectionCard'
  if (sourceRef.startsWith('streak-milestone.')) return 'learningStreak'
  if (sourceRef === 'subscriber-learning') return goldTexts.learningBonus
  return isPurchase ? 'purchase' : 'reward'
}

/** What was done or bought, by how its name begins. */
const details: readonly (readonly [start: string, text: PlainTextId])[] = [
  ['problem', 'problems'],
  ['daily-problem', 'dailyPuzzles'],
  ['ladder-problem', 'hubPuzzleClimb'],
  ['stage', 'stageChallenge'],
  ['lesson', 'learn'],
  ['coach-game', 'playWithACoach'],
  ['online-game', 'onlinePlay'],
  ['answer.', 'solution'],
  ['outfit.', 'coachOutfits'],
  ['mia_', 'coachOutfits'],
  ['ethan_', 'coachOutfits'],
  ['spark_', 'coachOutfits'],
  ['atlas_', 'coachOutfits'],
]

const reasons: Readonly<Record<string, PlainTextId>> = {
  DAILY_CAP: 'dailyCoinLimitReached',
  ACTIVITY_LIMIT: 'rewardLimitReachedForThisActivity',
  INELIGIBLE: 'thisActivityDidNotQualifyFor',
}

export default GoldPage
