import type { OwnText } from '#core/l10n/table.ts'

const whiteSneakers = {
  en: 'White sneakers',
  zhCn: '白色运动鞋',
  zhTw: '白色運動鞋',
  ja: '白いスニーカー',
  ko: '흰 운동화',
}

/** What the clothes are called that coaches wear anyway: the backend names only what it lists. */
export const ownClothes: Readonly<Record<string, OwnText>> = {
  mia_hair_default: {
    en: 'Side ponytail',
    zhCn: '侧边长发',
    zhTw: '側邊長髮',
    ja: 'サイドまとめ髪',
    ko: '옆으로 묶은 머리',
  },
  mia_top_sweater: {
    en: 'Sage sweater',
    zhCn: '鼠尾草毛衣',
    zhTw: '鼠尾草綠毛衣',
    ja: 'セージ色のセーター',
    ko: '세이지색 스웨터',
  },
  mia_bot_skirt_navy: {
    en: 'Navy skirt',
    zhCn: '藏青百褶裙',
    zhTw: '藏青百褶裙',
    ja: '紺のプリーツスカート',
    ko: '남색 주름치마',
  },
  mia_shoe_sneaker_white: whiteSneakers,
  ethan_hair_default: {
    en: 'Side parting',
    zhCn: '侧分短发',
    zhTw: '側分短髮',
    ja: '横分けショート',
    ko: '옆 가르마 머리',
  },
  ethan_top_polo_white: {
    en: 'White polo shirt',
    zhCn: '白色 Polo 衫',
    zhTw: '白色 Polo 衫',
    ja: '白いポロシャツ',
    ko: '흰 폴로셔츠',
  },
  ethan_bot_suit_gray: {
    en: 'Grey suit trousers',
    zhCn: '灰色西裤',
    zhTw: '灰色西裝褲',
    ja: 'グレーのスラックス',
    ko: '회색 정장 바지',
  },
  ethan_shoe_dress_black: {
    en: 'Black leather shoes',
    zhCn: '黑色皮鞋',
    zhTw: '黑色皮鞋',
    ja: '黒い革靴',
    ko: '검은 구두',
  },
  spark_hair_default: {
    en: 'Big curls',
    zhCn: '蓬松卷发',
    zhTw: '蓬鬆捲髮',
    ja: 'ふんわりカール',
    ko: '풍성한 곱슬머리',
  },
  spark_top_shirt: {
    en: 'Cream shirt',
    zhCn: '奶油色衬衫',
    zhTw: '奶油色襯衫',
    ja: 'クリーム色のシャツ',
    ko: '크림색 셔츠',
  },
  spark_bot_jeans_blue: {
    en: 'Blue jeans',
    zhCn: '蓝色牛仔裤',
    zhTw: '藍色牛仔褲',
    ja: '青いジーンズ',
    ko: '파란 청바지',
  },
  spark_shoe_sneaker_white: whiteSneakers,
  atlas_hair_default: {
    en: 'Short crop',
    zhCn: '利落短发',
    zhTw: '俐落短髮',
    ja: 'すっきりショート',
    ko: '깔끔한 짧은 머리',
  },
  atlas_top_tshirt_blue: {
    en: 'Blue T-shirt',
    zhCn: '蓝色 T 恤',
    zhTw: '藍色 T 恤',
    ja: '青いTシャツ',
    ko: '파란 티셔츠',
  },
  atlas_bot_jeans_dark: {
    en: 'Dark jeans',
    zhCn: '深色牛仔裤',
    zhTw: '深色牛仔褲',
    ja: '濃紺のジーンズ',
    ko: '짙은 청바지',
  },
  atlas_shoe_sneaker_white: whiteSneakers,
}
