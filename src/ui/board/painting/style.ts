/** Colours are CSS colours, so that painters and views use them as they are. */
export interface BoardStyle {
  readonly surfaceStart: string
  readonly surfaceEnd: string
  readonly gridColor: string
  readonly borderColor: string
  readonly starPointColor: string
  readonly coordinateColor: string
  /** The surface is a picture of wood; the painter only tints and frames it. */
  readonly woodTexture?: boolean
  readonly inkJadeSurface?: boolean
  readonly galaxySurface?: boolean
  /** Letters on all four sides of a whole board. */
  readonly lettersAround?: boolean
  /** The last of several numbered moves stands in a ring. */
  readonly ringsLastNumber?: boolean
  readonly stones: StoneStyle
}

/** As a CSS background, with the colour that shows until the picture is there. */
export const woodSurface = 'url(/assets/board/kaya_wood.webp)'
export const woodColor = '#e5b262'

export interface StoneStyle {
  readonly solidFill?: boolean
  readonly jade?: boolean
  readonly amber?: boolean
  readonly blackLight: string
  readonly blackDark: string
  readonly whiteLight: string
  readonly whiteDark: string
  readonly whiteRim: string
}

export const boardThemes = ['wood', 'paper', 'forest', 'midnight', 'inkJade', 'galaxy', 'cartoon', 'plain'] as const
export type BoardTheme = (typeof boardThemes)[number]

export const stoneStyles = ['gradient', 'flat', 'shell', 'jade', 'amber'] as const
export type StoneStyleName = (typeof stoneStyles)[number]

const shaded: StoneStyle = {
  blackLight: '#4a4a4a',
  blackDark: '#050505',
  whiteLight: '#ffffff',
  whiteDark: '#e2ded5',
  whiteRim: '#33333399',
}

const flat: StoneStyle = {
  solidFill: true,
  blackLight: '#1e1e23',
  blackDark: '#1e1e23',
  whiteLight: '#ffffff',
  whiteDark: '#f8f4ea',
  whiteRim: '#33333366',
}

/** The settings have always called the flat stones "gradient" too. */
const stonesByName = new Map<string, StoneStyle>([
  ['flat', flat],
  ['gradient', flat],
  [
    'jade',
    {
      jade: true,
      blackLight: '#9ae3b2',
      blackDark: '#238259',
      whiteLight: '#f4fcff',
      whiteDark: '#b9d5de',
      whiteRim: '#e3f5f488',
    },
  ],
  [
    'amber',
    {
      amber: true,
      blackLight: '#c44926',
      blackDark: '#370c0b',
      whiteLight: '#fffef4',
      whiteDark: '#d7d1b9',
      whiteRim: '#fff5d988',
    },
  ],
])

type Surface = Omit<BoardStyle, 'stones'>

/** Most themes draw border and star points in one colour. */
function surface(start: string, end: string, gridColor: string, lineColor: string, coordinateColor: string): Surface {
  return {
    surfaceStart: start,
    surfaceEnd: end,
    gridColor,
    borderColor: lineColor,
    starPointColor: lineColor,
    coordinateColor,
  }
}

const wood: Surface = {
  ...surface('#edc071', '#dca552', '#333333cc', '#333333dd', '#555555aa'),
  woodTexture: true,
}

const surfacesByName = new Map<string, Surface>([
  [
    'galaxy',
    {
      ...surface('#141b3c', '#060d24', '#b5c6e1a6', '#d2ddefdd', '#d0d8ec'),
      starPointColor: '#e2eaf7',
      galaxySurface: true,
    },
  ],
  [
    'inkJade',
    {
      ...surface('#344348', '#191f2c', '#c3ab73bf', '#d2bb84', '#c6b88f'),
      starPointColor: '#e5ce94',
      inkJadeSurface: true,
    },
  ],
  ['paper', surface('#e5d2ae', '#d8c4a0', '#4a4035cc', '#4a4035dd', '#666666aa')],
  ['forest', surface('#d4b06e', '#c9a86c', '#5c4a32cc', '#5c4a32dd', '#5c4a32aa')],
  ['midnight', surface('#4a4a4a', '#3a3a3a', '#bbbbbbcc', '#bbbbbbdd', '#999999aa')],
  ['cartoon', surface('#ffec9a', '#ffe58a', '#236f75cc', '#236f75dd', '#2f6265aa')],
  ['plain', surface('#ecc970', '#c8a84e', '#333333cc', '#333333dd', '#555555aa')],
])

const made = new Map<string, BoardStyle>()

/** An unknown theme is wood, an unknown stone style the shaded one. Equal looks are one record. */
export function boardStyleForTheme(theme: string, stoneStyle: string): BoardStyle {
  const surface = surfacesByName.get(theme) ?? wood
  const stones = stonesByName.get(stoneStyle) ?? shaded
  const key = surface.surfaceStart + stones.blackLight
  let style = made.get(key)
  if (!style) {
    style = { ...surface, stones }
    made.set(key, style)
  }
  return style
}

export const defaultBoardStyle = boardStyleForTheme('wood', 'classic')
