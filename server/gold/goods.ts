type Names = readonly [en: string, zhCn: string, zhTw: string, ja: string, ko: string]

/** Something that coins buy for good. */
export interface Goods {
  readonly id: string
  readonly names: Names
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
  { id: 'board.theme.cartoon', names: ['Cartoon', '卡通', '卡通', 'カートゥーン', '카툰'], price: 200 },
  { id: 'board.theme.inkJade', names: ['Ink & Gold', '墨金', '墨金', '墨と金', '먹과 금'], price: 300 },
  {
    id: 'board.theme.galaxy',
    names: ['Galaxy & Amber', '星河琥珀', '星河琥珀', '銀河と琥珀', '은하와 호박'],
    price: 480,
  },
  {
    id: 'stone.style.jade',
    names: ['Jade / pearl', '翡翠 / 珍珠', '翡翠 / 珍珠', '翡翠 / 真珠', '비취 / 진주'],
    price: 160,
  },
  {
    id: 'stone.style.amber',
    names: ['Red amber / ivory', '红琥珀 / 象牙', '紅琥珀 / 象牙', '赤琥珀 / 象牙', '붉은 호박 / 상아'],
    price: 160,
  },
]

const everybody = ['mia', 'ethan', 'spark', 'atlas']

const accessory = (name: string, price: number, names: Names): Garment => ({
  id: `outfit.${name}`,
  names,
  price,
  slot: 'accessory',
  pictures: Object.fromEntries(everybody.map((coach) => [coach, name])),
})

const slots: Readonly<Record<string, string>> = { bot: 'bottom', shoe: 'shoes' }

/** What fits one coach only; its name says whom, and where it is worn. */
function own(id: string, price: number, names: Names): Garment {
  const [coach, place] = id.split('_') as [string, string]
  return { id, names, price, slot: slots[place] ?? place, pictures: { [coach]: id } }
}

