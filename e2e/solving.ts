import type { Page } from 'playwright-core'
import { vi } from 'vitest'
import type { BoardPoint } from '#core/go/stone.ts'
import { isJsonMap, type JsonMap } from '#core/json.ts'
import { parseProblemContentEnvelope } from '#core/problems/move-graph.ts'
import { buildProblemPosition, moveGraphToProblem, type Problem, parseProblem } from '#core/problems/problem.ts'
import { followMove, judgeAnswerPath, pickHintMove } from '#core/problems/solution.ts'
import { problemRegion, withStarPoint } from '#features/problems/board/problem-region.ts'
import { cropExtent } from '#ui/board/shape/extent.ts'
import { tapBoard } from './board.ts'

/** Lays boards flat, where every point is easy to find, and as the server sends them. */
export async function layBoardsFlat(page: Page) {
  await page.addInitScript(() => {
    localStorage.setItem('settings.board_3d', 'false')
  })
}

/** Taps a point of a problem's flat board, once it is this problem's turn. */
export async function tapPoint(page: Page, boardKey: string, problem: Problem, point: BoardPoint) {
  const { id, boardSize: size } = problem
  const board = page.locator(`[data-key="${boardKey}"]:visible > [data-problem="${id}"]:not([data-leaving]) .flat`)
  const region = problemRegion(problem, false)
  const shown = region && boardKey === 'ladder.problem.board' ? withStarPoint(region, size) : region
  await tapBoard(board, point, { size, extent: cropExtent(size, shown ?? null, 0) })
}

/** The player's right moves. */
function solutionOf(problem: Problem): readonly BoardPoint[] {
  const moves: BoardPoint[] = []
  for (let node = problem.solutionTree; node; ) {
    const move = pickHintMove(node, problem.playerToMove)?.move
    const step = move && followMove(node, move, problem.playerToMove)
    if (!step) break
    moves.push(move)
    node = step.outcome === 'continuePlay' ? step.reached : undefined
  }
  return moves
}

/** A free point that is no way into the solution. */
export function wrongMoveOf(problem: Problem): BoardPoint {
  const position = buildProblemPosition(problem)
  const { top, left, bottom, right } = cropExtent(problem.boardSize, problemRegion(problem, false) ?? null, 0)
  for (let row = top; row <= bottom; row++) {
    for (let column = left; column <= right; column++) {
      const point = { column, row }
      const isWrong = judgeAnswerPath(problem.solutionTree!, problem.playerToMove, [point]) === 'failed'
      if (isWrong && position.checkMoveLegality(column, row, problem.playerToMove) === undefined) return point
    }
  }
  throw new Error('Every move is right')
}

/** Overhears the problems that the server hands out. */
export function overhearProblems(page: Page) {
  let problems: Problem[] = []
  page.on('response', async (response) => {
    if (!response.url().endsWith('/graphql')) return
    const body: unknown = await response.json().catch(() => undefined)
    const data = isJsonMap(body) && isJsonMap(body.data) ? body.data : {}
    for (const value of Object.values(data).flat()) {
      const given = isJsonMap(value) && isJsonMap(value.problem) ? value.problem : value
      if (!isJsonMap(given)) continue
      const problem = readProblem(given)
      if (problem) problems.push(problem)
    }
  })
  return {
    /** The one with this number, counted from the first that was not forgotten, as soon as it is there. */
    given: (index: number) =>
      vi.waitFor(() => problems[index] ?? Promise.reject(new Error(`No problem ${index} yet`)), { timeout: 25_000 }),
    forget() {
      problems = []
    },
  }
}

function readProblem(given: JsonMap): Problem | undefined {
  if (isJsonMap(given.content)) return moveGraphToProblem(parseProblemContentEnvelope(given))
  return isJsonMap(given.solutionTree) ? parseProblem(given) : undefined
}

/** What has come of the last move. */
const message = '[role="status"][data-tone]:visible'

/** Plays the solution, each move as soon as the opponent has answered the one before. */
export async function playSolution(page: Page, boardKey: string, problem: Problem) {
  for (const [index, point] of solutionOf(problem).entries()) {
    if (index > 0) await page.locator(`${message}:not([data-read])`).waitFor()
    // The board's answer is another message than the one that stands there; the moment without any is easily missed.
    await page.locator(message).evaluateAll((shown) => {
      for (const each of shown) each.setAttribute('data-read', '')
    })
    await tapPoint(page, boardKey, problem, point)
  }
}

/** Solves a problem that stays until the player goes on. */
export async function solve(page: Page, boardKey: string, problem: Problem) {
  await playSolution(page, boardKey, problem)
  await page.locator(`${message}[data-tone="right"]`).waitFor()
}
