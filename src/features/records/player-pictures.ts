import { inTime } from '#core/alarm.ts'
import type { StoneColor } from '#core/go/stone.ts'
import { robotAvatarAsset } from '#core/house-players.ts'
import type { Viewer } from '#features/account/viewer.ts'
import type { UserApi } from '#features/social/user-api.ts'
import type { KeptGame } from './kept-game.ts'

export type PlayerPictures = Readonly<Record<StoneColor, string | undefined>>

/** Nobody waits longer for a picture, in milliseconds: the initial does as well. */
const patience = 5000

/** The pictures of both players, where they have one to show. */
export async function playerPictures(
  { playerIds }: Pick<KeptGame, 'playerIds'>,
  viewer: Pick<Viewer, 'id' | 'avatarUrl'> | undefined,
  users: Pick<UserApi, 'publicPlayerProfile'>,
): Promise<PlayerPictures> {
  const pictureOf = async (userId: string | undefined) => {
    if (!userId) return undefined
    if (userId === viewer?.id) return viewer.avatarUrl
    const asset = robotAvatarAsset(userId)
    if (asset) return asset
    return (await inTime(patience, users.publicPlayerProfile(userId)).catch(() => undefined))?.avatarUrl
  }
  const [black, white] = await Promise.all([pictureOf(playerIds.black), pictureOf(playerIds.white)])
  return { black, white }
}
