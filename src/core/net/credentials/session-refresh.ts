import { FormatError, jsonMapOrEmpty, optionalText, readMap } from '../../json.ts'
import type { ApiClient } from '../api-client.ts'
import { gql } from '../document.ts'
import { ApiRequestError } from '../failure.ts'
import { isSessionTerminationCode } from './termination.ts'

const operation = gql`
  mutation refreshSession($input: RefreshTokenInput!) {
    refreshSession(input: $input) {
      accessToken
      refreshToken
      session { id clientType deviceLabel clientVersion loginProvider current createdAt lastSeenAt expiresAt }
    }
  }`

/** Changes the refresh token for new tokens; answers whether there is a usable access token afterwards. */
export async function refreshSession(api: ApiClient): Promise<boolean> {
  const sent = await api.tokens.readRefreshToken()
  if (!sent) return false
  try {
    const { response } = await api.postGraphqlEnvelope(
      { operationName: operation.name, query: operation.document, variables: { input: { refreshToken: sent } } },
      { silent: true, skipBearerAuth: true },
    )
    // Something else than the backend spoke, such as a network that wants its rules read first.
    if (response.body === undefined) return false
    const { errors, data } = readMap(response.body)
    if (Array.isArray(errors) && errors.length > 0) {
      const { code } = jsonMapOrEmpty(jsonMapOrEmpty(errors[0]).extensions)
      if (isSessionTerminationCode(code)) await api.invalidateSession(code, undefined, sent)
      return false
    }
    const answer = jsonMapOrEmpty(jsonMapOrEmpty(data).refreshSession)
    const accessToken = optionalText(answer.accessToken)
    const refreshToken = optionalText(answer.refreshToken)
    if (!accessToken || !refreshToken || !optionalText(jsonMapOrEmpty(answer.session).id)) {
      throw new FormatError('The refreshed session is not whole')
    }
    if (await api.tokens.replaceTokensAfterRefresh(accessToken, sent, refreshToken)) return true
    return Boolean(await api.tokens.readAccessToken())
  } catch (error) {
    if (error instanceof ApiRequestError) return false
    if (!(error instanceof FormatError)) throw error
    await api.tokens.clearTokensIfCurrent(undefined, sent)
    return false
  }
}
