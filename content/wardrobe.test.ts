import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { ownClothes } from '#features/wardrobe/own-clothes.ts'
import { garments } from '#server/gold/goods.ts'
import { coachAppearances } from '#ui/kit/coach/appearance.ts'
import { parseWardrobeCatalog, wornItemIds } from '#ui/kit/coach/wardrobe.ts'

test('everything that coaches do not wear anyway can be had, at the price that the app shows', () => {
  const file = readFileSync('public/assets/coach/wardrobe/wardrobe.json', 'utf8')
  const { items } = parseWardrobeCatalog(JSON.parse(file))
  const usual = [...coachAppearances.values()].flatMap(({ defaultLoadout }) => wornItemIds(defaultLoadout))
  const drawnFor = garments.flatMap(({ id, pictures }) => (id.startsWith('outfit.') ? Object.values(pictures) : []))
  const extra = items.filter(({ id }) => !usual.includes(id) && !drawnFor.includes(id))
  const own = garments.filter(({ id }) => !id.startsWith('outfit.'))
  // In the player's language, not as the file has it.
  expect(Object.keys(ownClothes).sort()).toEqual(
    items
      .map(({ id }) => id)
      .filter((id) => usual.includes(id) && !drawnFor.includes(id))
      .sort(),
  )
  const shown = ({ id, slot, price }: { id: string; slot: string; price: number }) => `${id} ${slot} ${price}`
  expect(own.map(shown).sort()).toEqual(extra.map((item) => shown({ ...item, price: item.priceGold })).sort())
  for (const { id, pictures } of garments.filter(({ slot }) => slot === 'accessory')) {
    for (const picture of Object.values(pictures)) readFileSync(`public/assets/coach/outfits/${picture}.webp`)
    expect(Object.keys(pictures), id).toEqual([...coachAppearances.keys()])
  }
})
