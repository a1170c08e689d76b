/*
 * Chooses what a coach says during a game against them, from the lines the catalogue holds for the
 * aiGame scene. choose sends board events, sayings and game moments each down their own path and
 * leaves other happenings to GeneralLines. Board lines and sayings are filtered first and then
 * drawn by the shared picker, which remembers earlier picks; canAnswer applies the same filters
 * without drawing. The topic helpers at the end narrow sayings to the board's size.
 */
import { type CoachLine, hasBlanks } from '../catalogue/catalogue.ts'
import type { Happening } from './remark.ts'
import { type ChosenLine, GeneralLines, type Speaker } from './scene-lines.ts'
import { type CoachEvent, coachEvents } from './vocabulary.ts'

/** The event and the key under which a coach's own lines for a moment of a game stand. */
function targetOf(moment: string): [CoachEvent, string] | undefined {
  // An empty key stands for GLOBAL lines, as boardLines compares them.
  if (moment === 'start_black' || moment === 'start_white') return ['gameStarted', '']
  if (moment === 'hint_choices' || moment === 'hint_pass') return ['hintRequested', 'hint']
  if (moment === 'undo_done') return ['retry', 'undo']
  // For example, 'finish_neutral' leads to gameCompleted with an empty key; an unlisted moment has
  // no target and goes straight to the app's text.
  return moment.startsWith('finish_') ? ['gameCompleted', ''] : undefined
}

/** What a coach says in a game against them. */
export class GameLines extends GeneralLines {
  override choose(happening: Happening, speaker: Speaker): ChosenLine | undefined {
    switch (happening.about) {
      case 'board':
        return this.boardLine(happening.event, happening.key, speaker)
      case 'saying': {
        // The topics are joined with commas, so the same topics in another order keep a separate
        // cycle.
        const memoryKey = `maxim:${speaker.coach}:${happening.topics}`
        return this.picker.pickUnusedInCycle(this.sayings(happening.topics, speaker), memoryKey)
      }
      case 'game':
        return this.momentLine(happening.moment, speaker)
      default:
        return super.choose(happening, speaker)
    }
  }

  /**
   * Picks nothing, so asking does not use up a line. Happenings other than board and saying get
   * false.
   */
  canAnswer(happening: Happening, speaker: Speaker): boolean {
    if (happening.about === 'board') return this.boardLines(happening.event, happening.key, speaker).length > 0
    return happening.about === 'saying' && this.sayings(happening.topics, speaker).length > 0
  }

  private own({ coach, locale }: Speaker): readonly CoachLine[] {
    return this.catalogue.sceneLines('aiGame', coach, locale) ?? []
  }

  private sayings(topics: readonly string[], speaker: Speaker): readonly CoachLine[] {
    return maximLines(this.own(speaker), topics)
  }

  /**
   * A GLOBAL line matches only the empty key, whatever its own targetKey says.
   */
  private boardLines(event: CoachEvent, key: string, speaker: Speaker): readonly CoachLine[] {
    const { wireName } = coachEvents[event]
    return this.own(speaker).filter(
      (line) =>
        line.event === wireName &&
        (line.targetType === 'GLOBAL' ? '' : line.targetKey) === key &&
        !hasBlanks(line.text),
    )
  }

  private boardLine(event: CoachEvent, key: string, speaker: Speaker): ChosenLine | undefined {
    return this.picker.pickAvoidingRecent(this.boardLines(event, key, speaker), `${event}:${key}`)
  }

  /**
   * Tries the coach's targeted lines, then the play.flow line, then the app's text. Without an app
   * text for the moment, the play.flow line is not looked for either.
   */
  private momentLine(moment: string, speaker: Speaker): ChosenLine | undefined {
    const target = targetOf(moment)
    const line = target && this.boardLine(...target, speaker)
    if (line) return line
    const text = speaker.texts?.coachPlayLine(moment)
    if (!text) return undefined
    const isItsOwn = ({ event, targetKey, text }: CoachLine) =>
      event === 'segmentStart' && targetKey === `play.flow.${moment}` && !hasBlanks(text)
    return this.own(speaker).find(isItsOwn) ?? { text, expression: 'thinking' }
  }
}

/** Where nobody settles in the corners first. */
export const isSmallBoard = (boardSize: number): boolean => boardSize < 13
/**
 * Dropped on a 9 board, kept from 13 upwards. If no topic is left, maximLines finds nothing.
 */
const aboutCorners = ['opening', 'joseki', 'base', 'invasion']

/** What sayings there are for a board: those about corners and sides are for larger ones. */
export const topicsOnBoard = (boardSize: number, topics: readonly string[]): readonly string[] =>
  isSmallBoard(boardSize) ? topics.filter((topic) => !aboutCorners.includes(topic)) : topics

export function maximLines(lines: readonly CoachLine[], topics: readonly string[]): readonly CoachLine[] {
  return lines.filter(
    (line) =>
      line.event === 'maxim' && line.targetType === 'TOPIC' && topics.includes(line.targetKey) && !hasBlanks(line.text),
  )
}
