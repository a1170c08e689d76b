import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { Events } from '#core/events.ts'
import { sayIn } from '#core/l10n/say.ts'
import { Narrator } from '#core/narrator.ts'
import { TestLifecycle } from '#features/coach/speech/test-coach.ts'
import { lessonIn } from '#server/lessons/content.ts'
import { isBattle } from '../content/lesson.ts'
import { readLessonContent } from '../content/lesson-reader.ts'
import { Battle } from './battle.ts'
import type { RpgBranch, RpgStage } from './stage.ts'
import { readBattle } from './stage-reader.ts'

/** Three black stones in a ring; (4, 3) frees them, (3, 4) loses them. */
const lesson = readLessonContent({ ...lessonIn('bronze-12', 'en')! })
const stage = readBattle(lesson, lesson.segments.find(isBattle)!, 'en')

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function begun(change: Partial<RpgStage> = {}) {
  const heard: string[] = []
  const won: string[] = []
  const clips: unknown[] = []
  const lifecycle = new TestLifecycle()
  const player = {
    isPlaying: true,
    duration: undefined,
    positions: new Events<number>(),
    completions: new Events<void>(),
    play: async (clip: unknown) => void clips.push(clip),
    pause: () => {},
    resume: async () => {},
    stop: () => {},
    setVolume: () => {},
    dispose: () => {},
  }
  let found = Promise.resolve()
  const battle = new Battle(
    { ...stage, ...change },
    {
      sounds: { play: (effect) => heard.push(effect), prewarm: () => {} },
      narrator: new Narrator(() => player, { findClip: (clip) => found.then(() => clip) }),
      lifecycle,
      won: (quality) => won.push(quality),
    },
  )
  const end = battle.start()
  const holdClips = () => {
    let release = () => {}
    found = new Promise((done) => {
      release = done
    })
    return () => release()
  }
  return { battle, heard, won, clips, player, lifecycle, end, holdClips }
}

const say = ({ line }: Battle) => sayIn({} as never, 'en', line)

it('begins by itself, and is won by the move that decides', () => {
  const { battle, heard, won } = begun()
  expect(battle.phase).toBe('setup')
  vi.advanceTimersByTime(900)
  expect(battle.phase).toBe('challenge')
  battle.tap(4, 3)
  expect(battle).toMatchObject({ phase: 'branchPlaying', frameIndex: 0, autoplay: true, expression: 'impressed' })
  vi.advanceTimersByTime(2 * 4200)
  expect(battle).toMatchObject({ phase: 'branchPlaying', frameIndex: 2 })
  // The last move is looked at before the end is told.
  vi.advanceTimersByTime(4200)
  expect(battle).toMatchObject({ phase: 'resolved', autoplay: false })
  expect(heard).toEqual(['streakPop', 'stonePlace', 'captureMulti', 'victoryFanfare'])
  expect(won).toEqual(['independent'])
})

it('shows what a wrong move leads to, and lets the player try again', () => {
  const { battle, won, heard } = begun()
  battle.tap(3, 4)
  // The first tap only ends the opening.
  expect(battle.phase).toBe('challenge')
  battle.tap(3, 4)
  vi.advanceTimersByTime(9000)
  expect(battle.frame?.banner?.kind).toBe('fail')
  expect(heard).toContain('wrong')
  expect(battle.phase).toBe('branchPlaying')
  battle.restart()
  expect(battle).toMatchObject({ phase: 'challenge', branch: undefined, seen: new Set(['setup', 'branch-2']) })
  expect(battle.position.at.stones).toHaveLength(stage.initialStones.length)
  battle.tap(4, 3)
  vi.advanceTimersByTime(20_000)
  expect(won).toEqual(['independent'])
})

it('says whether a move was right where its line does not, and nothing of a line that was only watched', () => {
  const branches = stage.branches.map((branch) => ({
    ...branch,
    frames: branch.frames.map((frame) => ({ ...frame, banner: undefined })),
  }))
  const { battle } = begun({ branches })
  battle.begin()
  const atEndOf = (play: () => void) => {
    play()
    const before = battle.verdict
    vi.advanceTimersByTime((battle.branch!.frames.length - 1) * 4200)
    return [before, battle.verdict]
  }
  expect(atEndOf(() => battle.tap(3, 4))).toEqual([undefined, 'fail'])
  battle.restart()
  expect(atEndOf(() => battle.tap(4, 3))).toEqual([undefined, 'victory'])
  battle.restart()
  expect(atEndOf(battle.reveal)).toEqual([undefined, undefined])
})

it.each([
  ['a hint', (battle: Battle) => battle.showHint(), 'assisted'],
  ['the answer', (battle: Battle) => battle.reveal(), 'revealed'],
])('remembers that somebody has seen %s, and tells of a victory once', (_, help, quality) => {
  const { battle, won } = begun()
  battle.begin()
  help(battle)
  if (battle.phase === 'challenge') battle.tap(4, 3)
  vi.advanceTimersByTime(20_000)
  battle.restart()
  battle.tap(4, 3)
  vi.advanceTimersByTime(20_000)
  expect(battle.phase).toBe('resolved')
  expect(won).toEqual([quality])
})

