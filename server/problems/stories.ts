import type { AppUiLocale } from '#core/l10n/locale.ts'
import type { ProblemBody } from './body.ts'

type Texts = Readonly<Record<AppUiLocale, string>>

const text = (en: string, zhCn: string, zhTw: string, ja: string, ko: string): Texts => ({ en, zhCn, zhTw, ja, ko })

/** What has just happened on the board, in the words of somebody who looks over the player's shoulder. */
const stories: Readonly<Record<string, readonly Texts[]>> = {
  walked: [
    text(
      '{they} has just played {place}, and it was one step too many.',
      '{they}刚刚下在{place}，多走了一步。',
      '{they}剛剛下在{place}，多走了一步。',
      '{they}が{place}に打ちました。一歩踏み込みすぎです。',
      '{they}이 방금 {place}에 두었어요. 한 걸음 지나쳤네요.',
    ),
    text(
      'A brave stone {place}. Nobody is waiting to help it.',
      '{place}有一颗勇敢的棋子，可没人来帮它。',
      '{place}有一顆勇敢的棋子，可沒人來幫它。',
      '{place}に勇ましい石があります。でも助けは来ません。',
      '{place}에 용감한 돌이 있어요. 도와줄 돌은 없네요.',
    ),
    text(
      '{they} hoped that you would not look {place}.',
      '{they}希望你没注意到{place}。',
      '{they}希望你沒注意到{place}。',
      '{they}は{place}に気づかれないことを願っています。',
      '{they}은 {place}에 눈길이 안 가길 바랐어요.',
    ),
    text(
      '{they} is in a hurry, and has left a door open {place}.',
      '{they}太着急，{place}忘了关门。',
      '{they}太著急，{place}忘了關門。',
      '{they}は急ぐあまり、{place}の戸を閉め忘れました。',
      '{they}이 서두르다가 {place}에 문을 열어 두었어요.',
    ),
    text(
      'The last stone of {they} stands {place}, very pleased with itself.',
      '{they}的最后一颗子落在{place}，得意得很。',
      '{they}的最後一顆子落在{place}，得意得很。',
      '{they}の最後の石は{place}で得意顔です。',
      '{they}의 마지막 돌이 {place}에서 우쭐하고 있어요.',
    ),
    text(
      '{they} wanted to be clever {place}.',
      '{they}想在{place}耍个小聪明。',
      '{they}想在{place}耍個小聰明。',
      '{they}は{place}でうまくやったつもりです。',
      '{they}이 {place}에서 꾀를 부렸어요.',
    ),
    text(
      'Who plays {place} should count first. {they} did not.',
      '下在{place}之前该先数气，{they}没数。',
      '下在{place}之前該先數氣，{they}沒數。',
      '{place}に打つ前にはダメを数えるもの。{they}は数えませんでした。',
      '{place}에 두려면 먼저 활로를 세어야 해요. {they}은 세지 않았네요.',
    ),
  ],
  beside: [
    text(
      '{they} has just played {place}, right beside the trouble.',
      '{they}刚下在{place}，就在麻烦旁边。',
      '{they}剛下在{place}，就在麻煩旁邊。',
      '{they}が{place}に打ちました。気になるのは、そのすぐ隣です。',
      '{they}이 방금 {place}에 두었어요. 문제는 바로 그 옆이에요.',
    ),
    text(
      'The new stone {place} was meant to help. It came a little off.',
      '{place}的新子本想帮忙，可惜偏了一点。',
      '{place}的新子本想幫忙，可惜偏了一點。',
      '{place}の新しい石は助けのつもりでしたが、少しずれました。',
      '{place}의 새 돌은 도우려던 것인데, 조금 빗나갔어요.',
    ),
    text(
      '{they} has mended something {place}, but not what was broken.',
      '{they}在{place}补了一手，可补错了地方。',
      '{they}在{place}補了一手，可補錯了地方。',
      '{they}は{place}を守りましたが、守る場所が違います。',
      '{they}이 {place} 쪽을 지켰지만, 지킬 곳은 거기가 아니었어요.',
    ),
    text(
      'Close, thinks {they}, and close it is: look {place} again.',
      '{they}觉得差不多了，确实只差一点：再看看{place}。',
      '{they}覺得差不多了，確實只差一點：再看看{place}。',
      '{they}は「これでよし」と思っています。{place}をもう一度見てください。',
      '{they}은 이만하면 됐다고 생각해요. {place} 쪽을 다시 보세요.',
    ),
    text(
      'The stone {place} looks solid. Its neighbours are not.',
      '{place}那颗子看着结实，它的邻居可不是。',
      '{place}那顆子看著結實，它的鄰居可不是。',
      '{place}の石はしっかりして見えますが、隣の石は違います。',
      '{place}의 돌은 튼튼해 보여요. 이웃 돌은 그렇지 않네요.',
    ),
    text(
      '{they} has played {place} and reaches for the tea.',
      '{they}下在{place}，伸手去拿茶了。',
      '{they}下在{place}，伸手去拿茶了。',
      '{they}は{place}に打って、お茶に手を伸ばしました。',
      '{they}이 {place}에 두고 찻잔에 손을 뻗었어요.',
    ),
  ],
  forgot: [
    text(
      '{they} has just played {place} and forgotten something elsewhere.',
      '{they}刚下在{place}，却忘了别处的事。',
      '{they}剛下在{place}，卻忘了別處的事。',
      '{they}は{place}に打って、ほかの場所を忘れました。',
      '{they}이 {place}에 두느라 다른 곳을 잊었어요.',
    ),
    text(
      'While {they} was busy {place}, something else came loose.',
      '{they}只顾着{place}，别处松了。',
      '{they}只顧著{place}，別處鬆了。',
      '{they}が{place}に気を取られている間に、ほかがゆるみました。',
      '{they}이 {place}에서 바쁜 사이 다른 곳이 느슨해졌어요.',
    ),
    text(
      'A fine move {place}. Has {they} looked at the rest of the board?',
      '{place}这手不错，可{they}看过别的地方吗？',
      '{place}這手不錯，可{they}看過別的地方嗎？',
      '{place}への一手は見事です。{they}はほかも見たでしょうか。',
      '{place}의 수는 좋아요. {they}은 다른 곳도 봤을까요?',
    ),
    text(
      '{they} thinks that the old fight is over, and plays {place}.',
      '{they}以为原来的战斗结束了，于是下在{place}。',
      '{they}以為原來的戰鬥結束了，於是下在{place}。',
      '{they}は前の戦いが終わったと思い、{place}に打ちました。',
      '{they}은 싸움이 끝난 줄 알고 {place}에 두었어요.',
    ),
    text(
      'A new stone {place}. And who looks after the others?',
      '{place}多了一颗子，那其他的子谁来管？',
      '{place}多了一顆子，那其他的子誰來管？',
      '{place}に新しい石。では、ほかの石は誰が見るのでしょう。',
      '{place}에 새 돌이 놓였어요. 다른 돌은 누가 돌볼까요?',
    ),
    text(
      '{they} has gone for a walk {place} and left the house unlocked.',
      '{they}去{place}散步，家门却没锁。',
      '{they}去{place}散步，家門卻沒鎖。',
      '{they}は{place}へ散歩に出て、家の鍵をかけ忘れました。',
      '{they}이 {place} 쪽으로 산책을 나가며 문을 잠그지 않았어요.',
    ),
    text(
      'All eyes are on the stone {place}. Yours should be elsewhere.',
      '大家都盯着{place}那颗子，你该看别处。',
      '大家都盯著{place}那顆子，你該看別處。',
      'みんなが{place}の石を見ています。見るべきはほかの場所です。',
      '모두 {place}의 돌을 보고 있어요. 볼 곳은 따로 있답니다.',
    ),
  ],
  atari: [
    text(
      '{they} has just played {place} and says "atari".',
      '{they}刚下在{place}，说：“打吃。”',
      '{they}剛下在{place}，說：「叫吃。」',
      '{they}が{place}に打って「アタリ」と言いました。',
      '{they}이 {place}에 두고 ‘단수’라고 말해요.',
    ),
    text(
      'With the stone {place}, {they} is reaching for yours.',
      '{they}下在{place}，正要伸手拿你的子。',
      '{they}下在{place}，正要伸手拿你的子。',
      '{they}は{place}の石で、こちらの石をねらっています。',
      '{they}이 {place}의 돌로 내 돌을 노리고 있어요.',
    ),
    text(
      '{they} has closed in. The next move would hurt.',
      '{they}围上来了，下一手会很疼。',
      '{they}圍上來了，下一手會很疼。',
      '{they}が迫ってきました。次に打たれると痛いです。',
      '{they}이 바짝 다가왔어요. 다음 수는 아플 거예요.',
    ),
    text(
      'It is getting narrow.',
      '路越来越窄了。',
      '路越來越窄了。',
      'だんだん狭くなってきました。',
      '점점 좁아지고 있어요.',
    ),
    text(
      '{they} already holds out a hand for your stones.',
      '{they}已经伸手等着拿你的子了。',
      '{they}已經伸手等著拿你的子了。',
      '{they}はもう、石を取ろうと手を出しています。',
      '{they}이 벌써 내 돌을 집으려고 손을 내밀어요.',
    ),
    text('One breath is left.', '只剩一口气了。', '只剩一口氣了。', '残るダメは一つです。', '활로가 하나 남았어요.'),
    text(
      'The stone {place} means business.',
      '{place}那颗子是认真的。',
      '{place}那顆子是認真的。',
      '{place}の石は本気です。',
      '{place}의 돌은 진심이에요.',
    ),
  ],
  danger: [
    text(
      '{they} has played {place} and is smiling. Why?',
      '{they}下在{place}，笑了。为什么？',
      '{they}下在{place}，笑了。為什麼？',
      '{they}が{place}に打って笑っています。なぜでしょう。',
      '{they}이 {place}에 두고 웃고 있어요. 왜일까요?',
    ),
    text(
      'The stone {place} looks harmless. It is not.',
      '{place}那颗子看着无害，其实不然。',
      '{place}那顆子看著無害，其實不然。',
      '{place}の石はおとなしく見えますが、違います。',
      '{place}의 돌은 얌전해 보이지만 그렇지 않아요.',
    ),
    text(
      'Not in atari yet, but soon it will be too late.',
      '还没被打吃，但再不管就晚了。',
      '還沒被叫吃，但再不管就晚了。',
      'まだアタリではありませんが、次では手遅れです。',
      '아직 단수는 아니지만, 곧 늦어요.',
    ),
    text(
      '{they} is building a fence around something.',
      '{they}正在围篱笆。',
      '{they}正在圍籬笆。',
      '{they}が何かを囲い始めました。',
      '{they}이 무언가에 울타리를 치고 있어요.',
    ),
    text(
      'After the stone {place} there is no time for anything else.',
      '{place}落子之后，没空管别的了。',
      '{place}落子之後，沒空管別的了。',
      '{place}に打たれては、ほかに回る暇はありません。',
      '{place}에 돌이 놓였으니 다른 곳에 둘 틈이 없어요.',
    ),
    text(
      '{they} is in no hurry, and that should worry you.',
      '{they}一点也不急，你该小心了。',
      '{they}一點也不急，你該小心了。',
      '{they}は急いでいません。だからこそ要注意です。',
      '{they}은 서두르지 않아요. 그래서 더 조심해야 해요.',
    ),
  ],
  fork: [
    text(
      '{they} has two weak spots, and you have one move.',
      '{they}有两处弱点，你有一手棋。',
      '{they}有兩處弱點，你有一手棋。',
      '{they}には弱い所が二つ。こちらは一手です。',
      '{they}은 약한 곳이 둘, 나는 한 수예요.',
    ),
    text(
      '{they} can only be in one place at a time.',
      '{they}一次只能顾一边。',
      '{they}一次只能顧一邊。',
      '{they}が守れるのは一度に一か所だけです。',
      '{they}은 한 번에 한 곳만 지킬 수 있어요.',
    ),
    text(
      'One hole can be mended. Two are hard.',
      '一个漏洞好补，两个就难了。',
      '一個漏洞好補，兩個就難了。',
      '穴が一つなら守れます。二つは大変です。',
      '구멍 하나는 메워도 둘은 어려워요.',
    ),
    text(
      '{they} has played {place} and looks content. Look at what touches at the corners.',
      '{they}下在{place}，很满意。看看那些斜着相邻的子。',
      '{they}下在{place}，很滿意。看看那些斜著相鄰的子。',
      '{they}は{place}に打って満足そうです。斜めに並ぶ石を見てください。',
      '{they}이 {place}에 두고 흐뭇해해요. 비스듬히 닿은 돌을 보세요.',
    ),
    text(
      'Two birds sit close together.',
      '两只鸟挨得很近。',
      '兩隻鳥挨得很近。',
      '二羽の鳥が寄り添っています。',
      '새 두 마리가 나란히 앉아 있어요.',
    ),
    text(
      '{they} would need two moves now.',
      '{they}现在得连下两手才行。',
      '{they}現在得連下兩手才行。',
      '{they}は今、二手続けて打ちたいところです。',
      '{they}은 지금 두 수가 필요해요.',
    ),
  ],
}

