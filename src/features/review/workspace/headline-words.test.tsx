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
  const { about, title, text } = useHeadline(review as ReviewController, { black: 'Anna', white: 'Bo' })
  return `${about}. ${title}. ${text}`
}

const told = (review: object) =>
  renderToStaticMarkup(
    <LanguageScope value={{ locale: 'en', texts: en }}>
      <Words review={review} />
    </LanguageScope>,
  )

const headline = (scoreLoss: number, viewer?: StoneColor, assistedMoves?: ReadonlySet<number>) =>
  told({
    game: { record: { size: 9 }, viewer, assistedMoves },
    keyMove: { ...chosen, scoreLoss },
    at: 4,
    last: 30,
    position: { move: { color: 'white', point: stone } },
  })

test('a mistake is told as what it was, and as whose', () => {
  expect(headline(3, 'black')).toBe('Anna played A9. This cost 3 points. Your stone was in atari. E5 saves it.')
  expect(headline(3)).toBe('Anna played A9. This cost 3 points. The stone was in atari. E5 saves it.')
  expect(headline(0.3, 'white')).toBe('Anna played A9. Winrate loss 12.0%. The stone was in atari. E5 saves it.')
})

test('a hint is told of the move that had it, though the board stands before that move', () => {
  expect(headline(3, 'black', new Set([5]))).toContain('Anna played A9 · After a hint.')
  expect(headline(3, 'black', new Set([3, 4]))).not.toContain('hint')
})

test.each([
  ['With C7 instead', { column: 0, row: 0 }],
  ['Recommended move C7', stone],
  ['Recommended move C7', undefined],
])('a line is told as "%s" where the game went on at %o', (title, next) => {
  const record = { size: 9, moves: next ? [{ color: 'black', point: next }] : [] }
  const branch = { line: { points: [stone] }, positions: [{ moves: [] }] }
  expect(told({ game: { record }, branch })).toContain(title)
})

test('an estimate that has failed is not said to be on its way', () => {
  const estimate = { load: 'failed', preparation: {} }
  expect(told({ estimate })).toBe('undefined. Position estimate. Board estimate failed')
  // A line was stepped through, perhaps back: the game itself has not gone on.
  expect(told({ estimate: { ...estimate, isStale: true } })).toContain('The position has changed')
})
