import { makeAutoObservable } from 'mobx'
import { clamp } from '#core/clamp.ts'
import { provider } from '#core/container.ts'
import { type Preferences, preferencesProvider } from '#core/platform/preferences.ts'
import type { LadderOverview } from './ladder-service.ts'
import type { LadderCompletionResult } from './progress.ts'

/** What the player has just reached, until the server's own overview tells it too. */
export class LadderNews {
  private reached: ReadonlyMap<string, LadderCompletionResult> = new Map()

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  remember(playerId: string, releaseId: string, result: LadderCompletionResult): void {
    const key = keyOf(playerId, releaseId)
    if ((this.reached.get(key)?.highestPassed ?? 0) > result.highestPassed) return
    this.reached = new Map(this.reached).set(key, result)
  }

  addTo(overview: LadderOverview, playerId: string | undefined): LadderOverview {
    const news = playerId === undefined ? undefined : this.reached.get(keyOf(playerId, overview.releaseId))
    if (!news || news.highestPassed <= overview.highestPassed) return overview
    return { ...overview, highestPassed: news.highestPassed, currentGroup: news.currentGroup }
  }
}

const keyOf = (playerId: string, releaseId: string) => `${playerId}\0${releaseId}`

export const ladderNewsProvider = provider(() => new LadderNews())

/** Which group the player last tapped on the map, kept on the device. */
export class LastClickedGroups {
  constructor(private readonly preferences: Preferences) {}

  private keyOf(playerId: string, releaseId: string) {
    return `ladder.last_clicked_group.v1.${playerId.trim() || 'guest'}.${releaseId}`
  }

  async read(playerId: string, { releaseId, totalGroups }: LadderOverview): Promise<number | undefined> {
    if (totalGroups <= 0 || !releaseId) return undefined
    const group = await this.preferences.readNumber(this.keyOf(playerId, releaseId))
    return isGroup(group, totalGroups) ? group : undefined
  }

  async write(playerId: string, { releaseId, totalGroups }: LadderOverview, groupNo: number): Promise<void> {
    if (releaseId && isGroup(groupNo, totalGroups)) {
      await this.preferences.write(this.keyOf(playerId, releaseId), groupNo)
    }
  }
}

export const lastClickedGroupsProvider = provider((get) => new LastClickedGroups(get(preferencesProvider)))

const isGroup = (group: number | undefined, count: number): group is number =>
  group !== undefined && group >= 1 && group <= count

export type GroupState = 'completed' | 'current' | 'locked'

export function groupStateOf(groupNo: number, { highestPassed, currentGroup }: LadderOverview): GroupState {
  if (groupNo <= highestPassed) return 'completed'
  return groupNo === currentGroup && groupNo <= highestPassed + 1 ? 'current' : 'locked'
}

/** The group that the player most likely wants to see. */
export function targetGroupOf(overview: LadderOverview, lastClicked?: number): number {
  const { totalGroups: count, currentGroup, lastPlayedGroup, highestPassed } = overview
  const known = [currentGroup, lastClicked, lastPlayedGroup].find((group) => isGroup(group, count))
  return known ?? clamp(highestPassed, 1, Math.max(1, count))
}
