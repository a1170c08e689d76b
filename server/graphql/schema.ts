import { readdirSync, readFileSync } from 'node:fs'
import { buildSchema, GraphQLError, type GraphQLSchema, isObjectType, isScalarType, valueFromASTUntyped } from 'graphql'
import type { Context } from '../context.ts'
import type { Notice } from '../events.ts'

// biome-ignore lint/suspicious/noExplicitAny: every operation names the type of its own arguments
type Arguments = any

/** Answers a field of a query or mutation. */
export type Operation = (args: Arguments, context: Context) => unknown

/** Follows events, and makes an answer of each. */
export interface Subscription {
  readonly follow: (args: Arguments, context: Context) => AsyncIterable<[Notice]> | Promise<AsyncIterable<[Notice]>>
  readonly answer: (notice: Arguments, args: Arguments, context: Context) => unknown
}

/** A field that is not simply a member of its parent. */
export type FieldOf = (parent: Arguments, args: Arguments, context: Context) => unknown

/** What a file beside a `.graphql` file exports. */
interface Subject {
  readonly queries?: Readonly<Record<string, Operation>>
  readonly mutations?: Readonly<Record<string, Operation>>
  readonly subscriptions?: Readonly<Record<string, Subscription>>
  readonly types?: Readonly<Record<string, Readonly<Record<string, FieldOf>>>>
}

/** Stands around every operation: it may refuse it, or have it carried out for another region. */
export type AroundOperations = <T>(
  name: string,
  args: Arguments,
  context: Context,
  work: (context: Context) => T,
) => Promise<Awaited<T>>

const server = new URL('../', import.meta.url)

/** Reads every subject: a `.graphql` file anywhere on the server, and the `.ts` file of the same name that answers. */
export async function loadSchema(around: AroundOperations): Promise<GraphQLSchema> {
  const files = readdirSync(server, { recursive: true, encoding: 'utf8' }).map((file) => file.replaceAll('\\', '/'))
  const texts = files.filter((file) => file.endsWith('.graphql')).sort()
  const schema = buildSchema(texts.map((file) => readFileSync(new URL(file, server), 'utf8')).join('\n'))
  for (const file of texts.map((text) => text.replace(/graphql$/, 'ts'))) {
    if (files.includes(file)) attach(schema, (await import(new URL(file, server).href)) as Subject, around)
  }
  refuseUnanswered(schema)
  answerFromColumns(schema)
  readLongNumbers(schema)
  return schema
}

/** Of a scalar of our own, GraphQL takes any value. */
function readLongNumbers(schema: GraphQLSchema): void {
  const long = schema.getType('Long')
  if (!isScalarType(long)) throw new Error('The schema has no Long')
  long.parseValue = (value) => {
    if (Number.isSafeInteger(value)) return value
    throw new GraphQLError('This is no whole number')
  }
  long.parseLiteral = (node, variables) => long.parseValue(valueFromASTUntyped(node, variables))
}

function attach(
  schema: GraphQLSchema,
  { queries = {}, mutations = {}, subscriptions = {}, types = {} }: Subject,
  around: AroundOperations,
): void {
  const fieldOf = (type: string, field: string) => {
    const owner = schema.getType(type)
    const found = isObjectType(owner) ? owner.getFields()[field] : undefined
    if (!found) throw new Error(`The schema has no ${type}.${field}`)
    return found
  }
  for (const [type, operations] of Object.entries({ Query: queries, Mutation: mutations })) {
    for (const [name, operation] of Object.entries(operations)) {
      fieldOf(type, name).resolve = (_, args, context: Context) =>
        around(name, args, context, (there) => operation(args, there))
    }
  }
  for (const [name, { follow, answer }] of Object.entries(subscriptions)) {
    const field = fieldOf('Subscription', name)
    field.subscribe = (_, args, context: Context) => around(name, args, context, (there) => follow(args, there))
    field.resolve = ([notice]: [Notice], args, context: Context) => answer(notice, args, context)
  }
  for (const [type, fields] of Object.entries(types)) {
    for (const [name, resolve] of Object.entries(fields)) fieldOf(type, name).resolve = resolve
  }
}

function refuseUnanswered(schema: GraphQLSchema): void {
  for (const root of [schema.getQueryType(), schema.getMutationType(), schema.getSubscriptionType()]) {
    for (const field of Object.values(root?.getFields() ?? {})) {
      if (!field.resolve) throw new Error(`Nothing answers ${root?.name}.${field.name}`)
    }
  }
}

/** A field that nothing else answers is the member of its name, or the column: `displayName` is `display_name`. */
function answerFromColumns(schema: GraphQLSchema): void {
  for (const type of Object.values(schema.getTypeMap())) {
    if (!isObjectType(type) || type.name.startsWith('__')) continue
    for (const field of Object.values(type.getFields())) {
      const column = field.name.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`)
      field.resolve ??= (parent) => parent[field.name] ?? parent[column]
    }
  }
}