const places = {
  corner: text('in the corner', '角上', '角上', '隅', '귀'),
  side: text('on the side', '边上', '邊上', '辺', '변'),
  middle: text('in the middle', '中间', '中間', '中央', '중앙'),
}

/** Where a stone stands, in words that stay true when the board is turned. */
function placeOf(name: string, size: number): Texts {
  const [near, far] = [0, 1]
    .map((axis) => name.charCodeAt(axis) - 97)
    .map((line) => Math.min(line, size - 1 - line))
    .sort((a, b) => a - b) as [number, number]
  return places[far <= 2 ? 'corner' : near <= 1 ? 'side' : 'middle']
}

const names = {
  b: text('Black', '黑棋', '黑棋', '黒', '흑'),
  w: text('White', '白棋', '白棋', '白', '백'),
}

/**
 * What led up to a problem, for its turn in a series. Every other problem has its story, and the sentences take turns, so
 * that none comes back within ten problems.
 */
export function tellStory({ story, last, toPlay, size }: ProblemBody, turn: number, locale: AppUiLocale) {
  if (!story || !last || turn % 2 !== 0) return undefined
  const told = stories[story]!
  return told[(turn / 2) % told.length]![locale].replaceAll(
    '{they}',
    names[toPlay === 'b' ? 'w' : 'b'][locale],
  ).replaceAll('{place}', placeOf(last, size)[locale])
}
