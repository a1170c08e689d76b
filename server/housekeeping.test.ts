import { expect, test, vi } from 'vitest'
import { cleanUp } from './housekeeping.ts'
import { testServer } from './testing/test-server.ts'

const server = testServer()

test('all that has had its time goes, however much it is, and one broken table keeps no other', async () => {
  const { database } = server.home
  const fault = vi.spyOn(console, 'error').mockImplementation(() => {})
  await database.query('alter table sessions rename to broken')
  await database.query(
    `insert into limits (who, used, resets_at)
     select n::text, 1, case when n > 3 then now() - interval '1 hour' else now() + interval '1 hour' end
     from generate_series(1, 20003) as n`,
  )
  await cleanUp(server.home)
  await database.query('alter table broken rename to sessions')
  expect(await database.query('select who from limits order by who')).toEqual([
    { who: '1' },
    { who: '2' },
    { who: '3' },
  ])
  expect(fault).toHaveBeenCalledOnce()
  fault.mockRestore()
})
