import { expect, test } from 'vitest'
import { keepRecord } from '../records/records.ts'
import { beginGame, newSeatedPlayer } from '../testing/players.ts'
import { testServer } from '../testing/test-server.ts'
import { type GameStyle, radarOf } from './radar.ts'
import { traitsOf } from './traits.ts'

const server = testServer({ housePlayers: false })

test('who pushes against every stone fights, and who runs to the corners looks at the whole board', () => {
  const game = (moves: readonly (readonly [number, number])[]) => ({
    size: 19,
    rules: 'chinese' as const,
    komi: 7.5,
    firstStones: [],
    firstPlayer: 'black' as const,
    moves: moves.map(([column, row], index) => ({
      color: index % 2 ? ('white' as const) : ('black' as const),
      point: { column, row },
    })),
  })
  // White follows one row below; black goes straight on, or from side to side.
  const wall = Array.from({ length: 24 }, (_, index) => [3 + ((index >> 1) % 12), 9 + (index % 2)] as const)
  expect(traitsOf(game(wall), 'white')).toMatchObject({ contact: 1, jumps: 0, elsewhere: 0 })
  const scattered = Array.from({ length: 24 }, (_, index) =>
    index % 2 ? ([index >> 1, 16] as const) : ([index >> 1, 2] as const),
  )
  expect(traitsOf(game(scattered), 'black')).toMatchObject({ contact: 0, elsewhere: 1, low: 1 })
})

test('a style is told from the tenth game on, in bands that amateurs fill evenly', () => {
  const game: GameStyle = { contact: 0.8, jumps: 0.44, low: 0.4, elsewhere: 0.02, kos: 0, pace: 3, persistence: 1 }
  expect(radarOf(Array(9).fill(game))).toMatchObject({ available: false, gamesAnalyzed: 9, dimensions: [] })
  const { dimensions, tags } = radarOf(Array(10).fill(game))
  expect(dimensions.map(({ dimension, band }) => `${dimension} ${band}`)).toEqual([
    'FIGHTING 5',
    'SHAPE 3',
    'TERRITORY 1',
    'TENUKI 1',
    'TEMPO 5',
    'PERSISTENCE 5',
  ])
  expect(tags).toEqual(['FIGHTER', 'MOYO', 'FAST'])
})

test('what everybody does on 19 lines is nobody’s style', () => {
  const usual = { contact: 0.66, jumps: 0.43, low: 0.62, elsewhere: 0.22, kos: 0.3 }
  const styleOn = (isOn19Lines: boolean) => {
    const { dimensions, tags } = radarOf(Array(10).fill({ ...usual, isOn19Lines }))
    return [dimensions.find(({ dimension }) => dimension === 'TENUKI')?.band, ...tags]
  }
  expect(styleOn(true)).toEqual([3])
  expect(styleOn(false)).toEqual([4, 'KO_FIGHTER'])
})

test('players see the style of whom they play, unless that one hides it', async () => {
  const { home } = server
  const [ann, ben] = [await newSeatedPlayer(home), await newSeatedPlayer(home)]
  const sgf = `(;SZ[9]${Array.from({ length: 30 }, (_, n) => `;${n % 2 ? 'W' : 'B'}[${'abcdefghi'[n % 9]}${'bdfh'[Math.floor(n / 9)]}]`).join('')})`
  for (let game = 0; game < 10; game++) {
    const about = { boardSize: 9, rules: 'chinese', komi: 7.5, result: 'B+R', moveCount: 30, playedAt: new Date() }
    await keepRecord(home, { ...about, id: `game-${game}`, source: 'ROOM', sgf, blackPlayerId: ben.id }, [ben.id])
  }
  const roomId = await beginGame(ann, ben)
  const opponent = async () =>
    (
      await ann.ask(`query opponentIntel { opponentIntel(roomId: "${roomId}") {
        predictedWinRate opponent { available gamesAnalyzed } } }`)
    ).data
  expect(await opponent()).toEqual({ predictedWinRate: 50, opponent: { available: true, gamesAnalyzed: 10 } })
  await ben.ask('mutation updatePlayStylePrivacy { updatePlayStylePrivacy(allowForOthers: false) { allowForOthers } }')
  expect((await opponent()).opponent).toEqual({ available: false, gamesAnalyzed: 0 })
})
