// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { followKeys } from './keys.ts'

followKeys(window)

let now = 0
/** Presses a key as browsers do, where buttons hear Enter again and again while it is held. */
function press(key: string, after = 1000, repeat = false) {
  now += after
  const event = new KeyboardEvent('keydown', { key, repeat, bubbles: true, cancelable: true })
  Object.defineProperty(event, 'timeStamp', { value: now })
  const target = document.activeElement as HTMLElement
  if (target.dispatchEvent(event) && key === 'Enter' && target.localName === 'button') target.click()
}

const find = (id: string) => document.querySelector<HTMLButtonElement>(`#${id}`)!

test.each<[string, isHeard: boolean, after: number, repeat: boolean, between?: string]>([
  ['held', false, 500, true],
  ['pressed twice', false, 150, false],
  ['pressed again later', true, 500, false],
  ['pressed after a Tab', true, 50, false, 'Tab'],
])('what opens under an Enter that is %s hears it: %s', (_, isHeard, after, repeat, between) => {
  document.body.innerHTML = '<button id="accept">Accept score</button><button id="profile">Bo</button>'
  const heard = vi.fn()
  find('accept').onclick = () => find('profile').focus()
  find('profile').onclick = heard
  find('accept').focus()
  press('Enter')
  if (between) press(between, 50)
  press('Enter', after, repeat)
  expect(heard).toHaveBeenCalledTimes(Number(isHeard))
})

test.each([
  ['once', '', 1],
  ['again and again where a button is made for it', 'data-repeats', 3],
])('a held Enter counts %s', (_, attribute, times) => {
  document.body.innerHTML = `<button id="next" ${attribute}>Next move</button>`
  const heard = vi.fn()
  find('next').onclick = heard
  find('next').focus()
  press('Enter')
  press('Enter', 500, true)
  press('Enter', 30, true)
  expect(heard).toHaveBeenCalledTimes(times)
})

test('an arrow key with Alt is left to the browser, which goes back by it', () => {
  document.body.innerHTML = '<div id="board"></div>'
  const heard = vi.fn()
  find('board').addEventListener('keydown', heard)
  for (const altKey of [false, true]) {
    find('board').dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowLeft', altKey, bubbles: true }))
  }
  expect(heard).toHaveBeenCalledTimes(1)
})

test('Enter switches as the Space bar does, but sends a form', () => {
  document.body.innerHTML = '<input id="switch" type="checkbox"><form><input id="consent" type="checkbox"></form>'
  const boxes = document.querySelectorAll('input')
  for (const box of boxes) {
    box.focus()
    press('Enter')
  }
  expect([...boxes].map(({ checked }) => checked)).toEqual([true, false])
})

test('a button that was busy has the keys again, unless they have gone elsewhere', async () => {
  document.body.innerHTML = '<button id="undo">Undo</button><button id="hint">Hint</button>'
  const undo = find('undo')
  const work = async () => {
    undo.disabled = true
    undo.blur()
    await new Promise((done) => setTimeout(done))
    undo.disabled = false
    await new Promise((done) => setTimeout(done))
  }
  undo.focus()
  press('Enter')
  await work()
  expect(document.activeElement).toBe(undo)
  press('Enter')
  find('hint').focus()
  await work()
  expect(document.activeElement).toBe(find('hint'))
})
