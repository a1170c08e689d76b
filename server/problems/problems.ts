/*
 * Answers the app's requests about single problems, lists, tags, favourites, attempts and learning
 * progress, as resolvers gathered in queries and mutations. A name from outside is turned into an
 * id by problemIdOf and looked up with findProblem; where saved problems may be meant, recallSaved
 * has to be awaited before, since the lookup itself waits for nothing. Lists come from problemsFor
 * and are then put in order by what the player has solved or seen. Attempts pass a check of their
 * answer before recordAttempt changes progress. The one state kept in memory here is the count of
 * tags for each grade.
 */
import { clamp } from '#core/clamp.ts'
import { ulid } from '#core/ids.ts'
import { type AppUiLocale, parseAppUiLocale } from '#core/l10n/locale.ts'
import { dayOf } from '../business-day/business-day.ts'
import { once } from '../commands.ts'
import { type Context, known, signedIn } from '../context.ts'
import { learningStreak } from '../gold/streak.ts'
import { localeOf } from '../languages.ts'
import { passDoor } from '../players/limits.ts'
import { getPlayer } from '../players/players.ts'
import { Refusal } from '../refusal.ts'
import { type AnswerPath, type Helped, solves } from './answers.ts'
import { findProblem, grades, type ProblemBody, problemsOf } from './body.ts'
import { inOrderFor, problemsFor, type Wish } from './choosing.ts'
import { ordinalOf, plainProblem, problemIdOf, summaryOf } from './document.ts'
import { hasHad } from './handed.ts'
import { type Attempt, noteShown, recordAttempt, solvedByGrade } from './progress.ts'
import { isSaved, recallSaved } from './saved.ts'
import { type KnowledgeTag, knowledgeTags, tagName, tagsOfProblem } from './texts.ts'

/** The language that titles come in: the one the app is read in, where it asks. */
export const languageOf = ({ client }: Context): AppUiLocale => localeOf(client.languages)

/** A problem by its id, its slug or one of its variants. */
export async function problemNamed({ region }: Context, key: string): Promise<ProblemBody> {
  // Must be finished before findProblem, which is synchronous and can't fetch what is not there
  // yet. It gets the key as it came, not the id made from it.
  await recallSaved(region, [key])
  const problem = findProblem(problemIdOf(key))
  if (!problem) throw new Refusal('PROBLEM_NOT_FOUND', 'There is no such problem', { httpStatus: 404 })
  return problem
}

/**
 * A problem counts once under each of its tags, so the counts can add up to more than the
 * problems. Tags with equal counts stay in the order they were first met, as the sort is stable.
 * The name is given in Chinese whatever language the app is read in.
 */
export function countTags(problems: readonly ProblemBody[]) {
  const counts = new Map<KnowledgeTag, number>()
  for (const tag of problems.flatMap(tagsOfProblem)) counts.set(tag, (counts.get(tag) ?? 0) + 1)
  return [...counts]
    .sort(([, a], [, b]) => b - a)
    .map(([tagSlug, count]) => ({ tagSlug, tagNameZh: tagName(tagSlug, 'zhCn'), count }))
}

/** What each grade offers. The problems do not change while the server runs. */
const tagsByGrade = new Map<string, ReturnType<typeof countTags>>()

/**
 * Counted at the first request for a grade and kept from then on. The same array goes to all
 * callers, so none of them may sort or change it in place.
 */
function tagsOfGrade(grade: string) {
  const tags = tagsByGrade.get(grade) ?? countTags([...problemsOf(grade).values()])
  tagsByGrade.set(grade, tags)
  return tags
}

/**
 * Used in the query and also sent as windowDays, so that what the app says of the period agrees
 * with what was counted.
 */
const accuracyDays = 30
const attemptsForAccuracy = 5
const mostListed = 100
/**
 * Limits the attempts at one named problem; the overview with one row for each problem is not cut.
 */
const mostAttempts = 1000
const longestNote = 1000

/**
 * The rows come from select *, so these names have to match the columns of problem_attempts.
 */
interface AttemptRow {
  readonly problem_id: string
  readonly result: Attempt['result']
  readonly attempted_at: Date
  readonly move_count: number
  readonly duration_ms: number
}

