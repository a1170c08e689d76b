import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { readFile, stat } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import path from 'node:path'
import { pipeline } from 'node:stream'
import { promisify } from 'node:util'
import { brotliCompress, constants, gzip } from 'node:zlib'
import { handoffPath } from '#core/net/web-origin.ts'
import type { Page } from './server.ts'

const types: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.webmanifest': 'application/manifest+json; charset=utf-8',
  '.map': 'application/json; charset=utf-8',
  '.txt': 'text/plain; charset=utf-8',
  '.svg': 'image/svg+xml; charset=utf-8',
  '.wasm': 'application/wasm',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.avif': 'image/avif',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.wav': 'audio/wav',
  '.mp3': 'audio/mpeg',
  '.ogg': 'audio/ogg',
  '.m4a': 'audio/mp4',
}
const packed = /^(text\/|application\/(json|manifest|wasm)|image\/svg)/

const encoders = {
  br: (text: Buffer) => promisify(brotliCompress)(text, { params: { [constants.BROTLI_PARAM_QUALITY]: 9 } }),
  gzip: (text: Buffer) => promisify(gzip)(text, { level: 9 }),
}
type Encoding = keyof typeof encoders

/** Serves the built app. Any path without a file extension is a page of the app. */
export function appFiles(folder: string): Page {
  // By file, its age and encoding: a new build is packed anew.
  const compressed = new Map<string, Promise<Buffer>>()
  const tagOf = contentTags()
  const before = `${folder}-old`
  const pageOf = async (build: string) => {
    const page = await findFile(build, 'index.html')
    return page && tagOf(page)
  }
  const ownPage = pageOf(folder).catch(() => undefined)
  /** An update builds the next app while this process still serves players: it could not answer all that one asks. */
  const isOutdated = async () => {
    const own = await ownPage
    return own !== undefined && own !== (await pageOf(folder)) && own === (await pageOf(before))
  }

  return async (request, response, { pathname }) => {
    if (request.method !== 'GET' && request.method !== 'HEAD') return false
    if (pathname === handoffPath) response.setHeader('Referrer-Policy', 'no-referrer')
    else if (pathname.startsWith('/api/')) return false
    const asked = safeDecode(pathname)
    // A chat may take the full stop behind a link for a part of it.
    const extension = path.extname(asked).replace(/^\.$/, '')
    const name = extension ? asked : '/index.html'
    // Who opened the app just before a new build took its place still asks for the old one's files.
    const [first, second] = (await isOutdated()) ? [before, folder] : [folder, before]
    const found = (await findFile(first, name)) ?? (await findFile(second, name))
    if (!found) return false

    const type = types[extension || '.html'] ?? 'application/octet-stream'
    const tag = await tagOf(found)
    response.setHeader('Content-Type', type)
    response.setHeader('ETag', tag)
    // The names of built assets change with their content.
    const isHashed = name.startsWith('/static/')
    response.setHeader('Cache-Control', isHashed ? 'public, max-age=31536000, immutable' : 'no-cache')
    if (request.headers['if-none-match'] === tag) {
      response.writeHead(304).end()
      return true
    }

    const encoding = packed.test(type) ? chooseEncoding(request) : undefined
    if (!encoding) {
      sendPart(request, response, found.file, found.size)
      return true
    }
    const key = `${name} ${tag} ${encoding}`
    const packing = compressed.get(key) ?? readFile(found.file).then(encoders[encoding])
    compressed.set(key, packing)
    packing.catch(() => compressed.delete(key))
    const body = await packing
    response.writeHead(200, {
      'Content-Encoding': encoding,
      'Content-Length': body.length,
      Vary: 'Origin, Accept-Encoding',
    })
    response.end(request.method === 'HEAD' ? undefined : body)
    return true
  }
}

/** Names what is in a file: each build copies pictures and sounds anew, and nobody should load them again for that. */
function contentTags() {
  const tags = new Map<string, Promise<string>>()
  return ({ file, size, mtimeMs }: FoundFile) => {
    const key = `${file} ${size} ${mtimeMs}`
    const known = tags.get(key)
    if (known) return known
    const tag = readFile(file).then(
      (bytes) => `"${createHash('sha256').update(bytes).digest('base64url').slice(0, 22)}"`,
    )
    tags.set(key, tag)
    tag.catch(() => tags.delete(key))
    return tag
  }
}

interface FoundFile {
  readonly file: string
  readonly size: number
  readonly mtimeMs: number
}

async function findFile(folder: string, name: string): Promise<FoundFile | undefined> {
  const root = path.resolve(folder)
  const file = path.join(root, name)
  if (!file.startsWith(root + path.sep) || file.includes('\0')) return undefined
  const found = await stat(file).catch(() => undefined)
  return found?.isFile() ? { file, size: found.size, mtimeMs: found.mtimeMs } : undefined
}

function safeDecode(pathname: string): string {
  try {
    return decodeURIComponent(pathname)
  } catch {
    return '/'
  }
}

function chooseEncoding({ headers }: IncomingMessage): Encoding | undefined {
  const accepted = String(headers['accept-encoding'] ?? '')
  return (['br', 'gzip'] as const).find((encoding) => accepted.includes(encoding))
}

/** Sends a file as it is, or the part that a player of sound asks for. */
export function sendPart(request: IncomingMessage, response: ServerResponse, file: string, size: number): void {
  const [, from = '', to = ''] = /^bytes=(\d*)-(\d*)$/.exec(request.headers.range ?? '') ?? []
  const start = from ? Number(from) : to ? Math.max(size - Number(to), 0) : 0
  const end = from && to ? Math.min(Number(to), size - 1) : size - 1
  const isPart = Boolean(from || to)
  response.setHeader('Accept-Ranges', 'bytes')
  if (isPart && start > end) {
    response.writeHead(416, { 'Content-Range': `bytes */${size}` }).end()
    return
  }
  response.writeHead(isPart ? 206 : 200, {
    'Content-Length': end - start + 1,
    ...(isPart && { 'Content-Range': `bytes ${start}-${end}/${size}` }),
  })
  if (request.method === 'HEAD' || size === 0) response.end()
  // Closes the file, too, when the caller hangs up in the middle.
  else pipeline(createReadStream(file, { start, end }), response, () => {})
}
