/*
 * Chooses what a coach says beside the path of problems. onPath turns a moment into a happening,
 * and PathLines.choose looks up candidates for it, from the catalogue if it has some and otherwise
 * from the texts written here. The picker then draws one while avoiding recent texts, and the
 * result gets a time to stay. Happenings that are not about the path go to GeneralLines.
 */
import { contentLocaleOf } from '#core/l10n/locale.ts'
import { textReadingTime } from '#core/narrator.ts'
import { hasBlanks } from '../catalogue/catalogue.ts'
import type { WeightedLine } from './line-picker.ts'
import type { Happening, PathHappening } from './remark.ts'
import { type ChosenLine, GeneralLines, type Speaker } from './scene-lines.ts'
import { type CoachEvent, type CoachExpression, type CoachUtterance, coachEvents } from './vocabulary.ts'

/** What happens on the path of problems, with the event and the face that go with it. */
const pathMoments = {
  /** A coach whom the player meets for the first time. */
  intro: { event: 'greeting', expression: 'greeting' },
  start: { event: 'greeting', expression: 'greeting' },
  resume: { event: 'greeting', expression: 'greeting' },
  allDone: { event: 'greeting', expression: 'impressed' },
  /** Returned from a lesson that isn't finished. */
  back: { event: 'retry', expression: 'happy' },
  /** Returned from something that was done before. */
  practice: { event: 'dailyGoal', expression: 'happy' },
  locked: { event: 'hintRequested', expression: 'thinking' },
  idle: { event: 'interactionIdle', expression: 'greeting' },
  /** The player has scrolled away from where they stand. */
  locate: { event: 'interactionIdle', expression: 'thinking' },
} as const satisfies Record<string, { event: CoachEvent; expression: CoachExpression }>

/**
 * Derived from the table, so a moment added there must also get texts in each LinesOfCoach before
 * the code type-checks.
 */
export type CoachPathMoment = keyof typeof pathMoments

/**
 * Takes the event from the same table that candidates reads, so the two cannot disagree.
 */
export const onPath = (moment: CoachPathMoment): PathHappening => ({
  about: 'path',
  event: pathMoments[moment].event,
  moment,
})

/**
 * The length of a list decides how its lines rotate: with one, the picker remembers nothing and
 * repeats it; with two, they alternate; with three, the last two are avoided, so after two picks
 * the order is fixed.
 */
type LinesOfCoach = Readonly<Record<CoachPathMoment, readonly string[]>>

const mia: LinesOfCoach = {
  intro: ['你好，我是 Mia。这条路，我陪你慢慢走。', '初次见面，我是 Mia。不用赶，一站一站来就好。'],
  start: ['点第一课，我们就出发吧。', '从第一站开始，先认清最基本的棋形。'],
  resume: [
    '欢迎回来。我们从上次停下的地方接着走。',
    '你的棋子还在等你，继续下一课吧。',
    '先想一想上一课的要点，再往前走。',
  ],
  allDone: ['整条路都走完了，辛苦了，真了不起。', '每一站都留下了你的棋子。有空时，我们再回来复习。'],
  back: ['没走完也没关系，想继续时再点进去。', '先歇一歇吧，这一课我替你留着。'],
  practice: ['又练了一遍，手会比脑子先记住。', '温故很难得，今天的你比上次更稳。'],
  locked: ['这一站还没开，先完成前面的课吧。', '别急，前面的内容正好是它的基础。'],
  idle: ['准备好了，就点亮着的那一站。', '要不要先做一课？几分钟就够了。', '不知从哪里开始时，就从下一站开始。'],
  locate: ['点角上的箭头，就能回到你的棋子那里。'],
}

/**
 * The picker recognises a line by its text, so the same sentence twice within one moment would
 * count as one when recent lines are avoided.
 */
const ethan: LinesOfCoach = {
  intro: ['我是 Ethan。此路由浅入深，一步不可省。', 'Ethan。先正形，再求变。随我来。'],
  start: ['从第一课起。根基不牢，后面都是空谈。', '点第一站。慢些无妨，求其明白。'],
  resume: ['接着上次。先回想要点，再往下走。', '你的棋子停在此处。继续。', '隔日再来，正好检验记得多少。'],
  allDone: ['全程已毕。能重走一遍而不错，才算真会。', '路走完了，棋才刚开始。'],
  back: ['中途而返，亦可。想清楚了再来。', '此课未完，不必懊恼，重读题意。'],
  practice: ['温故，比贪多有用。', '重练一遍，次序当更熟。'],
  locked: ['未到此处。先把前面的课做完。', '次序不可乱，学棋也一样。'],
  idle: ['下一课已备好，点开便是。', '站着看路，不如走一步。', '今日功课，从亮着的那一站起。'],
  locate: ['点角上的箭头，回到你的棋子处。'],
}