export const queries = {
  async problemCatalogByLevel(_: unknown, { region, caller }: Context) {
    // Stays undefined for guests and strangers, and then the spread below adds neither solvedCount
    // nor remainingCount.
    const solved = caller?.kind === 'player' ? await solvedByGrade(region, caller.id) : undefined
    return grades.map((level) => {
      const totalCount = problemsOf(level).size
      // Withdrawn problems are left out here, as totalCount does not hold them either; so the
      // remaining count can't fall below zero.
      const solvedCount = solved?.(level).current ?? 0
      return {
        level,
        label: level,
        tags: tagsOfGrade(level),
        totalCount,
        ...(solved && { solvedCount, remainingCount: totalCount - solvedCount }),
      }
    })
  },

  async problems({ filter }: { filter?: (Wish & { page?: number; size?: number }) | null }, context: Context) {
    const { page = 0, size = 50, ...wish } = filter ?? {}
    await recallSaved(context.region, wish.problemIds ?? [])
    const found = problemsFor(wish)
    // Pages are measured by the clamped size, not the requested one: page 2 with size 500 gives
    // the problems from 200 up to 299.
    const most = clamp(size, 1, mostListed)
    // Problems asked for by id keep the order that problemsFor gives them. Otherwise the whole
    // list is sorted before it is cut into pages, so solved problems go to the last pages and not
    // just to the end of their own.
    const listed = wish.problemIds?.length ? found : await unsolvedFirst(context, found)
    const locale = languageOf(context)
    return listed.slice(page * most, (page + 1) * most).map((problem) => summaryOf(problem, locale))
  },

  async knowledgePracticeCatalog({ appLocale }: { appLocale: string }, { region, caller }: Context) {
    // Anything but a failure counts as solved, so completed_with_mistakes does too. Without a
    // caller the list is empty and the tags come with zero attempts.
    const attempts = caller
      ? await region.database.query<{ problem_id: string; tried: number; solved: number }>(
          `select problem_id, count(*)::int as tried, count(*) filter (where result <> 'failed')::int as solved
           from problem_attempts where player_id = $1 and attempted_at > now() - make_interval(days => $2)
           group by problem_id`,
          [caller.id, accuracyDays],
        )
      : []
    // Attempts at a problem that findProblem does not know have no tags to count under and drop
    // out.
    const recent = attempts.flatMap(({ problem_id: id, ...counts }) => {
      const problem = findProblem(id)
      return problem ? [{ tags: tagsOfProblem(problem), ...counts }] : []
    })
    // Adds up what the grades offer under this tag, whoever is asking.
    const countOf = (slug: KnowledgeTag) =>
      grades.flatMap(tagsOfGrade).reduce((sum, { tagSlug, count }) => (tagSlug === slug ? sum + count : sum), 0)
    const tags = knowledgeTags.map((slug) => {
      // An attempt at a problem with two tags counts under both, so the figures of the tags must
      // not be added up to a total.
      const tagged = recent.filter(({ tags }) => tags.includes(slug))
      const recentAttemptCount = tagged.reduce((sum, { tried }) => sum + tried, 0)
      const recentCorrectCount = tagged.reduce((sum, { solved }) => sum + solved, 0)
      // Accuracy is null below five attempts, which also avoids dividing by zero: 4 of 4 gives
      // null, 4 of 5 gives 0.8.
      return {
        slug,
        name: tagName(slug, parseAppUiLocale(appLocale)),
        practiceProblemCount: countOf(slug),
        recentAttemptCount,
        recentCorrectCount,
        recentAccuracy: recentAttemptCount >= attemptsForAccuracy ? recentCorrectCount / recentAttemptCount : null,
      }
    })
    return { windowDays: accuracyDays, minAttemptsForAccuracy: attemptsForAccuracy, tags }
  },

  async favoriteProblems(_: unknown, context: Context) {
    const rows = await context.region.database.query<{ problem_id: string }>(
      'select problem_id from problem_favorites where player_id = $1 order by added_at desc, problem_id',
      [known(context).id],
    )
    // Recalls all favourites in one call, before the lookups below.
    await recallSaved(
      context.region,
      rows.map((row) => row.problem_id),
    )
    const locale = languageOf(context)
    // A favourite whose problem can't be found is skipped, and its row stays in the database.
    return rows.flatMap(({ problem_id: id }) => {
      const problem = findProblem(id)
      return problem ? summaryOf(problem, locale) : []
    })
  },

  async problemAttempts({ problem }: { problem?: string | null }, context: Context) {
    const { database } = context.region
    const { id } = signedIn(context)
    // For a named problem these are its attempts, newest first. Otherwise each problem gives one
    // row: distinct on keeps the first in the inner order, which is the latest solved attempt, or
    // the latest of any kind if none was solved. Solved on Monday and failed on Tuesday shows
    // Monday's. The outer query is needed because distinct on demands sorting by problem_id first.
    // Saved problems are left out of this overview but can be asked for by name.
    const rows = problem
      ? await database.query<AttemptRow>(
          `select * from problem_attempts where player_id = $1 and problem_id = $2
           order by attempted_at desc limit $3`,
          [id, problemIdOf(problem), mostAttempts],
        )
      : (
          await database.query<AttemptRow>(
            `select * from (
               select distinct on (problem_id) * from problem_attempts where player_id = $1
               order by problem_id, result = 'solved' desc, attempted_at desc
             ) as one_of_each order by attempted_at desc`,
            [id],
          )
        ).filter((row) => !isSaved(row.problem_id))
    // The id is just a place in this answer, counted down so that the newest has the highest:
    // three rows get 3, 2 and 1. It can't be used to find an attempt later.
    return rows.map((row, index) => ({
      id: rows.length - index,
      problemId: row.problem_id,
      problemSlug: row.problem_id,
      result: row.result,
      attemptedAt: row.attempted_at,
      moveCount: row.move_count,
      durationMs: row.duration_ms,
    }))
  },

  async learningSummary(_: unknown, context: Context) {
    const { id } = known(context)
    const solved = await solvedByGrade(context.region, id)
    return {
      ...(await learningStreak(context.region, id, dayOf(context.client))),
      levels: grades.map((level) => {
        // Withdrawn ones are added on both sides, unlike in the catalogue: 100 problems, 40 of
        // them solved, and 3 solved ones withdrawn give 43 of 103.
        const { current, withdrawn } = solved(level)
        // Nobody loses what they have solved when it is withdrawn, and it stands for no other problem.
        return { level, total: problemsOf(level).size + withdrawn, solved: current + withdrawn }
      }),
    }
  },
}

