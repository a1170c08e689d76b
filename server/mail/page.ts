import { sendJson } from '../http/messages.ts'
import type { Page } from '../http/server.ts'
import type { Outbox } from './outbox.ts'

const escapes: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }
const html = (text: string) => text.replace(/[&<>"]/g, (character) => escapes[character]!)

/** "/dev/mails" shows what a development server sent; "/dev/mails.json" gives it to tests. */
export const mailPage =
  ({ mails }: Outbox): Page =>
  (_request, response, { pathname }) => {
    if (pathname === '/dev/mails.json') {
      sendJson(response, mails)
      return true
    }
    if (pathname !== '/dev/mails') return false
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
