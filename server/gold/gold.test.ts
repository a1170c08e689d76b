import { afterEach, expect, test, vi } from 'vitest'
import { businessDay, dayOf } from '../business-day/business-day.ts'
import { problemsOf } from '../problems/body.ts'
import { ask, newPlayer } from '../testing/server.ts'
import { testServer } from '../testing/test-server.ts'
import { garments } from './goods.ts'
import { enter, lockWallet } from './ledger.ts'
import { earn } from './rewards.ts'
import { noteLearning } from './streak.ts'

const server = testServer()
afterEach(() => void vi.useRealTimers())

type Player = Awaited<ReturnType<typeof newPlayer>>

async function playerWith(coins: number): Promise<Player> {
  const player = await newPlayer(server.home)
  await lockWallet(server.home, player.id)
  if (coins > 0) await enter(server.home, player.id, { key: 'gift', delta: coins, type: 'REWARD', sourceRef: 'gift' })
  return player
}

const balanceOf = async (player: Player) => {
  const { data } = await ask(
    server.home,
    'mutation initializeCoachGoldWallet { initializeCoachGoldWallet { wallet { balance } } }',
    {},
    player,
  )
  return data.wallet.balance as number
}

const history = async (player: Player, before?: string) => {
  const { data } = await ask(
    server.home,
    `query coachGoldHistory($before: String) { coachGoldHistory(limit: 20, before: $before) {
      nextCursor entries { id delta entryType sourceRef reason createdAt } } }`,
    { before },
    player,
  )
  return data as { nextCursor: string | null; entries: { delta: number; sourceRef: string; reason: string | null }[] }
}

const settle = async (player: Player, after?: string) => {
  const { data } = await ask(
    server.home,
    `mutation settleMyGoldRewards($after: String) { settleMyGoldRewards(after: $after) {
      cursor rewards { eventKey activity granted } pendingMilestones { eventKey granted } } }`,
    { after },
    player,
  )
  return data
}

const claim = async (player: Player, presentationId: string, presented: boolean) => {
  const { data } = await ask(
    server.home,
    `mutation claimGoldMilestoneCelebration($eventKey: ID!, $device: ID!, $presented: Boolean!) {
      claimGoldMilestoneCelebration(eventKey: $eventKey, presentationId: $device, presented: $presented) }`,
    { eventKey: 'streak-milestone.3', device: presentationId, presented },
    player,
  )
  return data as boolean
}

async function quote(player: Player, offerId: string, offerRevision = 1) {
  const { data, code } = await ask(
    server.home,
    `mutation quoteCoachOutfit($offerId: ID!, $offerRevision: Int!) {
      quoteCoachOutfit(offerId: $offerId, offerRevision: $offerRevision, clientAssetRevision: 3) {
        quoteId price wallet { balance } } }`,
    { offerId, offerRevision },
    player,
  )
  return { ...data, code } as { quoteId: string; price: number; wallet: { balance: number }; code?: string }
}

async function buy(player: Player, quoteId: string, clientRequestId: string) {
  const { data } = await ask(
    server.home,
    `mutation purchaseCoachOutfit($quoteId: ID!, $clientRequestId: ID!) {
      purchaseCoachOutfit(quoteId: $quoteId, clientRequestId: $clientRequestId) { state failureCode } }`,
    { quoteId, clientRequestId },
    player,
  )
  return (data.failureCode ?? data.state) as string
}

const ownedBy = async (player: Player) => {
  const { data } = await ask(server.home, 'query coachOutfitInventory { coachOutfitInventory { itemIds } }', {}, player)
  return data.itemIds as string[]
}

test('the same deed is paid once, however many tell of it at the same time', async () => {
  const player = await playerWith(0)
  const paid = await Promise.all(Array.from({ length: 10 }, () => earn(server.home, player.id, 'lesson', 'one')))
  expect(paid.filter((coins) => coins > 0)).toEqual([8])
  expect(await balanceOf(player)).toBe(8)
})

test('a day brings so much and no more, and the ledger says why', async () => {
  const player = await playerWith(0)
  for (let lesson = 0; lesson < 9; lesson++) await earn(server.home, player.id, 'lesson', `${lesson}`)
  for (let problem = 0; problem < 40; problem++) await earn(server.home, player.id, 'problem', `${problem}`)
  await earn(server.home, player.id, 'coach-game', 'given up at once', false)
  expect(await balanceOf(player)).toBe(120)
  let page = await history(player)
  const all = [...page.entries]
  while (page.nextCursor) {
    page = await history(player, page.nextCursor)
    all.push(...page.entries)
  }
  expect(all.reduce((sum, { delta }) => sum + delta, 0)).toBe(120)
  expect(all.flatMap(({ reason }) => reason ?? [])).toEqual(['INELIGIBLE', 'DAILY_CAP', 'ACTIVITY_LIMIT'])
  const { data } = await ask(
    server.home,
    `query coachGoldLedger { coachGoldLedger(limit: 2, beforeWalletVersion: 4) { delta walletVersion } }`,
    {},
    player,
  )
  expect(data).toMatchObject([{ walletVersion: 3 }, { walletVersion: 2 }])
})

