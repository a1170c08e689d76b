import '../map/ladder-map.css'
import { Check } from 'lucide-react'
import type { CSSProperties } from 'react'
import { Button } from '#ui/kit/button.tsx'
import { Confetti } from '#ui/kit/game/celebration.tsx'
import { replacePage, useNavigation } from '#ui/navigation.ts'
import { useTexts } from '#ui/texts.ts'
import type { LadderGroup } from '../ladder-service.ts'
import { sectionOf } from '../map/layout.ts'
import { colorsOf, scenes } from '../map/scenes.ts'

/** Another stone of the way lies behind the player. */
export function GroupPassed({ group, usedAnswer }: { group: LadderGroup; usedAnswer: boolean }) {
  const texts = useTexts()
  const navigation = useNavigation()
  const { groupNo, totalGroups, slots } = group
  const { picture, ground, palette } = scenes[sectionOf(groupNo, totalGroups)]!
  const look = { '--ground': ground, '--picture': `url("${picture}")`, ...colorsOf(palette) }
  return (
    <main className="ladder-passed" style={look as CSSProperties} data-key="ladder.passed">
      <div className="ladder-night" />
      <div className="ladder-passed-card">
        <div className="relative grid size-32 place-items-center">
          <Confetti />
          <span className="ladder-node ladder-node-big" data-state="completed">
            {groupNo}
            <Check aria-hidden />
          </span>
        </div>
        <h1 className="font-display text-3xl font-semibold">{texts.groupCleared}</h1>
        <p className="text-muted">{usedAnswer ? texts.clearedWithAnswer : texts.allXProblemsSolved(slots.length)}</p>
        <div className="mt-4 flex w-full flex-col gap-3">
          {groupNo < totalGroups && (
            <Button
              wide
              data-key="ladder.nextGroup"
              onClick={() => replacePage(navigation, `/ladder/group/${groupNo + 1}`, undefined, '/ladder')}
            >
              {texts.nextGroup}
            </Button>
          )}
          <Button wide kind="secondary" data-key="ladder.backToMap" onClick={() => navigation.back('/ladder')}>
            {texts.backToPuzzleClimb}
          </Button>
        </div>
      </div>
    </main>
  )
}
