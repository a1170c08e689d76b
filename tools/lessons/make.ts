import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { readLessons } from './check.ts'
import { courseOf, EXAMS, examSegments, mapOf, practiceLessons } from './course.ts'
import { lessonDocument, localized } from './documents.ts'
import { readQuiz } from './quiz.ts'

// Writes what the server serves, each text in both languages: make.ts [REVISION]. It stays the one that is there.
const folder = new URL('../../content/lessons/', import.meta.url)
const { contentRevision } = JSON.parse(readFileSync(new URL('course.json', folder), 'utf8'))
const revision = Number(process.argv[2] ?? contentRevision)

function write(name: string, value: unknown): void {
  const file = new URL(`${name}.json`, folder)
  mkdirSync(new URL('.', file), { recursive: true })
  writeFileSync(file, `${JSON.stringify(value)}\n`)
}

rmSync(folder, { recursive: true, force: true })
const lessons = readLessons()
const practices = practiceLessons(lessons)
for (const lesson of lessons) write(`teaching/${lesson.slug}`, lessonDocument(lesson, revision))
write(
  'practices',
  [...practices].map(([parentSlug, { slug, problemIds }]) => ({ slug, parentSlug, problemIds })),
)
write(
  'exams',
  EXAMS.map((exam) => ({
    slug: exam.slug,
    title: localized(exam.title),
    passScore: exam.passScore,
    segments: examSegments(exam, lessons),
  })),
)
write('course', courseOf(lessons, revision))
write('map', mapOf(lessons, revision))
write('quiz', readQuiz())
console.log(
  `${lessons.length} lessons, ${practices.size} with practice, ${EXAMS.length} exams, ${readQuiz().length} quiz questions`,
)
