import { Window } from 'happy-dom'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Pages, type Resolve } from './pages.ts'

const tabs = ['/home', '/play', '/learn']

let pages: Pages
let forbidden: string[]
let stop: () => void

const resolve: Resolve = (address) => (forbidden.includes(address) ? '/login' : address)

/** Opens the app, or reloads it, on what the browser shows. */
function open() {
  pages = new Pages(tabs, resolve)
  stop = pages.start()
}

function visit(address: string) {
  const window = new Window({ url: `https://app.example${address}` })
  vi.stubGlobal('window', window)
  vi.stubGlobal('history', window.history)
  open()
}

/** The browser moves through its history in its own time, step by step however slow the machine. */
async function settle() {
  for (let turn = 0; turn < 12; turn++) await new Promise((done) => setTimeout(done))
}

const shown = () => [window.location.pathname, ...pages.stack.map(({ path }) => path)]

beforeEach(() => {
  forbidden = []
})
afterEach(() => {
  stop()
  vi.unstubAllGlobals()
})

test('pages lie on their tab, and back uncovers them one by one', async () => {
  visit('/home')
  pages.go('/learn')
  pages.push('/quiz')
  pages.push('/quiz/history')
  expect(shown()).toEqual(['/quiz/history', '/home', '/learn', '/quiz', '/quiz/history'])
  const [, , quiz] = pages.stack
  pages.back()
  await settle()
  expect(pages.top).toBe(quiz)
  window.history.go(-2)
  await settle()
  expect(shown()).toEqual(['/home', '/home'])
})

test.each([
  ['a tab that a link opened', '/learn', ['/quiz']],
  ['another page that a link opened', '/rating', ['/rating/leaderboard']],
  ['the first tab', '/home', ['/quiz', '/quiz/history']],
])('back from a later tab leads to the first one, also after %s', async (_, link, above) => {
  visit(link)
  for (const path of above) pages.push(path)
  pages.go('/play')
  await settle()
  expect(shown()).toEqual(['/play', '/home', '/play'])
  pages.back()
  await settle()
  expect(shown()).toEqual(['/home', '/home'])
})

test('what is asked for while the browser still goes back happens after it', async () => {
  visit('/home')
  for (const path of ['/quiz', '/quiz/history', '/rating']) pages.push(path)
  pages.back()
  pages.go('/learn')
  pages.push('/problems')
  await settle()
  expect(shown()).toEqual(['/problems', '/home', '/learn', '/problems'])
  pages.back()
  await settle()
  expect(shown()).toEqual(['/learn', '/home', '/learn'])
})

test('after a reload the pages below come back as they are uncovered', async () => {
  visit('/home')
  pages.go('/learn')
  pages.push('/quiz?level=3', { from: 'memory' })
  stop()
  open()
  expect(shown()).toEqual(['/quiz', '/quiz'])
  expect([pages.top.address, pages.top.payload]).toEqual(['/quiz?level=3', undefined])
  window.dispatchEvent(new window.Event('pointerup'))
  pages.back()
  await settle()
  pages.go('/play')
  await settle()
  expect(shown()).toEqual(['/play', '/home', '/play'])
})

test('nobody comes back to a page that is closed to them by now', async () => {
  visit('/home')
  pages.push('/rating')
  pages.push('/legal')
  forbidden = ['/home', '/rating']
  pages.recheck()
  expect(pages.top.path).toBe('/legal')
  pages.back()
  await settle()
  expect(shown()).toEqual(['/login', '/login'])
})

test('a tab that was opened stays while others stand before it, and goes when no tab is left', () => {
  visit('/learn')
  const opened = () => pages.openedTabs.map(({ path }) => path)
  pages.go('/play')
  pages.go('/learn?unit=2')
  expect(opened()).toEqual(['/learn', '/play'])
  expect(pages.openedTabs[0]!.address).toBe('/learn?unit=2')
  forbidden = ['/home']
  pages.go('/login')
  expect(opened()).toEqual([])
})

