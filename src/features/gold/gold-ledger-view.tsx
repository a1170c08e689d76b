import { Check, ChevronRight, ShoppingBag } from 'lucide-react'
import type { Answer } from '#ui/answer.ts'
import { BoardThemePreview } from '#ui/board/board-theme-preview.tsx'
import { Button } from '#ui/kit/button.tsx'
import { classNames } from '#ui/kit/class-names.ts'
import { Coin } from '#ui/kit/coin.tsx'
import { useCountUp } from '#ui/kit/count-up.ts'
import { Page, SectionTitle } from '#ui/kit/page.tsx'
import type { PagedListState } from '#ui/kit/paged-list.ts'
import { PagedList } from '#ui/kit/paged-list-view.tsx'
import { Phrase } from '#ui/kit/phrase.tsx'
import { SkeletonRows } from '#ui/kit/skeleton.tsx'
import { useOwnTexts, useTexts } from '#ui/texts.ts'
import { ProtectionCard } from './streak/learning-calendar.tsx'
import { goldTexts } from './texts.ts'
import '#ui/kit/game/wood-plate.css'
import './gold.css'

/** A board or stones on sale. */
export interface BoardThemeOffer {
  readonly itemId: string
  readonly name: string
  /** What the preview shows; without both there is none. */
  readonly theme?: string | undefined
  readonly stoneStyle?: string | undefined
  /** Absent: it can't be bought now. */
  readonly price?: number | undefined
  readonly isOwned: boolean
}

export interface GoldEntry {
  readonly id: string
  readonly title: string
  /** Signed: what was spent is below zero. */
  readonly delta: number
  readonly time: string
  /** Why there was less than usual, or nothing. */
  readonly reason?: string | undefined
  readonly isProtection?: boolean
}

export interface GoldLedgerViewProps {
  readonly balance: Answer<number>
  /** What the player had when they last looked: the balance counts on from there. */
  readonly lastBalance?: number | undefined
  /** Cards that cover a missed day are offered. */
  readonly hasProtection: boolean
  /** Absent until they are known: what stands below them comes with them. */
  readonly offers: readonly BoardThemeOffer[] | undefined
  readonly history: PagedListState<GoldEntry>
  readonly onProtection: () => void
  readonly onOffer: (offer: BoardThemeOffer) => void
}

/** What the player has, what it buys, and where it came from. */
export function GoldLedgerView(props: GoldLedgerViewProps) {
  const { offers, hasProtection, onProtection } = props
  const texts = useTexts()
  return (
    <Page title={texts.coins} width="wide" data-key="gold.page" className="gold-page">
      <div className="flex flex-col gap-4">
        <Balance {...props} />
        {hasProtection && (
          <button type="button" data-key="gold.protection" className="gold-row quiet" onClick={onProtection}>
            <ProtectionCard className="size-9 flex-none" />
            <span className="min-w-0 flex-1 font-semibold">{texts.streakProtectionCard}</span>
            <ChevronRight aria-hidden className="size-5 flex-none text-muted rtl:rotate-180" />
          </button>
        )}
        {!offers && <SkeletonRows className="-mx-4" />}
        {offers && offers.length > 0 && (
          <section aria-label={texts.boardAppearance} className="gold-section">
            <SectionTitle>{texts.boardAppearance}</SectionTitle>
            {offers.map((offer) => (
              <Offer key={offer.itemId} offer={offer} onTap={() => props.onOffer(offer)} />
            ))}
          </section>
        )}
      </div>
      {offers && <Activity history={props.history} />}
    </Page>
  )
}

/** The player's gold, laid out on wood. */
function Balance({ balance: { data, state, refresh }, lastBalance }: GoldLedgerViewProps) {
  const texts = useTexts()
  return (
    <section aria-label={texts.coinBalance} data-key="gold.balance" className="balance wood-plate">
      <Coin className="size-16! flex-none drop-shadow-md" />
      <p className="min-w-min flex-1 text-balance">
        <Phrase>{texts.coinBalance}</Phrase>
      </p>
      {state === 'failed' ? (
        <Button kind="secondary" size="small" onClick={refresh}>
          {texts.retry}
        </Button>
      ) : data === undefined ? (
        <p className="font-display text-3xl font-semibold">—</p>
      ) : (
        <Amount value={data} from={lastBalance ?? data} />
      )}
    </section>
  )
}

function Amount({ value, from }: { value: number; from: number }) {
  const shown = useCountUp(value, { from, delay: 240 })
  return (
    <p className={classNames('font-display font-semibold', value < 100_000 ? 'text-3xl' : 'text-2xl')}>
      <span aria-hidden>{shown}</span>
      <span className="sr-only">{value}</span>
    </p>
  )
}

interface OfferProps {
  readonly offer: BoardThemeOffer
  readonly onTap: () => void
}

function Offer({ offer, onTap }: OfferProps) {
  const { itemId, name, theme, stoneStyle, price, isOwned } = offer
  const texts = useTexts()
  const own = useOwnTexts(goldTexts)
  const isOnSale = !isOwned && price !== undefined
  return (
    <button
      type="button"
      disabled={!isOnSale}
      data-key={`gold.offer.${itemId}`}
      className="gold-row quiet"
      onClick={onTap}
    >
      <span aria-hidden className={classNames('offer-picture', !theme && 'offer-stones')}>
        {(theme || stoneStyle) && (
          <BoardThemePreview {...(theme && { theme })} {...(stoneStyle && { stoneStyle })} side={72} />
        )}
      </span>
      <span className="min-w-0 flex-1">
        <span className="line-clamp-2 font-semibold">{name}</span>
        {isOnSale && (
          <span className="flex items-center gap-1.5 text-sm text-muted">
            <Coin /> {`${price} ${texts.coins}`}
          </span>
        )}
      </span>
      {isOwned && <Check aria-label={own.yours} className="size-5 flex-none text-green" />}
      {isOnSale && <ShoppingBag aria-hidden className="size-5 flex-none text-primary" />}
    </button>
  )
}

function Activity({ history }: { history: PagedListState<GoldEntry> }) {
  const texts = useTexts()
  const own = useOwnTexts(goldTexts)
  return (
    <section aria-label={texts.recentActivity} className="gold-section">
      <SectionTitle>{texts.recentActivity}</SectionTitle>
      <PagedList
        list={history}
        keyOf={({ id }) => id}
        row={(entry) => <Entry {...entry} />}
        placeholder={<SkeletonRows rows={4} className="-mx-4" />}
        empty={<p className="text-muted">{own.nothingYet}</p>}
        nearEnd={false}
        moreButton={{ 'data-key': 'gold.more', children: history.more === 'failed' ? texts.retry : texts.loadMore }}
      />
    </section>
  )
}

function Entry({ id, title, delta, time, reason, isProtection }: GoldEntry) {
  return (
    <div data-key={`gold.entry.${id}`} className="gold-entry">
      {isProtection && <ProtectionCard className="size-9 flex-none" />}
      <span className="min-w-0 flex-1">
        <span className="line-clamp-2">{title}</span>
        <span className="block text-sm text-muted">{time}</span>
        {reason && <span className="block text-sm text-muted">{reason}</span>}
      </span>
      <span className={classNames('flex-none font-semibold tabular-nums', delta > 0 ? 'text-ink' : 'text-muted')}>
        {delta > 0 ? `+${delta}` : delta}
      </span>
    </div>
  )
}
