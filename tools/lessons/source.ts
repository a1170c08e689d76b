import { BoardPosition } from '#core/go/board-position.ts'
import { type BoardPoint, type Move, opponentOf, type StoneColor } from '#core/go/stone.ts'

/** A text in the two content languages. */
export interface Pair {
  readonly en: string
  readonly zh: string
}

export interface Mark extends BoardPoint {
  readonly kind: 'circle' | 'triangle' | 'square' | 'cross' | 'label'
  readonly label?: string
}

/** What the board shows while a text is read. */
export interface Frame {
  readonly text: Pair
  readonly stones: readonly Move[]
  readonly marks: Mark[]
  readonly pulse: BoardPoint[]
  readonly moves: readonly Move[]
}

export interface Line {
  readonly right: boolean
  /** The player's move, the opponent's answer, the player's next move, … */
  readonly points: readonly BoardPoint[]
}

export interface Choice {
  readonly text: Pair
  readonly correct: boolean
  readonly point?: BoardPoint
}

/** What is said to be true of a position or of a right move, for the checker. */
export interface Claim {
  readonly word: string
  readonly args: readonly string[]
}

export interface Step {
  readonly where: string
  readonly size: number
  readonly start: readonly Move[]
  readonly names: ReadonlyMap<string, BoardPoint>
  /** The empty points where a fight for life goes on. */
  readonly region: readonly BoardPoint[]
  readonly frames: Frame[]
  readonly claims: Claim[]
  readonly question?: Question
  battle?: Battle
  /** Other questions that may be asked instead: the app picks one each day. */
  readonly others: Step[]
}

/** A step that is shown as a battle. Its branches are the answers of the question. */
export interface Battle {
  readonly hud: string
  readonly title: Pair
  opening?: Pair
  readonly targets: { readonly role: string; readonly point: BoardPoint; readonly label: Pair }[]
  readonly branches: { readonly kind: string; readonly title: Pair; readonly frames: BattleFrame[] }[]
}

export interface BattleFrame {
  readonly move: BoardPoint
  readonly text: Pair
  banner?: { readonly kind: string; readonly title: Pair }
}

export interface Question {
  readonly color: StoneColor
  readonly any: boolean
  readonly lines: Line[]
  readonly choices: Choice[]
  correct?: Pair
  wrong?: Pair
  hint?: Pair
}

export interface Lesson {
  readonly slug: string
  readonly title: Pair
  summary: Pair
  /** Tags and grades of the problems that practise it. */
  practice: string
  readonly steps: Step[]
}

const EMPTY_SIGNS = /[.,a-z]/
const pair = (text: string, where: string): Pair => {
  const [en, zh, ...rest] = text.split('|').map((part) => part.trim())
  if (!en || !zh || rest.length > 0) throw new Error(`${where}: needs one text in English and one in Chinese: ${text}`)
  return { en, zh }
}

