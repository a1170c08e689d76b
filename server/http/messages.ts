import type { IncomingMessage, ServerResponse } from 'node:http'
import { promisify } from 'node:util'
import { gzip, type ZlibOptions } from 'node:zlib'
import { Scarce } from '../turns.ts'

/** A request that is refused as such, with an HTTP status. */
export class RequestError extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message)
  }
}

export async function readBody(request: IncomingMessage, mostBytes: number): Promise<Buffer> {
  const chunks: Buffer[] = []
  let bytes = 0
  for await (const chunk of request as AsyncIterable<Buffer>) {
    bytes += chunk.length
    if (bytes <= mostBytes) chunks.push(chunk)
  }
  // Refused only here: who still sends when the connection closes never reads the answer.
  if (bytes > mostBytes) throw new RequestError(413, 'The body is too large')
  return Buffer.concat(chunks)
}

/** Shorter ones gain nothing from being packed. */
const worthPacking = 2000
const pack = promisify<Buffer, ZlibOptions, Buffer>(gzip)
/** It takes one of the few threads on which Node.js also checks tokens and reads files. */
const packing = new Scarce(1)

export function sendJson(response: ServerResponse, value: unknown, status = 200): void {
  const body = Buffer.from(JSON.stringify(value))
  const send = (sent: Buffer, encoding?: string) => {
    response.writeHead(status, {
      'Content-Type': 'application/json; charset=utf-8',
      'Content-Length': sent.length,
      'Cache-Control': 'no-store',
      ...(encoding && { 'Content-Encoding': encoding }),
    })
    response.end(sent)
  }
  const isPacked = body.length >= worthPacking && String(response.req.headers['accept-encoding']).includes('gzip')
  if (!isPacked) send(body)
  else {
    packing
      .lend(() => pack(body, { level: 5 }))
      .then(
        (packed) => send(packed, 'gzip'),
        () => send(body),
      )
  }
}
