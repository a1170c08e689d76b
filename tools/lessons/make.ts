import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { readLessons } from './check.ts'
import { courseOf, EXAMS, examSegments, mapOf, practiceLessons } from './course.ts'
import { lessonDocument, localized } from './documents.ts'
import { readQuiz } from './quiz.ts'

// Writes what the server serves, each text in both languages: make.ts [REVISION]. It stays the one that is there.
const folder = new URL('../../content/lessons/', import.meta.url)
const { contentRevision } = JSON.parse(readFileSync(new URL('course.json', folder), 'utf8'))
const revision = Number(process.argv[2] ?? contentRevision)

const lessons = readLessons()
const practices = practiceLessons(lessons)
const quiz = readQuiz()
const documents: Readonly<Record<string, unknown>> = {
  ...Object.fromEntries(lessons.map((lesson) => [`teaching/${lesson.slug}`, lessonDocument(lesson, revision)])),
  practices: [...practices].map(([parentSlug, { slug, problemIds }]) => ({ slug, parentSlug, problemIds })),
  exams: EXAMS.map((exam) => ({
    slug: exam.slug,
    title: localized(exam.title),
    passScore: exam.passScore,
    segments: examSegments(exam, lessons),
  })),
  course: courseOf(lessons, revision),
  map: mapOf(lessons, revision),
  quiz,
}

// Only now: a slip in a text ends this before anything is gone.
rmSync(folder, { recursive: true, force: true })
mkdirSync(new URL('teaching/', folder), { recursive: true })
for (const [name, document] of Object.entries(documents))
  writeFileSync(new URL(`${name}.json`, folder), `${JSON.stringify(document)}\n`)
console.log(
  `${lessons.length} lessons, ${practices.size} with practice, ${EXAMS.length} exams, ${quiz.length} quiz questions`,
)
