import { provider } from '#core/container.ts'
import { digestOf } from '#core/digest.ts'
import { type JsonMap, jsonMapOrEmpty, jsonMapsIn, readList, textForm, trimmedText } from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql, type Operation } from '#core/net/document.ts'
import { SayableError } from '#core/net/explain.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { parseViewer, type Viewer, viewerFields } from '#features/account/viewer.ts'
import { socialTexts } from '../texts.ts'
import type { AvatarGroup, AvatarResource } from './avatars.ts'
import { avatarGenderOf } from './avatars.ts'

const avatarResources = gql`query avatarResources { avatarResources { id groupCode gender name url sortOrder } }`
const avatarGroups = gql`query avatarGroups { avatarGroups { code name sortOrder } }`
const selectAvatarResource = gql`
  mutation selectAvatarResource($resourceId: ID!) { selectAvatarResource(resourceId: $resourceId) { ${viewerFields} } }`
const randomizeAvatar = gql`mutation randomizeAvatar { randomizeAvatar { ${viewerFields} } }`
const createUserAvatarUpload = gql`
  mutation createUserAvatarUpload($input: CreateUserAvatarUploadInput!) {
    createUserAvatarUpload(input: $input) { uploadUrl storageKey expiresAt requiredHeaders { name value } }
  }`
const confirmUserAvatarUpload = gql`
  mutation confirmUserAvatarUpload($input: ConfirmUserAvatarUploadInput!) {
    confirmUserAvatarUpload(input: $input) { ${viewerFields} }
  }`

const mostBytes = 2 * 1024 * 1024

const signatures = [
  ['image/png', [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a], 0],
  ['image/jpeg', [0xff, 0xd8, 0xff], 0],
  ['image/webp', [0x57, 0x45, 0x42, 0x50], 8],
] as const

/** What a picture is by its first bytes; a file's name may say anything. */
export function sniffAvatarContentType(bytes: Uint8Array): string | undefined {
  const holds = (mark: readonly number[], from: number) => mark.every((byte, index) => bytes[from + index] === byte)
  const [type] = signatures.find(([, mark, from]) => holds(mark, from)) ?? []
  return type === 'image/webp' && !holds([0x52, 0x49, 0x46, 0x46], 0) ? undefined : type
}

/** The player's face: one of those that come with the app, or a picture of their own. */
export class AvatarApi {
  constructor(
    private readonly api: ApiClient,
    private readonly send: typeof fetch = (...request) => fetch(...request),
  ) {}

  avatarResources(): Promise<readonly AvatarResource[]> {
    return runGraphQlRequest(this.api, avatarResources, {
      parse: (value) =>
        jsonMapsIn(value).map((json) => ({
          id: trimmedText(json.id) ?? '',
          groupCode: trimmedText(json.groupCode) ?? 'default',
          gender: avatarGenderOf(json.gender),
          name: trimmedText(json.name),
          url: trimmedText(json.url) ?? '',
        })),
    })
  }

  avatarGroups(): Promise<readonly AvatarGroup[]> {
    return runGraphQlRequest(this.api, avatarGroups, {
      parse: (value) =>
        jsonMapsIn(readList(value, 'avatarGroups')).map(({ code, name }) => ({
          code: trimmedText(code) ?? 'default',
          name: trimmedText(name),
        })),
    })
  }

  selectAvatarResource(resourceId: string): Promise<Viewer> {
    return this.change(selectAvatarResource, { resourceId })
  }

  randomizeAvatar(): Promise<Viewer> {
    return this.change(randomizeAvatar)
  }

  async uploadAvatarImage(bytes: Uint8Array<ArrayBuffer>): Promise<Viewer> {
    const contentType = sniffAvatarContentType(bytes)
    if (!contentType) throw new SayableError(socialTexts.pictureIsUnreadable)
    if (bytes.length > mostBytes) throw new SayableError(socialTexts.pictureIsTooLarge)
    const input = { contentType, byteSize: bytes.length, checksumSha256: digestOf(bytes) }
    const { uploadUrl, storageKey, requiredHeaders } = await runGraphQlRequest(this.api, createUserAvatarUpload, {
      variables: { input },
      parse: jsonMapOrEmpty,
    })
    if (!trimmedText(uploadUrl) || !trimmedText(storageKey)) throw new Error('Avatar upload ticket is incomplete')
    const { status } = await this.send(textForm(uploadUrl), {
      method: 'PUT',
      headers: headersIn(requiredHeaders),
      body: bytes,
    })
    if (status !== 200 && status !== 204) throw new Error('Avatar object upload failed')
    return this.change(confirmUserAvatarUpload, { input: { storageKey } })
  }

  private change(operation: Operation, variables: JsonMap = {}): Promise<Viewer> {
    return runGraphQlRequest(this.api, operation, { variables, parse: parseViewer })
  }
}

const headersIn = (required: unknown): Record<string, string> =>
  Object.fromEntries(
    jsonMapsIn(required).flatMap(({ name, value }) =>
      trimmedText(name) && trimmedText(value) ? [[textForm(name), textForm(value)]] : [],
    ),
  )

export const avatarApiProvider = provider((get) => new AvatarApi(get(apiClientProvider)))
