// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { en } from '#core/l10n/messages/en.ts'
import { LanguageScope } from '#ui/texts.ts'
import { BoardNews } from './spoken-board.tsx'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

test('who cannot see the board hears where the other player went and what was taken', () => {
  const root = createRoot(document.body)
  const say = (stones: string, last?: string, own?: string) => {
    const at = (name: string) => ({ column: name.charCodeAt(0) - 97, row: Number(name[1]) - 1 })
    const laid = stones.split(' ').map((name) => ({ ...at(name), color: name[2] === 'x' ? 'black' : 'white' }) as const)
    const news = { boardSize: 9, stones: laid, lastMove: last ? at(last) : null, own: own ? at(own) : null }
    act(() =>
      root.render(
        <LanguageScope value={{ locale: 'en', texts: en }}>
          <BoardNews {...news} />
        </LanguageScope>,
      ),
    )
    return document.body.textContent
  }
  expect(say('a1x')).toBe('')
  expect(say('a1x b1o', 'b1')).toBe('B9, White')
  expect(say('a1x b1o e5x', 'e5', 'e5')).toBe('')
  expect(say('b1o e5x a2o', 'a2', 'e5')).toBe('A8, White, Capture 1')
  // Back again: what was taken lies there as before.
  expect(say('a1x b1o e5x', 'e5', 'e5')).toBe('')
  expect(say('b1o e5x', 'b1', 'e5')).toBe('B9, White')
  // Lessons mark no last move.
  expect(say('b1o e5x c3o')).toBe('C7, White')
  // Another position is no move.
  expect(say('d4x')).toBe('')
  expect(say('d4x e4o')).toBe('E6, White')
})
