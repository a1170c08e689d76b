import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { examsIn, lessonIn } from '../server/lessons/content.ts'
import { journeyApp, keyed, loseNetwork, tapTwice } from './app.ts'
import { tapBoard } from './board.ts'
import { enter, newAccount } from './games.ts'
import { answer as answerStep, err, stepOf } from './lessons.ts'

const app = journeyApp({ housePlayers: false })
const questions = examsIn('en')[0]!.segments

interface Edge {
  readonly evaluation: string
  readonly toNodeId: string
  readonly move: { readonly point: { readonly row: number; readonly col: number } }
}

/** The right moves of the question that stands, as the board names its points. */
function rightMoves(prompt: string, index: number): string[] {
  const { question, board } = questions[index]!
  expect((question as unknown as { prompt: string }).prompt).toBe(prompt)
  const { rootNodeId, nodes } = (
    question as unknown as {
      answerGraph: { rootNodeId: string; nodes: readonly { id: string; edges: readonly Edge[] }[] }
    }
  ).answerGraph
  const labels: string[] = []
  for (let id: string | undefined = rootNodeId, isOwn = true; id; isOwn = !isOwn) {
    const edge: Edge | undefined = nodes
      .find((node) => node.id === id)!
      .edges.find(({ evaluation }) => evaluation === 'best')
    if (edge && isOwn) labels.push(`${'ABCDEFGHJKLMNOPQRST'[edge.move.point.col]}${board.size - edge.move.point.row}`)
    id = edge?.toNodeId
  }
  return labels
}

async function answer(page: Page, index: number, isRight = true) {
  const { size } = questions[index]!.board
  const prompt = keyed(page, 'lessonQuestion.prompt')
  await page.getByText(`Question ${index + 1}/${questions.length}`).waitFor()
  const labels = rightMoves(await prompt.innerText(), index)
  const tap = (label: string) =>
    tapBoard(keyed(page, 'lessonQuestion.board'), label, { size, margin: size < 13 ? 0.065 : 0.035 })
  if (!isRight) return tap(labels[0] === 'A1' ? 'B1' : 'A1')
  for (const label of labels) {
    await tap(label)
    await expect.poll(() => keyed(page, 'lessonQuestion.board').getAttribute('aria-busy')).not.toBe('true')
    await page.waitForTimeout(700)
  }
}

test('an exam is failed, taken again and passed, and the answer on its way counts', async () => {
  // Here the first board comes under the finger that begins.
  const page = await app.openDevice({ viewport: { width: 360, height: 640 } })
  await enter(page, app.origin, await newAccount(app.server, 'Ida'), '/learn/exam/exam-first-steps')
  await tapTwice(keyed(page, 'lessonExam.start'))
  await answer(page, 0)
  await keyed(page, 'lessonExam.next').tap()
  await answer(page, 1, false)
  await keyed(page, 'lessonExam.handIn').tap()
  await keyed(page, 'lessonExam.confirmHandIn').tap()
  await keyed(page, 'lessonExam.result').getByText('Almost there').waitFor()
  await keyed(page, 'lessonExam.result').getByText('1 of 10 correct').waitFor()

  await keyed(page, 'lessonExam.retake').tap()
  for (let index = 0; index < questions.length; index++) {
    // The last answer is slow, and the exam is handed in meanwhile.
    const isLast = index === questions.length - 1
    if (isLast) {
      await page.route('**/graphql', async (route) => {
        if (route.request().postData()?.includes('submitLessonExamAnswer'))
          await new Promise((go) => setTimeout(go, 1500))
        await route.continue()
      })
    }
    await answer(page, index)
    if (!isLast) await keyed(page, 'lessonExam.next').tap()
  }
  await keyed(page, 'lessonExam.handIn').tap()
  await keyed(page, 'lessonExam.result').getByText(`${questions.length} points`).waitFor()
  await keyed(page, 'lessonExam.result').getByText('Passed!').waitFor()
})

test('the exercises of a lesson go on where another device has left them, and what went wrong comes again', async () => {
  const slug = 'forest-03-practice'
  const ann = await newAccount(app.server, 'Ann')
  const { database } = app.server.home
  const steps = lessonIn(slug, 'en')!.sections.flatMap(({ segments }) => segments.map(({ key }) => key))
  await database.query(
    `insert into lesson_completions (player_id, course_slug, item, last_step)
     select $1, 'studio-interactive', 'forest-0' || lesson, 1 from generate_series(1, 3) lesson`,
    [ann.id],
  )
  await database.query(
    `insert into practice_answers (player_id, lesson, step, is_correct) select $1, $2, unnest($3::text[]), true`,
    [ann.id, slug, steps.slice(0, -2)],
  )
  const open = async () => {
    const page = await app.openDevice({ reducedMotion: 'reduce' })
    await enter(page, app.origin, ann, '/learn')
    await keyed(page, `learn.practice.${slug}`).getByRole('button').tap()
    await keyed(page, 'lesson.body').waitFor()
    return page
  }
  const first = await open()
  await first.getByText('Set 3 · 4/5').waitFor()
  await answerStep(first, await stepOf(first, slug), { wrongFirst: true })
  // Goes on by itself.
  await first.getByText('Set 3 · 5/5').waitFor()

  const other = await open()
  await other.getByText('Set 3 · 5/5').waitFor()
  await loseNetwork(other)
  await err(other, await stepOf(other, slug))
  await keyed(other, 'puzzle-next').tap()
  await keyed(other, 'lessonPractice.summary')
    .getByText(`${steps.length - 1} of ${steps.length}`)
    .waitFor()
  await keyed(other, 'lessonPractice.redoWrong').tap()
  await answerStep(other, await stepOf(other, slug))
  await keyed(other, 'puzzle-next').tap()
  await keyed(other, 'lessonPractice.summary').getByText(`${steps.length} of ${steps.length}`).waitFor()

  await other.context().setOffline(false)
  const wrong = `select 1 from practice_answers where player_id = $1 and not is_correct`
  await expect.poll(async () => (await database.query(wrong, [ann.id])).length).toBe(0)
})