test('two devices settle the same rewards, and one of them shows the third day in a row', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const player = await playerWith(0)
  for (const day of [2, 1, 0]) {
    vi.setSystemTime(Date.now() - (day === 2 ? 2 * 86_400_000 : -86_400_000))
    await noteLearning(server.home, player.id, businessDay())
    await noteLearning(server.home, player.id, businessDay())
  }
  await earn(server.home, player.id, 'problem', '1')
  const settlements = await Promise.all([settle(player), settle(player)])
  expect(settlements[0]).toEqual(settlements[1])
  expect(settlements[0]).toMatchObject({
    rewards: [
      { eventKey: 'streak-milestone.3', granted: 20 },
      { activity: 'problem', granted: 2 },
    ],
    pendingMilestones: [{ eventKey: 'streak-milestone.3', granted: 20 }],
  })
  expect((await settle(player, settlements[0].cursor)).rewards).toEqual([])
  expect(await balanceOf(player)).toBe(22)

  expect([await claim(player, 'phone', false), await claim(player, 'tablet', false)]).toEqual([true, false])
  expect([await claim(player, 'phone', true), await claim(player, 'phone', true)]).toEqual([true, true])
  expect(await claim(player, 'tablet', false)).toBe(false)
  expect((await settle(player)).pendingMilestones).toEqual([])
})

test('a card covers a day that was missed, as soon as learning goes on', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const player = await playerWith(100)
  const order = (clientRequestId: string, expectedPrice: unknown) =>
    ask(
      server.home,
      `mutation purchaseStreakFreeze($id: ID!, $price: Long) {
        purchaseStreakFreeze(clientRequestId: $id, expectedPrice: $price) { balanceAfter } }`,
      { id: clientRequestId, price: expectedPrice },
      player,
    )
  const summary = async () => {
    const { data } = await ask(
      server.home,
      'query learningSummary { learningSummary { streakDays streakFreeze { held state protectedDays } } }',
      {},
      player,
    )
    return data
  }
  const now = Date.now()
  vi.setSystemTime(now - 2 * 86_400_000)
  await noteLearning(server.home, player.id, businessDay())
  expect((await order('never sent', null)).code).toBe('STREAK_FREEZE_PURCHASE_NOT_FOUND')
  expect((await order('cheap', 10)).code).toBe('STREAK_FREEZE_PRICE_CHANGED')
  expect((await order('nonsense', { gold: 80 })).code).toBe('INVALID_REQUEST')
  expect((await order('one', 80)).data).toEqual({ balanceAfter: 20 })
  expect((await order('one', null)).data).toEqual({ balanceAfter: 20 })
  expect((await order('two', 80)).code).toBe('INSUFFICIENT_GOLD')

  vi.setSystemTime(now)
  expect(await summary()).toMatchObject({ streakDays: 1, streakFreeze: { held: 1, state: 'AT_RISK' } })
  await noteLearning(server.home, player.id, businessDay())
  expect(await summary()).toMatchObject({
    streakDays: 2,
    streakFreeze: { held: 0, state: 'DONE', protectedDays: [expect.any(String)] },
  })

  // Something was learnt on that day after all, without a network.
  const missed = businessDay(new Date(now - 86_400_000))
  await Promise.all([1, 2].map(() => noteLearning(server.home, player.id, missed)))
  expect(await summary()).toMatchObject({ streakDays: 3, streakFreeze: { held: 1, protectedDays: [] } })
})

test.each([
  ['lands on the day after the next has missed none', 'Pacific/Auckland', '2027-03-04T19:00Z', [2, 3, 4], 1],
  ['learns there in the evening only has missed none either', 'Pacific/Auckland', '2027-03-05T08:00Z', [2, 3, 4], 1],
  ['stays where they are has missed a day', 'America/Los_Angeles', '2027-03-05T16:00Z', [2, 3, 4], 0],
  ['lands a day later has missed one', 'Pacific/Auckland', '2027-03-05T19:00Z', [0, 1, 2], 1],
])('who has learnt in Los Angeles and %s', async (_, timeZone, next, streaks, cards) => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2027-03-10T00:00Z') })
  const player = await playerWith(0)
  await server.home.database.query('update gold_wallets set protection_cards = 1 where player_id = $1', [player.id])
  const learn = (zone: string) => noteLearning(server.home, player.id, dayOf({ timeZone: zone }))
  const streak = async () => {
    const summary = 'query learningSummary { learningSummary { streakDays streakFreeze { held } } }'
    const { data } = await ask(server.home, summary, {}, { ...player, headers: { 'X-Client-Time-Zone': timeZone } })
    return data
  }
  for (const evening of ['2027-03-03T05:00Z', '2027-03-03T10:00Z', '2027-03-04T05:00Z']) {
    vi.setSystemTime(new Date(evening))
    await learn('America/Los_Angeles')
  }
  vi.setSystemTime(new Date(next))
  const seen = [(await streak()).streakDays]
  await learn(timeZone)
  seen.push((await streak()).streakDays)
  vi.setSystemTime(Date.now() + 86_400_000)
  await learn(timeZone)
  const { streakDays, streakFreeze } = await streak()
  expect([[...seen, streakDays], streakFreeze.held]).toEqual([streaks, cards])
})

