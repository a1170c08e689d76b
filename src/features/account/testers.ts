import { apiClientProvider } from '#core/net/api-client.ts'
import { gql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { useAnswer } from '#ui/answer.ts'
import { useService } from '#ui/services.ts'

const testersAreNamed = gql`query testersAreNamed { testersAreNamed }`

/** Whether the server names who sees what is still being tried; where it does not, everybody does. */
export function useNamedTesters(): boolean | undefined {
  const api = useService(apiClientProvider)
  const parse = (value: unknown) => value === true
  return useAnswer(['named-testers'], () => runGraphQlRequest(api, testersAreNamed, { parse, auth: false })).data
}
