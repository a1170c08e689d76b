import { readFileSync } from 'node:fs'
import { localized } from './documents.ts'
import type { Pair } from './source.ts'

const CATEGORIES: Readonly<Record<string, Pair>> = {
  rules: { en: 'Rules', zh: '规则' },
  capture: { en: 'Capturing', zh: '吃子' },
  connect: { en: 'Connecting', zh: '连接' },
  life: { en: 'Life and death', zh: '死活' },
  race: { en: 'Races', zh: '对杀' },
  opening: { en: 'Opening', zh: '布局' },
  endgame: { en: 'Endgame', zh: '官子' },
  play: { en: 'Playing well', zh: '实战' },
}

const DIFFICULTIES: Readonly<Record<string, Pair>> = {
  easy: { en: 'Easy', zh: '入门' },
  medium: { en: 'Medium', zh: '进阶' },
  hard: { en: 'Hard', zh: '挑战' },
}

const TRUE: Pair = { en: 'True', zh: '对' }
const FALSE: Pair = { en: 'False', zh: '错' }

/** The right options stand first in the file. Numbers keep their order, and what means "none of them" stays last. */
function mixed<Option extends { readonly text: Pair }>(options: readonly Option[], index: number): Option[] {
  if (options.every(({ text }) => /^\d/.test(text.en))) return [...options]
  const isLast = ({ text }: Option) => /^(No|It makes no|It has none)/.test(text.en)
  const free = options.filter((option) => !isLast(option))
  const turn = (index * 2) % free.length
  return [...free.slice(turn), ...free.slice(0, turn), ...options.filter(isLast)]
}

/**
 * The questions as the `quizQuestion` query answers them, with what only the server may know: the right
 * options and the explanation.
 */
export function readQuiz() {
  const blocks = readFileSync(new URL('quiz.txt', import.meta.url), 'utf8')
    .trim()
    .split(/\n\n+/)
  return blocks.map((block, index) => {
    const [head, title, stem, ...rest] = block.split('\n') as [string, string, string, ...string[]]
    const where = `quiz.txt, question ${index + 1}`
    const pair = (line: string): Pair => {
      const [en, zh, ...more] = line.split('|').map((part) => part.trim())
      if (!en || !zh || more.length > 0) throw new Error(`${where}: ${line}`)
      return { en, zh }
    }
    const [category, difficulty, type, seconds = '0'] = head.split(' ') as [string, string, string, string?]
    const slug = `quiz-${String(index + 1).padStart(2, '0')}`
    const explanation = rest.pop()!
    if (!CATEGORIES[category] || !DIFFICULTIES[difficulty] || !explanation.startsWith('= ')) throw new Error(where)
    const isTrue = rest[0] === 'true'
    const answers =
      type === 'boolean'
        ? [
            { text: TRUE, correct: isTrue },
            { text: FALSE, correct: !isTrue },
          ]
        : mixed(
            rest.map((line) => ({ text: pair(line.slice(2)), correct: line.startsWith('* ') })),
            index,
          )
    const right = answers.filter(({ correct }) => correct).length
    if (type === 'multiple' ? right < 2 || right === answers.length : right !== 1)
      throw new Error(`${where}: ${right} right answers`)
    if (type !== 'boolean' && answers.length < 3) throw new Error(`${where}: needs three options`)
    return {
      id: slug,
      slug,
      type,
      category: localized(CATEGORIES[category]),
      difficulty: localized(DIFFICULTIES[difficulty]),
      titleZh: localized(pair(title)),
      stemZh: localized(pair(stem)),
      options: answers.map(({ text }, at) => ({ id: 'abcdef'[at]!, textZh: localized(text) })),
      timeLimitSeconds: Number(seconds),
      correctOptionIds: answers.flatMap(({ correct }, at) => (correct ? ['abcdef'[at]!] : [])),
      analysisZh: localized(pair(explanation.slice(2))),
    }
  })
}
