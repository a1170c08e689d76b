import type { Choice, Engine } from './engine.ts'
import { Game } from './game.ts'
import type { Level } from './levels.ts'
import { BLACK, columnOf, PASS, pointAt, rowOf, WHITE } from './points.ts'
import { RULES } from './rules.ts'

/** Somebody who takes part in a match, on a board of his own. */
export interface Player {
  readonly engine: Pick<Engine, 'reset' | 'play'>
  choose(colour: number): Promise<Choice>
}

export const playerOf = (engine: Engine, level: Level): Player => ({
  engine,
  choose: (colour) => engine.chooseMoveAs(level, colour),
})

export interface PlayedGame {
  readonly game: Game
  /** Black's lead in points; without end when white has resigned. */
  readonly lead: number
}

const KOMI = 7

/** Plays one game to its end; the referee counts it. */
export async function playGame(size: number, black: Player, white: Player, referee: Engine): Promise<PlayedGame> {
  const game = new Game(size, KOMI, RULES.chinese!)
  for (const { engine } of [black, white]) engine.reset(size, KOMI, 'chinese')
  let passes = 0
  for (let colour = BLACK; passes < 2 && game.moves.length < 2.5 * size ** 2; colour = BLACK + WHITE - colour) {
    const [player, other] = colour === BLACK ? [black, white] : [white, black]
    const { x, y, resign } = await player.choose(colour)
    if (resign) return { game, lead: colour === BLACK ? Number.NEGATIVE_INFINITY : Number.POSITIVE_INFINITY }
    other.engine.play(colour, x, y)
    game.play(x < 0 ? PASS : pointAt(x, y), colour)
    passes = x < 0 ? passes + 1 : 0
  }
  return { game, lead: await count(game, referee) }
}

async function count(game: Game, referee: Engine): Promise<number> {
  referee.reset(game.size, game.komi, 'chinese')
  for (const { point, colour } of game.moves) {
    referee.play(colour, point === PASS ? -1 : columnOf(point), rowOf(point))
  }
  const { ownership } = await referee.estimate(BLACK, { visits: 50, seconds: 0 })
  return ownership.reduce((lead, held) => lead + Math.sign(Math.round(3 * held)), -game.komi)
}

/** The share of games that the first player wins; each has black in every other game. A draw is half a win. */
export async function match(
  size: number,
  games: number,
  first: Player,
  second: Player,
  referee: Engine,
  tell: (played: PlayedGame, wins: number) => void = () => {},
): Promise<number> {
  let wins = 0
  for (let index = 0; index < games; index++) {
    const firstIsBlack = index % 2 === 0
    const played = await (firstIsBlack
      ? playGame(size, first, second, referee)
      : playGame(size, second, first, referee))
    wins += played.lead === 0 ? 0.5 : played.lead > 0 === firstIsBlack ? 1 : 0
    tell(played, wins)
  }
  return wins / games
}
