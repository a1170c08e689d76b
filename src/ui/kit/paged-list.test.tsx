// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { en } from '#core/l10n/messages/en.ts'
import type { ListPart } from '#core/net/list-part.ts'
import { LanguageScope } from '#ui/texts.ts'
import { type PagedListState, usePagedList } from './paged-list.ts'
import { PagedList } from './paged-list-view.tsx'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

interface Call {
  readonly filter: string
  readonly cursor: string | undefined
  answer(items: string[], next?: string): Promise<void>
  fail(): Promise<void>
}

/** Tells the list whether its end is near. */
let tellOfEnd: (changes: { isIntersecting: boolean }[]) => void
vi.stubGlobal(
  'IntersectionObserver',
  class {
    constructor(tell: typeof tellOfEnd) {
      tellOfEnd = tell
    }
    observe() {}
    disconnect() {}
  },
)

let list: PagedListState<string>
let calls: Call[]
let root: Root
let show: (filter: string) => Promise<void>

const keyOf = (item: string) => item

function List({ filter }: { filter: string }) {
  list = usePagedList<string>({
    key: ['problems', filter],
    load: (cursor) =>
      new Promise<ListPart<string>>((resolve, reject) => {
        calls.push({
          filter,
          cursor,
          answer: (items, next) => settle(() => resolve({ items, next })),
          fail: () => settle(() => reject(new Error('No answer'))),
        })
      }),
    keyOf,
  })
  return <PagedList list={list} keyOf={keyOf} row={keyOf} empty={null} />
}

/** Makes a change and lets everything run that follows from it, however slow the machine. */
const settle = (change: () => void) =>
  act(async () => {
    change()
    for (let turn = 0; turn < 12; turn++) await new Promise((done) => setTimeout(done))
  })

beforeEach(() => {
  calls = []
  const client = new QueryClient({ defaultOptions: { queries: { retry: false } } })
  root = createRoot(document.createElement('div'))
  show = (filter) =>
    settle(() =>
      root.render(
        <QueryClientProvider client={client}>
          <LanguageScope value={{ locale: 'en', texts: en }}>
            <List filter={filter} />
          </LanguageScope>
        </QueryClientProvider>,
      ),
    )
})
afterEach(() => act(() => root.unmount()))

test('parts follow one another, an item that moved between them shows once, and the end is known', async () => {
  await show('all')
  expect(list.state).toBe('loading')
  await calls[0]!.answer(['a', 'b'], 'after b')
  expect([list.items, list.hasMore]).toEqual([['a', 'b'], true])
  await settle(() => {
    list.loadMore()
    list.loadMore()
  })
  expect(calls.length).toBe(2)
  expect(calls[1]!.cursor).toBe('after b')
  await calls[1]!.answer(['b', 'c'])
  expect([list.items, list.hasMore]).toEqual([['a', 'b', 'c'], false])
})

test('a part that fails leaves the list standing and can be asked for again', async () => {
  await show('all')
  await calls[0]!.answer(['a'], 'after a')
  await settle(list.loadMore)
  await calls[1]!.fail()
  expect([list.items, list.more]).toEqual([['a'], 'failed'])
  await settle(list.loadMore)
  await calls[2]!.answer(['b'])
  expect(list.items).toEqual(['a', 'b'])
})

test('a refresh while a part loads begins at the top and drops that part', async () => {
  await show('all')
  await calls[0]!.answer(['a'], 'after a')
  await settle(list.loadMore)
  await settle(() => void list.refresh())
  expect(calls[2]!.cursor).toBe(undefined)
  await calls[1]!.answer(['late'])
  await calls[2]!.answer(['new'], 'after new')
  expect([list.items, list.hasMore]).toEqual([['new'], true])
})

test('an answer to the filter before does not land under the new one', async () => {
  await show('old')
  await show('new')
  await calls[1]!.answer(['new'])
  await calls[0]!.answer(['old'])
  expect(list.items).toEqual(['new'])
})

test('a list goes on where the end has left and come near again at once', async () => {
  await show('all')
  await calls[0]!.answer(['a'], 'after a')
  await settle(() => tellOfEnd([{ isIntersecting: false }, { isIntersecting: true }]))
  await calls[1]!.answer(['b'])
  expect(list.items).toEqual(['a', 'b'])
})

test('a list goes on where its end came near while what stands was asked for again', async () => {
  await show('all')
  await calls[0]!.answer(['a'], 'after a')
  await settle(() => void list.refresh())
  await settle(() => tellOfEnd([{ isIntersecting: true }]))
  await calls[1]!.answer(['a'], 'after a')
  await calls[2]!.answer(['b'])
  expect(list.items).toEqual(['a', 'b'])
})
