import type { AppLocalizations } from '#core/l10n/table.ts'
import type { RankTitle, TitleDivision, TitleKind } from '#ui/kit/game/title.ts'

export interface TitleItem {
  readonly titleId: string
  readonly kind: TitleKind
  /** Absent until it is won. */
  readonly awardId?: string | undefined
  readonly awardedAt?: Date | undefined
  readonly title?: RankTitle | undefined
  readonly progress: number
  readonly target: number
  readonly distinctOpponents?: number | undefined
  readonly distinctTarget?: number | undefined
}

export interface TitleSeason {
  readonly division?: TitleDivision | undefined
  readonly eligible: boolean
  readonly position?: number | undefined
  readonly netWins: number
  readonly games: number
  readonly gamesNeeded: number
  readonly opponentsNeeded: number
}

export interface TitlesSnapshot {
  readonly worn?: RankTitle | undefined
  readonly asOf?: Date | undefined
  readonly items: readonly TitleItem[]
  readonly season?: TitleSeason | undefined
  /** Won, and the player has not been told. */
  readonly unseenAwardIds: readonly string[]
  readonly championCount: number
}

/** What it takes to win a lifetime title. */
export function titleRequirementText(texts: AppLocalizations, item: TitleItem): string | undefined {
  const { titleId, target, distinctTarget = 0 } = item
  switch (titleId) {
    case 'T_REGULAR':
    case 'T_VETERAN':
    case 'T_GRAND_VETERAN':
      return texts.playXCountedGamesAgainstX(target, distinctTarget)
    case 'T_UNSTOPPABLE':
      return texts.winXInARowAgainst(target, distinctTarget)
    case 'T_GIANT_SLAYER':
      return texts.beatPlayersTwoRanksAboveYou(target, distinctTarget)
    case 'T_CLOSE_GAME':
      return texts.winBy25PointsOr(target)
    case 'T_DRAGON_SLAYER':
      return texts.captureABigGroupInOne(target, distinctTarget)
    case 'T_GOOD_SPORT':
      return texts.getPostGamePraiseFromX(target)
    default:
      return undefined
  }
}

/** Two months of the same title are two titles. */
export const isSameTitle = (one: RankTitle | undefined, other: RankTitle | undefined) =>
  one !== undefined &&
  one.titleId === other?.titleId &&
  one.seasonKey === other.seasonKey &&
  one.division === other.division

/** The title that the player is closest to winning. */
export function nearestTitle(items: readonly TitleItem[]): TitleItem | undefined {
  const share = ({ progress, target, distinctOpponents = 0, distinctTarget }: TitleItem) =>
    Math.min(progress / target, distinctTarget ? distinctOpponents / distinctTarget : 1)
  const [first] = items.filter((item) => !item.awardId && share(item) > 0).toSorted((a, b) => share(b) - share(a))
  return first
}
