import { type AppUiLocale, appUiLocales } from '#core/l10n/locale.ts'
import type { ProblemBody, ProblemKind } from './body.ts'
import { tellStory } from './stories.ts'

type Texts = Readonly<Record<AppUiLocale, string>>

const text = (en: string, zhCn: string, zhTw: string, ja: string, ko: string): Texts => ({ en, zhCn, zhTw, ja, ko })

/** What lists call a problem, before its number. No title tells the technique: that would be half the answer. */
const titles: Readonly<Record<ProblemKind, Texts>> = {
  capture: text('Capture', '吃子', '吃子', '石を取る', '돌 잡기'),
  save: text('Rescue', '救子', '救子', '石を助ける', '돌 살리기'),
  fork: text('Two at once', '一举两得', '一舉兩得', '一石二鳥', '일석이조'),
  kill: text('Kill', '杀棋', '殺棋', '仕留める', '대마 잡기'),
  live: text('Live', '做活', '做活', '生きる', '살기'),
  race: text('Race', '对杀', '對殺', '攻め合い', '수상전'),
}

export function titleOf({ id, kind }: Pick<ProblemBody, 'id' | 'kind'>, locale: AppUiLocale): string {
  return `${titles[kind][locale]} ${Number(id.slice(id.lastIndexOf('-') + 1))}`
}

/** What players can practise, by the names that they use for it. */
const tagNames = {
  capture: text('Capturing stones', '吃子', '吃子', '石を取る', '돌 따내기'),
  escape: text('Saving stones', '救子', '救子', '石を助ける', '돌 살리기'),
  life: text('Making life', '做活', '做活', '生きる', '사는 수'),
  kill: text('Killing groups', '杀棋', '殺棋', '石を仕留める', '잡는 수'),
  race: text('Capturing races', '对杀', '對殺', '攻め合い', '수상전'),
  atari: text('Atari', '打吃', '叫吃', 'アタリ', '단수'),
  'double-atari': text('Double atari', '双打吃', '雙叫吃', '両アタリ', '양단수'),
  ladder: text('Ladder', '征子', '征子', 'シチョウ', '축'),
  net: text('Net', '枷', '枷', 'ゲタ', '장문'),
  snapback: text('Snapback', '倒扑', '倒撲', 'ウッテガエシ', '환격'),
  'throw-in': text('Throw-in', '扑', '撲', 'ホウリコミ', '먹여치기'),
  'connect-and-die': text('Connect and die', '接不归', '接不歸', '追い落とし', '촉촉수'),
  sacrifice: text('Sacrifice', '弃子', '棄子', '捨て石', '버림돌'),
  connect: text('Connecting', '连接', '連接', 'ツギ', '연결'),
  cut: text('Cutting', '切断', '切斷', 'キリ', '끊기'),
} satisfies Readonly<Record<string, Texts>>

export type KnowledgeTag = keyof typeof tagNames

export const knowledgeTags = Object.keys(tagNames) as readonly KnowledgeTag[]

export const tagName = (tag: KnowledgeTag, locale: AppUiLocale): string => tagNames[tag][locale]

/** What a problem is practice for: what it asks, then the techniques of its solution. */
const tagOfKind: Readonly<Record<ProblemKind, KnowledgeTag>> = {
  capture: 'capture',
  save: 'escape',
  fork: 'double-atari',
  kill: 'kill',
  live: 'life',
  race: 'race',
}

export function tagsOfProblem({ kind, techniques }: Pick<ProblemBody, 'kind' | 'techniques'>): KnowledgeTag[] {
  const known = techniques.filter((technique): technique is KnowledgeTag => technique in tagNames)
  return [...new Set([tagOfKind[kind], ...known])]
}

interface Question {
  /** The stones at stake: how many there are, whose they are, and where. */
  readonly count: number
  readonly own: string
  readonly other: string
  readonly place: string
}

interface Language {
  readonly black: string
  readonly white: string
  /** For groups near no edge, near one and near two. */
  readonly places: readonly [string, string, string]
  toPlay(mover: string): string
  ask: Readonly<Record<ProblemKind, (question: Question) => string>>
}

const englishNumbers = ['no', 'one', 'two', 'three', 'four', 'five', 'six', 'seven', 'eight', 'nine', 'ten']
const stonesInEnglish = (count: number, color = '') =>
  `${englishNumbers[count] ?? count} ${color}${count === 1 ? 'stone' : 'stones'}`

