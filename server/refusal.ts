import { GraphQLError } from 'graphql'

/** What the server will not do. The app acts on the code; the message may be shown. */
export class Refusal extends GraphQLError {
  constructor(code: string, message: string, { httpStatus = 400, ...more }: Record<string, unknown> = {}) {
    super(message, { extensions: { code, httpStatus, ...more } })
  }
}
