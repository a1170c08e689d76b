// @ts-nocheck Drawings: nearly every value is a coordinate.
// Everything the coaches can wear. Each row draws one item; the build measures the drawing and writes the catalogue.

import * as B from './bottoms.mjs'
import { dress, evening, robe } from './dresses.mjs'
import { light } from './kit.mjs'
import * as T from './tops.mjs'

const { sweater, shirt, tee, jacket, inner } = T
const ink = '#2f3a4f',
  ivory = '#f3e9d5',
  navy = '#33456e'
/** Stones scattered over cloth. */
const stones = (color, o) =>
  `<g fill="${color}" opacity="${o}">${Array.from({ length: 230 }, (_, i) => {
    const row = Math.floor(i / 10),
      x = 180 + (i % 10) * 22 + (row % 2) * 11,
      y = 190 + row * 19
    return `<circle cx="${x}" cy="${y}" r="2.6"/>`
  }).join('')}</g>`
const stripes = (color) =>
  `<path d="${Array.from({ length: 28 }, (_, i) => `M140 ${212 + i * 9}Q285 ${218 + i * 9} 420 ${210 + i * 9}`).join('')}" fill="none" stroke="${color}" stroke-width="3" opacity=".9"/>`
/** Two rows of stones knitted across the chest. */
const rows = (y) =>
  `<path d="M190 ${y - 12}H380M190 ${y + 30}H380" stroke="#f2e8d4" stroke-width="3"/><path d="M190 ${y}H380M190 ${y + 18}H380" stroke="#2c454d" stroke-width="1.2"/>` +
  Array.from(
    { length: 20 },
    (_, i) =>
      `<circle cx="${201 + Math.floor(i / 2) * 18}" cy="${y + (i % 2) * 18}" r="6.4" fill="${(Math.floor(i / 2) + i) % 2 ? '#24343a' : '#f2e8d4'}"/>`,
  ).join('')
/** A small sign on the chest: two stones. */
const pair = (x, y) =>
  `<circle cx="${x}" cy="${y}" r="5" fill="#23262c"/><circle cx="${x + 9}" cy="${y}" r="5" fill="#fbf8f0"/><circle cx="${x - 1.5}" cy="${y - 1.6}" r="1.3" fill="#7d8592"/>`
/** Names are in the language that the coach speaks.
 *  id, name, price in gold, colour chip, drawing. */
