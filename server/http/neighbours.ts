import type { IncomingMessage, ServerResponse } from 'node:http'
import { isLocalOrPrivateHost } from '#core/net/hosts.ts'
import { hostName } from '../context.ts'
import { RequestError } from './messages.ts'

const escapes: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }
export const html = (text: string) => text.replace(/[&<>"]/g, (character) => escapes[character]!)

/**
 * Keeps pages of a development server for its own network: it may be open to the whole world. The name it is called by
 * counts too: any web page can give a name of its own to this address, and read what its visitors may see.
 */
export function refuseStrangers({ socket, headers }: IncomingMessage): void {
  const forwarded = String(headers['x-forwarded-for'] ?? '').split(',')
  const callers = [socket.remoteAddress ?? '', ...forwarded].map((text) => text.trim().replace(/^::ffff:/i, ''))
  if ([...callers.filter(Boolean), hostName(headers.host)].every(isLocalOrPrivateHost)) return
  throw new RequestError(403, 'This page is shown in the network of this server only.')
}

/** A plain page that looks again every few seconds. */
export function sendPage(response: ServerResponse, title: string, articles: readonly string[]): void {
  response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8', Refresh: '3' })
  response.end(`<!doctype html><meta name="viewport" content="width=device-width"><title>${title}</title>
<style>body{font:16px system-ui;max-width:40rem;margin:2rem auto;padding:0 1rem}h2{margin-bottom:0}pre{white-space:pre-wrap;font:inherit}
article{border-bottom:1px solid #ccc}p{color:#666}</style><h1>${title}</h1>${articles.join('') || 'None yet.'}`)
}
