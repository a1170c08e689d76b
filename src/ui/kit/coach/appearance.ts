import type { FigureRect, OutfitLoadout } from './wardrobe.ts'

export type FigurePoint = readonly [x: number, y: number]

/** The mouth that moves, drawn over the face while a coach speaks. */
export interface CoachMouthShape {
  readonly center: FigurePoint
  readonly halfWidth: number
  readonly openDepth: number
  readonly upperLip: number
  readonly lowerLip: number
  readonly bow: number
  readonly restLift: number
  readonly upperLipColor: string
  readonly lowerLipColor: string
  readonly lipLineColor: string
}

export interface CoachAppearance {
  readonly id: string
  readonly displayName: string
  readonly label: string
  readonly gender: 'female' | 'male'
  readonly defaultLoadout: OutfitLoadout
  /** A sheet of heads in four columns; else in eight, with a stage between open and closed eyes. */
  readonly largeHeadCells: boolean
  readonly headRect: FigureRect
  readonly closeUpRect: FigureRect
  readonly headPivot: FigurePoint
  readonly skinLight: string
  readonly skinShade: string
  readonly skinLine: string
  readonly mouth: CoachMouthShape
}

const square = (x: number, y: number, width: number, height = width): FigureRect => ({ x, y, width, height })

function wearing(coach: string, shoes: string, top: string, bottom: string): OutfitLoadout {
  const [baseTop, baseBottom] = [`${coach}_top_${top}`, `${coach}_bot_${bottom}`]
  return {
    hair: `${coach}_hair_default`,
    shoes: `${coach}_shoe_${shoes}`,
    baseTop,
    baseBottom,
    top: baseTop,
    bottom: baseBottom,
  }
}

const everyone: readonly CoachAppearance[] = [
  {
    id: 'mia',
    displayName: 'Mia',
    label: '米娅 Mia · 中文女',
    gender: 'female',
    defaultLoadout: wearing('mia', 'sneaker_white', 'sweater', 'skirt_navy'),
    largeHeadCells: true,
    headRect: square(191, 58, 188),
    closeUpRect: square(200, 60, 170),
    headPivot: [285, 174],
    skinLight: '#fadfc9',
    skinShade: '#e8c0ab',
    skinLine: '#c49882',
    mouth: {
      center: [285.1, 157.8],
      halfWidth: 12.8,
      openDepth: 6.4,
      upperLip: 2.45,
      lowerLip: 4.65,
      bow: 0.55,
      restLift: 0.28,
      upperLipColor: '#f57b6e',
      lowerLipColor: '#f98274',
      lipLineColor: '#c98b7824',
    },
  },
  {
    id: 'ethan',
    displayName: 'Ethan',
    label: '伊森 Ethan · 中文男',
    gender: 'male',
    defaultLoadout: wearing('ethan', 'dress_black', 'polo_white', 'suit_gray'),
    largeHeadCells: false,
    headRect: square(237, 28, 96, 120),
    closeUpRect: square(198, 20, 174),
    headPivot: [285, 144],
    skinLight: '#f5caab',
    skinShade: '#deae90',
    skinLine: '#b6886c',
    mouth: {
      center: [285, 121.4],
      halfWidth: 15.4,
      openDepth: 7.4,
      upperLip: 1.45,
      lowerLip: 1.95,
      bow: 0.12,
      restLift: 0.1,
      upperLipColor: '#c1826b',
      lowerLipColor: '#d79c84',
      lipLineColor: '#b57a5e2a',
    },
  },
  {
    id: 'spark',
    displayName: 'Spark',
    label: '斯帕克 Spark · 英文女',
    gender: 'female',
    defaultLoadout: wearing('spark', 'sneaker_white', 'shirt', 'jeans_blue'),
    largeHeadCells: true,
    headRect: square(174, 59, 222),
    closeUpRect: square(191, 56, 188),
    headPivot: [285, 174],
    skinLight: '#fdb987',
    skinShade: '#e99a6c',
    skinLine: '#bc764e',
    mouth: {
      center: [285, 153.7],
      halfWidth: 14.2,
      openDepth: 7.2,
      upperLip: 2.15,
      lowerLip: 3.15,
      bow: 0.38,
      restLift: 0.18,
      upperLipColor: '#b8544e',
      lowerLipColor: '#c8645d',
      lipLineColor: '#d082522c',
    },
  },
  {
    id: 'atlas',
    displayName: 'Atlas',
    label: '阿特拉斯 Atlas · 英文男',
    gender: 'male',
    defaultLoadout: wearing('atlas', 'sneaker_white', 'tshirt_blue', 'jeans_dark'),
    largeHeadCells: true,
    headRect: square(190, 22, 190),
    closeUpRect: square(197, 22, 176),
    headPivot: [285, 139],
    skinLight: '#f7b47f',
    skinShade: '#dc9568',
    skinLine: '#b2724a',
    mouth: {
      center: [285, 119.9],
      halfWidth: 13,
      openDepth: 6.5,
      upperLip: 1.4,
      lowerLip: 1.85,
      bow: 0.1,
      restLift: 0.1,
      upperLipColor: '#c27c62',
      lowerLipColor: '#d89377',
      lipLineColor: '#c982522c',
    },
  },
]

/** The coaches who can be dressed, by id. */
export const coachAppearances: ReadonlyMap<string, CoachAppearance> = new Map(
  everyone.map((coach) => [coach.id, coach]),
)
