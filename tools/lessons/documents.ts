import { BoardPosition } from '#core/go/board-position.ts'
import { type BoardPoint, type Move, opponentOf, type StoneColor } from '#core/go/stone.ts'
import type { Battle, Frame, Lesson, Line, Mark, Pair, Question, Step } from './source.ts'

// Lessons as the `lesson` query answers them. Texts stand in both languages; the server picks one.

export const localized = ({ en, zh }: Pair) => ({ 'zh-CN': zh, en })
const optional = <Name extends string>(name: Name, text: Pair | undefined) => text && { [name]: localized(text) }
const wire = ({ column, row }: BoardPoint) => ({ x: column, y: row })

const boardOf = (size: number, stones: readonly Move[], marks: readonly Mark[] = []) => ({
  size,
  allowUserMoves: false,
  stones: stones.map(({ color, ...point }) => ({ point: wire(point), color })),
  marks: marks.map(({ kind, label, ...point }) => ({ point: wire(point), kind, ...(label && { label }) })),
})

export function lessonDocument({ slug, title, summary, steps }: Lesson, revision: number) {
  return {
    slug,
    revision,
    title: localized(title),
    summary: localized(summary),
    board: boardOf(steps[0]?.size ?? 9, []),
    sections: [
      {
        key: 'main',
        title: localized(title),
        segments: steps.map((step, index) => segmentOf(step, `${slug}-${index + 1}`)),
      },
    ],
    media: [],
    coachConfig: { enabledCoachKeys: ['mia', 'ethan', 'spark', 'atlas'] },
  }
}

export function segmentOf(step: Step, key: string): object {
  const { frames, question, size, battle, others } = step
  const [first] = frames as [Frame, ...Frame[]]
  return {
    key,
    kind: question ? 'practice' : 'explain',
    body: localized(first.text),
    ...optional('correctText', question?.correct),
    ...optional('wrongText', question?.wrong),
    ...optional('hintText', question?.hint),
    board: boardOf(size, first.stones, first.marks),
    ...(question && { question: questionOf(step, question) }),
    ...(frames.length > 1 && { boardSequence: sequenceOf(size, frames, key) }),
    ...(others.length > 0 && {
      variations: others.map((other, index) => segmentOf(other, `${key}-${index + 2}`)),
      variationPurpose: 'coach-material-pool',
    }),
    ...(battle && battleOf(step, battle)),
  }
}

const battleOf = ({ frames, question }: Step, { hud, title, opening, targets, branches }: Battle) => ({
  stageJson: JSON.stringify({
    theme: 'rpg-stage',
    hudMode: hud,
    achievement: { title: localized(title) },
    combatTargets: targets.map(({ role, point, label }, index) => ({
      id: `target-${index + 1}`,
      role,
      anchor: wire(point),
      label: localized(label),
      showHearts: true,
      showEyes: hud === 'eye-shield',
    })),
  }),
  encounterJson: JSON.stringify({
    playerColor: question!.color,
    setupNarration: localized(opening ?? frames[0]!.text),
    challengePrompt: localized(frames[0]!.text),
    hintPoint: wire(branches[0]!.frames[0]!.move),
    hintText: localized(question!.hint!),
    intervalMs: 4200,
    branches: branches.map((branch, index) => ({
      id: `branch-${index + 1}`,
      parentId: 'setup',
      forkMoveIndex: 0,
      kind: branch.kind,
      title: localized(branch.title),
      shortLabel: localized(branch.title),
      triggerMove: wire(branch.frames[0]!.move),
      frames: branch.frames.map(({ move, text, banner }, at) => ({
        move: { ...wire(move), color: at % 2 === 0 ? question!.color : opponentOf(question!.color) },
        moveNumber: at + 1,
        narration: localized(text),
        ...(banner && { banner: { kind: banner.kind, title: localized(banner.title) } }),
      })),
    })),
  }),
})

/**
 * Each text is a beat: without a recording it stays as long as it takes to read. It belongs to the last of its moves;
 * each one before has a board of its own on the way there.
 */
function sequenceOf(size: number, frames: readonly Frame[], key: string) {
  const ways = frames.map(({ moves }, index) => boardsBetween(size, frames[index - 1]?.stones ?? [], moves))
  let moveNumber = 0
  return {
    playbackVersion: 2,
    intervalMs: 4000,
    frames: frames.flatMap(({ text, stones, marks, moves }, index) =>
      [...ways[index]!, boardOf(size, stones, marks)].map((board) => ({
        board,
        body: localized(text),
        beatKey: `${key}-${index}`,
        ...(moves.length > 0 && { moveNumber: ++moveNumber }),
      })),
    ),
    beats: frames.map(({ text, pulse, moves }, index) => ({
      key: `${key}-${index}`,
      frameIndex: index + ways.slice(0, index + 1).flat().length,
      narration: localized(text),
      boardPresentation: {
        stoneEnter: 'current',
        stoneExit: 'current',
        effects: (pulse.length > 0 ? pulse.slice(0, 4) : moves.slice(-1)).map((point, at) => ({
          key: `${key}-${index}-${at}`,
          kind: 'point-pulse',
          source: 'board',
          points: [wire(point)],
          delayMs: 200 * at,
          durationMs: 520,
          repeat: 1,
          tone: 'accent',
          intensity: 'normal',
        })),
      },
    })),
  }
}

