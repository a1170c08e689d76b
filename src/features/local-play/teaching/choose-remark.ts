import type { LocalGame } from '#core/go/local-game.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import type { GameHappening } from '#features/coach/speech/remark.ts'
import type { CoachSpeechController } from '#features/coach/speech/speech-controller.ts'
import { type BoardRemark, groupsToPointAt } from './game-remarks.ts'
import { maximTopicsFor, pickRemark, recordMaxim, recordRemark } from './remark-pacer.ts'
import type { TeachingRecord } from './teaching-record.ts'

export interface ChosenRemark {
  readonly stones: readonly BoardPoint[]
  /** What the game remembers of it. */
  readonly changes: Partial<TeachingRecord>
  /** Without it the coach only points. */
  readonly line?: GameHappening
}

const happeningOf = ({ event, key, words = key }: BoardRemark) => ({ about: 'board', event, key: words }) as const

/** What the coach does after their own move: remark on the board, point at stones in danger, or say a wise word. */
export function chooseRemark(
  { pacer, remindedGroups, playerColor }: TeachingRecord,
  game: LocalGame,
  remarks: readonly BoardRemark[],
  speech: CoachSpeechController,
): ChosenRemark | undefined {
  const moveNumber = game.moves.length
  const sayable = remarks.filter((remark) => speech.canAnswer(happeningOf(remark)))
  const remark = pickRemark(pacer, sayable, moveNumber)
  if (remark) {
    const changes = { pacer: recordRemark(pacer, remark, moveNumber) }
    return { stones: remark.stones, changes, line: happeningOf(remark) }
  }
  const [group] = groupsToPointAt(game, playerColor, remindedGroups)
  if (group) return { stones: group.stones, changes: { remindedGroups: [...remindedGroups, group.name] } }

  const topics = maximTopicsFor(pacer, moveNumber, game.settings.size)
  if (!topics) return undefined
  const line = { about: 'saying', event: 'aiMove', topics } as const
  if (!speech.canAnswer(line)) return undefined
  return { stones: [], changes: { pacer: recordMaxim(pacer, moveNumber) }, line }
}
