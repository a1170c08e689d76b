import { type Get, provider } from '#core/container.ts'
import { FormatError, textForm } from '#core/json.ts'
import type { Sayable } from '#core/l10n/say.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql } from '#core/net/document.ts'
import { defaultRegionEndpoints } from '#core/net/endpoints.ts'
import { explain, type Refusals } from '#core/net/explain.ts'
import { apiErrorCode } from '#core/net/failure.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { resolveWebOrigin } from '#core/net/web-origin.ts'
import { clipboardProvider } from '#core/platform/clipboard.ts'
import { Task } from '#core/task.ts'
import { roomTexts } from '../texts.ts'

const createFriendRoomInvite = gql`
  mutation createFriendRoomInvite($roomId: ID!) { createFriendRoomInvite(roomId: $roomId) }`

const joinFriendRoomInvite = gql`
  mutation joinFriendRoomInvite($token: String!, $region: ID) { joinFriendRoomInvite(token: $token, region: $region) }`

const tokenForm = /^[\w-]{50,512}$/

/** The link that brings a friend into a room. */
export function buildRoomInviteLink(token: string, regionId: string, webOrigin = webOriginOfBuild()): string {
  if (!tokenForm.test(token)) throw new FormatError('Invalid room invitation token')
  const link = new URL('/play/invite', webOrigin)
  link.searchParams.set('t', token)
  if (regionId) link.searchParams.set('r', regionId)
  return link.href
}

const webOriginOfBuild = () => resolveWebOrigin(defaultRegionEndpoints.apiOrigin)

export class RoomInviteService {
  constructor(private readonly api: ApiClient) {}

  async requestFriendRoomInvite(roomId: string): Promise<string> {
    const token = await runGraphQlRequest(this.api, createFriendRoomInvite, { variables: { roomId }, parse: textForm })
    return buildRoomInviteLink(token, this.api.region.value.id)
  }

  /** Takes the free seat; answers the room. */
  joinFriendRoomInvite(token: string, region?: string): Promise<string> {
    const variables = { token, ...(region && { region }) }
    return runGraphQlRequest(this.api, joinFriendRoomInvite, { variables, parse: textForm })
  }
}

export const roomInviteServiceProvider = provider((get) => new RoomInviteService(get(apiClientProvider)))

/** The address of the room that a link opened last, or that was copied here: nobody is led there again by it. */
export const lastRoomLinkProvider = provider<{ route: string | undefined }>(() => ({ route: undefined }))

/** Hands a room's invitation on by the clipboard. */
export class RoomInvitation {
  readonly sending = new Task()
  private link: string | undefined

  constructor(
    private readonly get: Get,
    private readonly roomId: string,
  ) {}

  /** The link must be there before the tap: a browser lets a page copy only in the tap itself. */
  start() {
    void this.request().catch(() => {})
    return this.sending.leave
  }

  private async request(): Promise<string> {
    this.link ??= await this.get(roomInviteServiceProvider).requestFriendRoomInvite(this.roomId)
    return this.link
  }

  /** Answers whether the link is in the clipboard now. */
  copy(): Promise<boolean> {
    return this.sending.run(async () => {
      const link = this.link ?? this.request()
      if (!(await this.get(clipboardProvider).writeText(link))) throw new Error('The clipboard takes nothing')
      this.remember(await link)
    })
  }

  private remember(link: string) {
    const { pathname, search } = new URL(link)
    this.get(lastRoomLinkProvider).route = pathname + search
  }
}

const joinRefusals: Refusals = {
  UNAUTHENTICATED: 'pleaseSignIn',
  ACTIVE_GAME_EXISTS: 'youAlreadyHaveAGameIn',
  ROOM_FULL: roomTexts.seatIsTaken,
  INVITE_INVALID: roomTexts.linkIsCut,
  ROOM_NOT_FOUND: 'theInvitationExpired',
  GAME_FINISHED: 'theInvitationExpired',
}

/** The way from an invitation's link into the room. */
export class RoomArrival {
  readonly joining = new Task()

  constructor(
    private readonly invites: RoomInviteService,
    private readonly invitation: { readonly token: string; readonly region?: string | undefined },
    private readonly enter: (roomId: string) => void,
  ) {}

  readonly start = () => {
    void this.join()
    return this.joining.leave
  }

  readonly join = async () => {
    const { token, region } = this.invitation
    let roomId = ''
    const isIn = await this.joining.run(async () => {
      roomId = await this.invites.joinFriendRoomInvite(token, region)
    })
    if (isIn) this.enter(roomId)
  }

  /** The player's other game stands in the way. */
  get isBusy(): boolean {
    return apiErrorCode(this.joining.error) === 'ACTIVE_GAME_EXISTS'
  }

  get failure(): Sayable | undefined {
    const { error } = this.joining
    return error === undefined ? undefined : explain(error, joinRefusals)
  }

  /** Another attempt may end otherwise. */
  get mayTryAgain(): boolean {
    const code = apiErrorCode(this.joining.error) ?? ''
    return !['ROOM_FULL', 'INVITE_INVALID', 'ROOM_NOT_FOUND', 'GAME_FINISHED'].includes(code)
  }
}
