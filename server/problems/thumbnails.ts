import { clamp } from '#core/clamp.ts'
import type { Page } from '../http/server.ts'
import { findProblem, type ProblemBody } from './body.ts'
import { namesIn, pointOf, problemIdOf, viewOf } from './document.ts'

/** How many pixels lie between two lines. */
const pitch = 20
/** Keeps a stone in the corner from the picture's rounded one. */
const rim = 6
const board = '#e3bb77'
const ink = '#5b4426'

/** The position as a square picture: the fight, and as much of the board around it as the square takes. */
function drawProblem(problem: ProblemBody): string {
  const { size } = problem
  const { top, left, bottom, right } = viewOf(problem)
  const lines = Math.max(bottom - top, right - left) + 1
  const first = (from: number, to: number) => clamp(Math.round((from + to + 1 - lines) / 2), 0, size - lines)
  const row = first(top, bottom)
  const column = first(left, right)
  const at = (line: number, start: number) => (line - start + 0.5) * pitch
  const width = lines * pitch

  // A line ends at the edge of the board, and runs out of the picture elsewhere.
  const ends = (start: number) => [
    start === 0 ? pitch / 2 : -rim,
    start + lines === size ? width - pitch / 2 : width + rim,
  ]
  const [x1, x2] = ends(column)
  const [y1, y2] = ends(row)
  const grid = Array.from({ length: lines }, (_, index) => {
    const middle = (index + 0.5) * pitch
    return `M${x1} ${middle}H${x2}M${middle} ${y1}V${y2}`
  }).join('')
  const stones = (['black', 'white'] as const).map((color) => {
    const circles = namesIn(problem[color])
      .map(pointOf)
      .map((stone) => `<circle cx="${at(stone.column, column)}" cy="${at(stone.row, row)}" r="${pitch * 0.46}"/>`)
    const look = color === 'black' ? 'fill="#24211f"' : 'fill="#f8f6f0" stroke="#b8a88c" stroke-width="0.6"'
    return `<g ${look}>${circles.join('')}</g>`
  })
  const side = width + 2 * rim
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${side}" height="${side}" viewBox="${-rim} ${-rim} ${side} ${side}"><rect x="${-rim}" y="${-rim}" width="100%" height="100%" fill="${board}"/><path d="${grid}" stroke="${ink}" stroke-width="0.8"/>${stones.join('')}</svg>`
}

const address = /^\/api\/problems\/([^/]+)\/thumbnail$/

/** Small pictures of problems for lists. */
export const problemThumbnails: Page = (_, response, { pathname }) => {
  const key = address.exec(pathname)?.[1]
  if (!key) return false
  const problem = findProblem(problemIdOf(decoded(key)))
  if (!problem) {
    response.writeHead(404).end()
    return true
  }
  response.writeHead(200, { 'Content-Type': 'image/svg+xml', 'Cache-Control': 'public, max-age=86400' })
  response.end(drawProblem(problem))
  return true
}

function decoded(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return ''
  }
}