test('fifty purchases at once, with gold for one, bring one coat for its price', async () => {
  const player = await playerWith(170)
  const items = garments.filter(({ price }) => price >= 100).slice(0, 10)
  const quotes = await Promise.all(items.map(({ id }) => quote(player, id)))
  const outcomes = await Promise.all(
    Array.from({ length: 50 }, (_, turn) => buy(player, quotes[turn % quotes.length]!.quoteId, `request ${turn}`)),
  )
  const owned = await ownedBy(player)
  expect(owned).toHaveLength(1)
  const { price } = items.find(({ id }) => id === owned[0])!
  expect(await balanceOf(player)).toBe(170 - price)
  // The others of the same quote find the coat bought.
  expect(outcomes.filter((outcome) => outcome === 'SUCCEEDED')).toHaveLength(5)
  expect(outcomes.filter((outcome) => outcome === 'INSUFFICIENT_GOLD')).toHaveLength(45)
})

test('a purchase whose answer was lost is the same one when it is sent again, also long after', async () => {
  const player = await playerWith(200)
  const stranger = await playerWith(200)
  const { quoteId, price, wallet } = await quote(player, 'outfit.ivory-scarf')
  expect([price, wallet.balance]).toEqual([90, 200])
  expect(await buy(stranger, quoteId, 'request')).toBe('QUOTE_EXPIRED')
  expect(await buy(player, quoteId, 'request')).toBe('SUCCEEDED')
  await server.home.database.query('delete from gold_quotes')
  expect(await buy(player, quoteId, 'request')).toBe('SUCCEEDED')
  expect([await balanceOf(player), await balanceOf(stranger)]).toEqual([110, 200])
  expect(await buy(player, quoteId, 'another')).toBe('QUOTE_EXPIRED')
  expect((await quote(player, 'outfit.ivory-scarf', 0)).code).toBe('OFFER_CHANGED')
})

test('a coach wears what the player has, and nothing that another device does not know of', async () => {
  const player = await playerWith(200)
  const save = async (expectedVersion: number, ...itemIds: string[]) => {
    const items = itemIds.map((itemId) => {
      const { slot } = garments.find(({ id }) => id === itemId)!
      return { slot, itemId, variantId: 'mia' }
    })
    const { data, code } = await ask(
      server.home,
      `mutation saveCoachOutfitLoadout($version: Long!, $request: ID!, $items: [CoachGoldEquippedItemInput!]!) {
        saveCoachOutfitLoadout(coachId: "mia", expectedVersion: $version, clientRequestId: $request, items: $items,
          clientAssetRevision: 3, restoreSeparates: false) { version items { itemId } } }`,
      { version: expectedVersion, request: `${Math.random()}`, items },
      player,
    )
    return code ?? data.version
  }
  const { quoteId } = await quote(player, 'mia_top_low_neck')
  expect(await save(0, 'mia_top_low_neck')).toBe('OUTFIT_INVALID')
  await buy(player, quoteId, 'request')
  expect(await save(0, 'mia_top_low_neck', 'mia_bot_trousers_sand')).toBe(1)
  expect(await save(0, 'mia_top_low_neck')).toBe('OUTFIT_VERSION_CONFLICT')
  expect(await save(1, 'mia_top_low_neck', 'mia_top_cardigan_ivory')).toBe('OUTFIT_INVALID')
  expect(await save(1, 'spark_top_breton')).toBe('OUTFIT_INVALID')
  expect(await save(1, 'mia_bot_trousers_sand')).toBe(2)
})

test('the answer to a problem is bought once, for the price that was told', async () => {
  const player = await playerWith(12)
  const redeem = async (price?: number) => {
    const { data } = await ask(
      server.home,
      `mutation redeemProblemStandardAnswer($id: ID!, $price: Int) {
        redeemProblemStandardAnswer(problemId: $id, problemRevision: 1, variantKey: "0", expectedPrice: $price) {
          unlocked price balance } }`,
      { id: problemsOf('30k').keys().next().value, price },
      player,
    )
    return data
  }
  expect(await redeem()).toEqual({ unlocked: false, price: 10, balance: 12 })
  expect(await redeem(9)).toEqual({ unlocked: false, price: 10, balance: 12 })
  expect(await redeem(10)).toEqual({ unlocked: true, price: 10, balance: 2 })
  expect(await redeem(10)).toEqual({ unlocked: true, price: 10, balance: 2 })
})
