import { expect, test } from 'vitest'
import { LocalGame } from '#core/go/local-game.ts'
import {
  remarkOnOpening,
  remarksOnEngineMove,
  remarksOnUserMove,
  remarksThatHold,
  sortRemarks,
} from './game-remarks.ts'
import { maximTopicsFor, newRemarkPacer, pickRemark, recordMaxim, recordRemark } from './remark-pacer.ts'
import { movesOf, pointOf, testRecord } from './test-game.ts'

const { settings } = testRecord()

/** Half the board: black above, white below, nobody in danger. */
const calmMoves =
  'ad af bd bf cd cf dd df ed ef fd ff gd gf hd hf id if ac ag bc bg cc cg dc dg ec eg fc fg gc gg hc hg ic ig'

/** What is said of the last of these moves. */
function remarksOn(text: string) {
  const moves = movesOf(text)
  const game = LocalGame.replay(settings, moves)
  const before = LocalGame.replay(settings, moves.slice(0, -1))
  return sortRemarks(remarksOnUserMove(game, before.board)).map(({ key, groupKey }) =>
    groupKey ? `${key} ${groupKey}` : key,
  )
}

test.each([
  ['a stone with one liberty', 'ee ba aa', ['self_atari 0,0']],
  ['another group left in danger', 'ee de gg ed cc fe cg', ['atari_self 4,4']],
  ['a capture is no mistake', 'ba aa ab', ['capture']],
  ['one group attacked, though two are', 'cd dd dc fd gd hh fc hb ed', ['atari_opponent 3,3']],
  ['both along the edge', 'ee cc gg ba ib', []],
  ['both along the edge, late', `${calmMoves} ha hi`, ['endgame_start']],
  ['after a pass', 'ee -- cc', ['endgame_start']],
  ['a pass', 'ee cc --', []],
])('%s', (_, text, remarks) => expect(remarksOn(text)).toEqual(remarks))

test.each([
  ['taken at once', 'ee ba aa', 'ab', []],
  ['left there', 'ee ba aa', 'gg', ['self_atari']],
  ['attacked, and saved', 'cd dd dc fd gd hh fc hb ed', 'de', []],
])('once the coach has answered, stones %s', (_, text, reply, remarks) => {
  const moves = movesOf(text)
  const game = LocalGame.replay(settings, moves)
  const before = LocalGame.replay(settings, moves.slice(0, -1)).board
  const seen = remarksOnUserMove(game, before).filter(({ stones }) => stones.length)
  game.play(pointOf(reply))
  expect(remarksThatHold(game, seen).map(({ key }) => key)).toEqual(remarks)
})

test('a large group short of liberties is warned of, two weak ones are called cut', () => {
  const game = LocalGame.replay(settings, movesOf('aa ba ab bb ac bc ad bd ae be af bf'))
  expect(remarksOnEngineMove(game, pointOf('bf'), 'black').map(({ key }) => key)).toEqual(['low_liberties'])
  const cut = LocalGame.replay(settings, movesOf('ed dd ef df -- fd -- ee'))
  expect(remarksOnEngineMove(cut, pointOf('ee'), 'black')).toMatchObject([{ key: 'cut', groupKey: '4,5|4,3' }])
})

test.each([
  ['one more stone still links them', 'ed dd fe ee', 'ee'],
  ['the stone between them can be taken', 'ed dd ef df fe fd -- ff -- ee', 'ee'],
])('nobody is cut while %s', (_, text, point) => {
  const game = LocalGame.replay(settings, movesOf(text))
  expect(remarksOnEngineMove(game, pointOf(point), 'black')).toEqual([])
})

test('no praise for who has just been put in atari', () => {
  const text = 'ii aa ab ec ba'
  const before = LocalGame.replay(settings, movesOf(text).slice(0, -1)).board
  const left = (reply: string) => {
    const seen = remarksOnUserMove(LocalGame.replay(settings, movesOf(text)), before)
    return remarksThatHold(LocalGame.replay(settings, movesOf(`${text} ${reply}`)), seen).map(({ key }) => key)
  }
  expect([left('ee'), left('hi')]).toEqual([['capture'], []])
})

test('a free corner is spoken of in the first ten moves', () => {
  const corners = (text: string) => remarkOnOpening(LocalGame.replay(settings, movesOf(text))).length
  expect([
    corners('ee'),
    corners('cc gc cg gg'),
    corners('ee ed ef dd df fd ff de fe eh'),
    corners('ee ed ef dd df fd ff de fe eh eb'),
  ]).toEqual([1, 0, 1, 0])
})

test('the coach leaves eight moves between remarks, a minute between equal ones, and speaks twelve times', () => {
  const atari = { key: 'atari_self', groupKey: '4,4' }
  const opening = { key: 'opening_corner', groupKey: '' }
  const at = (seconds: number) => new Date(seconds * 1000)
  let pacer = recordRemark(newRemarkPacer, atari, 10, at(0))
  const pick = (candidate: typeof atari, move: number, seconds: number) =>
    !!pickRemark(pacer, [candidate], move, at(seconds))
  expect([pick(opening, 17, 90), pick(opening, 18, 90)]).toEqual([false, true])
  const other = { ...atari, groupKey: '1,1' }
  expect([pick(other, 18, 59), pick(other, 18, 60), pick(atari, 90, 600)]).toEqual([false, true, false])
  pacer = recordRemark(pacer, { key: 'low_liberties', groupKey: '2,2' }, 20, at(100))
  const same = { key: 'low_liberties', groupKey: '2,2' }
  expect([pick(same, 49, 900), pick(same, 50, 900)]).toEqual([false, true])
  expect(pickRemark({ ...newRemarkPacer, spoken: 12 }, [opening], 5)).toBeUndefined()
})

test('a saying follows a remark, or comes late in the game, three times at most', () => {
  const afterCapture = recordRemark(newRemarkPacer, { key: 'capture', groupKey: '' }, 14)
  expect([21, 22, 34, 35].map((move) => maximTopicsFor(afterCapture, move, 9)?.[0])).toEqual([
    undefined,
    'value',
    'value',
    'purpose',
  ])
  expect([29, 30].map((move) => maximTopicsFor(newRemarkPacer, move, 9)?.[0])).toEqual([undefined, 'purpose'])
  const one = recordMaxim(newRemarkPacer, 30)
  expect([69, 70].map((move) => maximTopicsFor(one, move, 9)?.length)).toEqual([undefined, 4])
  expect(maximTopicsFor({ ...one, maxims: 3 }, 300, 9)).toBeUndefined()
  const afterOpening = recordRemark(newRemarkPacer, { key: 'opening_corner', groupKey: '' }, 2)
  expect([9, 19].map((size) => maximTopicsFor(afterOpening, 10, size))).toEqual([[], ['opening', 'joseki']])
})