export const items = {
  mia: {
    hair: [
      ['mia_hair_default', '侧边长发', 0, '#4a3a3f'],
      ['mia_hair_double_buns', '双丸子头', 120, '#4a3a3f'],
    ],
    top: [
      ['mia_top_sweater', '鼠尾草毛衣', 0, '#9dbb82', (c) => sweater(c, { color: '#9dbb82' })],
      [
        'mia_top_cardigan_ivory',
        '象牙白开衫',
        0,
        '#f3e9d5',
        (c) =>
          jacket(c, {
            color: ivory,
            inner: inner(c, { color: '#b9cfa6' }),
            lapel: 'band',
            ribbed: true,
            pockets: false,
            gap: 9,
            hem: 404,
            band: light(ivory, 0.4),
          }),
      ],
      [
        'mia_top_ink_tailored',
        '墨色修身外套',
        160,
        ink,
        (c) =>
          jacket(c, {
            color: '#34405a',
            facing: '#4a5876',
            lapel: 'shawl',
            inner: inner(c, { color: '#fbf8f1', neck: 'shirt', bow: '#4a5876' }),
            shut: 318,
            seams: true,
            hem: 392,
            dots: '#e9dcc0',
            band: '#e9dcc0',
            pockets: false,
          }),
      ],
      [
        'mia_top_low_neck',
        '玫瑰低领针织衫',
        80,
        '#d8a7a0',
        (c) => sweater(c, { color: '#d8a7a0', neck: 'low', cables: false }),
      ],
      [
        'mia_top_navy_jacket',
        '藏青学院外套',
        0,
        navy,
        (c) =>
          jacket(c, {
            color: navy,
            inner: inner(c, { color: '#ffffff', neck: 'shirt', tie: '#81B64C' }),
            shut: 322,
            seams: true,
            band: '#ffffff',
          }),
      ],
    ],
    bottom: [
      ['mia_bot_skirt_navy', '藏青百褶裙', 0, '#3f5078', (c) => B.skirt(c, { color: '#3f5078' })],
      [
        'mia_bot_trousers_sand',
        '沙色阔腿裤',
        0,
        '#d9c3a0',
        (c) => B.trousers(c, { color: '#d9c3a0', width: [27, 29], hem: 18, crease: true }),
      ],
    ],
    dress: [
      [
        'mia_dress_ink_academy',
        '墨色学院连衣裙',
        220,
        ink,
        (c) => dress(c, { color: '#34405a', cuff: '#ffffff', girdle: '#8a5a34', dots: '#e3bd62', trim: '#e9dcc0' }),
      ],
    ],
    shoes: [
      [
        'mia_shoe_sneaker_white',
        '白色运动鞋',
        0,
        '#fbfaf6',
        (c) => B.sneakers(c, { color: '#fbfaf6', accent: '#9dbb82' }),
      ],
      ['mia_shoe_loafer_brown', '棕色乐福鞋', 0, '#8a5736', (c) => B.oxfords(c, { color: '#93603e', laces: false })],
      [
        'mia_shoe_ink_riding_boots',
        '墨色马靴',
        140,
        ink,
        (c) => B.boots(c, { color: '#39435a', high: 150, buckle: '#d9b45b' }),
      ],
    ],
  },
  spark: {
    hair: [
      ['spark_hair_default', 'Big curls', 0, '#5a332e'],
      ['spark_hair_braided_lob', 'Braided lob', 120, '#5a332e'],
    ],
    top: [
      [
        'spark_top_shirt',
        'Cream shirt',
        0,
        '#fff4e2',
        (c) => shirt(c, { color: '#fbeeda', dots: '#FF8A65', pocket: true }),
      ],
      ['spark_top_low_neck', 'Coral V-neck', 80, '#f08c6c', (c) => tee(c, { color: '#f08c6c', neck: 'low', hem: 376 })],
      [
        'spark_top_rose_jacket',
        'Rose jacket',
        160,
        '#d9768a',
        (c) =>
          jacket(c, {
            color: '#d9768a',
            inner: inner(c, { color: '#fffaf2' }),
            hem: 372,
            gap: 14,
            pockets: false,
            ribbed: true,
            band: '#e390a0',
          }),
      ],
      [
        'spark_top_breton',
        'Striped top',
        0,
        '#f6f1e6',
        (c) => tee(c, { color: '#f8f3e8', style: 'long', hem: 378, chest: stripes('#3f5a8c') }),
      ],
    ],
    bottom: [
      [
        'spark_bot_jeans_blue',
        'Blue jeans',
        0,
        '#5d86b5',
        (c) => B.trousers(c, { color: '#6a93c0', jeans: true, width: [20, 17], cuffs: true, hem: 38 }),
      ],
      [
        'spark_bot_skirt_plum',
        'Plum skirt',
        0,
        '#7d4a68',
        (c) => B.skirt(c, { color: '#7d4a68', hem: 590, flare: 74, pleats: 5, trim: '#f3b6a0' }),
      ],
    ],
    dress: [
      [
        'spark_dress_sunset',
        'Sunset dress',
        0,
        '#f08c6c',
        (c) =>
          dress(c, {
            color: '#f4956f',
            style: 'short',
            collar: 'low',
            hem: 604,
            flare: 84,
            girdle: '#7d4a3a',
            print: stones('#fff3e0', 0.8),
          }),
      ],
    ],
    shoes: [
      [
        'spark_shoe_sneaker_white',
        'White sneakers',
        0,
        '#fbfaf6',
        (c) => B.sneakers(c, { color: '#fbfaf6', accent: '#FF8A65' }),
      ],
      [
        'spark_shoe_cream_boots',
        'Cream ankle boots',
        120,
        '#ecd9bb',
        (c) => B.boots(c, { color: '#ecd9bb', high: 66, zip: '#b98a50', base: '#8a6238' }),
      ],
    ],
  },
  ethan: {
    hair: [
      ['ethan_hair_default', '侧分短发', 0, '#2f3446'],
      ['ethan_hair_chestnut', '栗色短发', 60, '#6b3f2a'],
      ['ethan_hair_ash', '灰色短发', 60, '#8b8580'],
      ['ethan_hair_swept_fringe', '斜刘海', 120, '#2f3446'],
      ['ethan_hair_choppy_crop', '层次碎发', 120, '#2f3446'],
    ],
    top: [
      [
        'ethan_top_polo_white',
        '白色 Polo 衫',
        0,
        '#f7f7f5',
        (c) => shirt(c, { color: '#f4f5f7', trim: '#5C6BC0', polo: true, style: 'short', band: '#ffffff' }),
      ],
      [
        'ethan_top_low_neck',
        '灰蓝低领衫',
        80,
        '#7f8bb8',
        (c) => sweater(c, { color: '#8b95bd', neck: 'low', hem: 404, cables: false }),
      ],
      [
        'ethan_top_slate_shirt',
        '石板灰衬衫',
        100,
        '#6c7a94',
        (c) => shirt(c, { color: '#7886a2', dots: '#e9ecf4', pocket: true }),
      ],
      [
        'ethan_top_suit_navy',
        '藏青西装',
        0,
        navy,
        (c) =>
          jacket(c, {
            color: navy,
            inner: inner(c, { color: '#ffffff', neck: 'shirt', tie: '#5C6BC0' }),
            shut: 326,
            seams: true,
            dots: '#20293f',
            band: '#ffffff',
          }),
      ],
      [
        'ethan_top_cardigan_mist',
        '雾灰开衫',
        0,
        '#b4bccb',
        (c) =>
          jacket(c, {
            color: '#b9c1cf',
            inner: inner(c, { color: '#ffffff', neck: 'shirt' }),
            lapel: 'band',
            ribbed: true,
            pockets: false,
            gap: 11,
            hem: 408,
            band: '#cdd4df',
          }),
      ],
    ],
    bottom: [
      [
        'ethan_bot_suit_gray',
        '灰色西裤',
        0,
        '#7d8594',
        (c) =>
          B.trousers(c, { color: '#8a92a1', crease: true, width: [21, 18] }) +
          B.belt('male', 375, '#3a3436', '#cfd4dd'),
      ],
      [
        'ethan_bot_chinos_navy',
        '藏青长裤',
        0,
        navy,
        (c) =>
          B.trousers(c, { color: navy, crease: true, width: [21, 18] }) + B.belt('male', 375, '#6b4a33', '#d9b45b'),
      ],
    ],
    dress: [
      [
        'ethan_dress_bamboo_robe',
        '墨竹长衫',
        0,
        '#8fa0ae',
        (c) => robe(c, { color: '#a9b9c4', ink: '#33414f', trim: '#4a5a86' }),
      ],
    ],
    shoes: [
      ['ethan_shoe_dress_black', '黑色皮鞋', 0, '#2b2c33', (c) => B.oxfords(c, { color: '#33343c' })],
      [
        'ethan_shoe_slate_sneakers',
        '石板灰运动鞋',
        100,
        '#6c7a94',
        (c) => B.sneakers(c, { color: '#7886a2', accent: '#4a567a' }),
      ],
    ],
  },
  atlas: {
    hair: [
      ['atlas_hair_default', 'Short crop', 0, '#44322c'],
      ['atlas_hair_jet', 'Jet', 60, '#25262c'],
      ['atlas_hair_gold', 'Gold', 60, '#c08c46'],
      ['atlas_hair_textured_fringe', 'Textured fringe', 120, '#44322c'],
      ['atlas_hair_wavy_shag', 'Wavy shag', 120, '#44322c'],
    ],
    top: [
      [
        'atlas_top_tshirt_blue',
        'Blue T-shirt',
        0,
        '#5b9dbd',
        (c) => tee(c, { color: '#5b9dbd', print: pair(322, 226) }),
      ],
      [
        'atlas_top_low_neck',
        'Sand V-neck',
        80,
        '#d8c29c',
        (c) => tee(c, { color: '#dcc8a6', neck: 'low', style: 'rolled' }),
      ],
      [
        'atlas_top_ivory_blazer',
        'Ivory blazer',
        160,
        ivory,
        (c) => jacket(c, { color: ivory, inner: inner(c, { color: '#2f6f8f' }), gap: 14 }),
      ],
      [
        'atlas_top_stone_knit',
        'Stone-row knit',
        0,
        '#3b5a63',
        (c) => sweater(c, { color: '#48707c', cables: false, hem: 410, chest: rows(214) }),
      ],
    ],
    bottom: [
      [
        'atlas_bot_jeans_dark',
        'Dark jeans',
        0,
        '#3b4a66',
        (c) => B.trousers(c, { color: '#43557a', jeans: true, width: [21, 18] }),
      ],
      [
        'atlas_bot_chinos_olive',
        'Olive chinos',
        0,
        '#7c7a55',
        (c) =>
          B.trousers(c, { color: '#86835c', width: [22, 18], cuffs: true, hem: 34 }) +
          B.belt('male', 375, '#5d4028', '#d9b45b'),
      ],
    ],
    dress: [
      [
        'atlas_dress_ivory_evening',
        'Ivory evening suit',
        240,
        ivory,
        (c) => evening(c, { color: '#f6eedd', facing: '#2a2c35', legs: '#30333d', bow: '#2a2c35' }),
      ],
    ],
    shoes: [
      [
        'atlas_shoe_sneaker_white',
        'White sneakers',
        0,
        '#fbfaf6',
        (c) => B.sneakers(c, { color: '#fbfaf6', accent: '#2F6F8F' }),
      ],
      [
        'atlas_shoe_royal_trainers',
        'Royal trainers',
        120,
        '#3f63c4',
        (c) => B.sneakers(c, { color: '#4a6fd0', accent: '#ffffff', lace: '#ffd166' }),
      ],
    ],
  },
}
