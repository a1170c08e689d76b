import { expect, test } from 'vitest'
import { type BoardPoint, samePoint } from '#core/go/stone.ts'
import { buildAnswerWalk, isPointQuestion } from '#features/lessons/content/answer-tree.ts'
import { type LessonBoardSequence, type LessonSegment, textIn } from '#features/lessons/content/lesson.ts'
import { readLessonContent, readLessonSegment } from '#features/lessons/content/lesson-reader.ts'
import { courseIn, examsIn, lessonIn, mapIn } from '#server/lessons/content.ts'

/** Between two boards nobody sees more than one stone come, and those that it takes go. */
const skipsMoves = ({ frames }: LessonBoardSequence): boolean =>
  frames.some(({ board }, index) => {
    const before = frames[index - 1]?.board.stones
    const isNew = (stone: BoardPoint) => !before?.some((other) => samePoint(stone, other))
    return before !== undefined && board.stones.filter(isNew).length > 1
  })

/** What somebody who plays the step would stumble over. */
function faultsOf({ id, body, board, question, boardSequence }: LessonSegment): string[] {
  const faults = [
    !textIn(body, 'en') && 'says nothing',
    boardSequence?.frames.some(({ body }) => !textIn(body, 'en')) && 'has boards without a text',
    boardSequence && skipsMoves(boardSequence) && 'shows several moves at once',
  ]
  if (question && isPointQuestion(question)) {
    try {
      const walk = buildAnswerWalk(board!.size, board!.stones, question)
      if (!walk?.best) faults.push('has no right answer')
    } catch (error) {
      faults.push(String(error))
    }
  } else if (question && !question.choices.some(({ correct }) => correct)) faults.push('has no right choice')
  return faults.flatMap((fault) => (fault ? `${id} ${fault}` : []))
}

test.each(['en', 'zhCn'] as const)('every lesson and every exercise in %s can be played', (locale) => {
  const lessons = courseIn(locale).lessons.filter(({ structure }) => ['TEACHING', 'PRACTICE'].includes(structure.role))
  expect(lessons.length).toBeGreaterThan(100)
  const faults = lessons.flatMap(({ slug }) => {
    const { segments } = readLessonContent({ ...lessonIn(slug, locale)! })
    const all = segments.flatMap((segment) => [segment, ...segment.variations])
    const names = new Set(all.map(({ id }) => id))
    return [...(names.size === all.length && all.length > 0 ? [] : [`${slug}: ids`]), ...all.flatMap(faultsOf)]
  })
  const asked = examsIn(locale).flatMap(({ segments }) => segments.map((segment) => readLessonSegment({ ...segment })))
  expect([...faults, ...asked.flatMap(faultsOf)]).toEqual([])
  expect(mapIn(locale).nodes.filter(({ lessonSlug }) => !lessonIn(lessonSlug, locale))).toEqual([])
})
