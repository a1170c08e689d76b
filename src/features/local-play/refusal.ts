import type { GoMoveRejectionReason } from '#core/go/board-position.ts'
import type { LocalGame } from '#core/go/local-game.ts'
import type { PlainTextId } from '#core/l10n/table.ts'

const texts: Readonly<Partial<Record<GoMoveRejectionReason, PlainTextId>>> = {
  ko: 'cantRetakeRightAwayThatsA',
  suicide: 'cantPlayThereNoLiberties',
}

/** What the player has to know after a tap where the rules forbid a stone. */
export const refusalOf = ({ refusal }: LocalGame): PlainTextId | undefined => refusal && texts[refusal]
