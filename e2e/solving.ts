import type { Page } from 'playwright-core'
import type { BoardPoint } from '#core/go/stone.ts'
import { isJsonMap, type JsonMap } from '#core/json.ts'
import { parseProblemContentEnvelope } from '#core/problems/move-graph.ts'
import { buildProblemPosition, moveGraphToProblem, type Problem, parseProblem } from '#core/problems/problem.ts'
import { followMove, pickHintMove } from '#core/problems/solution.ts'
import { problemRegion } from '#features/problems/board/problem-region.ts'
import { cropExtent } from '#ui/board/shape/extent.ts'
import { boardGeometry, placeOf } from '#ui/board/shape/geometry.ts'
import { keyed } from './app.ts'

/** Lays boards flat, where every point is easy to find, and as the server sends them. */
export async function layBoardsFlat(page: Page) {
  await page.addInitScript(() => {
    localStorage.setItem('settings.board_3d', 'false')
  })
}

/** Taps a point of a problem's flat board. */
export async function tapPoint(page: Page, boardKey: string, problem: Problem, { column, row }: BoardPoint) {
  const board = page.locator(`[data-key="${boardKey}"]:visible > :not([data-leaving]) .flat`)
  const box = (await board.boundingBox())!
  const { boardSize } = problem
  const extent = cropExtent(boardSize, problemRegion(problem, false) ?? null, 0)
  await board.tap({ position: placeOf(boardGeometry(box.width, boardSize, extent), column, row) })
}

/** The player's right moves. */
export function solutionOf(problem: Problem): readonly BoardPoint[] {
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

/** A free point that the solution does not know as a first move. */
export function wrongMoveOf(problem: Problem): BoardPoint {
  const position = buildProblemPosition(problem)
  const { top, left, bottom, right } = cropExtent(problem.boardSize, problemRegion(problem, false) ?? null, 0)
  for (let row = top; row <= bottom; row++) {
    for (let column = left; column <= right; column++) {
      const point = { column, row }
      const isKnown = followMove(problem.solutionTree!, point, problem.playerToMove) !== undefined
      if (!isKnown && position.checkMoveLegality(column, row, problem.playerToMove) === undefined) return point
    }
  }
  throw new Error('Every move is right')
}

/** Overhears the problems that the server hands out, the latest last. */
export function overhearProblems(page: Page): Problem[] {
  const problems: Problem[] = []
  page.on('response', async (response) => {
    if (!response.url().endsWith('/graphql')) return
    const body: unknown = await response.json().catch(() => undefined)
    const data = isJsonMap(body) && isJsonMap(body.data) ? body.data : {}
    for (const value of Object.values(data)) {
      const given = isJsonMap(value) && isJsonMap(value.problem) ? value.problem : value
      if (!isJsonMap(given)) continue
      const problem = readProblem(given)
      if (problem) problems.push(problem)
    }
  })
  return problems
}

function readProblem(given: JsonMap): Problem | undefined {
  if (isJsonMap(given.content)) return moveGraphToProblem(parseProblemContentEnvelope(given))
  return isJsonMap(given.solutionTree) ? parseProblem(given) : undefined
}

/** Solves the problem that stands, move by move, as soon as the opponent has answered. */
export async function solve(page: Page, boardKey: string, problem: Problem) {
  const message = keyed(page, 'problems.message')
  const moves = solutionOf(problem)
  // Until then the last problem still stands there, solved.
  await message.waitFor({ state: 'hidden' })
  for (const [index, point] of moves.entries()) {
    // The board's answer is another message than the one that stands there; the moment without any is easily missed.
    await message.evaluateAll((shown) => {
      for (const each of shown) each.setAttribute('data-read', '')
    })
    await tapPoint(page, boardKey, problem, point)
    if (index < moves.length - 1) await page.locator('[data-key="problems.message"]:not([data-read]):visible').waitFor()
  }
  await page.locator('[data-key="problems.message"][data-tone="right"]:visible').waitFor()
}
