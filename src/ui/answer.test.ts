import { expect, it } from 'vitest'
import { type Answer, together } from './answer.ts'

it('shows what belongs together once all of it is there, and asks for it again as one', async () => {
  const asked: string[] = []
  const answer = (name: string, state: Answer<string>['state'], comes = true): Answer<string> => ({
    data: state === 'ready' ? name : undefined,
    state,
    error: undefined,
    refresh: async () => Boolean(asked.push(name)) && comes,
  })
  const club = answer('club', 'ready')
  expect(together(club, answer('news', 'ready'))).toMatchObject({ state: 'ready', data: ['club', 'news'] })
  expect(together(club, answer('news', 'loading'))).toMatchObject({ state: 'loading', data: undefined })
  const all = together(club, answer('members', 'loading'), answer('news', 'failed', false))
  expect(all).toMatchObject({ state: 'failed', data: undefined })
  expect(await all.refresh()).toBe(false)
  expect(asked).toEqual(['club', 'members', 'news'])
})
