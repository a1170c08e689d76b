import { expect, test, vi } from 'vitest'
import type { JudgedMove } from '#core/engine/judged-move.ts'
import type { RecordMove } from '#core/go/game-record.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import { testRemarkEngine } from '#features/coach/feature-speech/test-engine.ts'
import { testCoach } from '#features/coach/speech/test-coach.ts'
import type { GuidedGame } from './plan.ts'
import { GuidedReviewSession, type ReviewProgress } from './session.ts'

const pointOf = (name: string): BoardPoint => ({ column: name.charCodeAt(0) - 97, row: name.charCodeAt(1) - 97 })

/** Black has left a stone in atari at move 5, and played away again at move 7. */
const moves: readonly RecordMove[] = 'ee ed cc de gg ff hh dd'
  .split(' ')
  .map((name, index) => ({ color: index % 2 ? 'white' : 'black', point: pointOf(name) }))

const line = (names: string, visits = 40) => ({ points: names.split(' ').map(pointOf), visits, scoreLeadBlack: 0 })

const judged = (moveNumber: number, winrateLoss: number, candidates: JudgedMove['candidates']): JudgedMove => ({
  ...moves[moveNumber - 1]!,
  moveNumber,
  before: { winrateBlack: 0.5 },
  after: { winrateBlack: 0.5 - winrateLoss },
  winrateLoss,
  grade: winrateLoss > 0.1 ? 'mistake' : 'good',
  candidates,
  punishment: [],
  rechecked: false,
})

const game: GuidedGame = {
  id: 'game',
  record: { size: 9, rules: 'japanese', komi: 6.5, firstStones: [], firstPlayer: 'black', moves },
  moves: [
    judged(1, 0.4, []),
    judged(3, 0.01, []),
    judged(5, 0.3, [line('ef fe'), { ...line('fe'), scoreLeadBlack: -12 }]),
    judged(6, 0.5, []),
    judged(7, 0.2, []),
  ],
  side: 'black',
  by: 'device',
}

function open(changes: Partial<GuidedGame> = {}, progress?: ReviewProgress) {
  const coach = testCoach('gameReview')
  let kept: ReviewProgress | undefined
  const complete = vi.fn()
  const session = new GuidedReviewSession(
    { ...game, ...changes },
    {
      speech: coach.speech,
      remarks: testRemarkEngine('gameReview').engine,
      keep: (progress) => {
        kept = progress
      },
      complete,
    },
    progress,
  )
  const leave = session.start()
  const now = () => `${session.phase} ${session.instruction} ${session.primary}`
  return { session, complete, leave, now, kept: () => kept, speech: coach.speech }
}

test('the player looks at mistakes on a board that has stones, finds the move, and hears what to remember', () => {
  const { session, now, complete } = open()
  expect([now(), session.stops.map(({ move }) => move.moveNumber)]).toEqual(['opening ready start', [5, 7]])
  session.advance()
  expect([now(), session.position.moves.length]).toEqual(['explaining observe tryMove', 4])
  session.advance()
  expect(now()).toBe('challenging challenge undefined')
  session.play(pointOf('ef'))
  expect([now(), session.solved]).toEqual(['judged correct takeaway', [0]])
  session.advance()
  expect(now()).toBe('takeaway takeaway next')
  session.advance()
  expect([now(), session.canShowSolution]).toEqual(['explaining explainOnly takeaway', false])
  session.advance()
  expect(now()).toBe('takeaway takeaway finish')
  session.advance()
  expect([now(), complete.mock.calls.length]).toEqual(['summary summary undefined', 1])
})

test.each([
  ['gg', 'miss'],
  ['fe', 'worse'],
  ['aa', 'uncovered'],
])('a try at %s is told as what it is: %s', (point, verdict) => {
  const { session, now } = open()
  session.goTo(0)
  session.advance()
  session.play(pointOf(point))
  expect(now()).toBe(`judged ${verdict} retry`)
  session.advance()
  session.play(pointOf(point))
  expect(now()).toBe('judged noTryLeft solution')
  session.advance()
  expect([session.phase, session.step, session.line.length, session.shown]).toEqual(['solution', 1, 3, [0]])
})

test('who taps the board at once has tried', () => {
  const { session, now } = open()
  session.play(pointOf('ef'))
  expect(now()).toBe('opening ready start')
  session.goTo(0)
  session.play(pointOf('ef'))
  expect([now(), session.solved]).toEqual(['judged correct takeaway', [0]])
  session.play(pointOf('aa'))
  session.goTo(1)
  session.play(pointOf('aa'))
  expect(now()).toBe('explaining explainOnly takeaway')
})

test('an occupied point is no answer, and who has seen the line has not found it', () => {
  const { session } = open()
  session.goTo(0)
  session.reveal()
  session.goTo(0)
  session.advance()
  session.play(pointOf('ee'))
  expect(session.phase).toBe('challenging')
  session.play(pointOf('ef'))
  expect([session.verdict, session.solved, session.shown]).toEqual(['correct', [], [0]])
})

test('who finds another good move than the best goes on with theirs', () => {
  const moves = game.moves.map((move) =>
    move.moveNumber === 5 ? { ...move, candidates: [line('aa'), { ...line('ef'), scoreLeadBlack: -0.5 }] } : move,
  )
  const { session } = open({ moves })
  session.goTo(0)
  session.play(pointOf('ef'))
  expect([session.verdict, session.stop!.best!.points[0]]).toEqual(['correct', pointOf('ef')])
  session.goTo(0)
  session.play(pointOf('aa'))
  expect(session.verdict).toBe('correct')
})

test('an answer lies on the board again when the player comes back to it', () => {
  const { session, now } = open()
  session.goTo(0)
  session.play(pointOf('aa'))
  session.pause()
  session.stepTo(0)
  session.advance()
  expect([now(), session.position.move?.point]).toEqual(['judged uncovered retry', pointOf('aa')])
  session.reveal()
  session.stepTo(2)
  session.pause()
  session.advance()
  expect([session.phase, session.step]).toEqual(['solution', 2])
})

test('a review that was left goes on where it was, in the same way', () => {
  const first = open()
  first.session.goTo(0)
  first.session.advance()
  first.session.pause()
  first.session.play(pointOf('aa'))
  expect([first.now(), first.session.position.moves.length]).toEqual(['paused paused resume', 5])
  first.session.advance()
  expect(first.session.phase).toBe('challenging')
  first.session.play(pointOf('ef'))
  first.leave()
  const second = open({}, first.kept())
  expect([second.now(), second.session.solved]).toEqual(['paused paused resume', [0]])
  second.session.advance()
  expect([second.session.phase, second.session.index]).toEqual(['explaining', 0])
  // Another analysis has found other mistakes.
  const other = open({ moves: game.moves.slice(3) }, first.kept())
  expect([other.now(), other.session.solved]).toEqual(['opening ready start', []])
})

test('whose moves it is about is asked where nobody knows and both have made mistakes', () => {
  const { session, now } = open({ side: undefined })
  expect(now()).toBe('idle chooseSide undefined')
  session.chooseSide('white')
  expect([now(), session.stops.length]).toEqual(['opening ready start', 1])
  const ofWhite = open({ side: undefined, moves: [judged(6, 0.5, [])] })
  expect([ofWhite.now(), ofWhite.session.side]).toEqual(['opening ready start', 'white'])
  expect(open({ side: 'white', moves: [] }).now()).toBe('idle empty undefined')
})
