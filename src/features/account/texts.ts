import type { OwnText } from '#core/l10n/table.ts'

/** What the app's catalogue does not say. */
export const accountTexts = {
  passwordTooEasy: {
    en: 'This password is easy to guess. Choose another one.',
    zhCn: '这个密码太容易被猜到，请换一个。',
    zhTw: '這個密碼太容易被猜到，請換一個。',
    ja: 'このパスワードは推測されやすいため、別のものにしてください。',
    ko: '추측하기 쉬운 비밀번호예요. 다른 비밀번호를 사용해 주세요.',
  },
  inviteCodeHelp: {
    en: 'Eight letters and digits, from the friend who invited you',
    zhCn: '邀请你的好友给你的 8 位字母和数字',
    zhTw: '邀請你的好友給你的 8 位字母和數字',
    ja: '招待してくれた友達から届いた、8文字の英数字です',
    ko: '초대한 친구에게 받은 영문·숫자 8자리',
  },
  identityNotConfirmed: {
    en: "We couldn't confirm it's you. Try again.",
    zhCn: '无法确认是你本人，请重试。',
    zhTw: '無法確認是你本人，請再試一次。',
    ja: 'ご本人であることを確認できませんでした。もう一度お試しください。',
    ko: '본인 확인을 하지 못했어요. 다시 시도해 주세요.',
  },
  purchaseStillRunning: {
    en: 'A purchase is still being processed. Try again later.',
    zhCn: '有一笔购买还在处理中，请稍后重试。',
    zhTw: '有一筆購買仍在處理中，請稍後重試。',
    ja: '購入の処理が終わっていません。後でもう一度お試しください。',
    ko: '아직 처리 중인 구매가 있어요. 나중에 다시 시도해 주세요.',
  },

  // Moving to another region
  everythingMovesWithYou: {
    en: 'Learning progress, game records, membership, gold, and Puzzle Climb rating all move with you.',
    zhCn: '学习进度、棋谱、会员、金币和解题天梯分数都会一起带过去。',
    zhTw: '學習進度、棋譜、會員、金幣和解題天梯分數都會一起帶過去。',
    ja: '学習の進み具合、棋譜、メンバーシップ、碁豆、ラダートレーニングのレーティングは、すべて引き継がれます。',
    ko: '학습 진행 상황, 기보, 멤버십, 바둑콩, 사활 등반 점수는 모두 그대로 옮겨져요.',
  },

  // Deleting the account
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
    ja: 'アカウントを削除しても解約されません。先にApp Storeで解約してください。',
    ko: '계정을 삭제해도 구독은 취소되지 않아요. 먼저 App Store에서 취소해 주세요.',
  },
  cancelInGooglePlay: {
    en: "Deleting your account doesn't cancel it. Cancel it in Google Play first.",
    zhCn: '注销账号不会取消订阅。请先在 Google Play 取消。',
    zhTw: '刪除帳號不會取消訂閱。請先在 Google Play 取消。',
    ja: 'アカウントを削除しても解約されません。先にGoogle Playで解約してください。',
    ko: '계정을 삭제해도 구독은 취소되지 않아요. 먼저 Google Play에서 취소해 주세요.',
  },
  /** {count} is how many. */
  ownedGroupsClose: {
    en: 'Groups that you created: {count}. They close with your account.',
    ja: 'あなたが作ったグループ：{count}件。アカウントと一緒に閉鎖されます。',
    ko: '내가 만든 그룹 {count}개도 계정과 함께 폐쇄돼요.',
    zhCn: '你创建的群：{count} 个，将随账号一起关闭。',
    zhTw: '你建立的群組：{count} 個，將隨帳號一起關閉。',
  },
  nameMixesAlphabets: {
    en: 'Write each word of the name in one alphabet',
    ja: '英字にギリシャ文字やキリル文字を混ぜないでください',
    ko: '한 단어에 영문과 키릴·그리스 문자를 섞을 수 없어요',
    zhCn: '名字的每个单词请只用一种字母',
    zhTw: '名字的每個單字請只用一種字母',
  },
} satisfies Readonly<Record<string, OwnText>>
