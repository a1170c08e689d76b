import { expect, test, vi } from 'vitest'
import { MovePlacement, type MovePlacementMode } from '#ui/board/move-placement.ts'
import { PlacingChoice } from './placing-choice.ts'

function open(onlineMovePlacementMode: string) {
  const placement = new MovePlacement(() => {}, { play() {} }, 'confirm')
  const device = {
    movePlacementMode: 'doubleTap' as MovePlacementMode,
    async setMovePlacementMode(mode: MovePlacementMode) {
      device.movePlacementMode = mode
    },
  }
  const settings = {
    version: 1,
    rulePreference: '',
    autoAdvanceInProblems: true,
    problemMovePlacementMode: 'DIRECT' as const,
    onlineMovePlacementMode,
  }
  const account = { fetch: vi.fn(async () => settings), update: vi.fn(async () => settings) }
  return { placement, device, account, choice: new PlacingChoice(placement, device, account) }
}

const settled = () => new Promise((done) => setTimeout(done))

test('stones are placed as on this device, then as on the others', async () => {
  const { placement, device, choice } = open('SWIPE')
  choice.start()
  expect(placement.mode).toBe('doubleTap')
  await settled()
  expect([placement.mode, device.movePlacementMode]).toEqual(['swipe', 'swipe'])
})

test('what is chosen meanwhile holds, and the account is told', async () => {
  const { placement, device, account, choice } = open('SWIPE')
  choice.start()
  choice.choose('confirm')
  await settled()
  expect([placement.mode, device.movePlacementMode]).toEqual(['confirm', 'confirm'])
  expect(account.update).toHaveBeenCalledExactlyOnceWith({ onlineMovePlacementMode: 'CONFIRM' })
})

test('a game that was left changes nothing any more', async () => {
  const { placement, device, choice } = open('SWIPE')
  choice.start()()
  await settled()
  expect([placement.mode, device.movePlacementMode]).toEqual(['doubleTap', 'doubleTap'])
})
