import type { PlainTextId } from '#core/l10n/table.ts'

/** The colours of the way and its groups. */
export interface LadderPalette {
  readonly wayEdge: string
  readonly way: string
  /** The group that one stands at. */
  readonly current: string
  readonly currentText: string
  readonly currentRing: string
  readonly glow: string
  /** The way that is still to be walked. */
  readonly aheadEdge: string
  readonly ahead: string
  readonly passedRing: string
  readonly locked: string
  readonly lockedRing: string
  readonly lockedText: string
  /** The board that names a section. */
  readonly sign: string
  readonly signText: string
  readonly signLine: string
}

export interface LadderScene {
  readonly name: PlainTextId
  readonly picture: string
  readonly ground: string
  readonly palette: LadderPalette
  /** The section's colour in the list of sections. */
  readonly accent: string
  /** What leads over to the next scene. */
  readonly threshold?: string
}

const palettes: readonly LadderPalette[] = [
  {
    wayEdge: '#a8712f',
    way: '#fff1c4',
    current: '#fff2b2',
    aheadEdge: '#d3ac62',
    ahead: '#f8e5ac',
    currentText: '#6f4a16',
    currentRing: '#ffffff',
    glow: '#fff3c5',
    passedRing: '#70b989',
    locked: '#e9d9a5',
    lockedRing: '#b9a469',
    lockedText: '#7d6d4d',
    sign: '#fff9e4',
    signText: '#5e4113',
    signLine: '#d9bc77',
  },
  {
    wayEdge: '#4d7f5b',
    way: '#f4f3d2',
    current: '#ddf5d6',
    aheadEdge: '#7fb58d',
    ahead: '#cfe8c9',
    currentText: '#1f5138',
    currentRing: '#ffffff',
    glow: '#e9fbdd',
    passedRing: '#5fae86',
    locked: '#bfddc1',
    lockedRing: '#76a584',
    lockedText: '#446b55',
    sign: '#f3fbef',
    signText: '#1f4a35',
    signLine: '#9cc9a6',
  },
  {
    wayEdge: '#8a4340',
    way: '#ffe6d2',
    current: '#ffe1d3',
    aheadEdge: '#be6f5e',
    ahead: '#f3c4ae',
    currentText: '#7a2f3c',
    currentRing: '#ffffff',
    glow: '#ffe9dc',
    passedRing: '#7db98a',
    locked: '#edc3b0',
    lockedRing: '#b26f62',
    lockedText: '#7c4340',
    sign: '#fff3ec',
    signText: '#6e2c38',
    signLine: '#e0a491',
  },
  {
    wayEdge: '#33707d',
    way: '#f6efd3',
    current: '#d5f1f0',
    aheadEdge: '#5c9da5',
    ahead: '#cbe4dc',
    currentText: '#174f5c',
    currentRing: '#ffffff',
    glow: '#ddf8f6',
    passedRing: '#6dbb91',
    locked: '#b5dad9',
    lockedRing: '#5f9ba2',
    lockedText: '#34636b',
    sign: '#eefaf9',
    signText: '#164753',
    signLine: '#8fc6c9',
  },
  {
    wayEdge: '#71693c',
    way: '#fbf1cf',
    current: '#f1f4c4',
    aheadEdge: '#98a35f',
    ahead: '#e2e6b3',
    currentText: '#4b5420',
    currentRing: '#ffffff',
    glow: '#fafbd8',
    passedRing: '#69ae77',
    locked: '#d8e0ac',
    lockedRing: '#90a062',
    lockedText: '#59643a',
    sign: '#fbfbea',
    signText: '#465021',
    signLine: '#bcc98a',
  },
  {
    wayEdge: '#3b4a37',
    way: '#f2e6c4',
    current: '#f5e3c0',
    aheadEdge: '#4f7351',
    ahead: '#b9cda6',
    currentText: '#7e2a2c',
    currentRing: '#ffffff',
    glow: '#fbefc9',
    passedRing: '#7cc38f',
    locked: '#a9c3a0',
    lockedRing: '#4e7654',
    lockedText: '#2e4e36',
    sign: '#f6f4e3',
    signText: '#2c4631',
    signLine: '#8fb08c',
  },
  {
    wayEdge: '#3f5c82',
    way: '#f7f4ea',
    current: '#e1ecfb',
    aheadEdge: '#6480a2',
    ahead: '#cfdbea',
    currentText: '#2d408f',
    currentRing: '#ffffff',
    glow: '#eaf3ff',
    passedRing: '#71bc97',
    locked: '#c0d0e2',
    lockedRing: '#6985a8',
    lockedText: '#3e5678',
    sign: '#f3f7fc',
    signText: '#27407a',
    signLine: '#a6bbd3',
  },
  {
    wayEdge: '#33406b',
    way: '#f5f1fa',
    current: '#e9e4fb',
    aheadEdge: '#5a6a97',
    ahead: '#cdd4ea',
    currentText: '#31235c',
    currentRing: '#ffffff',
    glow: '#fff1c9',
    passedRing: '#7ac2a0',
    locked: '#bcc6df',
    lockedRing: '#62739f',
    lockedText: '#364468',
    sign: '#f5f6fc',
    signText: '#2b2a57',
    signLine: '#a4b0d0',
  },
]

/** The palette as style properties: "--locked-ring" and so on. */
export const colorsOf = (palette: LadderPalette) =>
  Object.fromEntries(
    Object.entries(palette).map(([role, color]) => [
      `--${role.replace(/[A-Z]/g, (c) => `-${c.toLowerCase()}`)}`,
      color,
    ]),
  )

const folder = '/assets/roadmap/ladder_maplevel'

const scene = (name: PlainTextId, place: number, ground: string, accent: string, threshold?: number): LadderScene => ({
  name,
  picture: `${folder}${place}.webp`,
  ground,
  palette: palettes[place - 1]!,
  accent,
  ...(threshold && { threshold: `${folder}${threshold}_connection.png` }),
})

/** From the valley to the summit. The last two are the mountains before them in a higher light. */
export const scenes: readonly LadderScene[] = [
  scene('departure', 1, '#f5dc8a', '#795a18', 1),
  scene('foundation', 2, '#8ccb9a', '#245a46', 2),
  scene('awakening', 3, '#d98a72', '#984765', 3),
  scene('ascent', 4, '#78b9bd', '#3e7029', 4),
  scene('breakthrough', 5, '#b8c987', '#6a5844', 5),
  scene('mastery', 6, '#6d966e', '#a33137', 6),
  scene('enlightenment', 7, '#7896b4', '#2d408f', 7),
  scene('summit', 8, '#7183aa', '#16213b', 6),
  scene('transcendence', 7, '#aabbd0', '#475b7a', 7),
  scene('peak', 8, '#cad8e7', '#31235c'),
]
