import { type PGlite, protocol, types } from '@electric-sql/pglite'

const { serialize } = protocol

interface Statement {
  readonly name: string
  readonly parameters: readonly number[]
  readonly columns: readonly { readonly name: string; readonly dataTypeID: number }[]
}

const mostKept = 1000

/**
 * Statements that the embedded database has read and planned once. Running one again takes a fifth of the time, since
 * its engine is slow at reading and planning.
 */
export class PreparedStatements {
  private readonly known = new Map<string, Statement>()
  private count = 0

  constructor(private readonly engine: PGlite) {}

  /** The same text means another statement in another schema. */
  async run(schema: string, sql: string, values: readonly unknown[]): Promise<unknown[]> {
    const { engine } = this
    const key = `${schema}\n${sql}`
    const statement = this.known.get(key) ?? (await this.prepare(key, sql))
    const { name, parameters, columns } = statement
    const written = values.map((value, index) => {
      if (value === null || value === undefined) return null
      const write = engine.serializers[parameters[index]!]
      return write ? write(value) : String(value)
    })
    const { messages } = await engine.execProtocol(
      Buffer.concat([serialize.bind({ statement: name, values: written }), serialize.execute({}), serialize.sync()]),
    )
    const rows: unknown[] = []
    for (const message of messages) {
      if (!('fields' in message) || message.name !== 'dataRow') continue
      const fields = message.fields as readonly (string | null)[]
      rows.push(
        Object.fromEntries(
          columns.map((column, index) => [
            column.name,
            types.parseType(fields[index]!, column.dataTypeID, engine.parsers),
          ]),
        ),
      )
    }
    return rows
  }

  /** Tables have changed, or there are too many texts: all are read anew. */
  async forget(): Promise<void> {
    if (this.known.size === 0) return
    this.known.clear()
    await this.engine.exec('deallocate all')
  }

  private async prepare(key: string, sql: string): Promise<Statement> {
    if (this.known.size >= mostKept) await this.forget()
    const name = `s${++this.count}`
    const { messages } = await this.engine.execProtocol(
      Buffer.concat([serialize.parse({ name, text: sql }), serialize.describe({ type: 'S', name }), serialize.sync()]),
    )
    const statement: Statement = {
      name,
      parameters: messages.flatMap((message) => ('dataTypeIDs' in message ? (message.dataTypeIDs as number[]) : [])),
      columns: messages.flatMap((message) =>
        message.name === 'rowDescription' && 'fields' in message ? (message.fields as Statement['columns']) : [],
      ),
    }
    this.known.set(key, statement)
    return statement
  }
}
