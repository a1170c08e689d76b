/** Something that coins buy for good. */
export interface Goods {
  readonly id: string
  readonly zh: string
  readonly en: string
  /** 0 for what is everybody's. */
  readonly price: number
}

/** Something that a coach can wear. */
export interface Garment extends Goods {
  readonly slot: string
  /** Its picture, by the coach whom it fits. */
  readonly pictures: Readonly<Record<string, string>>
}

/** Another number, and prices that an app has seen before hold no more. */
export const priceList = 1

export const boards: readonly Goods[] = [
  { id: 'board.theme.cartoon', zh: '卡通', en: 'Cartoon', price: 200 },
  { id: 'board.theme.inkJade', zh: '墨金', en: 'Ink & Gold', price: 300 },
  { id: 'board.theme.galaxy', zh: '星河琥珀', en: 'Galaxy & Amber', price: 480 },
  { id: 'stone.style.jade', zh: '翡翠 / 珍珠', en: 'Jade / pearl', price: 160 },
  { id: 'stone.style.amber', zh: '红琥珀 / 象牙', en: 'Red amber / ivory', price: 160 },
]

const everybody = ['mia', 'ethan', 'spark', 'atlas']

const accessory = (name: string, price: number, en: string, zh: string): Garment => ({
  id: `outfit.${name}`,
  zh,
  en,
  price,
  slot: 'accessory',
  pictures: Object.fromEntries(everybody.map((coach) => [coach, name])),
})

const slots: Readonly<Record<string, string>> = { bot: 'bottom', shoe: 'shoes' }

/** What fits one coach only; its name says whom, and where it is worn. */
function own(id: string, price: number, en: string, zh: string): Garment {
  const [coach, place] = id.split('_') as [string, string]
  return { id, zh, en, price, slot: slots[place] ?? place, pictures: { [coach]: id } }
}

/** Everything that the coaches don't wear anyway, also what costs nothing: only what stands here can be kept on. */
export const garments: readonly Garment[] = [
  accessory('black-frames', 80, 'Black frames', '黑框眼镜'),
  accessory('blue-frames', 80, 'Blue frames', '蓝框眼镜'),
  accessory('gold-oval-frames', 120, 'Gold oval frames', '金丝圆框眼镜'),
  accessory('black-ball-cap', 100, 'Black ball cap', '黑色棒球帽'),
  accessory('chestnut-fedora', 160, 'Chestnut fedora', '栗色礼帽'),
  accessory('ivory-scarf', 90, 'Ivory scarf', '象牙白围巾'),
  accessory('blue-pendant', 100, 'Blue pendant', '蓝色吊坠'),
  accessory('pearl-necklace', 140, 'Pearl necklace', '珍珠项链'),
  accessory('star-pendant', 100, 'Star pendant', '星星吊坠'),
  accessory('enamel-pin', 60, 'Enamel pin', '珐琅胸针'),
  accessory('ribbon-brooch', 60, 'Ribbon brooch', '丝带胸针'),
  {
    id: 'outfit.academy-mentor',
    zh: '学院导师外套',
    en: 'Academy mentor jacket',
    price: 180,
    slot: 'top',
    pictures: { mia: 'mia_top_navy_jacket', ethan: 'ethan_top_suit_navy' },
  },

  own('mia_hair_double_buns', 120, 'Double buns', '双丸子头'),
  own('mia_top_cardigan_ivory', 0, 'Ivory cardigan', '象牙白开衫'),
  own('mia_top_ink_tailored', 160, 'Ink jacket', '墨色修身外套'),
  own('mia_top_low_neck', 80, 'Rose V-neck', '玫瑰低领针织衫'),
  own('mia_bot_trousers_sand', 0, 'Sand trousers', '沙色阔腿裤'),
  own('mia_dress_ink_academy', 220, 'Ink academy dress', '墨色学院连衣裙'),
  own('mia_shoe_loafer_brown', 0, 'Brown loafers', '棕色乐福鞋'),
  own('mia_shoe_ink_riding_boots', 140, 'Ink riding boots', '墨色马靴'),

  own('ethan_hair_chestnut', 60, 'Chestnut hair', '栗色短发'),
  own('ethan_hair_ash', 60, 'Ash hair', '灰色短发'),
  own('ethan_hair_swept_fringe', 120, 'Swept fringe', '斜刘海'),
  own('ethan_hair_choppy_crop', 120, 'Choppy crop', '层次碎发'),
  own('ethan_top_low_neck', 80, 'Slate V-neck', '灰蓝低领衫'),
  own('ethan_top_slate_shirt', 100, 'Slate shirt', '石板灰衬衫'),
  own('ethan_top_cardigan_mist', 0, 'Mist cardigan', '雾灰开衫'),
  own('ethan_bot_chinos_navy', 0, 'Navy chinos', '藏青长裤'),
  own('ethan_dress_bamboo_robe', 0, 'Bamboo robe', '墨竹长衫'),
  own('ethan_shoe_slate_sneakers', 100, 'Slate sneakers', '石板灰运动鞋'),

  own('spark_hair_braided_lob', 120, 'Braided lob', '编发中长发'),
  own('spark_top_low_neck', 80, 'Coral V-neck', '珊瑚色低领衫'),
  own('spark_top_rose_jacket', 160, 'Rose jacket', '玫瑰色外套'),
  own('spark_top_breton', 0, 'Striped top', '条纹上衣'),
  own('spark_bot_skirt_plum', 0, 'Plum skirt', '梅子色半裙'),
  own('spark_dress_sunset', 0, 'Sunset dress', '晚霞连衣裙'),
  own('spark_shoe_cream_boots', 120, 'Cream ankle boots', '奶油色短靴'),

  own('atlas_hair_jet', 60, 'Jet hair', '乌黑短发'),
  own('atlas_hair_gold', 60, 'Gold hair', '金色短发'),
  own('atlas_hair_textured_fringe', 120, 'Textured fringe', '纹理刘海'),
  own('atlas_hair_wavy_shag', 120, 'Wavy shag', '波浪碎发'),
  own('atlas_top_low_neck', 80, 'Sand V-neck', '沙色低领衫'),
  own('atlas_top_ivory_blazer', 160, 'Ivory blazer', '象牙白西装'),
  own('atlas_top_stone_knit', 0, 'Stone-row knit', '棋纹针织衫'),
  own('atlas_bot_chinos_olive', 0, 'Olive chinos', '橄榄绿长裤'),
  own('atlas_dress_ivory_evening', 240, 'Ivory evening suit', '象牙白晚礼服'),
  own('atlas_shoe_royal_trainers', 120, 'Royal trainers', '宝蓝运动鞋'),
]
