import { type Context, signedIn } from '../context.ts'
import { lockWallet } from '../gold/ledger.ts'
import { buy, ownedItems } from '../gold/shop.ts'
import { problemNamed } from './problems.ts'

/** More than solving it would bring. */
const price = 10

export const mutations = {
  async redeemProblemStandardAnswer(
    { problemId, expectedPrice }: { problemId: string; expectedPrice?: number | null },
    context: Context,
  ) {
    const { region } = context
    const { id: playerId } = signedIn(context)
    const id = `answer.${(await problemNamed(context, problemId)).id}`
    return region.database.transaction(async () => {
      await lockWallet(region, playerId)
      const isOwned = (await ownedItems(context, playerId)).has(id)
      const isBought = !isOwned && expectedPrice === price && (await buy(context, { id, price, key: id }))
      const { balance } = await lockWallet(region, playerId)
      return { unlocked: isOwned || isBought, price, balance }
    })
  },
}
