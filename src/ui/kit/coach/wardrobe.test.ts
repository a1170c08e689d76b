import { existsSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import type { JsonMap } from '#core/json.ts'
import { coachAppearances } from './appearance.ts'
import { headCellRect } from './paint-figure.ts'
import { normaliseAccessory, parseWardrobeCatalog, wardrobeAssetPath, wornItemIds } from './wardrobe.ts'
import { waveGesture } from './wave.ts'

const folder = new URL('../../../../public', import.meta.url)
const file = JSON.parse(readFileSync(`${folder.pathname}/assets/coach/wardrobe/wardrobe.json`, 'utf8'))

test('every coach has what they wear by default, with all its pictures', () => {
  const catalog = parseWardrobeCatalog(file)
  const missing = [...coachAppearances.values()].flatMap(({ id, gender, defaultLoadout }) => {
    const worn = wornItemIds(defaultLoadout).map((item) => catalog.itemsById.get(item)!)
    expect(worn.map((item) => [item?.coachId, item?.gender])).toEqual(worn.map(() => [id, gender]))
    expect([catalog.bodies[`body_${id}`], catalog.waveBodies[`body_wave_${id}`]]).not.toContain(undefined)
    return [`body_${id}`, `body_wave_${id}`, ...worn.flatMap((item) => [item.asset, item.waveAsset, item.backAsset])]
      .filter((name) => name !== undefined)
      .map(wardrobeAssetPath)
      .filter((path) => !existsSync(folder.pathname + path))
  })
  expect(missing).toEqual([])
})

const item = (more: JsonMap = {}) => ({
  id: 'hat',
  slot: 'accessory',
  gender: 'female',
  name: 'Hat',
  priceGold: 12.9,
  order: 80,
  asset: 'hat',
  swatch: '#FFFFFF',
  ...more,
})

test('a piece is read with what it has', () => {
  const { items, waveBodies } = parseWardrobeCatalog({
    bodies: { body_mia: [1, 2, 3, 4] },
    items: [item({ onHead: 'true', dstRect: [10, 20, 30, 40, 50], sleeveCuff: null })],
  })
  expect(waveBodies).toEqual({ body_mia: { x: 1, y: 2, width: 3, height: 4 } })
  expect(items[0]).toMatchObject({ priceGold: 12, onHead: false, dstRect: { x: 10, y: 20, width: 30, height: 40 } })
})

test.each([{ slot: 'hat' }, { swatch: 'white' }, { dstRect: [1, 2, 3] }, { name: 7 }])(
  '%j spoils the whole catalogue',
  (fault) => {
    expect(() => parseWardrobeCatalog({ bodies: {}, items: [item(fault)] })).toThrow()
  },
)

test('a dress hides top and bottom, and takes off what needs a lapel', () => {
  const loadout = { ...coachAppearances.get('mia')!.defaultLoadout, accessory: 'outfit.enamel-pin' }
  expect(normaliseAccessory(loadout)).toBe(loadout)
  const dressed = normaliseAccessory({ ...loadout, dress: 'mia_dress_ink_academy' })
  expect(wornItemIds(dressed)).toEqual(['mia_hair_default', 'mia_shoe_sneaker_white', 'mia_dress_ink_academy'])
  const scarf = { ...loadout, dress: 'mia_dress_ink_academy', accessory: 'outfit.ivory-scarf' }
  expect(normaliseAccessory(scarf)).toBe(scarf)
})

test('a wave lasts 2.8 seconds, and the arm is down before and after', () => {
  const raises = [0, 0.45, 1.4, 2.28, 2.799, 2.8].map((seconds) => waveGesture(seconds).raise)
  expect(raises.map((raise) => Math.round(raise * 100) / 100)).toEqual([0, 1, 1, 1, 0, 0])
  expect([0, 0.1, 2.8].map((seconds) => waveGesture(seconds).active)).toEqual([false, true, false])
})

test.each([
  ['mia', 2, 2, false, { x: 300, y: 600, width: 300, height: 300 }],
  ['spark', 1, 0, true, { x: 600, y: 300, width: 300, height: 300 }],
  ['ethan', 0, 0, false, { x: 2, y: 2, width: 184, height: 230 }],
  ['ethan', 3, 2, true, { x: 188 * 7 + 2, y: 234 * 5 + 2, width: 184, height: 230 }],
] as const)('%s with face %i and lids %i', (coach, expression, blink, speaks, cell) => {
  expect(headCellRect(coachAppearances.get(coach)!, expression, blink, speaks)).toEqual(cell)
})