/** Everything that the coaches don't wear anyway, also what costs nothing: only what stands here can be kept on. */
export const garments: readonly Garment[] = [
  accessory('black-frames', 80, ['Black frames', '黑框眼镜', '黑框眼鏡', '黒縁メガネ', '검은 뿔테 안경']),
  accessory('blue-frames', 80, ['Blue frames', '蓝框眼镜', '藍框眼鏡', '青縁メガネ', '파란 뿔테 안경']),
  accessory('gold-oval-frames', 120, [
    'Gold oval frames',
    '金丝圆框眼镜',
    '金絲圓框眼鏡',
    '金縁の丸メガネ',
    '금테 둥근 안경',
  ]),
  accessory('black-ball-cap', 100, ['Black ball cap', '黑色棒球帽', '黑色棒球帽', '黒のキャップ', '검은 야구 모자']),
  accessory('chestnut-fedora', 160, ['Chestnut fedora', '栗色礼帽', '栗色紳士帽', '栗色の中折れ帽', '밤색 중절모']),
  accessory('ivory-scarf', 90, ['Ivory scarf', '象牙白围巾', '象牙白圍巾', 'アイボリーのマフラー', '아이보리 목도리']),
  accessory('blue-pendant', 100, ['Blue pendant', '蓝色吊坠', '藍色墜飾', '青いペンダント', '파란 펜던트']),
  accessory('pearl-necklace', 140, ['Pearl necklace', '珍珠项链', '珍珠項鍊', '真珠のネックレス', '진주 목걸이']),
  accessory('star-pendant', 100, ['Star pendant', '星星吊坠', '星星墜飾', '星のペンダント', '별 펜던트']),
  accessory('enamel-pin', 60, ['Enamel pin', '珐琅胸针', '琺瑯胸針', '七宝のブローチ', '칠보 브로치']),
  accessory('ribbon-brooch', 60, ['Ribbon brooch', '丝带胸针', '緞帶胸針', 'リボンのブローチ', '리본 브로치']),
  {
    id: 'outfit.academy-mentor',
    names: ['Academy mentor jacket', '学院导师外套', '學院導師外套', 'アカデミーのジャケット', '아카데미 재킷'],
    price: 180,
    slot: 'top',
    pictures: { mia: 'mia_top_navy_jacket', ethan: 'ethan_top_suit_navy' },
  },

  own('mia_hair_double_buns', 120, ['Double buns', '双丸子头', '雙丸子頭', 'ツインお団子', '양갈래 당고머리']),
  own('mia_top_cardigan_ivory', 0, [
    'Ivory cardigan',
    '象牙白开衫',
    '象牙白開襟衫',
    'アイボリーのカーディガン',
    '아이보리 카디건',
  ]),
  own('mia_top_ink_tailored', 160, ['Ink jacket', '墨色修身外套', '墨色修身外套', '墨色のジャケット', '먹색 재킷']),
  own('mia_top_low_neck', 80, [
    'Rose V-neck',
    '玫瑰低领针织衫',
    '玫瑰色低領針織衫',
    'ローズのVネック',
    '장밋빛 브이넥',
  ]),
  own('mia_bot_trousers_sand', 0, [
    'Sand trousers',
    '沙色阔腿裤',
    '沙色寬褲',
    'ベージュのワイドパンツ',
    '베이지 와이드 팬츠',
  ]),
  own('mia_dress_ink_academy', 220, [
    'Ink academy dress',
    '墨色学院连衣裙',
    '墨色學院洋裝',
    '墨色のワンピース',
    '먹색 원피스',
  ]),
  own('mia_shoe_loafer_brown', 0, ['Brown loafers', '棕色乐福鞋', '棕色樂福鞋', '茶色のローファー', '갈색 로퍼']),
  own('mia_shoe_ink_riding_boots', 140, [
    'Ink riding boots',
    '墨色马靴',
    '墨色馬靴',
    '墨色の乗馬ブーツ',
    '먹색 승마 부츠',
  ]),

  own('ethan_hair_chestnut', 60, ['Chestnut hair', '栗色短发', '栗色短髮', '栗色の髪', '밤색 머리']),
  own('ethan_hair_ash', 60, ['Ash hair', '灰色短发', '灰色短髮', 'アッシュグレーの髪', '잿빛 머리']),
  own('ethan_hair_swept_fringe', 120, ['Swept fringe', '斜刘海', '斜瀏海', '流した前髪', '옆으로 넘긴 앞머리']),
  own('ethan_hair_choppy_crop', 120, ['Choppy crop', '层次碎发', '層次碎髮', '無造作ショート', '층을 낸 짧은 머리']),
  own('ethan_top_low_neck', 80, ['Slate V-neck', '灰蓝低领衫', '灰藍低領衫', '青灰色のVネック', '청회색 브이넥']),
  own('ethan_top_slate_shirt', 100, [
    'Slate shirt',
    '石板灰衬衫',
    '石板灰襯衫',
    'スレートグレーのシャツ',
    '진회색 셔츠',
  ]),
  own('ethan_top_cardigan_mist', 0, [
    'Mist cardigan',
    '雾灰开衫',
    '霧灰開襟衫',
    '薄灰色のカーディガン',
    '연회색 카디건',
  ]),
  own('ethan_bot_chinos_navy', 0, ['Navy chinos', '藏青长裤', '藏青長褲', '紺のチノパン', '남색 면바지']),
  own('ethan_dress_bamboo_robe', 0, ['Bamboo robe', '墨竹长衫', '墨竹長衫', '竹柄の長衣', '대나무 무늬 장포']),
  own('ethan_shoe_slate_sneakers', 100, [
    'Slate sneakers',
    '石板灰运动鞋',
    '石板灰運動鞋',
    'スレートグレーのスニーカー',
    '진회색 운동화',
  ]),

  own('spark_hair_braided_lob', 120, ['Braided lob', '编发中长发', '編髮中長髮', '編み込みボブ', '땋은 중단발']),
  own('spark_top_low_neck', 80, ['Coral V-neck', '珊瑚色低领衫', '珊瑚色低領衫', 'コーラルのVネック', '산호색 브이넥']),
  own('spark_top_rose_jacket', 160, ['Rose jacket', '玫瑰色外套', '玫瑰色外套', 'ローズのジャケット', '장밋빛 재킷']),
  own('spark_top_breton', 0, ['Striped top', '条纹上衣', '條紋上衣', 'ボーダーのトップス', '줄무늬 티셔츠']),
  own('spark_bot_skirt_plum', 0, ['Plum skirt', '梅子色半裙', '梅子色裙子', 'プラム色のスカート', '자두색 치마']),
  own('spark_dress_sunset', 0, ['Sunset dress', '晚霞连衣裙', '晚霞洋裝', '夕焼け色のワンピース', '노을빛 원피스']),
  own('spark_shoe_cream_boots', 120, [
    'Cream ankle boots',
    '奶油色短靴',
    '奶油色短靴',
    'クリーム色のショートブーツ',
    '크림색 앵클부츠',
  ]),

  own('atlas_hair_jet', 60, ['Jet hair', '乌黑短发', '烏黑短髮', '漆黒の髪', '새까만 머리']),
  own('atlas_hair_gold', 60, ['Gold hair', '金色短发', '金色短髮', '金髪', '금발 머리']),
  own('atlas_hair_textured_fringe', 120, [
    'Textured fringe',
    '纹理刘海',
    '紋理瀏海',
    '束感のある前髪',
    '결을 살린 앞머리',
  ]),
  own('atlas_hair_wavy_shag', 120, ['Wavy shag', '波浪碎发', '波浪碎髮', 'ウェーブのシャギー', '물결 섀기컷']),
  own('atlas_top_low_neck', 80, ['Sand V-neck', '沙色低领衫', '沙色低領衫', 'ベージュのVネック', '베이지 브이넥']),
  own('atlas_top_ivory_blazer', 160, [
    'Ivory blazer',
    '象牙白西装',
    '象牙白西裝外套',
    'アイボリーのブレザー',
    '아이보리 블레이저',
  ]),
  own('atlas_top_stone_knit', 0, ['Stone-row knit', '棋纹针织衫', '棋紋針織衫', '碁石柄のニット', '바둑돌 무늬 니트']),
  own('atlas_bot_chinos_olive', 0, [
    'Olive chinos',
    '橄榄绿长裤',
    '橄欖綠長褲',
    'オリーブ色のチノパン',
    '올리브색 면바지',
  ]),
  own('atlas_dress_ivory_evening', 240, [
    'Ivory evening suit',
    '象牙白晚礼服',
    '象牙白晚禮服',
    'アイボリーの夜会服',
    '아이보리 턱시도',
  ]),
  own('atlas_shoe_royal_trainers', 120, [
    'Royal trainers',
    '宝蓝运动鞋',
    '寶藍運動鞋',
    'ロイヤルブルーのスニーカー',
    '로열블루 운동화',
  ]),
]
