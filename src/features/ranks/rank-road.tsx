import { Stone } from '#ui/kit/stones.tsx'
import { useTexts } from '#ui/texts.ts'
import { rankLabel, ranks } from './rank.ts'

const milestones = ['30k', '1d', '9d']

const shareOf = (rank: string) => `${(Math.max(ranks.indexOf(rank), 0) / (ranks.length - 1)) * 100}%`

/** The way from the first game to the strongest players, with a stone where `rank` stands. */
export function RankRoad({ rank }: { rank: string }) {
  const texts = useTexts()
  return (
    <div aria-hidden className="px-3">
      <div className="relative my-3 h-[1.5px] bg-outline">
        {milestones.map((milestone) => (
          <i
            key={milestone}
            className="absolute top-1/2 h-4 w-[1.5px] -translate-1/2 bg-outline"
            style={{ left: shareOf(milestone) }}
          />
        ))}
        <span
          className="absolute top-1/2 grid -translate-1/2 text-[26px] transition-[left] duration-500"
          style={{ left: shareOf(rank) }}
        >
          <Stone black className="dark:hidden" />
          <Stone black={false} className="hidden dark:inline-block" />
        </span>
      </div>
      <div className="relative mt-3 h-4 text-xs text-muted">
        {milestones.map((milestone) => (
          <span
            key={milestone}
            className="absolute -translate-x-1/2 whitespace-nowrap"
            style={{ left: shareOf(milestone) }}
          >
            {rankLabel(texts, milestone)}
          </span>
        ))}
      </div>
    </div>
  )
}