/**
 * Keeps the given order within both halves and returns a new array. A later failure does not bring
 * a problem forward again, because recordAttempt never clears solved_at.
 */
async function unsolvedFirst({ region, caller }: Context, problems: readonly ProblemBody[]): Promise<ProblemBody[]> {
  if (!caller) return [...problems]
  const rows = await region.database.query<{ problem_id: string }>(
    `select problem_id from problem_progress
     where player_id = $1 and solved_at is not null and problem_id = any($2::text[])`,
    [caller.id, problems.map(({ id }) => id)],
  )
  const solved = new Set(rows.map((row) => row.problem_id))
  return [...problems.filter(({ id }) => !solved.has(id)), ...problems.filter(({ id }) => solved.has(id))]
}

interface Question {
  readonly problem: string
  readonly type: string
  readonly source: string
  readonly revision?: number | null
  readonly note?: string | null
}

/**
 * The result is any string here, as the app sends it, and becomes one of the known results only
 * after the check in submitProblemAttempt.
 */
interface PlainAttempt extends Helped {
  readonly problemIdOrSlug: string
  readonly result: string
  readonly moveCount: number
  readonly durationMs: number
  readonly idempotencyKey?: string | null
  readonly answerPath?: AnswerPath | null
}

/**
 * Has to be kept in step with the type of Attempt: the compiler refuses a wrong entry but does not
 * notice a missing one, which would then be turned down as VALIDATION_FAILED.
 */
const results: readonly Attempt['result'][] = ['solved', 'completed_with_mistakes', 'failed']

