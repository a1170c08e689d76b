import { type MessagePort, parentPort } from 'node:worker_threads'
import type { Port } from '#core/engine/messages.ts'
import { serveEngine } from '#core/engine/serve-engine.ts'
import * as engine from '#engine/index.ts'

/** Every port that arrives gets an engine of its own. They share this thread, one task at a time. */
parentPort!.on('message', (port: MessagePort) => serveEngine(port as unknown as Port, engine))
