import { createLucideIcon } from 'lucide-react'

// What Go has and the icon set lacks, drawn in the set's own grammar.

/** A game between two. */
export const TwoStones = createLucideIcon('two-stones', [
  ['circle', { cx: '8.5', cy: '8.5', r: '5.5', fill: 'currentColor', key: 'black' }],
  ['circle', { cx: '16', cy: '16', r: '5', key: 'white' }],
])

/** A way up, rung by rung. */
export const Ladder = createLucideIcon('ladder', [
  ['path', { d: 'M8 2v20M16 2v20M8 6.5h8M8 12h8M8 17.5h8', key: 'rungs' }],
])
