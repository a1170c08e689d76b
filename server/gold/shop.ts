import { ulid } from '#core/ids.ts'
import { type Context, signedIn } from '../context.ts'
import { passDoor } from '../players/limits.ts'
import { Refusal } from '../refusal.ts'
import { purchaseKey } from './gold.ts'
import { boards, type Garment, type Goods, garments, priceList } from './goods.ts'
import { enter, isEntered, lockWallet } from './ledger.ts'

interface Offer {
  readonly offerId: string
  readonly offerRevision: number
}

interface Quote {
  readonly item_id: string
  readonly price: number
  readonly is_open: boolean
}

const onSale = ({ id, names: [en, zhCn, zhTw, ja, ko], price }: Goods) => ({
  itemId: id,
  displayNameEn: en,
  displayNameZh: zhCn,
  displayNameZhHant: zhTw,
  displayNameJa: ja,
  displayNameKo: ko,
  offers: [{ offerId: id, revision: priceList, price }],
})

const garmentOnSale = (garment: Garment) => ({
  ...onSale(garment),
  slots: [garment.slot],
  variants: Object.entries(garment.pictures).map(([variantId, resourceKey]) => ({ variantId, resourceKey })),
})

export async function ownedItems({ region }: Context, playerId: string): Promise<ReadonlySet<string>> {
  const rows = await region.database.query<{ item_id: string }>('select item_id from gold_goods where player_id = $1', [
    playerId,
  ])
  return new Set(rows.map((row) => row.item_id))
}

async function inventory(context: Context, goods: readonly Goods[]) {
  const owned = await ownedItems(context, signedIn(context).id)
  return { itemIds: goods.flatMap(({ id }) => (owned.has(id) ? id : [])) }
}

async function quote(context: Context, goods: readonly Goods[], { offerId, offerRevision }: Offer) {
  const { region } = context
  const { id: playerId } = signedIn(context)
  await passDoor(region, 'begin', playerId)
  const item = goods.find(({ id }) => id === offerId)
  if (!item || offerRevision !== priceList) {
    throw new Refusal('OFFER_CHANGED', 'This offer has changed. Look at it again.', { httpStatus: 409 })
  }
  const quoteId = ulid()
  await region.database.query(
    `insert into gold_quotes (id, player_id, item_id, price, expires_at)
     values ($1, $2, $3, $4, now() + interval '15 minutes')`,
    [quoteId, playerId, item.id, item.price],
  )
  return { quoteId, price: item.price, wallet: await lockWallet(region, playerId) }
}

/** Keeps something for good. False when there is not enough in the wallet, which has to be locked. */
export async function buy(context: Context, item: { id: string; price: number; key: string }): Promise<boolean> {
  const { region } = context
  const { id: playerId } = signedIn(context)
  const { balance } = await lockWallet(region, playerId)
  if (balance < item.price) return false
  await region.database.query('insert into gold_goods (player_id, item_id) values ($1, $2)', [playerId, item.id])
  await enter(region, playerId, { key: item.key, delta: -item.price, type: 'PURCHASE', sourceRef: item.id })
  return true
}

const succeeded = { state: 'SUCCEEDED' }
const failed = (failureCode: string) => ({ state: 'FAILED', failureCode })

function purchase(context: Context, { quoteId, clientRequestId }: { quoteId: string; clientRequestId: string }) {
  const { region } = context
  const { id: playerId } = signedIn(context)
  const key = purchaseKey(clientRequestId)
  return region.database.transaction(async () => {
    await lockWallet(region, playerId)
    if (await isEntered(region, playerId, key)) return succeeded
    const [quoted] = await region.database.query<Quote>(
      'select item_id, price, expires_at > now() as is_open from gold_quotes where id = $1 and player_id = $2',
      [quoteId, playerId],
    )
    if (!quoted) return failed('QUOTE_EXPIRED')
    if ((await ownedItems(context, playerId)).has(quoted.item_id)) return succeeded
    if (!quoted.is_open) return failed('QUOTE_EXPIRED')
    const isBought = await buy(context, { id: quoted.item_id, price: quoted.price, key })
    return isBought ? succeeded : failed('INSUFFICIENT_GOLD')
  })
}

export const queries = {
  boardThemeCatalog: () => boards.map(onSale),
  boardThemeInventory: (_: unknown, context: Context) => inventory(context, boards),
  coachOutfitShopEnabled: () => true,
  coachOutfitCatalog: ({ coachId }: { coachId: string }) =>
    garments.filter(({ pictures }) => pictures[coachId]).map(garmentOnSale),
  coachOutfitInventory: (_: unknown, context: Context) => inventory(context, garments),
}

export const mutations = {
  quoteBoardThemeOffer: (offer: Offer, context: Context) => quote(context, boards, offer),
  quoteCoachOutfit: (offer: Offer, context: Context) => quote(context, garments, offer),
  purchaseBoardThemeOffer: (order: { quoteId: string; clientRequestId: string }, context: Context) =>
    purchase(context, order),
  purchaseCoachOutfit: (order: { quoteId: string; clientRequestId: string }, context: Context) =>
    purchase(context, order),
}
