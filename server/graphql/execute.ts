import {
  type DocumentNode,
  type ExecutionResult,
  execute,
  GraphQLError,
  type GraphQLSchema,
  getOperationAST,
  NoSchemaIntrospectionCustomRule,
  parse,
  Source,
  specifiedRules,
  validate,
} from 'graphql'
import { pause } from '#core/alarm.ts'
import { type Caller, type Context, groupsOf, networksAround } from '../context.ts'
import { isUnkeepable } from '../database/database.ts'
import { localeOf } from '../languages.ts'
import { logFault } from '../log.ts'
import { Refusal } from '../refusal.ts'
import { refusalTexts } from '../refusal-texts.ts'
import { asker } from '../turns.ts'
import { commandLimits, refuseExcess } from './limits.ts'
import { ThreadTime } from './thread-time.ts'

export interface Envelope {
  readonly operationName?: string
  readonly query: string
  readonly variables?: Readonly<Record<string, unknown>>
  readonly waitedMs?: number | undefined
}

/** Refusing costs something as well. */
const refusalPause = 300
const mostTokens = 4000
/** Characters of remembered texts. What is kept of a text takes a hundred times its length. */
const mostRemembered = 1_000_000
const rules = [...specifiedRules, NoSchemaIntrospectionCustomRule]

/** Answers envelopes. The app sends the same few hundred texts all day: each is read and checked once. */
export class Operations {
  private readonly documents = new Map<string, DocumentNode>()
  private remembered = 0
  private readonly commands = commandLimits()
  private readonly time = new ThreadTime()

  constructor(readonly schema: GraphQLSchema) {}

  /** The checked document of an envelope that may be carried out for the caller. */
  admit({ query, operationName }: Envelope, caller: Caller | undefined): DocumentNode {
    const document = this.document(query)
    const isCommand = getOperationAST(document, operationName)?.operation === 'mutation'
    if (isCommand && caller) for (const limit of this.commands) limit.count(caller.id)
    return document
  }

  /** The checked document of a text; throws what is wrong with it. */
  document(text: string): DocumentNode {
    const known = this.documents.get(text)
    if (known) return known
    const document = parse(new Source(text), { maxTokens: mostTokens })
    refuseExcess(document)
    const [error] = validate(this.schema, document, rules, { maxErrors: 1 })
    if (error) throw error
    if (this.remembered > mostRemembered) {
      this.documents.clear()
      this.remembered = 0
    }
    this.documents.set(text, document)
    this.remembered += text.length
    return document
  }

  answer(envelope: Envelope, context: Context): Promise<ExecutionResult> {
    return this.inTurn(context, async () => {
      const result = await this.carryOut(envelope, context)
      // Whoever asks again at once has to wait for this one first.
      if (result.errors?.[0]?.extensions.code === 'RATE_LIMITED') await pause(refusalPause)
      return result
    })
  }

  /** Does what somebody asks for once it is their turn, or tells them that it was too much. */
  async inTurn<T>(context: Context, work: () => Promise<T>): Promise<T | ExecutionResult> {
    const { caller, client } = context
    const who = caller?.id ?? networksAround(client.address)[0]!
    try {
      return await asker.run(groupsOf(context), () => this.time.run(who, work, !caller))
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
      await pause(refusalPause)
      return { errors: [translate(error, client.languages)] }
    }
  }

  /** What comes over a live connection counts for its caller as well. */
  enter(context: Context & { readonly caller: Caller }): void {
    this.time.enter(context.caller.id)
    asker.enterWith(groupsOf(context))
  }

  private async carryOut(envelope: Envelope, context: Context): Promise<ExecutionResult> {
    const { operationName, variables } = envelope
    let document: DocumentNode
    try {
      document = this.admit(envelope, context.caller)
      if (getOperationAST(document, operationName)?.operation === 'subscription') {
        throw new GraphQLError('Subscriptions come over a live connection')
      }
    } catch (error) {
      return { errors: [error instanceof Refusal ? translate(error, context.client.languages) : invalid(error)] }
    }
    const result = await execute({
      schema: this.schema,
      document,
      operationName,
      variableValues: variables,
      contextValue: context,
    })
    if (!result.errors) return result
    const { languages } = context.client
    return { ...result, errors: result.errors.map((error) => translate(told(error, operationName), languages)) }
  }
}

function translate(error: GraphQLError, languages: string): GraphQLError {
  const { code, retryAfterSeconds } = error.extensions
  const text = refusalTexts[String(code)]?.[localeOf(languages)]
  const minutes = String(Math.ceil(Number(retryAfterSeconds) / 60))
  return text ? new GraphQLError(text.replace('{minutes}', minutes), { extensions: error.extensions }) : error
}

function invalid(error: unknown): GraphQLError {
  // Guesses at what was meant would tell the names that nobody may ask for.
  const message = error instanceof Error ? error.message.replace(/ Did you mean .*$/s, '') : 'The query cannot be read'
  return new Refusal('INVALID_REQUEST', message)
}

/** What the caller is told of an error. Faults of ours go to the log, without the values that the request carried. */
export function told(error: GraphQLError, operation = 'an operation'): GraphQLError {
  const { originalError } = error
  if (error.extensions.code) return error
  if (!originalError || originalError instanceof GraphQLError) return invalid(error)
  if (isUnkeepable(originalError)) return invalid(new Error('The request holds a value that cannot be kept'))
  logFault(operation, originalError)
  return new Refusal('INTERNAL_ERROR', 'Something went wrong on the server', { httpStatus: 500 })
}
