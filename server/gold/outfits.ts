import { once } from '../commands.ts'
import { type Context, signedIn } from '../context.ts'
import { Refusal } from '../refusal.ts'
import { garments } from './goods.ts'
import { ownedItems } from './shop.ts'

interface Equipped {
  readonly slot: string
  readonly itemId: string
  readonly variantId: string
}

interface Outfit {
  readonly version: number
  readonly items: readonly Equipped[]
}

interface Saved {
  readonly coachId: string
  readonly expectedVersion: number
  readonly clientRequestId: string
  readonly items: readonly Equipped[]
}

const ownClothes: Outfit = { version: 0, items: [] }

async function outfitOf({ region }: Context, playerId: string, coachId: string): Promise<Outfit> {
  const [outfit] = await region.database.query<Outfit>(
    'select version, items from coach_outfits where player_id = $1 and coach_id = $2',
    [playerId, coachId],
  )
  return outfit ?? ownClothes
}

/** Nobody wears what they have not got, two things in one place, or a dress with a skirt. */
async function check(context: Context, playerId: string, { coachId, items }: Saved): Promise<void> {
  const owned = await ownedItems(context, playerId)
  const fits = ({ slot, itemId, variantId }: Equipped) => {
    const garment = garments.find(({ id }) => id === itemId)
    if (!garment?.pictures[coachId] || garment.slot !== slot || variantId !== coachId) return false
    return garment.price === 0 || owned.has(itemId)
  }
  const places = items.flatMap(({ slot }) => (slot === 'dress' ? ['top', 'bottom'] : slot))
  if (items.every(fits) && new Set(places).size === places.length) return
  throw new Refusal('OUTFIT_INVALID', 'This cannot be worn together, or is not yours')
}

export const queries = {
  coachOutfitLoadout: ({ coachId }: { coachId: string }, context: Context) =>
    outfitOf(context, signedIn(context).id, coachId),
}

export const mutations = {
  async saveCoachOutfitLoadout(saved: Saved, context: Context) {
    const { region } = context
    const { id: playerId } = signedIn(context)
    const { coachId, items, clientRequestId: key } = saved
    const { answer } = await once(region, { playerId, key, input: { coachId, items } }, async () => {
      await region.database.hold(`outfit:${playerId}:${coachId}`)
      await check(context, playerId, saved)
      const { version } = await outfitOf(context, playerId, coachId)
      if (version !== saved.expectedVersion) {
        throw new Refusal('OUTFIT_VERSION_CONFLICT', 'This coach was dressed elsewhere', { httpStatus: 409 })
      }
      const [outfit] = await region.database.query<Outfit>(
        `insert into coach_outfits (player_id, coach_id, version, items) values ($1, $2, 1, $3)
         on conflict (player_id, coach_id) do update set version = coach_outfits.version + 1, items = excluded.items
         returning version, items`,
        [playerId, coachId, JSON.stringify(items)],
      )
      return outfit!
    })
    return answer
  },
}
