import { expect, test } from 'vitest'
import { newSeatedPlayer, type SeatedPlayer } from '../testing/players.ts'
import { testServer } from '../testing/test-server.ts'
import { examsIn, lessonIn, type Segment } from './content.ts'

const server = testServer({ housePlayers: false })

const slug = 'exam-first-steps'
const questions = examsIn('en').find((exam) => exam.slug === slug)!.segments

const session = `{ id status score passed correctCount items { itemNo answered correct
  segment { key body question { ... on LessonPointQuestion { prompt playerColor correctPoints { x y } answerGraph { model } } } } } }`

const begin = async (player: SeatedPlayer) =>
  (await player.ask(`mutation startLessonExam { startLessonExam(lessonSlug: "${slug}") ${session} }`)).data

const answer = (player: SeatedPlayer, sessionId: string, itemNo: number, moves: readonly object[]) =>
  player.ask(
    `mutation submitLessonExamAnswer($input: SubmitLessonExamAnswerInput!) { submitLessonExamAnswer(input: $input) {
      alreadyAnswered correct wrongReason autoReplies { color row col } session { correctCount } } }`,
    { input: { sessionId, itemNo, moves } },
  )

const finish = (player: SeatedPlayer, id: string) =>
  player.ask(`mutation finishLessonExam { finishLessonExam(sessionId: "${id}") ${session} }`)

interface Edge {
  readonly evaluation: string
  readonly toNodeId: string
  readonly move: { readonly point: { readonly row: number; readonly col: number } }
}
interface Node {
  readonly id: string
  readonly edges: readonly Edge[]
}

/** The right moves of a question, by its own solution. */
function rightMoves({ question }: Segment) {
  const { rootNodeId, nodes } = (question as unknown as { answerGraph: { rootNodeId: string; nodes: readonly Node[] } })
    .answerGraph
  const moves: Edge['move']['point'][] = []
  for (let id: string | undefined = rootNodeId, isOwn = true; id; isOwn = !isOwn) {
    const edge: Edge | undefined = nodes
      .find((node) => node.id === id)!
      .edges.find(({ evaluation }) => evaluation === 'best')
    if (edge && isOwn) moves.push(edge.move.point)
    id = edge?.toNodeId
  }
  return moves
}

test('an exam keeps its answers, counts the first one, and never changes once it is handed in', async () => {
  const [ann, ben] = [await newSeatedPlayer(server.home), await newSeatedPlayer(server.home)]
  const exam = await begin(ann)
  expect(exam.items).toHaveLength(questions.length)
  expect(JSON.stringify(exam)).not.toMatch(/"x"|move-graph/)
  expect((await begin(ann)).id).toBe(exam.id)
  expect((await answer(ben, exam.id, 1, [{ row: 0, col: 0 }])).code).toBe('EXAM_NOT_FOUND')

  expect((await answer(ann, exam.id, 1, [{ row: 0, col: 0 }])).data).toMatchObject({
    correct: false,
    alreadyAnswered: false,
  })
  expect((await answer(ann, exam.id, 1, rightMoves(questions[0]!))).data).toMatchObject({
    correct: false,
    alreadyAnswered: true,
  })
  for (const [index, question] of questions.entries()) {
    if (index === 0) continue
    const moves = rightMoves(question)
    for (let played = 1; played < moves.length; played++) {
      expect((await answer(ann, exam.id, index + 1, moves.slice(0, played))).data.wrongReason).toBe('INCOMPLETE_PATH')
    }
    expect((await answer(ann, exam.id, index + 1, moves)).data.correct).toBe(true)
  }
  expect((await finish(ann, exam.id)).data).toMatchObject({
    status: 'FINISHED',
    score: questions.length - 1,
    passed: true,
  })
  expect((await finish(ann, exam.id)).data.score).toBe(questions.length - 1)

  const again = await begin(ann)
  expect((await finish(ann, again.id)).data).toMatchObject({ score: 0, passed: false })
  expect((await answer(ann, again.id, 1, rightMoves(questions[0]!))).code).toBe('EXAM_FINISHED')
  const { data } = await ann.ask(
    `query lessonExam { lessonExam(lessonSlug: "${slug}") { attempts bestScore passed activeSession { id } } }`,
  )
  expect(data).toEqual({ attempts: 2, bestScore: questions.length - 1, passed: true, activeSession: null })
  const { data: course } = await ann.ask(
    'query course { course(slug: "studio-interactive", appLocale: EN) { lessons { slug state } } }',
  )
  expect(course.lessons.find((lesson: { slug: string }) => lesson.slug === slug).state).toBe('COMPLETED')
})

test('the exercises of a lesson are done when each has an answer, and the last one holds', async () => {
  const ann = await newSeatedPlayer(server.home)
  const steps = lessonIn('forest-03-practice', 'en')!.sections.flatMap(({ segments }) => segments)
  const send = async (segmentKey: string, moves: readonly object[]) =>
    (
      await ann.ask(
        `mutation submitLessonPracticeAnswer($input: SubmitLessonPracticeAnswerInput!) { submitLessonPracticeAnswer(input: $input) {
          correct practice { answeredCount correctCount completed nextSegmentKey groupCount } } }`,
        { input: { lessonSlug: 'forest-03-practice', segmentKey, moves } },
      )
    ).data
  const off = [{ row: 8, col: 8 }]
  expect(await send(steps[0]!.key, off)).toMatchObject({
    correct: false,
    practice: { answeredCount: 1, nextSegmentKey: steps[1]!.key },
  })
  for (const step of steps) await send(step.key, rightMoves(step))
  const { practice } = await send(steps[1]!.key, off)
  expect(practice).toEqual({
    answeredCount: steps.length,
    correctCount: steps.length - 1,
    completed: true,
    nextSegmentKey: null,
    groupCount: 3,
  })
})
