/** What the app's catalogue does not say. */
export const deletionTexts = {
  delete: { en: 'Delete', zhCn: '注销', zhTw: '刪除', ja: '削除', ko: '삭제' },
  membershipGoldAndItems: {
    en: 'Your membership benefits, Coach Gold and items.',
    zhCn: '你的会员权益、金币和物品。',
    zhTw: '你的會員權益、金幣和物品。',
    ja: 'メンバーシップの特典、碁豆、アイテム。',
    ko: '멤버십 혜택, 바둑콩, 아이템.',
  },
  subscriptionGoesOn: {
    en: 'Your subscription will keep renewing',
    zhCn: '你的订阅仍会自动续费',
    zhTw: '你的訂閱仍會自動續訂',
    ja: 'サブスクリプションは自動更新されます',
    ko: '구독은 계속 자동으로 갱신돼요',
  },
  cancelInAppStore: {
    en: "Deleting your account doesn't cancel it. Cancel it in App Store first.",
    zhCn: '注销账号不会取消订阅。请先在 App Store 取消。',
    zhTw: '刪除帳號不會取消訂閱。請先在 App Store 取消。',
    ja: 'アカウントを削除しても解約されません。先に App Store で解約してください。',
    ko: '계정을 삭제해도 구독은 취소되지 않아요. 먼저 App Store에서 취소해 주세요.',
  },
  cancelInGooglePlay: {
    en: "Deleting your account doesn't cancel it. Cancel it in Google Play first.",
    zhCn: '注销账号不会取消订阅。请先在 Google Play 取消。',
    zhTw: '刪除帳號不會取消訂閱。請先在 Google Play 取消。',
    ja: 'アカウントを削除しても解約されません。先に Google Play で解約してください。',
    ko: '계정을 삭제해도 구독은 취소되지 않아요. 먼저 Google Play에서 취소해 주세요.',
  },
}