const spark: LinesOfCoach = {
  intro: [
    'Hey, I’m Spark! Let’s tackle this path together.',
    'Spark here! Every stop teaches you one new trick. Ready?',
  ],
  start: ['Tap the first lesson and let’s get started!', 'First stop, first stone. Let’s roll!'],
  resume: [
    'You’re back! Your next lesson is warmed up.',
    'Right where you left off. Keep that momentum!',
    'Your stone missed you. On to the next stop!',
  ],
  allDone: [
    'You cleared the whole path! What a run!',
    'Every single stop, done! Come back and beat your own reading speed!',
  ],
  back: ['No worries, that lesson isn’t going anywhere!', 'Quick breather? Jump back in when you’re ready!'],
  practice: ['Extra practice? That’s how you get scary good!', 'Nice replay! Those shapes are sticking now.'],
  locked: ['Not yet! Clear the lessons before this one.', 'Ooh, eager! A few more stops and it’s yours.'],
  idle: [
    'Your next lesson is the bright one. Go on, tap it!',
    'Got five minutes? That’s one whole lesson!',
    'Come on, one more stop. I’ll cheer!',
  ],
  locate: ['Tap the corner arrow to jump back to your stone.'],
}

/**
 * intro, start, resume and allDone have separate lists although they share the greeting event: the
 * moment selects the texts, not the event.
 */
const atlas: LinesOfCoach = {
  intro: [
    'I’m Atlas. We’ll take this path one idea at a time.',
    'Atlas here. Each lesson builds on the one before it.',
  ],
  start: ['Begin with the first lesson. It carries all the others.', 'Open the first stop and take your time with it.'],
  resume: [
    'Welcome back. Recall the last idea before you start the next.',
    'Your stone marks where you stopped. Continue from there.',
    'The next lesson uses what you learned in the last one.',
  ],
  allDone: [
    'You have completed the path. Now test what stayed with you.',
    'Every lesson is done. Return to the ones that felt hardest.',
  ],
  back: [
    'You can finish that lesson later. Nothing is lost.',
    'A pause is fine. Start again from the position, not from the answer.',
  ],
  practice: [
    'Repetition turns reading into recognition. Well done.',
    'Good practice. The same shape should feel quicker now.',
  ],
  locked: [
    'This one comes later. Complete the lessons before it.',
    'You will need the earlier ideas first. They are close.',
  ],
  idle: [
    'Your next lesson is ready when you are.',
    'One focused lesson is enough for today.',
    'Choose the lit stop. It is the right next step.',
  ],
  locate: ['The arrow in the corner takes you back to your stone.'],
}

/**
 * Keyed by coach and content locale. Each coach stands under a single language; with another one
 * the lookup finds nothing, and without catalogue lines the coach stays silent.
 */
const builtInPathLines: Readonly<Record<string, LinesOfCoach>> = {
  'mia:zhCn': mia,
  'ethan:zhCn': ethan,
  'spark:en': spark,
  'atlas:en': atlas,
}

/** What a coach says beside the path of problems. */
export class PathLines extends GeneralLines {
  override choose(happening: Happening, speaker: Speaker): ChosenLine | undefined {
    if (happening.about !== 'path') return super.choose(happening, speaker)
    const { moment } = happening
    // Each coach and moment has its own memory, such as 'path:mia:resume', so a line said for one
    // moment does not affect the choice for another.
    const line = this.picker.pickAvoidingRecent(this.candidates(moment, speaker), `path:${speaker.coach}:${moment}`)
    // Undefined passes through when there were no candidates. The spread makes a new object, so
    // the catalogue's line is not changed, and 2200 is added to the reading time.
    return line && { ...line, staysFor: textReadingTime(line.text) + 2200 }
  }

  /**
   * The two sources are not mixed: a single usable catalogue line for the moment displaces all the
   * built-in ones.
   */
  private candidates(moment: CoachPathMoment, { coach, locale }: Speaker): readonly (CoachUtterance & WeightedLine)[] {
    const { event, expression } = pathMoments[moment]
    const { wireName } = coachEvents[event]
    // The event alone would not do, since idle and locate both use interactionIdle; targetKey must
    // name the moment too.
    const own = this.catalogue
      .sceneLines('puzzlePath', coach, locale)
      ?.filter((line) => line.event === wireName && line.targetKey === moment && !hasBlanks(line.text))
    if (own?.length) return own
    // Either lookup may fail, and the empty list then makes the picker return undefined.
    const texts = builtInPathLines[`${coach}:${contentLocaleOf(locale)}`]?.[moment] ?? []
    // Equal weights give each fresh text the same chance; the face comes from the moment, as plain
    // strings carry none.
    return texts.map((text) => ({ text, expression, weight: 1 }))
  }
}
