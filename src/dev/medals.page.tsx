import { useState } from 'react'
import type { MedalCategory, MedalEntry } from '#features/ranks/medals/medal.ts'
import { MedalsScreen } from '#features/ranks/medals/medals-screen.tsx'
import { Stage } from './stage.tsx'

const asked = new URLSearchParams(location.search)
const state = asked.get('state')

/** Ids without their number, the numbers, and how far the player has come. */
const families: readonly (readonly [MedalCategory, string, readonly number[], number])[] = [
  ['LOGIN', 'login_days', [10, 20, 40, 80, 160, 320, 640, 1280, 2560], 66],
  ['WIN_STREAK', 'win_streak', [3, 5, 10, 15, 20, 30, 50], 6],
  ['WINS', 'wins', [10, 50, 100, 300, 600, 1000, 5000, 10000, 50000], 214],
  ['PERSEVERANCE', 'losses', [10, 50, 100, 500, 1000, 3000, 5000, 10000], 187],
  ['LEARNING_STREAK', 'learning_streak', [3, 7, 14, 30, 60, 100, 180, 365], 12],
]
const scenes = ['spring_forest', 'summer_stone', 'autumn_valley', 'winter_snow', 'sky_realm']

const isNewPlayer = state === 'empty'

function sample(): readonly MedalEntry[] {
  const entry = (category: MedalCategory, id: string, order: number, target: number, reached: number): MedalEntry => {
    const current = isNewPlayer ? 0 : Math.min(target, reached)
    const earned = current >= target
    return {
      id,
      category,
      order,
      target,
      current,
      nameKey: `medal.${id}.name`,
      descriptionKey: `medal.${id}.description`,
      assetKey: `medals/${id}`,
      state: earned ? 'EARNED' : id === 'scene_sky_realm' ? 'NOT_RELEASED' : 'IN_PROGRESS',
      awardedAt: earned ? new Date('2027-01-14T12:00:00Z') : undefined,
      isNew: earned && id === 'win_streak_5',
    }
  }
  return [
    ...scenes.map((name, order) => entry('SCENE', `scene_${name}`, order, 12, [12, 12, 7, 0, 0][order]!)),
    ...families.flatMap(([category, family, targets, reached]) =>
      targets.map((target, order) => entry(category, `${family}_${target}`, order, target, reached)),
    ),
  ]
}

/** "?medals", "&category=WIN_STREAK" with a new one, "&state=empty | loading | failed | stale | guest". */
export default function MedalsPage() {
  const [medals, setMedals] = useState(sample)
  const isThere = state !== 'loading' && state !== 'failed' && state !== 'guest'
  return (
    <Stage>
      <MedalsScreen
        snapshot={
          isThere
            ? {
                medals,
                progressVersion: 1,
                earnedCount: medals.filter((medal) => medal.state === 'EARNED').length,
                totalCount: medals.length,
                loginStatisticsSince: new Date('2026-09-01T12:00:00Z'),
                pendingSync: false,
              }
            : undefined
        }
        isGuest={state === 'guest'}
        loading={state === 'loading'}
        stale={state === 'stale'}
        category={(asked.get('category') as MedalCategory | null) ?? 'WINS'}
        onRefresh={() => {}}
        onRetry={() => {}}
        onOpen={({ id }) => setMedals(medals.map((medal) => (medal.id === id ? { ...medal, isNew: false } : medal)))}
      />
    </Stage>
  )
}
