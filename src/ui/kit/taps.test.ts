// @vitest-environment happy-dom
import { act, createElement } from 'react'
import { createRoot } from 'react-dom/client'
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { followTaps, useRest } from './taps.ts'

const app = document.body.appendChild(document.createElement('main'))
followTaps(app)
afterAll(() => app.remove())

const heard = vi.fn()
let now = 0
beforeEach(() => {
  now += 10_000
  heard.mockClear()
  app.onclick = heard
  app.innerHTML = `<section data-step="1"><button id="next">Next</button></section>
    <button id="ready">Ready</button><button id="speed">2×</button><button id="info" aria-expanded="false">Info</button>
    <label id="row">Sound <input id="switch" type="checkbox"></label>
    <div id="place" data-key="board"><i role="application"></i></div><p id="text"></p><div id="around" role="presentation"></div>`
})

const find = (id: string) => app.querySelector(`#${id}`)!
const press = (id: string, type: string, at: number, clientX = 100, detail = 1, pointerId = 1) => {
  const event = new PointerEvent(type, { bubbles: true, clientX, detail, pointerId })
  Object.defineProperty(event, 'timeStamp', { value: now + at })
  const place = find(id)
  ;(id === 'place' ? place.firstElementChild! : place).dispatchEvent(event)
}
const tap = (id: string, at: number, x?: number) => {
  for (const type of ['pointerdown', 'pointerup', 'click']) press(id, type, at, x)
}

test.each<[string, isHeard: boolean, first: string, second: string, at?: number, x?: number, change?: () => unknown]>([
  ['the same button', true, 'next', 'next'],
  ['another button', false, 'next', 'ready'],
  ['another button later', true, 'next', 'ready', 400],
  ['another button elsewhere', true, 'next', 'ready', 150, 124],
  ['a button that was missed at first', true, 'text', 'next'],
  ['what lies around a dialog', false, 'next', 'around'],
  ['what a closed dialog uncovers', false, 'around', 'next'],
  ['the opposite', false, 'ready', 'ready', 150, 100, () => find('ready').prepend('Cancel ')],
  ['the next number', true, 'speed', 'speed', 150, 100, () => find('speed').replaceChildren('4×')],
  ['what has opened', false, 'info', 'info', 150, 100, () => find('info').setAttribute('aria-expanded', 'true')],
  ['the next question', false, 'next', 'next', 150, 100, () => app.firstElementChild!.setAttribute('data-step', '2')],
  [
    'the next board',
    true,
    'place',
    'place',
    150,
    100,
    () => Object.assign(find('place'), { innerHTML: '<i role=application>' }),
  ],
])('of two quick taps the second on %s counts: %s', (_, isHeard, first, second, at = 150, x = 100, change) => {
  tap(first, 0)
  change?.()
  tap(second, at, x)
  expect(heard).toHaveBeenCalledTimes(isHeard ? 2 : 1)
})

test('what comes while the second finger is down hears keys alone', () => {
  tap('next', 0)
  press('next', 'pointerdown', 150)
  press('ready', 'click', 210)
  expect(heard).toHaveBeenCalledTimes(1)
  press('ready', 'click', 220, 0, 0)
  expect(heard).toHaveBeenCalledTimes(2)
})

test('a button that slides under the finger takes no tap meant for another, and every click without a finger', () => {
  press('next', 'pointerdown', 0)
  press('ready', 'click', 20)
  expect(heard).not.toHaveBeenCalled()
  tap('next', 1000)
  press('ready', 'click', 2000)
  expect(heard).toHaveBeenCalledTimes(2)
})

test('a label takes the second tap as its input does', () => {
  const turned = vi.fn()
  find('switch').addEventListener('click', (event) => (event as MouseEvent).clientX && turned())
  for (const at of [0, 150, 300]) {
    tap('row', at)
    // As browsers do.
    press('switch', 'click', at)
  }
  expect(turned).toHaveBeenCalledTimes(3)
})

test('a board hears that a finger is gone, also while another one taps in vain', () => {
  const left = vi.fn()
  find('place').addEventListener('pointerup', left)
  press('place', 'pointerdown', 0)
  find('ready').setAttribute('data-resting', '')
  press('ready', 'pointerdown', 50, 300, 1, 2)
  press('place', 'pointerup', 100)
  expect(left).toHaveBeenCalledTimes(1)
})

const Problem = ({ id }: { id: number }) => createElement('p', { ref: useRest(id) })

test.each([
  ['a tap has asked for it', false, ['pointerdown', 'pointerup', 'click']],
  ['a finger only lies on the button', true, ['pointerdown']],
])('what comes when %s rests: %s', async (_, rests, events) => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const place = document.createElement('div')
  const root = createRoot(place)
  const show = (id: number) => act(async () => root.render(createElement(Problem, { id })))
  await show(1)
  delete place.querySelector('p')!.dataset.resting
  app.dispatchEvent(new Event('pointercancel'))
  for (const type of events) press('next', type, performance.now() - now)
  await show(2)
  expect(place.querySelector('[data-resting]') !== null).toBe(rests)
})