const chinese = (traditional: boolean): Language => {
  const say = (simplified: string, own: string) => (traditional ? own : simplified)
  const stones = (count: number) => `${count === 1 ? '一' : count === 2 ? '两' : ` ${count} `}${say('颗', '顆')}`
  const counted = (count: number) => say(stones(count), stones(count).replace('两', '兩'))
  return {
    black: '黑',
    white: '白',
    places: ['', say('边上的', '邊上的'), '角上的'],
    toPlay: (mover) => `${mover}先：`,
    ask: {
      capture: ({ count, other }) => `吃掉${counted(count)}${other}子。`,
      save: ({ count, own }) => say(`救出危险的${counted(count)}${own}子。`, `救出危險的${counted(count)}${own}子。`),
      fork: ({ other }) => say(`至少吃掉一颗${other}子。`, `至少吃掉一顆${other}子。`),
      kill: ({ other, place }) => say(`杀掉${place}${other}棋。`, `殺掉${place}${other}棋。`),
      live: ({ own, place }) => `做活${place}${own}棋。`,
      race: () => say('赢下对杀。', '贏下對殺。'),
    },
  }
}

const languages: Readonly<Record<AppUiLocale, Language>> = {
  en: {
    black: 'Black',
    white: 'White',
    places: ['', ' on the side', ' in the corner'],
    toPlay: (mover) => `${mover} to play: `,
    ask: {
      capture: ({ count, other }) => `capture ${stonesInEnglish(count, `${other.toLowerCase()} `)}.`,
      save: ({ count }) =>
        count === 1 ? 'save the stone in danger.' : `save the ${stonesInEnglish(count)} in danger.`,
      fork: ({ other }) => `capture at least one ${other.toLowerCase()} stone.`,
      kill: ({ other, place }) => `kill the ${other.toLowerCase()} group${place}.`,
      live: ({ place }) => `make the group${place} live.`,
      race: () => 'win the capturing race.',
    },
  },
  zhCn: chinese(false),
  zhTw: chinese(true),
  ja: {
    black: '黒',
    white: '白',
    places: ['', '辺の', '隅の'],
    toPlay: (mover) => `${mover}番：`,
    ask: {
      capture: ({ count, other }) => `${other}${count}子を取ってください。`,
      save: ({ count, own }) => `危ない${own}${count}子を助けてください。`,
      fork: ({ other }) => `${other}を一子以上取ってください。`,
      kill: ({ other, place }) => `${place}${other}を仕留めてください。`,
      live: ({ own, place }) => `${place}${own}を生かしてください。`,
      race: () => '攻め合いに勝ってください。',
    },
  },
  ko: {
    black: '흑',
    white: '백',
    places: ['', '변의 ', '귀의 '],
    toPlay: (mover) => `${mover} 차례: `,
    ask: {
      capture: ({ count, other }) => `${other} ${count}점을 잡아 보세요.`,
      save: ({ count, own }) => `위험한 ${own} ${count}점을 살려 보세요.`,
      fork: ({ other }) => `${other}을 한 점 이상 잡아 보세요.`,
      kill: ({ other, place }) => `${place}${other}을 잡아 보세요.`,
      live: ({ own, place }) => `${place}${own}을 살려 보세요.`,
      race: () => '수상전에서 이겨 보세요.',
    },
  },
}

/**
 * The question, with as much as a player needs to see which stones are meant. Before it stands a line with its story, if
 * there is one to tell at this turn of a series.
 */
export function promptOf(problem: ProblemBody, locale: AppUiLocale, turn?: number): string {
  const { kind, toPlay, target } = problem
  const { black, white, places, toPlay: begin, ask } = languages[locale]
  const [own, other] = toPlay === 'b' ? [black, white] : [white, black]
  const question = begin(own) + ask[kind]({ count: target.length / 2, own, other, place: places[edgesNear(problem)]! })
  const story = turn === undefined ? undefined : tellStory(problem, turn, locale)
  return story ? `${story}\n${question}` : question
}

function edgesNear({ target, size }: ProblemBody): number {
  const points = target.match(/../g) ?? []
  const near = [0, 1].map((axis) =>
    points.some((name) => {
      const line = name.charCodeAt(axis) - 97
      return Math.min(line, size - 1 - line) <= 1
    }),
  )
  return near.filter(Boolean).length
}

/** A text in all languages, as documents carry it. */
export const inAllLanguages = (tell: (locale: AppUiLocale) => string) =>
  Object.entries(appUiLocales).map(([locale, { tag }]) => ({ locale: tag, text: tell(locale as AppUiLocale) }))
