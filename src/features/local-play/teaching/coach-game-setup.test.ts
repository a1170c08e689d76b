import { expect, test } from 'vitest'
import { defaultOfflineAiGrades } from '#core/engine/weights/grades.ts'
import type { JsonMap } from '#core/json.ts'
import { ApiRequestError } from '#core/net/failure.ts'
import { memoryFiles } from '#core/platform/files.ts'
import { type CoachGameStart, type CoachGameWish, guestCoachGameService } from './coach-game-service.ts'
import { CoachGameSetup } from './coach-game-setup.ts'
import { TeachingJournal } from './teaching-journal.ts'
import { testRecord } from './test-game.ts'

const scope = 'user:mei'

function refusal(code: string) {
  const request = { path: '', headers: {}, body: { operationName: '', query: '', variables: {} } }
  return new ApiRequestError('badResponse', code, request, { status: 200, headers: {}, body: { code } })
}

function open() {
  const files = memoryFiles()
  const journal = new TeachingJournal(files)
  const wishes: CoachGameWish[] = []
  const ended: JsonMap[] = []
  const backend = { fails: undefined as Error | undefined, answer: {} as Partial<CoachGameStart> }
  const setup = new CoachGameSetup(scope, {
    journal,
    weights: { loadOfflineAiGradeTable: async () => defaultOfflineAiGrades },
    service: {
      ...guestCoachGameService,
      async startCoachGame(wish) {
        wishes.push(wish)
        if (backend.fails) throw backend.fails
        return { ...(await guestCoachGameService.startCoachGame(wish)), sessionKey: 'coach:1', ...backend.answer }
      },
      endCoachGame: async (report) => void ended.push(report),
    },
  })
  const ids = () => new Set(wishes.map(({ clientSessionId }) => clientSessionId)).size
  return { setup, journal, files, wishes, ended, backend, ids }
}

test('a game begins as it was chosen, and lies on the device', async () => {
  const { setup, journal } = open()
  setup.choose({ level: 'advanced', color: 'white', reminders: false, playsWithoutEngine: true })
  const [id] = await Promise.all([setup.begin('atlas'), setup.begin('atlas')])
  expect(await journal.findTeachingRecord(scope, id!)).toMatchObject({
    coach: 'atlas',
    playerColor: 'white',
    reminders: false,
    playsWithoutEngine: true,
    grade: defaultOfflineAiGrades.advanced,
    settings: { size: 9, komi: 7.5, rules: 'chinese' },
    sessionKey: 'coach:1',
  })
  expect((await journal.listTeachingRecords(scope)).records).toHaveLength(1)
})

test('where the device has no room for the game, that is the reason', async () => {
  const { setup, files } = open()
  files.write = () => Promise.reject(new Error('There is no room for the file'))
  expect(await setup.begin('atlas')).toBeUndefined()
  expect(setup.refusal).toBe('couldNotWriteTheFileCheck')
})

test('a start that was lost is asked for again by the same name, until something else is wanted', async () => {
  const { setup, backend, ids } = open()
  backend.fails = new Error('No route')
  await setup.begin('atlas')
  await setup.begin('atlas')
  expect([ids(), setup.refusal]).toEqual([1, 'theTeachingGameCouldNotStart'])
  await setup.begin('spark')
  expect(ids()).toBe(2)
  backend.fails = undefined
  await setup.begin('spark')
  expect([ids(), setup.refusal]).toEqual([2, undefined])
  await setup.begin('spark')
  expect(ids()).toBe(3)
})

test('who has had all games of the day is told so, and gets another name tomorrow', async () => {
  const { setup, backend, ids } = open()
  backend.fails = refusal('RESOURCE_QUOTA_EXHAUSTED')
  await setup.begin('atlas')
  expect([setup.isOutOfGames, setup.refusal]).toEqual([true, 'youveUsedTodaysTeachingGamesYou'])
  await setup.begin('atlas')
  expect(ids()).toBe(2)
})

test.each<Partial<CoachGameStart>>([
  { execution: 'SERVER' },
  { humanColor: undefined },
  { engineProfileKey: 'local.entry.v2' },
  { sessionKey: '' },
])('a game that this device cannot play is given back: %o', async (answer) => {
  const { setup, backend, ended, journal } = open()
  backend.answer = answer
  expect([await setup.begin('atlas'), setup.refusal]).toEqual([undefined, 'thisVersionCannotPlayThisTeaching'])
  const reports = answer.sessionKey === '' ? [] : [{ input: expect.objectContaining({ resultCode: 'ABORTED' }) }]
  expect(ended).toEqual(reports)
  expect((await journal.listTeachingRecords(scope)).records).toEqual([])
})

test('ends that the server has not heard of are told when the games are listed', async () => {
  const { setup, journal, ended } = open()
  const endVariables = { input: { resultCode: 'WIN' } }
  const record = testRecord({ scope, endVariables })
  await journal.commitTeachingRecord(record)
  await setup.list()
  await expect.poll(async () => (await journal.findTeachingRecord(scope, record.id))?.endDelivered).toBe(true)
  await setup.list()
  expect([ended, setup.records.length, setup.isIncomplete]).toEqual([[endVariables], 1, false])
})
