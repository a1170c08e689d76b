import { createLucideIcon } from 'lucide-react'

// What Go has and the icon set lacks, drawn in the set's own grammar.

/** A game between two. */
export const TwoStones = createLucideIcon('two-stones', [
  ['circle', { cx: '8.5', cy: '8.5', r: '5.5', fill: 'currentColor', key: 'black' }],
  ['circle', { cx: '16', cy: '16', r: '5', key: 'white' }],
])

export const GoBoard = createLucideIcon('go-board', [
  ['rect', { x: '3', y: '3', width: '18', height: '18', rx: '2.5', key: 'board' }],
  ['path', { d: 'M9 3v18M15 3v18M3 9h18M3 15h18', key: 'lines' }],
  ['circle', { cx: '9', cy: '15', r: '3', fill: 'currentColor', key: 'stone' }],
])

export const StoneBowl = createLucideIcon('stone-bowl', [
  ['path', { d: 'M3 11h18a9 9 0 0 1-5.5 8.3h-7A9 9 0 0 1 3 11Z', key: 'bowl' }],
  ['path', { d: 'M7 7a2.6 2.6 0 0 1 5 0a2.6 2.6 0 0 1 5 0', key: 'stones' }],
])
