import type { IncomingMessage } from 'node:http'
import { isLocalOrPrivateHost } from '#core/net/hosts.ts'
import { hostName } from '../context.ts'
import { RequestError, sendJson } from '../http/messages.ts'
import type { Page } from '../http/server.ts'
import type { Outbox } from './outbox.ts'

const escapes: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }
const html = (text: string) => text.replace(/[&<>"]/g, (character) => escapes[character]!)

/**
 * Codes that open accounts stand in these mails, and a development server may be open to the whole world. The name it is
 * called by counts too: any web page can give a name of its own to this address, and read what its visitors may see.
 */
function refuseStrangers({ socket, headers }: IncomingMessage): void {
  const forwarded = String(headers['x-forwarded-for'] ?? '').split(',')
  const callers = [socket.remoteAddress ?? '', ...forwarded].map((text) => text.trim().replace(/^::ffff:/i, ''))
  if ([...callers.filter(Boolean), hostName(headers.host)].every(isLocalOrPrivateHost)) return
  throw new RequestError(403, 'Mails are shown in the network of this server only. They stand in its log, too.')
}

/** "/dev/mails" shows what a development server sent; "/dev/mails.json" gives it to tests. */
export const mailPage =
  ({ mails }: Outbox): Page =>
  (request, response, { pathname }) => {
    if (pathname !== '/dev/mails' && pathname !== '/dev/mails.json') return false
    refuseStrangers(request)
    if (pathname === '/dev/mails.json') {
      sendJson(response, mails)
      return true
    }
    const articles = mails.map(
      ({ to, subject, text, sentAt }) =>
        `<article><h2>${html(subject)}</h2><p>${html(to)}, ${sentAt.toLocaleTimeString()}</p><pre>${html(text)}</pre></article>`,
    )
    response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8', Refresh: '3' })
    response.end(`<!doctype html><meta name="viewport" content="width=device-width"><title>Mails</title>
<style>body{font:16px system-ui;max-width:40rem;margin:2rem auto;padding:0 1rem}h2{margin-bottom:0}pre{white-space:pre-wrap;font:inherit}
article{border-bottom:1px solid #ccc}p{color:#666}</style><h1>Mails</h1>${articles.join('') || 'None yet.'}`)
    return true
  }
