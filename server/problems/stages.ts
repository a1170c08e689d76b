import type { AppUiLocale } from '#core/l10n/locale.ts'
import { apart } from '#core/problems/variety.ts'
import { grades, type ProblemBody, problemsOf } from './body.ts'
import { type KnowledgeTag, tagName, tagsOfProblem } from './texts.ts'

/** A fixed series of problems about one idea, from one grade up to another. */
export interface Stage {
  readonly id: number
  readonly tag: KnowledgeTag
  readonly from: string
  readonly to: string
  readonly problemCount: number
  readonly maxLives: number
}

const stage = (tag: KnowledgeTag, from: string, to: string, problemCount = 6, maxLives = 5) => ({
  tag,
  from,
  to,
  problemCount,
  maxLives,
})

/** The first three are open to guests. Who comes back finds the same stage under the same number. */
export const stages: readonly Stage[] = [
  stage('capture', '30k', '29k', 5),
  stage('escape', '28k', '26k', 5),
  stage('capture', '28k', '26k', 5),
  stage('atari', '24k', '22k'),
  stage('double-atari', '23k', '21k'),
  stage('cut', '22k', '20k'),
  stage('connect', '22k', '20k'),
  stage('ladder', '20k', '17k'),
  stage('escape', '21k', '18k', 8),
  stage('life', '19k', '18k'),
  stage('net', '19k', '15k', 6, 4),
  stage('kill', '18k', '16k', 6, 4),
  stage('snapback', '19k', '14k', 6, 4),
  stage('throw-in', '18k', '13k', 6, 4),
  stage('connect-and-die', '17k', '13k', 6, 4),
  stage('race', '18k', '12k', 6, 4),
  stage('life', '15k', '13k', 8, 4),
  stage('sacrifice', '15k', '10k', 6, 4),
  stage('kill', '13k', '10k', 8, 4),
  stage('life', '10k', '8k', 8, 4),
  stage('kill', '8k', '6k', 8, 3),
  stage('life', '6k', '4k', 8, 3),
  stage('kill', '4k', '2k', 8, 3),
  stage('life', '2k', '1d', 8, 3),
].map((each, index) => ({ id: index + 1, ...each }))

export const findStage = (id: number): Stage | undefined => stages[id - 1]

export const stageTitle = ({ tag }: Stage, locale: AppUiLocale): string => tagName(tag, locale)

export const gradesOfStage = ({ from, to }: Stage): string => (from === to ? from : `${from} – ${to}`)

/** Problems spread evenly over all that fit, from the easiest to the hardest, no two of them alike. */
export function problemsOfStage({ tag, from, to, problemCount }: Stage): ProblemBody[] {
  const found = grades
    .slice(grades.indexOf(from), grades.indexOf(to) + 1)
    .flatMap((grade) => [...problemsOf(grade).values()])
    .filter((problem) => tagsOfProblem(problem).includes(tag))
  const step = found.length / problemCount
  const chosen: ProblemBody[] = []
  while (chosen.length < Math.min(problemCount, found.length)) {
    const place = Math.floor(chosen.length * step)
    chosen.push(
      apart(
        [...found.slice(place), ...found.slice(0, place)].filter((each) => !chosen.includes(each)),
        chosen,
      )[0]!,
    )
  }
  return chosen
}
