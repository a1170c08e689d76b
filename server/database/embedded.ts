import { closeSync, existsSync, fstatSync, fsyncSync, mkdirSync, openSync, readdirSync, realpathSync } from 'node:fs'
import path from 'node:path'
import { PGlite } from '@electric-sql/pglite'
import { NodeFS } from '@electric-sql/pglite/nodefs'
import { logFault } from '../log.ts'
import { Scarce } from '../turns.ts'
import { type DatabaseServer, databaseOn, type Run } from './database.ts'
import { lockFolder } from './folder-lock.ts'
import { PreparedStatements } from './prepared.ts'

const changesTables = /\b(create|alter|drop)\b/i

/** A database inside this process: kept in the folder, or in memory without one. It may begin with the files of another. */
export async function openEmbedded(folder?: string, loadDataDir?: Blob): Promise<DatabaseServer> {
  if (folder) mkdirSync(folder, { recursive: true })
  const unlock = folder ? await lockFolder(folder) : undefined
  const isNew = folder !== undefined && !existsSync(path.join(folder, 'PG_VERSION'))
  const place = folder
    ? { fs: new LastingFolder(realpathSync(folder)), startParams: lastingStart, initDbStartParams }
    : {}
  const said: string[] = []
  const onStderr = (line: string) => {
    if (!engine) said.push(line)
    return endWithIt(line)
  }
  let engine: PGlite | undefined
  try {
    engine = await PGlite.create({ ...place, loadDataDir, onStderr })
    if (isNew) writeAllDown(folder)
  } catch (error) {
    // Its own error shows the person a line of its program, thousands of letters long, and no reason.
    said.push(error instanceof Error ? error.message : String(error))
    throw new Error(
      `The database in ${folder} can't be opened. If it is damaged, put a backup there.\n${said.join('\n')}`,
    )
  }
  return embeddedIn(engine, unlock)
}

/**
 * By itself the engine leaves it to the system when files reach the disk. A power cut would take the last half minute of
 * all games, and soon after a start the whole database.
 */
class LastingFolder extends NodeFS {
  override init(...[engine, options]: Parameters<NodeFS['init']>) {
    const writeAtOnce = ({ NODEFS }: Folders) => {
      NODEFS.stream_ops.fsync = ({ nfd }) => {
        NODEFS.tryFSOperation(() => writeDown(nfd))
        return 0
      }
    }
    return super.init(engine, { ...options, preRun: [...(options.preRun ?? []), writeAtOnce] })
  }
}

function writeDown(file: number): void {
  try {
    fsyncSync(file)
  } catch (error) {
    // Windows keeps folders by itself, and refuses whoever asks for it. The engine would give up.
    if ((error as NodeJS.ErrnoException).code !== 'EPERM' || !fstatSync(file).isDirectory()) throw error
  }
}

/** Whatever makes the files of a new database leaves them to the system: a power cut would soon take all of it. */
function writeAllDown(folder: string): void {
  for (const entry of readdirSync(folder, { recursive: true, withFileTypes: true })) {
    if (!entry.isFile()) continue
    const file = openSync(path.join(entry.parentPath, entry.name), 'r+')
    fsyncSync(file)
    closeSync(file)
  }
}

/** The system keeps files in memory as well. Eight times as much, which is usual, would be too much for a machine with 1 GB. */
const memory = 'shared_buffers=16MB'
const initDbStartParams = ['--set', memory]
const lastingStart = [
  ...PGlite.defaultStartParams.filter((word) => word !== '-F'),
  ...['-c', 'wal_sync_method=fsync', '-c', memory],
]

/** How the engine reaches files of this machine. */
interface Folders {
  readonly NODEFS: {
    readonly stream_ops: { fsync?: (file: { readonly nfd: number }) => number }
    tryFSOperation(act: () => void): void
  }
}

/** What comes later in a line, or in one that is set in, may be a player's text. */
const lastWords = /^\S[^[]*\[\d+\] (PANIC|FATAL): /

/**
 * When it can't write its log the engine gives up and never comes back from the call, so the process ends in the middle
 * of it. What it has answered to is kept.
 */
function endWithIt(line: string): boolean {
  const [, how] = lastWords.exec(line) ?? []
  const isFull = line.endsWith('No space left on device')
  if (how === 'PANIC' || (how && isFull)) {
    console.error(isFull ? 'The disk is full. Make room and start again: nothing is lost.' : line)
    process.exit(1)
  }
  return false
}

/**
 * A PostgreSQL server has helpers that do this beside everything else. Without them the files would only grow. Checkpoints
 * are rare: one in the middle of copying the folder would spoil the copy.
 */
const upkeepMs = 5 * 60_000
const upkeepDue = `select format('vacuum (analyze) %I.%I', schemaname, relname) as text from pg_stat_all_tables
    where n_dead_tup > 50 + n_live_tup / 5 or n_mod_since_analyze > 50 + n_live_tup / 10
  union all select 'checkpoint' from pg_control_checkpoint() where pg_current_wal_lsn() - redo_lsn > 100000000`

export function embeddedIn(engine: PGlite, closed?: () => void): DatabaseServer {
  const connection = new Scarce(1)
  let searchPath = ''

  const prepared = new PreparedStatements(engine)

  const run: Run = async (sql, values, schema = searchPath) => {
    if (values) return prepared.run(schema, sql, values)
    // Without values a text may hold several statements, which only the simple protocol takes.
    const results = await engine.exec(sql)
    if (changesTables.test(sql)) await prepared.forget()
    return results.at(-1)?.rows ?? []
  }

  const keepInOrder = async () => {
    const { rows } = await connection.lend(() => engine.query<{ text: string }>(upkeepDue))
    // Players have their turns in between.
    for (const { text } of rows) await connection.lend(async () => engine.closed || run(text))
  }
  const upkeep = setInterval(() => {
    keepInOrder().catch((error: unknown) => logFault('Keeping the database in order', error))
  }, upkeepMs)
  upkeep.unref()

  return {
    schema: (name) =>
      databaseOn(
        {
          lend: (work) =>
            connection.lend(async () => {
              if (searchPath !== name) await run(`set search_path to ${name}`)
              searchPath = name
              return work(run)
            }),
          listen: (channel, { heard }) =>
            connection.lend(async () => {
              await engine.listen(channel, heard)
            }),
        },
        name,
      ),
    close: () => {
      clearInterval(upkeep)
      return connection.lend(async () => {
        await engine.close()
        closed?.()
      })
    },
  }
}