export const mutations = {
  async nextPracticeProblem({ input }: { input: Wish & { problem?: string | null } }, context: Context) {
    const { region, caller } = context
    const rank = caller?.kind === 'player' ? (await getPlayer(region, caller.id)).go_rank : undefined
    if (input.problem) await recallSaved(region, [input.problem])
    const named = input.problem ? findProblem(problemIdOf(input.problem)) : undefined
    // A named problem that is not found leads to null and is not replaced by another one. Null is
    // also the answer when no problem fits the wish.
    const problem = input.problem ? named : (await inOrderFor(region, caller?.id, problemsFor(input, rank)))[0]
    if (!problem) return { problem: null }
    // Setting shown_at here starts the time that hasHad measures when an answer comes back without
    // its moves. The turn is the number of problems the caller has seen, this one included;
    // without a caller nothing is noted.
    const turn = caller && (await noteShown(region, caller.id, problem.id))
    return { problem: plainProblem(problem, languageOf(context), turn) }
  },

  async submitProblemAttempt({ input }: { input: PlainAttempt }, context: Context) {
    const { moveCount, durationMs } = input
    // Finding the value in the list, instead of asking whether it is there, gives it the narrow
    // type that recordAttempt needs.
    const result = results.find((known) => known === input.result)
    if (!result) throw new Refusal('VALIDATION_FAILED', 'This is no result of a problem')
    const { region } = context
    const { id: playerId } = signedIn(context)
    const problem = await problemNamed(context, input.problemIdOrSlug)
    // Not every app sends the answer.
    const isTrue = () =>
      input.answerPath
        ? solves(problem, input.answerPath, ordinalOf(input.problemIdOrSlug))
        : hasHad(region, playerId, problem.id)
    // The check belongs inside: recordAttempt sets shown_at to now, so a repeat that was checked
    // again within half a second would fail in hasHad.
    await once(region, { playerId, key: input.idempotencyKey, input }, async () => {
      // A failure is believed as it is. The other two results need moves that solve the problem,
      // or enough time since it was shown; throwing here means that nothing is recorded.
      if (result !== 'failed' && !(await isTrue())) {
        throw new Refusal('PROBLEM_NOT_SOLVED', 'This answer does not solve the problem')
      }
      return recordAttempt(context, {
        playerId,
        problemId: problem.id,
        source: 'SINGLE',
        result,
        moveCount,
        durationMs,
        usedHelp: input.usedHelp,
      })
    })
    return { ok: true }
  },

  async addFavorite({ problem }: { problem: string }, context: Context) {
    // Adding a favourite again leaves the first row and its added_at alone, so it does not move up
    // the list.
    await context.region.database.query(
      'insert into problem_favorites (player_id, problem_id) values ($1, $2) on conflict do nothing',
      [signedIn(context).id, (await problemNamed(context, problem)).id],
    )
    return { ok: true }
  },

  async removeFavorite({ problem }: { problem: string }, context: Context) {
    // Does not look the problem up, so a favourite can be removed even when its problem is no
    // longer found. An id that was no favourite deletes nothing and still gets ok.
    await context.region.database.query('delete from problem_favorites where player_id = $1 and problem_id = $2', [
      signedIn(context).id,
      problemIdOf(problem),
    ])
    return { ok: true }
  },

  async submitProblemQuestion({ input }: { input: Question }, context: Context) {
    const { region } = context
    const { id: playerId } = known(context)
    // Comes before the lookup and the insert, so neither is done for somebody who is stopped here.
    await passDoor(region, 'report', playerId)
    // The note is trimmed before it is cut, so blanks at its start don't use up its length, and a
    // blank one is stored as null. A revision of 0 is kept, since ?? replaces only null and
    // undefined.
    await region.database.query(
      `insert into problem_questions (id, player_id, problem_id, revision, type, source, note)
       values ($1, $2, $3, $4, $5, $6, $7)`,
      [
        ulid(),
        playerId,
        (await problemNamed(context, input.problem)).id,
        input.revision ?? null,
        input.type,
        input.source,
        input.note?.trim().slice(0, longestNote) || null,
      ],
    )
    return { ok: true }
  },
}
