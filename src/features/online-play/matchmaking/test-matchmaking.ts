import { vi } from 'vitest'
import type { Lifecycle } from '#core/platform/lifecycle.ts'
import { testSession } from '#features/online-room/session/test-session.ts'
import type { MatchEvent, MatchmakingService, MatchTicket } from './match-service.ts'

export const testTicket = (changes: Partial<MatchTicket> = {}): MatchTicket => ({
  ticketId: 'ticket',
  status: 'queued',
  boardSize: 19,
  rules: 'chinese',
  goRank: '8k',
  searchRadius: 1,
  queuedAt: '2026-03-10T12:00:00Z',
  expiresAt: new Date('2100-01-01T00:00:00Z'),
  roomId: undefined,
  ...changes,
})

/** The app is in sight all the time. */
export const awake: Lifecycle = { state: 'resumed', listen: () => () => {} }

/** Matchmaking whose server is the test. */
export function testMatchmaking() {
  let listener: { next(event: MatchEvent): void; error(error: unknown): void } | undefined
  const server = {
    capabilities: vi.fn(async () => ({ startExperience: true, presetChat: false, share: false })),
    activeGameSession: vi.fn(async (): Promise<ReturnType<typeof testSession> | undefined> => undefined),
    activeCrossRegionRoom: vi.fn(async (): Promise<string | undefined> => undefined),
    fetchMyMatchTicket: vi.fn(async (): Promise<MatchTicket | undefined> => testTicket()),
    enqueueRankedMatch: vi.fn(async () => testTicket()),
    startQuickGame: vi.fn(async () => testSession()),
    createFriendRoom: vi.fn(async () => testSession({ status: 'WAITING' })),
    isElsewhere: vi.fn((_: string) => false),
    cancelMatch: vi.fn(async () => true),
    subscribeMatchEvents: vi.fn((heard: typeof listener) => {
      listener = heard
      return () => {
        listener = undefined
      }
    }),
  }
  return {
    server,
    matchmaking: server as unknown as MatchmakingService,
    tell: (event: Partial<MatchEvent>) =>
      listener?.next({ ticketId: 'ticket', outcome: 'matched', roomId: undefined, ...event }),
    breakLine: () => listener?.error(new Error('The line is lost')),
  }
}
