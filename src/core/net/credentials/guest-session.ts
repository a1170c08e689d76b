import { FormatError, jsonMapOrEmpty, optionalText, parseIsoDate, readMap } from '../../json.ts'
import type { ApiClient } from '../api-client.ts'
import { gql } from '../document.ts'
import { ApiRequestError } from '../failure.ts'

const operation = gql`
  mutation issueGuestToken($input: IssueGuestTokenInput!) {
    issueGuestToken(input: $input) { guestToken guestId expiresAt }
  }`

/**
 * Asks for a guest token for this installation; answers whether one was issued. The one before shows who the guest was,
 * and stays until there is another.
 */
export async function issueGuestToken(api: ApiClient): Promise<boolean> {
  const installId = await api.guests.getOrCreateInstallId()
  const before = (await api.guests.loadGuestCredentials())?.guestToken
  const { clientVersion: appVersion } = await api.identity.load()
  const input = { installId, appVersion, ...(before && { guestToken: before }) }
  try {
    const { response } = await api.postGraphqlEnvelope(
      { operationName: operation.name, query: operation.document, variables: { input } },
      { silent: true, skipBearerAuth: true },
    )
    const { errors, data } = readMap(response.body)
    if (Array.isArray(errors) && errors.length > 0) return false
    const answer = jsonMapOrEmpty(jsonMapOrEmpty(data).issueGuestToken)
    const guestToken = optionalText(answer.guestToken)
    const guestId = optionalText(answer.guestId)
    const expiresAt = parseIsoDate(answer.expiresAt)
    if (!guestToken || !guestId || !expiresAt) return false
    await api.guests.saveGuestToken({ installId, guestToken, guestId, expiresAt })
    return true
  } catch (error) {
    if (error instanceof ApiRequestError || error instanceof FormatError) return false
    throw error
  }
}