/** Reads a chapter: see README.md for the signs. */
export function readChapter(text: string, file: string): Lesson[] {
  const lessons: Lesson[] = []
  let size = 9
  let rows: string[] = []
  let stones: readonly Move[] = []
  let names = new Map<string, BoardPoint>()
  let region: BoardPoint[] = []
  let step: Step | undefined
  let next: StoneColor = 'black'
  let where = file

  const takeBoard = () => {
    if (rows.length === 0) return
    names = new Map()
    region = []
    const found: Move[] = []
    rows.forEach((row, y) => {
      if (row.length > size || y >= size) throw new Error(`${where}: drawing is larger than the board: ${row}`)
      ;[...row].forEach((sign, x) => {
        const point = { column: x, row: y }
        if (/[a-z1-9]/.test(sign)) {
          if (names.has(sign)) throw new Error(`${where}: ${sign} stands twice in the drawing`)
          names.set(sign, point)
        }
        if (/[,a-z]/.test(sign)) region.push(point)
        if (!EMPTY_SIGNS.test(sign)) found.push({ ...point, color: /[X1-4]/.test(sign) ? 'black' : 'white' })
      })
    })
    stones = found
    rows = []
  }
  const pointOf = (name: string): BoardPoint => {
    const point = names.get(name)
    if (!point) throw new Error(`${where}: no point ${name}`)
    return point
  }
  const play = (words: readonly string[]): Move[] => {
    const position = new BoardPosition(size, { stones })
    const moves = words.map((word): Move => {
      if (word[0] === 'X') next = 'black'
      if (word[0] === 'O') next = 'white'
      const move = { ...pointOf(word.at(-1)!), color: next }
      next = opponentOf(next)
      const { rejection } = position.tryPlayStone(move.column, move.row, move.color)
      if (rejection) throw new Error(`${where}: ${word} is no legal move (${rejection})`)
      return move
    })
    stones = position.listPlacedStones()
    return moves
  }
  const frame = (said: Pair, moves: readonly Move[] = []): Frame => ({
    text: said,
    stones,
    marks: [],
    pulse: [],
    moves,
  })
  const finish = () => {
    // What comes after a question goes on from its answer.
    const main = step?.question?.lines.find(({ right }) => right)
    if (!step || !main) return
    const position = new BoardPosition(step.size, { stones: step.start })
    let color = step.question!.color
    for (const { column, row } of main.points) {
      const { rejection } = position.tryPlayStone(column, row, color)
      if (rejection) throw new Error(`${step.where}: the answer is no legal move (${rejection})`)
      color = opponentOf(color)
    }
    if (rows.length === 0) stones = position.listPlacedStones()
  }

  text.split('\n').forEach((line, index) => {
    where = `${file}:${index + 1}`
    const lesson = lessons.at(-1)
    const sign = line.split(' ', 1)[0]!
    const rest = line.slice(sign.length).trim()
    if (line.trim() === '' || sign === '//') return
    if (/^[.,XO1-9a-z]+$/.test(line) && sign !== 'o') {
      rows.push(line)
      return
    }
    if (sign === '##') {
      finish()
      const [slug, en, zh] = rest.split('|').map((part) => part.trim())
      lessons.push({ slug: slug!, title: { en: en!, zh: zh! }, summary: { en: '', zh: '' }, practice: '', steps: [] })
      step = undefined
      stones = []
      size = 9
      rows = []
      return
    }
    if (!lesson) throw new Error(`${where}: no lesson yet`)
    if (sign === '>') lesson.summary = pair(rest, where)
    else if (sign === 'practice') lesson.practice = rest
    else if (sign === 'size') {
      finish()
      size = Number(rest)
      stones = []
      step = undefined
    } else if (sign === '*' || sign.startsWith('?')) {
      finish()
      takeBoard()
      next = 'black'
      const asks = sign.startsWith('?')
      const any = sign.includes('*')
      step = {
        where,
        size,
        start: stones,
        names,
        region,
        frames: [],
        claims: [],
        others: [],
        ...(asks && { question: { color: sign.includes('w') ? 'white' : 'black', any, lines: [], choices: [] } }),
      }
      if (sign.includes('~')) lesson.steps.at(-1)!.others.push(step)
      else lesson.steps.push(step)
      step.frames.push(frame(pair(rest, where)))
    } else if (!step) throw new Error(`${where}: no step yet`)
    else if (sign === '~') {
      if (step.question) throw new Error(`${where}: a question has one board`)
      const [moves, ...said] = rest.split(':')
      const played = play(moves!.split(' ').filter(Boolean))
      step.frames.push(frame(pair(said.join(':'), where), played))
    } else if (sign === '%') {
      const [kind, ...points] = rest.split(' ')
      const last = step.frames.at(-1)!
      for (const name of points) {
        if (kind === 'pulse') last.pulse.push(pointOf(name))
        else if (kind === 'label')
          last.marks.push({ ...pointOf(name[0]!), kind: 'label', label: name.slice(2) || name.toUpperCase() })
        else last.marks.push({ ...pointOf(name), kind: kind as Mark['kind'] })
      }
    } else if (sign === '@') {
      const [word, ...args] = rest.split(' ')
      step.claims.push({ word: word!, args })
    } else if (sign === 'battle') {
      const [hud] = rest.split(' ')
      step.battle = { hud: hud!, title: pair(rest.slice(hud!.length), where), targets: [], branches: [] }
    } else if (sign === 'opening') step.battle!.opening = pair(rest, where)
    else if (sign === 'boss' || sign === 'ally') {
      step.battle!.targets.push({ role: sign, point: pointOf(rest[0]!), label: pair(rest.slice(1), where) })
    } else if (sign === 'main' || sign === 'failure')
      step.battle!.branches.push({ kind: sign, title: pair(rest, where), frames: [] })
    else if (sign === 'frame') {
      const { kind, frames } = step.battle!.branches.at(-1)!
      const move = pointOf(rest[0]!)
      frames.push({ move, text: pair(rest.slice(1), where) })
      const points = frames.map((each) => each.move).slice(0, kind === 'main' ? 1 : 2)
      if (frames.length > 1) step.question!.lines.pop()
      step.question!.lines.push({ right: kind === 'main', points })
    } else if (sign === 'banner') {
      const [kind] = rest.split(' ')
      step.battle!.branches.at(-1)!.frames.at(-1)!.banner = {
        kind: kind!,
        title: pair(rest.slice(kind!.length), where),
      }
    } else if (!step.question) throw new Error(`${where}: not a question`)
    else if (sign === '=' || sign === '-') {
      const lines = sign === '=' ? [rest.split(' ')] : rest.split(' ').map((word) => word.split('>'))
      for (const words of lines) step.question.lines.push({ right: sign === '=', points: words.map(pointOf) })
    } else if (sign === '+') step.question.correct = pair(rest, where)
    else if (sign === '!') step.question.wrong = pair(rest, where)
    else if (sign === '^') step.question.hint = pair(rest, where)
    else if (/^o\*?[a-z1-9]?$/.test(sign)) {
      const name = sign.replace(/^o\*?/, '')
      step.question.choices.push({
        text: pair(rest, where),
        correct: sign.includes('*'),
        ...(name && { point: pointOf(name) }),
      })
    } else throw new Error(`${where}: cannot read ${line}`)
  })
  finish()
  return lessons
}
