import { readdirSync, readFileSync } from 'node:fs'
import { Game, type Move } from '#engine/game.ts'
import { BLACK, PASS, pointAt, WHITE } from '#engine/points.ts'
import { RULES } from '#engine/rules.ts'

export interface GameRecord {
  readonly size: number
  readonly moves: readonly Move[]
}

const MOVE = /;([BW])\[([a-s]{2})?\]/g

export function readRecord(text: string): GameRecord {
  const moves = [...text.matchAll(MOVE)].map(([, colour, place]) => ({
    colour: colour === 'B' ? BLACK : WHITE,
    point: place ? pointAt(place.charCodeAt(0) - 97, place.charCodeAt(1) - 97) : PASS,
  }))
  return { size: Number(/SZ\[(\d+)\]/.exec(text)?.[1] ?? 19), moves }
}

/** Longer games go on when there is nothing left to play for, which is no example. */
const LONGEST = 400

export const readRecords = (folder: string): GameRecord[] =>
  readdirSync(folder)
    .filter((file) => file.endsWith('.sgf'))
    .sort()
    .map((file) => readRecord(readFileSync(`${folder}/${file}`, 'utf8')))
    .filter(({ moves }) => moves.length <= LONGEST)

/** Reads a file with one game on each line. */
export const readCollection = (file: string): GameRecord[] =>
  readFileSync(file, 'utf8')
    .split('\n')
    .filter((line) => line !== '')
    .map(readRecord)

/** Shows each stone that was played, with the game as it stood before. */
export function replay({ size, moves }: GameRecord, show: (game: Game, move: Move) => void): void {
  const game = new Game(size, 7.5, RULES.chinese!)
  for (const move of moves) {
    if (move.point !== PASS) show(game, move)
    game.play(move.point, move.colour)
  }
}