it('tries any other move, one at a time', () => {
  const { battle, heard } = begun()
  battle.begin()
  battle.tap(0, 8)
  battle.tap(8, 8)
  expect(battle.tried).toEqual({ column: 8, row: 8 })
  expect(battle.position.at.stones).toHaveLength(stage.initialStones.length + 1)
  battle.tap(3, 3)
  expect(say(battle)).toContain('cannot go there')
  expect(heard.at(-1)).toBe('wrong')
  expect(battle.tried).toEqual({ column: 8, row: 8 })
  // A liberty of the two stones that the fight is about.
  battle.tap(5, 4)
  expect(say(battle)).toMatch(/^Hearts taken: 1\. But \[\[danger:/)
})

it('steps through the lines by hand, into those beyond and back', () => {
  const [main] = stage.branches as [RpgBranch]
  const beyond: RpgBranch = { ...main, id: 'beyond', parentId: main.id, forkMoveIndex: 1, kind: 'sub' }
  const frames = [{ marks: [], narration: '', move: { column: 8, row: 8, color: 'white' as const } }]
  const { battle, won } = begun({ branches: [...stage.branches, { ...beyond, frames }] })
  battle.begin()
  battle.playBranch(main.id, false)
  battle.stepForward()
  battle.stepForward()
  // There is more to see: nothing is won yet.
  expect(battle.phase).toBe('branchPlaying')
  battle.stepForward()
  expect(battle).toMatchObject({ branch: { id: 'beyond' }, frameIndex: 0, phase: 'resolved' })
  expect(battle.position.at.moves).toHaveLength(2)
  expect(won).toHaveLength(1)
  battle.stepBack()
  expect(battle).toMatchObject({ branch: { id: main.id }, frameIndex: 2, phase: 'branchPlaying' })
  battle.stepBack()
  battle.stepBack()
  battle.stepBack()
  expect(battle.phase).toBe('challenge')
})

it('is silent at once when the sound is turned off, even while a recording is on its way', async () => {
  const { battle, clips, heard, holdClips } = begun({ openingClip: 'https://kaloran.example/ring.mp3' })
  await vi.advanceTimersByTimeAsync(0)
  expect(clips).toEqual(['https://kaloran.example/ring.mp3'])
  // The question has the same recording: it goes on.
  battle.begin()
  await vi.advanceTimersByTimeAsync(0)
  expect(clips).toHaveLength(1)
  battle.toggleMuted()
  const release = holdClips()
  battle.toggleMuted()
  battle.toggleMuted()
  release()
  await vi.advanceTimersByTimeAsync(100)
  expect(clips).toHaveLength(1)
  battle.tap(4, 3)
  expect(heard).toEqual([])
  battle.toggleMuted()
  battle.restart()
  await vi.advanceTimersByTimeAsync(0)
  expect(clips).toHaveLength(2)
})

it('goes on to the next move when the coach has spoken of this one', async () => {
  const [line] = stage.branches
  const frames = line!.frames.map((frame, move) => ({ ...frame, clip: `https://kaloran.example/${move}.mp3` }))
  const { battle, clips, player } = begun({ branches: [{ ...line!, frames }] })
  battle.begin()
  battle.tap(4, 3)
  await vi.advanceTimersByTimeAsync(0)
  player.positions.emit(40)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(battle.frameIndex).toBe(0)
  player.completions.emit()
  await vi.advanceTimersByTimeAsync(500)
  expect([battle.frameIndex, clips.length]).toEqual([1, 2])
})

it('waits for whoever looks away, and takes up again what was being said', async () => {
  const [line] = stage.branches
  const frames = line!.frames.map((frame, move) => ({ ...frame, clip: `https://kaloran.example/${move}.mp3` }))
  const { battle, heard, player, lifecycle } = begun({ branches: [{ ...line!, frames }] })
  const lookAway = async (minutes = 1) => {
    lifecycle.become('paused')
    await vi.advanceTimersByTimeAsync(minutes * 60_000)
    lifecycle.become('resumed')
  }
  await lookAway()
  expect(battle.phase).toBe('setup')
  await vi.advanceTimersByTimeAsync(900)
  expect(battle.phase).toBe('challenge')
  battle.tap(4, 3)
  await vi.advanceTimersByTimeAsync(0)
  player.positions.emit(40)
  const resume = vi.spyOn(player, 'resume')
  await lookAway()
  expect([battle.frameIndex, heard, resume.mock.calls.length]).toEqual([0, ['streakPop'], 1])
  player.completions.emit()
  await vi.advanceTimersByTimeAsync(4200)
  expect(battle.frameIndex).toBe(1)
  // Who has stopped it finds it so.
  battle.playPause()
  await lookAway()
  await vi.advanceTimersByTimeAsync(20_000)
  expect(battle).toMatchObject({ frameIndex: 1, autoplay: false })
})

it('does nothing more once it was left', () => {
  const { battle, end } = begun()
  end()
  vi.advanceTimersByTime(5000)
  expect(battle.phase).toBe('setup')
})
