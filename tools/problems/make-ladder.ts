import { writeFileSync } from 'node:fs'
import { grades, type ProblemBody, problemsOf } from '#server/problems/body.ts'

// Builds a release of the ladder: groups of problems that rise through all grades. Players' progress belongs to a release,
// so a published one stays as it is: make-ladder.ts ID VERSION
const [id, version] = process.argv.slice(2) as string[]
const GROUPS_PER_GRADE = 4
const PROBLEMS_PER_GROUP = 5

const sortOf = ({ kind, techniques, story }: ProblemBody) => [kind, techniques[0], story && 'told'].join(' ')

const part = <T>(list: readonly T[], index: number, parts: number): T[] =>
  list.slice(Math.floor((index * list.length) / parts), Math.floor(((index + 1) * list.length) / parts))

/** One problem from each stretch of the list, so that a group gets harder, and different questions as far as there are. */
function mix(problems: readonly ProblemBody[]): ProblemBody[] {
  const times = new Map<string, number>()
  return Array.from({ length: PROBLEMS_PER_GROUP }, (_, index) => {
    const timesOf = (problem: ProblemBody) => times.get(sortOf(problem)) ?? 0
    const next = part(problems, index, PROBLEMS_PER_GROUP).reduce((a, b) => (timesOf(b) < timesOf(a) ? b : a))
    times.set(sortOf(next), timesOf(next) + 1)
    return next
  })
}

const groups = grades.flatMap((grade) => {
  const problems = [...problemsOf(grade).values()]
  return Array.from({ length: GROUPS_PER_GRADE }, (_, index) =>
    mix(part(problems, index, GROUPS_PER_GRADE)).map((problem) => problem.id),
  )
})
const lines = groups.map((group) => `    ${JSON.stringify(group).replaceAll(',', ', ')}`)
const file = new URL('../../content/ladder/release.json', import.meta.url)
writeFileSync(file, `{\n  "id": "${id}",\n  "version": ${version},\n  "groups": [\n${lines.join(',\n')}\n  ]\n}\n`)
console.log(`${groups.length} groups, ${groups.flat().length} problems`)
