import type { ApiClient } from '#core/net/api-client.ts'
import { loudGql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { parseViewer, type Viewer, viewerFields } from './viewer.ts'

/** The whole profile as a player edits it: a text that is left out is lost. */
export interface ProfileUpdate {
  readonly displayName: string
  readonly biography: string | null
  readonly preferredLanguage: string
  /** The profile's version that was changed. */
  readonly expectedVersion: number
}

const updateProfileOperation = loudGql`
  mutation updateProfile($input: UpdateProfileInput!) { updateProfile(input: $input) { ${viewerFields} } }`

export function updateProfile(api: ApiClient, input: ProfileUpdate, more: { silent?: boolean } = {}): Promise<Viewer> {
  return runGraphQlRequest(api, updateProfileOperation, { variables: { input }, parse: parseViewer, ...more })
}
