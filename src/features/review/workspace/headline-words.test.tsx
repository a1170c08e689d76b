import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import type { StoneColor } from '#core/go/stone.ts'
import { en } from '#core/l10n/messages/en.ts'
import { LanguageScope } from '#ui/texts.ts'
import { useHeadline } from './headline-words.tsx'
import type { ReviewController } from './review-controller.ts'

const stone = { column: 2, row: 2 }
const chosen = {
  moveNumber: 5,
  color: 'black',
  point: { column: 0, row: 0 },
  winrateLoss: 0.12,
  candidates: [{ points: [{ column: 4, row: 4 }], visits: 50 }],
  why: { reason: 'save', stones: [stone], count: 1 },
} as const

function Words({ review }: { review: unknown }) {
  const { title, text } = useHeadline(review as ReviewController, { black: 'Anna', white: 'Bo' })
  return `${title}. ${text}`
}

const headline = (scoreLoss: number, viewer?: StoneColor) =>
  renderToStaticMarkup(
    <LanguageScope value={{ locale: 'en', texts: en }}>
      <Words review={{ game: { record: { size: 9 }, viewer }, keyMove: { ...chosen, scoreLoss } }} />
    </LanguageScope>,
  )

test('a mistake is told as what it was, and as whose', () => {
  expect(headline(3, 'black')).toBe('This cost 3 points. Your stone was in atari. E5 saves it.')
  expect(headline(3)).toBe('This cost 3 points. The stone was in atari. E5 saves it.')
  expect(headline(0.3, 'white')).toBe('Winrate loss 12.0%. The stone was in atari. E5 saves it.')
})