test('a page that takes the place of all others still has the way home below it', async () => {
  visit('/home')
  pages.push('/problems/set')
  pages.push('/problems/set/play')
  pages.go('/problems')
  await settle()
  expect(shown()).toEqual(['/problems', '/home', '/problems'])
  window.history.back()
  await settle()
  expect(shown()).toEqual(['/home', '/home'])
})

test('a page can ask before it lets go, whichever way one goes back', async () => {
  visit('/home')
  pages.push('/quiz')
  const asked: string[] = []
  // It may lead elsewhere at once, so the browser has to stand on it by then.
  const release = pages.holdBack(pages.top, () => asked.push(window.location.pathname))
  pages.back()
  window.history.back()
  await settle()
  expect(asked).toEqual(['/quiz', '/quiz'])
  expect(shown()).toEqual(['/quiz', '/home', '/quiz'])
  release()
  window.history.back()
  await settle()
  expect(shown()).toEqual(['/home', '/home'])
})

test('a page that asks keeps its place when the browser has gone back once more before it could be sent forward', async () => {
  visit('/home')
  pages.push('/quiz')
  pages.push('/quiz/history')
  const release = pages.holdBack(pages.top, () => release())
  vi.spyOn(history, 'go').mockImplementationOnce(() => history.back())
  window.history.back()
  await settle()
  expect(shown()).toEqual(['/quiz/history', '/home', '/quiz', '/quiz/history'])
  window.history.back()
  await settle()
  expect(shown()).toEqual(['/quiz', '/home', '/quiz'])
})

test('a first page that holds back is not left by the browser either, and leaves nothing behind', async () => {
  visit('/home')
  pages.push('/quiz')
  forbidden = ['/home', '/quiz']
  pages.recheck()
  const release = pages.holdBack(pages.top, () => {})
  pages.standOnItself()
  await settle()
  for (let n = 0; n < 2; n++) {
    window.history.back()
    await settle()
    expect(shown()).toEqual(['/login', '/login'])
  }
  release()
  forbidden = []
  pages.go('/home')
  await settle()
  expect([...shown(), history.state.depth]).toEqual(['/home', '/home', 0])
})

test.each([
  ['push', 'a touch', 'pointerup'],
  ['go', 'another website', 'pagehide'],
] as const)(
  'after the browser went back, %s uses the entry ahead, which it does not skip, but not after %s',
  async (open, _, end) => {
    visit('/home')
    pages.push('/quiz')
    window.dispatchEvent(new window.Event('pointerup'))
    window.history.back()
    await settle()
    // Happy DOM forgets what lies ahead, so the test brings it back.
    const forward = vi.spyOn(history, 'go').mockImplementationOnce(() => {
      history.pushState({ depth: 1 }, '')
      window.dispatchEvent(new window.PopStateEvent('popstate'))
    })
    pages[open]('/rating')
    await settle()
    expect(forward).toHaveBeenCalledExactlyOnceWith(1)
    expect(shown()).toEqual(['/rating', '/home', '/rating'])
    window.history.back()
    await settle()
    expect(shown()).toEqual(['/home', '/home'])
    window.dispatchEvent(new window.Event(end))
    pages[open]('/rating')
    expect(forward).toHaveBeenCalledOnce()
    expect(shown()).toEqual(['/rating', '/home', '/rating'])
  },
)

test('a page that opens by itself after a reload uses the entry that is there, too', async () => {
  visit('/home')
  pages.go('/play')
  stop()
  open()
  const { go } = history
  const travelled = vi.spyOn(history, 'go').mockImplementation((steps) => {
    if (steps! < 0) return go.call(history, steps)
    history.pushState({ depth: 1 }, '')
    window.dispatchEvent(new window.PopStateEvent('popstate'))
  })
  pages.go('/rating')
  await settle()
  expect(travelled.mock.calls).toEqual([[-1], [1]])
  expect([...shown(), history.state.depth]).toEqual(['/rating', '/home', '/rating', 1])
})
