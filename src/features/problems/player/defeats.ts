import type { OwnText } from '#core/l10n/table.ts'

/**
 * What has come of a wrong answer, by what the problem asked for. Stones on the open board may still be caught, but later,
 * and a group may still live or die by a ko.
 */
const defeats: Readonly<Record<string, OwnText>> = {
  capture: {
    en: 'Another move captures for certain.',
    zhCn: '另有一手一定吃得到。',
    zhTw: '另有一手一定吃得到。',
    ja: '確実に取れる手が別にあります。',
    ko: '확실히 잡는 수가 따로 있어요.',
  },
  save: {
    en: 'Another move would escape for certain.',
    zhCn: '另有一手一定救得回来。',
    zhTw: '另有一手一定救得回來。',
    ja: '確実に助かる手が別にあります。',
    ko: '돌을 확실히 살리는 수가 따로 있어요.',
  },
  fork: {
    en: 'Another move is sure to take something.',
    zhCn: '有一手一定能吃到子。',
    zhTw: '有一手一定能吃到子。',
    ja: '必ず何か取れる手があります。',
    ko: '반드시 돌을 잡는 수가 있어요.',
  },
  kill: {
    en: 'Another move kills for certain.',
    zhCn: '另有一手一定杀得掉。',
    zhTw: '另有一手一定殺得掉。',
    ja: '確実に仕留める手が別にあります。',
    ko: '확실히 잡는 수가 따로 있어요.',
  },
  live: {
    en: 'Another move lives for certain.',
    zhCn: '另有一手一定做得活。',
    zhTw: '另有一手一定做得活。',
    ja: '確実に生きる手が別にあります。',
    ko: '확실히 사는 수가 따로 있어요.',
  },
  race: {
    en: 'Your opponent wins the race.',
    zhCn: '对杀输了一步。',
    zhTw: '對殺輸了一步。',
    ja: '攻め合いに負けました。',
    ko: '수상전에서 졌어요.',
  },
  ko: {
    en: 'No ko comes of it.',
    zhCn: '这样连劫都打不成。',
    zhTw: '這樣連劫都打不成。',
    ja: 'これではコウにもなりません。',
    ko: '이러면 패도 나지 않아요.',
  },
  seki: {
    en: 'No seki comes of it.',
    zhCn: '这样成不了双活。',
    zhTw: '這樣成不了雙活。',
    ja: 'これではセキになりません。',
    ko: '이러면 빅이 되지 않아요.',
  },
  connect: {
    en: 'Your groups are cut apart.',
    zhCn: '你的两块棋被切断了。',
    zhTw: '你的兩塊棋被切斷了。',
    ja: '石が切り離されました。',
    ko: '내 돌이 끊겼어요.',
  },
  cut: {
    en: 'The groups are connected.',
    zhCn: '对方连上了。',
    zhTw: '對方連上了。',
    ja: '相手の石がつながりました。',
    ko: '상대 돌이 이어졌어요.',
  },
  endgame: {
    en: 'Another move gains more.',
    zhCn: '别处更大。',
    zhTw: '別處更大。',
    ja: 'もっと大きなヨセがあります。',
    ko: '더 큰 끝내기가 있어요.',
  },
  opening: {
    en: 'Another move is worth more.',
    zhCn: '还有更好的一手。',
    zhTw: '還有更好的一手。',
    ja: 'もっといい手があります。',
    ko: '더 좋은 수가 있어요.',
  },
}

export const defeatIn = (task: string): OwnText | undefined =>
  Object.hasOwn(defeats, task) ? defeats[task] : undefined

/** Goes on after it, where the player may try other moves. */
export const tryOthers: OwnText = {
  en: ' Try other moves, or begin again.',
  zhCn: '可以试试别的下法，也可以重来。',
  zhTw: '可以試試別的下法，也可以重來。',
  ja: '別の手を試すことも、やり直すこともできます。',
  ko: ' 다른 수를 두어 보거나 다시 시작해 보세요.',
}
