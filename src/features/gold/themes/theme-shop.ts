import { makeAutoObservable, runInAction } from 'mobx'
import { provider } from '#core/container.ts'
import { microsecondsNow } from '#core/ids.ts'
import { type JsonMap, jsonMapsIn, readIntForm, readList, readMap, readText, textForm } from '#core/json.ts'
import type { Sayable } from '#core/l10n/say.ts'
import type { OwnText } from '#core/l10n/table.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { type AnswerName, gql } from '#core/net/document.ts'
import { apiErrorCode } from '#core/net/failure.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { Task } from '#core/task.ts'
import { goldTexts } from '../texts.ts'

/** What an attempt to buy may have changed, whatever came of it. */
export const changedByPurchase = ['gold', 'gold-history', 'board-themes'] as const satisfies readonly AnswerName[]

const boardThemeCatalog = gql`query boardThemeCatalog {
  boardThemeCatalog(clientAssetRevision: 1) {
    itemId displayNameEn displayNameZh displayNameZhHant displayNameJa displayNameKo
    offers { offerId revision price }
  }
}`
const boardThemeInventory = gql`query boardThemeInventory { boardThemeInventory { itemIds } }`
const quoteBoardThemeOffer = gql`mutation quoteBoardThemeOffer($offerId: ID!, $revision: Int!) {
  quoteBoardThemeOffer(offerId: $offerId, offerRevision: $revision, clientAssetRevision: 1) {
    quoteId price wallet { balance }
  }
}`
const purchaseBoardThemeOffer = gql`mutation purchaseBoardThemeOffer($quoteId: ID!, $requestId: ID!) {
  purchaseBoardThemeOffer(quoteId: $quoteId, clientRequestId: $requestId) { state failureCode }
}`.changes(...changedByPurchase)

export interface Offer {
  readonly offerId: string
  readonly revision: number
  readonly price: number
}

/** A board or stones that coins buy. */
export interface ThemeOnSale {
  readonly itemId: string
  readonly name: OwnText
  /** Absent: it can't be bought now. */
  readonly offer: Offer | undefined
  readonly isOwned: boolean
}

/** The price that the backend stands by, and what the player has. */
export interface GoldQuote {
  readonly quoteId: string
  readonly price: number
  readonly balance: number | undefined
}

export function readQuote(value: unknown): GoldQuote {
  const { quoteId, price, wallet } = readMap(value)
  const balance = wallet == null ? undefined : readIntForm(readMap(wallet, 'wallet').balance, 'balance')
  return { quoteId: textForm(quoteId), price: readIntForm(price, 'price'), balance }
}

/** Why nothing was bought; undefined when it was. */
export function readPurchase(value: unknown): string | undefined {
  const { state, failureCode } = readMap(value)
  return state === 'SUCCEEDED' ? undefined : textForm(failureCode ?? state)
}

/** What something on sale is called. */
export function readNames(goods: JsonMap): OwnText {
  const name = (language: string) => readText(goods[`displayName${language}`], `displayName${language}`)
  return { en: name('En'), zhCn: name('Zh'), zhTw: name('ZhHant'), ja: name('Ja'), ko: name('Ko') }
}

export const readOffer = ({ offerId, revision, price }: JsonMap): Offer => ({
  offerId: textForm(offerId),
  revision: readIntForm(revision, 'revision'),
  price: readIntForm(price, 'price'),
})

export const readInventory = (value: unknown): ReadonlySet<string> =>
  new Set(readList(readMap(value).itemIds, 'itemIds').map(textForm))

export class ThemeShop {
  constructor(private readonly api: ApiClient) {}

  async themes(): Promise<readonly ThemeOnSale[]> {
    const [catalogue, owned] = await Promise.all([
      runGraphQlRequest(this.api, boardThemeCatalog, { parse: jsonMapsIn }),
      runGraphQlRequest(this.api, boardThemeInventory, { parse: readInventory }),
    ])
    return catalogue.map((theme) => {
      const itemId = readText(theme.itemId, 'itemId')
      const [offer] = jsonMapsIn(theme.offers)
      return {
        itemId,
        name: readNames(theme),
        offer: offer && readOffer(offer),
        isOwned: owned.has(itemId),
      }
    })
  }

  quote({ offerId, revision }: Offer): Promise<GoldQuote> {
    return runGraphQlRequest(this.api, quoteBoardThemeOffer, { variables: { offerId, revision }, parse: readQuote })
  }

  /** Answers why nothing was bought. */
  purchase(quoteId: string, requestId: string): Promise<string | undefined> {
    const variables = { quoteId, requestId }
    return runGraphQlRequest(this.api, purchaseBoardThemeOffer, { variables, parse: readPurchase })
  }
}

export const themeShopProvider = provider((get) => new ThemeShop(get(apiClientProvider)))

const notEnough = 'INSUFFICIENT_GOLD'

/** One purchase of a board or of stones. As long as it is open, every tap on "Buy" repeats the same one. */
export class ThemePurchase {
  readonly buying = new Task()
  message: Sayable | undefined
  /** It came to an end without a purchase: nothing more can be bought here. */
  isOver = false

  private quoteId: string | undefined
  private readonly requestId = `board-${microsecondsNow()}-${Math.floor(Math.random() * 2 ** 31)}`

  constructor(
    readonly offer: Offer,
    private readonly shop: Pick<ThemeShop, 'quote' | 'purchase'>,
    /** Prices, balance and what the player has are asked for again. */
    private readonly refresh: () => void,
  ) {
    makeAutoObservable(this, { offer: false }, { autoBind: true, deep: false })
  }

  start() {
    return this.buying.leave
  }

  /** Answers whether it is the player's now. */
  async buy(): Promise<boolean> {
    if (this.isOver || this.buying.isRunning) return false
    this.message = undefined
    let refusal: string | undefined
    const isDone = await this.buying.run(async () => {
      refusal = await this.order()
      return refusal === undefined
    })
    if (isDone) return true
    const { error } = this.buying
    if (error === undefined && refusal === undefined) return false
    runInAction(() => {
      // Without a word from the backend the same purchase may be tried again.
      this.isOver = refusal !== undefined || apiErrorCode(error) === notEnough
      const isShort = refusal === notEnough || apiErrorCode(error) === notEnough
      this.message = isShort ? 'youDoNotHaveEnoughGold' : goldTexts.purchaseFailed
    })
    this.refresh()
    return false
  }

  private async order(): Promise<string | undefined> {
    const { offer, shop } = this
    if (!this.quoteId) {
      const { quoteId, price, balance = price } = await shop.quote(offer)
      if (price !== offer.price) return 'PRICE_CHANGED'
      if (balance < price) return notEnough
      this.quoteId = quoteId
    }
    return shop.purchase(this.quoteId, this.requestId)
  }
}
