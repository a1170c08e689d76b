/** What medals count. */
export type MedalCategory = 'SCENE' | 'LOGIN' | 'WIN_STREAK' | 'WINS' | 'PERSEVERANCE' | 'LEARNING_STREAK'

export interface MedalKind {
  readonly id: string
  readonly category: MedalCategory
  readonly order: number
  readonly target: number
}

/** The lands of the puzzle path, each with twelve steps, and their medals. */
export const scenes: Readonly<Record<string, string>> = {
  forest: 'scene_spring_forest',
  stone: 'scene_summer_stone',
  bronze: 'scene_autumn_valley',
  winter: 'scene_winter_snow',
  sky: 'scene_sky_realm',
}
const stepsOfScene = 12

const counted: readonly (readonly [category: MedalCategory, name: string, targets: readonly number[]])[] = [
  ['LOGIN', 'login_days', [10, 20, 40, 80, 160, 320, 640, 1280, 2560]],
  ['WIN_STREAK', 'win_streak', [3, 5, 10, 15, 20, 30, 50]],
  ['WINS', 'wins', [10, 50, 100, 300, 600, 1000, 5000, 10_000, 50_000]],
  ['PERSEVERANCE', 'losses', [10, 50, 100, 500, 1000, 3000, 5000, 10_000]],
  ['LEARNING_STREAK', 'learning_streak', [3, 7, 14, 30, 60, 100, 180, 365]],
]

export const medalKinds: readonly MedalKind[] = [
  ...Object.values(scenes).map((id, order) => ({ id, category: 'SCENE' as const, order, target: stepsOfScene })),
  ...counted.flatMap(([category, name, targets]) =>
    targets.map((target, order) => ({ id: `${name}_${target}`, category, order, target })),
  ),
]