function boardsBetween(size: number, stones: readonly Move[], moves: readonly Move[]) {
  const position = new BoardPosition(size, { stones })
  return moves.slice(0, -1).map(({ column, row, color }) => {
    position.tryPlayStone(column, row, color)
    return boardOf(size, position.listPlacedStones())
  })
}

function questionOf(step: Step, question: Question) {
  const { color, lines, choices, any } = question
  const prompt = localized(step.frames[0]!.text)
  if (choices.length > 0) {
    const keys = choices.map((_, index) => 'abcdef'[index]!)
    return {
      __typename: 'LessonChoiceQuestion',
      kind: 'CHOICE',
      prompt,
      choices: choices.map(({ text, correct, point }, index) => ({
        key: keys[index],
        text: localized(text),
        correct,
        ...(point && { point: wire(point) }),
      })),
      correctChoiceKey: keys[choices.findIndex(({ correct }) => correct)],
    }
  }
  const right = lines.filter((line) => line.right)
  const needsGraph = color === 'white' || lines.some((line) => !line.right || line.points.length > 1)
  return {
    __typename: 'LessonPointQuestion',
    kind: 'POINT',
    prompt,
    playerColor: color,
    correctPoints: any ? allPoints(step.size) : uniquePoints(right.map(({ points }) => points[0]!)).map(wire),
    ...(needsGraph && { answerGraph: graphOf(lines, color) }),
    ...(!any && { answerRevealSequence: revealOf(step, question, right[0]!) }),
  }
}

const uniquePoints = (points: readonly BoardPoint[]): BoardPoint[] => [
  ...new Map(points.map((point) => [`${point.column},${point.row}`, point])).values(),
]

/** From the middle on, where a hint points. */
function allPoints(size: number) {
  const middle = (size * size - 1) / 2
  const points = Array.from({ length: size * size }, (_, at) => ({ x: at % size, y: Math.floor(at / size) }))
  return [...points.slice(middle), ...points.slice(0, middle)]
}

interface GraphNode {
  id: string
  actor: 'user' | 'auto' | null
  terminal: { outcome: 'solved' | 'failed'; reason: string } | null
  edges: {
    id: string
    evaluation: string
    preferred: boolean
    toNodeId: string
    move: { kind: string; color: StoneColor; point: { row: number; col: number } }
  }[]
}

function graphOf(lines: readonly Line[], player: StoneColor) {
  const nodes: GraphNode[] = []
  const add = (): GraphNode => {
    const node: GraphNode = { id: `n${nodes.length}`, actor: null, terminal: null, edges: [] }
    nodes.push(node)
    return node
  }
  const root = add()
  const rightFirst = [...lines.filter(({ right }) => right), ...lines.filter(({ right }) => !right)]
  for (const { right, points } of rightFirst) {
    let node = root
    let color = player
    for (const { row, column: col } of points) {
      node.actor = color === player ? 'user' : 'auto'
      let edge = node.edges.find(({ move }) => move.point.row === row && move.point.col === col)
      if (!edge) {
        const first = node.edges.length === 0
        const evaluation = !right && node === root ? 'refutation' : first ? 'best' : 'acceptable'
        edge = {
          id: `${node.id}-${node.edges.length}`,
          evaluation,
          preferred: first,
          toNodeId: add().id,
          move: { kind: 'play', color, point: { row, col } },
        }
        node.edges.push(edge)
      }
      const { toNodeId } = edge
      node = nodes.find(({ id }) => id === toNodeId)!
      color = opponentOf(color)
    }
    node.terminal = { outcome: right ? 'solved' : 'failed', reason: 'authored' }
  }
  return { model: 'move-graph', rootNodeId: root.id, autoReplyPolicy: 'preferred-edge', nodes }
}

function revealOf({ size, start, frames }: Step, { color, correct }: Question, { points }: Line) {
  const position = new BoardPosition(size, { stones: start })
  let next = color
  const shown = points.map((point, index) => {
    position.tryPlayStone(point.column, point.row, next)
    next = opponentOf(next)
    const text = index === points.length - 1 ? correct : undefined
    return { board: boardOf(size, position.listPlacedStones()), ...optional('body', text), moveNumber: index + 1 }
  })
  return {
    playbackVersion: 1,
    intervalMs: 1400,
    frames: [{ board: boardOf(size, start), body: localized(frames[0]!.text) }, ...shown],
    beats: [],
  }
}
