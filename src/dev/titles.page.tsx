import { useState } from 'react'
import type { TitleItem } from '#features/ranks/titles/title.ts'
import { TitleAwardDialog } from '#features/ranks/titles/title-award-dialog.tsx'
import { TitlesScreen } from '#features/ranks/titles/titles-screen.tsx'
import type { RankTitle } from '#ui/kit/game/title.ts'
import { sampleAnswer } from './people/people.ts'
import { Stage } from './stage.tsx'

const asked = new URLSearchParams(location.search)
const state = asked.get('state')

const lifetime = (
  titleId: string,
  [progress, target]: readonly [number, number],
  opponents?: readonly [number, number],
): TitleItem => {
  const isWon = progress >= target && (!opponents || opponents[0] >= opponents[1]) && state !== 'empty'
  return {
    titleId,
    kind: 'lifetime',
    ...(isWon && {
      awardId: `award ${titleId}`,
      awardedAt: new Date('2027-01-12T12:00:00Z'),
      title: { titleId, kind: 'lifetime', current: false },
    }),
    progress: state === 'empty' ? 0 : progress,
    target,
    ...(opponents && { distinctOpponents: state === 'empty' ? 0 : opponents[0], distinctTarget: opponents[1] }),
  }
}

const champion = (seasonKey: string, current: boolean): TitleItem => ({
  titleId: 'T_CHAMPION',
  kind: 'champion',
  awardId: `award ${seasonKey}`,
  awardedAt: new Date('2027-01-01T12:00:00Z'),
  title: { titleId: 'T_CHAMPION', kind: 'champion', seasonKey, division: 'kyuHigh', current },
  progress: 1,
  target: 1,
})

const items = [
  ...(state === 'empty' ? [] : [champion('2026-12', true), champion('2026-09', false)]),
  lifetime('T_REGULAR', [52, 50], [21, 20]),
  lifetime('T_VETERAN', [214, 300], [96, 100]),
  lifetime('T_GRAND_VETERAN', [214, 1000], [96, 300]),
  lifetime('T_UNSTOPPABLE', [6, 10], [5, 8]),
  lifetime('T_GIANT_SLAYER', [3, 5], [3, 5]),
  lifetime('T_CLOSE_GAME', [10, 10]),
  lifetime('T_DRAGON_SLAYER', [2, 5], [2, 5]),
  lifetime('T_GOOD_SPORT', [8, 30]),
]

/** "?titles", "&state=empty | loading | failed", "&award=1" or "2": the moment in which titles are won. */
export default function TitlesPage() {
  const [worn, setWorn] = useState<RankTitle | undefined>(
    state === 'empty' ? undefined : items[asked.has('champion') ? 0 : 2]!.title,
  )
  const [isAwarding, setAwarding] = useState(asked.has('award'))
  const won = items.filter(({ awardId }) => awardId)
  return (
    <Stage>
      <TitlesScreen
        titles={sampleAnswer({
          worn,
          items,
          asOf: new Date('2027-01-20T12:00:00Z'),
          season:
            state === 'empty'
              ? { eligible: false, netWins: 0, games: 0, gamesNeeded: 10, opponentsNeeded: 6 }
              : {
                  division: 'kyuHigh',
                  eligible: true,
                  position: 4,
                  netWins: 7,
                  games: 15,
                  gamesNeeded: 0,
                  opponentsNeeded: 0,
                },
          unseenAwardIds: [],
          championCount: state === 'empty' ? 0 : 2,
        })}
        busy={false}
        onWear={(awardId) => setWorn(items.find((item) => awardId && item.awardId === awardId)?.title)}
      />
      <TitleAwardDialog
        open={isAwarding}
        items={won.slice(-Number(asked.get('award') ?? 1))}
        onClose={() => setAwarding(false)}
      />
    </Stage>
  )
}
