import { readFileSync } from 'node:fs'
import { realGames } from '#core/go/fixtures/records.ts'
import { readSgf } from '#core/go/sgf-reader.ts'
import type { RuntimePosition } from '#core/position-features/runtime-position.ts'
import type { Figures } from '../../../../tools/figure.ts'
import { newSelectionMemory } from './selection.ts'
import { SpeechDesk } from './speech-desk.ts'

const count = 500

/** Moves of real games on 19 lines, spread evenly. */
function positions(): readonly RuntimePosition[] {
  const games = [...realGames.values()].map(readSgf).filter(({ size, moves }) => size === 19 && moves.length > 40)
  const all = games.flatMap((game) =>
    game.moves.flatMap((candidate, turn) =>
      candidate.point ? { ...game, rules: 'japanese' as const, moves: game.moves.slice(0, turn), candidate } : [],
    ),
  )
  return Array.from({ length: count }, (_, index) => all[Math.floor((index * all.length) / count)]!)
}

/** The time of this process alone, whatever else the machine does. */
function timeOf(work: () => void): number {
  const before = process.cpuUsage()
  work()
  const { user, system } = process.cpuUsage(before)
  return (user + system) / 1000
}

let times: readonly number[] | undefined

/** How long the worker takes for what there is to say about each position, the shortest first. */
function measure(): readonly number[] {
  const desk = new SpeechDesk()
  const { contentSha256 } = desk.read(readFileSync('public/assets/coach/feature_speech.json', 'utf8'))
  const ask = (position: RuntimePosition) =>
    desk.answer({
      contentSha256,
      position,
      memory: newSelectionMemory(),
      request: {
        accountKey: 'account',
        sessionKey: 'session',
        recordKey: 'record',
        recordRevision: 0,
        branchKey: 'main.0',
        generation: 1,
        requestKey: 'request',
        scene: 'aiGame',
        event: 'aiMove',
        phase: 'playing',
        intent: 'explain',
        exposure: 'played',
        locale: 'en',
        coachId: 'atlas',
        perspective: position.candidate!.color === 'black' ? 'white' : 'black',
      },
    })
  const asked = positions()
  for (const position of asked.slice(0, 50)) ask(position)
  return asked.map((position) => timeOf(() => ask(position))).sort((a, b) => a - b)
}

export const figures: Figures = {
  'coach.facts'() {
    times ??= measure()
    return { value: times[count / 2]!, unit: 'ms' }
  },
  'coach.facts.slowest'() {
    times ??= measure()
    return { value: times.at(-1)!, unit: 'ms' }
  },
}
