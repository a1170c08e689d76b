import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { testRoom } from '../controller/test-room.ts'
import { testSession } from '../session/test-session.ts'
import { RoomCues } from './room-cues.ts'

const now = Date.parse('2026-03-10T12:00:00Z')
beforeEach(() => void vi.useFakeTimers({ now }))
afterEach(() => void vi.useRealTimers())

it('counts the start down and tells once that the game begins, also whoever comes from elsewhere', async () => {
  const enter = (phase: string, startsIn: number) => {
    const serverTime = new Date().toISOString()
    const startsAt = new Date(Date.now() + startsIn).toISOString()
    const status = phase === 'STARTED' ? 'PLAYING' : 'WAITING'
    return testSession({ status, start: { phase, revision: 1, serverTime, startsAt } })
  }
  const hear = (session = enter('COUNTDOWN', 3000)) => {
    const { room } = testRoom(session)
    const heard: string[] = []
    const haptics = { play: (haptic: string) => void heard.push(haptic) }
    const sounds = { play: async (sound: string) => void heard.push(sound) }
    new RoomCues(room, sounds, haptics, { state: 'resumed' }).start()
    room.link.take(session)
    return { room, heard }
  }
  const { room, heard } = hear()
  await vi.advanceTimersByTimeAsync(3000)
  room.link.take(enter('STARTED', 0))
  await vi.advanceTimersByTimeAsync(10_000)
  const begins = ['medium', 'gameStart']
  expect(heard).toEqual(['countdownBeep', 'countdownBeep', 'countdownBeep', ...begins])

  const [fresh, old] = [hear(enter('STARTED', -1000)), hear(enter('STARTED', -60_000))]
  await vi.advanceTimersByTimeAsync(10_000)
  expect([fresh.heard, old.heard]).toEqual([begins, []])
})
