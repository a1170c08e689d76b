import { type AppUiLocale, type CourseContentLocale, contentLocaleOf } from '#core/l10n/locale.ts'
import { type CoachCatalogue, type CoachLine, hasBlanks } from '../catalogue/catalogue.ts'
import { isBuiltIn } from '../catalogue/coach.ts'
import { CoachLinePicker } from './line-picker.ts'
import type { Happening, ProblemHappening } from './remark.ts'
import { type ChosenLine, GeneralLines, type Speaker, stayOf } from './scene-lines.ts'
import { taskLines } from './task-lines.ts'
import type { CoachEvent, CoachScene } from './vocabulary.ts'

/** How a problem was solved: at once, with help, or after mistakes. */
type Praise = '' | 'assisted' | 'recovered'

const praise: Readonly<Record<string, Readonly<Record<Praise, readonly string[]>>>> = {
  mia: {
    '': [
      '看得很准，一下就找到了要点。',
      '第一手就对了，后面的应手也没漏掉。',
      '先算清再落子，就是这样，很稳。',
      '这个棋形你已经认得很牢了，真好。',
    ],
    assisted: [
      '解出来了。下次先自己找找这个要点。',
      '看过提示，也把后面算完了，这样很好。',
      '这题过了。过两天不看提示再做一遍，就真是你的了。',
      '提示只告诉了位置，为什么是这里，请再想一想。',
    ],
    recovered: [
      '改对了，这次的次序很清楚。',
      '没关系，你看到了对方的应手，就找到了正解。',
      '试过的错手也没有白走，它帮你排除了一条路。',
      '走过弯路的题，往往记得最牢。',
    ],
  },
  ethan: {
    '': ['正确，第一手就切中了要点。', '次序分明，对方无从反抗。', '算得清，落得准。', '此形已熟，可进一步。'],
    assisted: [
      '解出。提示只指方向，路要自己走。',
      '借力而过。下次独自寻此要点。',
      '答案已得，再问一句：为何非此不可？',
      '过关。明日不看提示，再解一次。',
    ],
    recovered: [
      '改得及时，正解在此。',
      '先错后对。错在哪里，要记住。',
      '肯回头重算，便是长进。',
      '弯路已走过，下次直取要点。',
    ],
  },
  spark: {
    '': [
      'Spot on, you found the key move right away!',
      'Boom, clean read on the very first try!',
      'Nice, that move hits the vital point!',
      'Nailed it, your reading is super sharp!',
    ],
    assisted: [
      'Got it, next time try spotting this point solo!',
      'That hint paid off. Can you say why it works?',
      'Cleared with a little boost. Try it cold tomorrow!',
      'Nice finish! Next round, read first and peek later!',
    ],
    recovered: [
      'Got it this time, great bounce back!',
      'You found the reply that beat you, and beat it right back!',
      'Try, read, nail it. That’s how shapes stick!',
      'Second look, sharper eyes. Love it!',
    ],
  },
  atlas: {
    '': [
      'Correct, you found the vital point immediately.',
      'Correct. You had read the reply before you played.',
      'Well read. The order leaves no defence.',
      'A clean solution: one candidate, calculated to the end.',
    ],
    assisted: [
      'Correct, next time look for this key point first.',
      'Solved with guidance. Explain to yourself why it works.',
      'Correct. Repeat it without the hint in a few days.',
      'The hint showed where. You worked out what follows.',
    ],
    recovered: [
      'Corrected well, that is the sound sequence.',
      'Correct. The first attempt showed you the refutation.',
      'Solved. You tested an idea, found its flaw and replaced it.',
      'Good correction. Remember the move that failed, and why.',
    ],
  },
}

