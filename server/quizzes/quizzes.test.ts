import { expect, test } from 'vitest'
import { newSeatedPlayer } from '../testing/players.ts'
import { testServer } from '../testing/test-server.ts'

const server = testServer({ housePlayers: false })

test('answers stay on the server until one is given, and a late one is wrong', async () => {
  const ann = await newSeatedPlayer(server.home)
  const question = async (slug: string) =>
    (await ann.ask('query quizQuestion($slug: String!) { quizQuestion(slug: $slug) }', { slug })).data
  const submit = async (slug: string, selectedOptionIds: readonly string[], durationMs = 1000) =>
    (
      await ann.ask(
        `mutation submitQuiz($slug: String!, $selectedOptionIds: [ID!]!, $durationMs: Int!) {
          submitQuiz(slug: $slug, selectedOptionIds: $selectedOptionIds, durationMs: $durationMs) }`,
        { slug, selectedOptionIds, durationMs },
      )
    ).data
  const { data: list } = await ann.ask('query quizQuestions { quizQuestions(filter: { type: "multiple" }) }')
  expect(list.length).toBeGreaterThan(3)
  const questions = await Promise.all(list.map(({ slug }: { slug: string }) => question(slug)))
  expect(JSON.stringify([list, questions])).not.toMatch(/correct|analysis/)

  const { slug } = list[0]
  await ann.ask(
    `mutation saveQuizDraft { saveQuizDraft(slug: "${slug}", selectedOptionIds: ["a", "x"], durationMs: 12500) { ok } }`,
  )
  const draft = async () => (await ann.ask(`query quizDraft { quizDraft(slug: "${slug}") }`)).data
  expect(await draft()).toMatchObject({ selectedOptionIds: ['a'], durationMs: 12_500 })

  const { correctOptionIds } = await submit(slug, [])
  // The answer may be lost on its way, and the same comes again.
  for (let n = 0; n < 2; n++) expect(await submit(slug, correctOptionIds)).toMatchObject({ correct: true })
  expect(await draft()).toBeNull()
  const { data: attempts } = await ann.ask('query quizAttempts { quizAttempts }')
  expect(attempts.map(({ correct }: { correct: boolean }) => correct)).toEqual([true, false])
  expect(attempts[0].questionSlug).toBe(slug)

  const all = (await ann.ask('query quizQuestions { quizQuestions }')).data
  const timed = (await Promise.all(all.map((each: { slug: string }) => question(each.slug)))).find(
    ({ timeLimitSeconds }) => timeLimitSeconds > 0,
  )
  const right = (await submit(timed.slug, [])).correctOptionIds
  expect((await submit(timed.slug, right, timed.timeLimitSeconds * 1000 + 5000)).correct).toBe(false)
})
