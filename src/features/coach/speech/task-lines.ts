import type { CourseContentLocale } from '#core/l10n/locale.ts'
import type { CoachEvent } from './vocabulary.ts'

/** By what a problem asks for: the first lines open it, the others come after a mistake. */
type TaskLines = Readonly<Record<string, readonly [first: readonly string[], again?: readonly string[]]>>

const inChinese: TaskLines = {
  capture: [
    ['数一数，还剩几口气？', '你这样下，对方还跑得掉吗？', '哪里还有气？', '落子之前，先替对方找找出路。'],
    ['有没有一手，让对方马上没有退路？', '再数一次气。'],
  ],
  save: [
    ['你的子还剩几口气？', '围住你的子，本身有没有毛病？', '跑、连、反吃，哪条路通？', '下完这手，对方还吃得到吗？'],
    ['对方接着怎么吃？先防住那一手。', '再数一次你的气。'],
  ],
  fork: [['对方一次只能救一边。你瞄着哪两边？', '找一个同时关系到两边的点。', '哪些子离得近，气又少？']],
  kill: [
    [
      '它的第二只眼会在哪里？',
      '先缩小眼位，还是先占里面的要点？',
      '换作对方先下，会下哪里做活？',
      '数数它还能做出几只眼。',
    ],
    ['它靠哪个点活的？', '看看还剩哪里能做眼。'],
  ],
  live: [
    ['你要两只眼。它们会在哪里？', '对方最想占哪个点？', '先扩大眼位，还是先占要点？', '看清楚：那是真眼吗？'],
    ['哪只眼没做成？', '对方要的那个点，你先下怎么样？'],
  ],
  race: [['先数双方的气，再落子。', '谁快？快几气？', '外面的气先收，公共的气留到最后。'], ['再数一次：差几气？']],
  ko: [['净活净杀都没有，那就争劫。', '想一想，这个劫谁先提？', '哪一手能把对方逼进劫里？']],
  seki: [['两只眼做不出来，还有别的活法。', '找一个谁先下谁吃亏的形状。', '公共的气，谁敢先收？']],
  connect: [
    ['两块棋最近的地方在哪里？', '对方先下的话，会从哪里切断？', '你这样下，对方从另一边冲怎么办？'],
    ['对方是从哪里切断的？'],
  ],
  cut: [
    ['这两块棋靠哪里连着？', '你从一边切，它会从另一边连吗？', '哪一处连得最薄？'],
    ['它是从哪里连上的？', '换一边切，会怎么样？'],
  ],
  endgame: [
    [
      '比一比几处边界，哪一处最大？',
      '有没有对方非应不可的先手？',
      '假如你不下这里，对方能得几目？',
      '把每一处都数到最后一目。',
    ],
    ['还有更大的一处。再比一比。', '两种下法都数到底，差几目？'],
  ],
  opening: [
    ['全盘看一遍：哪里最急？', '有没有哪块棋还不安定？', '哪个点双方都想要？'],
    ['那里可以等一等。哪里不能等？'],
  ],
}

const inEnglish: TaskLines = {
  capture: [
    [
      'How many liberties are left to fill?',
      'Imagine your move. Is there still a way to run?',
      'Where is there still a liberty?',
      'Look for the way out, then close it.',
    ],
    ['Which move leaves no way out at all?', 'Count the liberties once more.'],
  ],
  save: [
    [
      'How many liberties do your stones have left?',
      'Who holds your stones? Look for a weak spot there.',
      'Run, connect or capture: which way is open?',
      'After your move, could they still be taken?',
    ],
    ['How would your opponent take them? Prevent that first.', 'Count your own liberties once more.'],
  ],
  fork: [
    [
      'Your opponent can save only one side. Which two do you aim at?',
      'Look for a point that matters to both sides of the fight.',
      'Which stones stand close together and are short of liberties?',
    ],
  ],
  kill: [
    [
      'Where would the second eye be?',
      'Make the room smaller, or take the point inside first?',
      'If it were your opponent’s turn, which move would live?',
      'Count the eyes that this group can still make.',
    ],
    ['Which point kept the group alive?', 'Where is there still room for an eye?'],
  ],
  live: [
    [
      'You need two eyes. Where can they be?',
      'Which point would your opponent love to take?',
      'More room first, or the key point?',
      'Look twice: would that be a real eye?',
    ],
    ['Which eye is missing?', 'Your opponent wanted a certain point. What if you take it?'],
  ],
  race: [
    [
      'Count the liberties on both sides before you play.',
      'Who is faster, and by how many moves?',
      'Fill the outside liberties first, the shared ones last.',
    ],
    ['Count again: how many moves are missing?'],
  ],
  ko: [
    [
      'Nothing comes for free here, so fight for it with a ko.',
      'Think ahead: who would take the ko first?',
      'Which move leaves your opponent nothing but a ko?',
    ],
  ],
  seki: [
    [
      'Two eyes won’t do here. There is another way to stay.',
      'Look for a shape where whoever moves first loses.',
      'Who would dare to fill the shared liberties?',
    ],
  ],
  connect: [
    [
      'Where do your two groups come closest?',
      'If your opponent moved first, where would the cut be?',
      'What if your opponent pushes in from the other side?',
    ],
    ['Where did the cut come from?'],
  ],
  cut: [
    [
      'What holds these two groups together?',
      'If you cut on one side, can they join on the other?',
      'Which link is the thinnest?',
    ],
    ['Where did they join up?', 'What happens if you cut from the other side?'],
  ],
  endgame: [
    [
      'Compare the borders. Which one is worth most?',
      'Is there a move that your opponent has to answer?',
      'If you leave this spot, how much does your opponent gain?',
      'Count each border to its last point.',
    ],
    ['Something else was worth more. Compare again.', 'Count both ways to the end. What is the difference?'],
  ],
  opening: [
    [
      'Look at the whole board. Where is it urgent?',
      'Is any group still without a base?',
      'Which point do both sides want?',
    ],
    ['That can wait. What can’t?'],
  ],
}

const lines: Readonly<Record<CourseContentLocale, TaskLines>> = { zhCn: inChinese, en: inEnglish }

/** What there is to say of a task when it begins, and after a mistake; nothing at other moments or for unknown ones. */
export function taskLines(language: CourseContentLocale, task: string, event: CoachEvent): readonly string[] {
  const [first, again = []] = Object.hasOwn(lines[language], task) ? lines[language][task]! : [[]]
  return event === 'puzzleStarted' ? first : event === 'wrongMove' ? again : []
}