/** Questions that any coach may ask, where few lines of their own would soon repeat. */
const prompts: Readonly<Record<CourseContentLocale, Partial<Readonly<Record<CoachEvent, readonly string[]>>>>> = {
  zhCn: {
    puzzleStarted: [
      '轮到谁下？你想先试哪一手？',
      '这题要你做到什么？从目标想起。',
      '落子之前，先想好对方最强的应手。',
      '找一找双方都想占的那个点。',
      '先想出两个点，再挑其中一个。',
    ],
    wrongMove: [
      '下了这手之后，你最怕对方怎么应？',
      '对方想要的点，往往也是你的。',
      '换一个第一手，对方还能这样应吗？',
      '多算一步：对方应了之后，你接着怎么下？',
      '站到对方那边看：你最不想看到哪一手？',
    ],
    hintRequested: [
      '如果下在标出的点，对方会怎么应？',
      '这个点为什么对双方都要紧？',
      '从标出的点开始，往下算一算。',
      '位置有了，后面的变化由你来算。',
      '假如对方先占了这里，你会损失什么？',
    ],
    illegalMove: ['这里不能下，换一个交叉点试试。', '先看看这颗子下去还有没有气。', '如果是打劫，要先在别处下一手。'],
    solutionRevealed: [
      '在第一手停一下，猜猜对方怎么应。',
      '先跟着走一遍，再凭记忆摆一遍。',
      '哪一手最出乎意料？要记的就是它。',
    ],
  },
  en: {
    puzzleStarted: [
      'Whose turn is it? Which move would you try first?',
      'What does this problem ask for? Start from there.',
      'Before you play, picture your opponent’s best answer.',
      'Look for the point that both sides want.',
      'Think of two candidates, then choose between them.',
    ],
    wrongMove: [
      'What reply would you least like to face after that move?',
      'Your opponent’s best point is often yours too.',
      'Start with another move. Does your opponent’s answer still work?',
      'Look from the other side: which move would trouble you most?',
      'Read one move further: what do you play after the reply?',
    ],
    hintRequested: [
      'If you play on the marked point, how might your opponent reply?',
      'Why does this point matter to both sides?',
      'Start from the marked point. What happens next?',
      'You know where. Now work out what follows.',
      'Suppose your opponent gets there first. What do you lose?',
    ],
    illegalMove: [
      'You can’t play there. Try a different intersection.',
      'Check whether a stone there would have a liberty.',
      'If it’s a ko, you have to play somewhere else first.',
    ],
    solutionRevealed: [
      'Pause at the first move and predict the reply.',
      'Follow the moves once, then replay them from memory.',
      'Which move surprised you most? That’s the one to keep.',
    ],
  },
}

/** Who praises in a language that the coach does not speak. */
const praiseIn = (coach: string, language: CourseContentLocale) => {
  const speakers = language === 'zhCn' ? ['mia', 'ethan'] : ['spark', 'atlas']
  return praise[speakers.includes(coach) ? coach : speakers[0]!]!
}

/** What a coach may say of a right answer; the server's words go before ours. */
function correctLineCandidates(
  catalogue: CoachCatalogue,
  coach: string,
  locale: AppUiLocale,
  kind: Praise,
): readonly CoachLine[] {
  const own = catalogue
    .sceneLines('puzzlePlay', coach, locale)
    ?.filter((line) => line.event === 'correct' && line.targetKey === kind && !hasBlanks(line.text))
  if (own?.length) return own
  if (!isBuiltIn(coach)) return []
  return praiseIn(coach, contentLocaleOf(locale))[kind].map((text) =>
    catalogue.lineWithText('puzzlePlay', coach, locale, 'answerCorrect', text),
  )
}

/** What a coach says beside a problem. */
export class ProblemLines extends GeneralLines {
  constructor(
    scene: CoachScene,
    catalogue: CoachCatalogue,
    /** Shared by all who speak about problems, so that the next problem does not begin with the same words. */
    private readonly said = new CoachLinePicker(),
  ) {
    super(scene, catalogue)
  }

  override choose(happening: Happening, speaker: Speaker): ChosenLine | undefined {
    if (happening.about !== 'problem') return super.choose(happening, speaker)
    const { event, usedHelp } = happening
    const { coach, locale } = speaker
    const lines = problemLineCandidates(this.catalogue, coach, locale, happening)
    const line = this.said.pickUnusedInCycle(lines, `${coach}:${contentLocaleOf(locale)}:${event}:${usedHelp}`)
    return line && { ...line, staysFor: stayOf(event) }
  }
}

export function problemLineCandidates(
  catalogue: CoachCatalogue,
  coach: string,
  locale: AppUiLocale,
  { event, usedHelp, task }: Pick<ProblemHappening, 'event' | 'usedHelp' | 'task'>,
): readonly CoachLine[] {
  if (event === 'solvedPerfect' || event === 'solvedWithMistakes') {
    const kind = usedHelp ? 'assisted' : event === 'solvedWithMistakes' ? 'recovered' : ''
    const lines = correctLineCandidates(catalogue, coach, locale, kind)
    if (lines.length) return lines
  }
  const lines = catalogue.generalLines('puzzlePlay', coach, locale, event)
  if (!isBuiltIn(coach)) return lines
  const language = contentLocaleOf(locale)
  const lineOf = (text: string) => catalogue.lineWithText('puzzlePlay', coach, locale, event, text)
  const more = lines.length >= 4 ? [] : (prompts[language][event] ?? [])
  return [...lines, ...[...more, ...taskLines(language, task, event)].map(lineOf)]
}
