import { sendJson } from '../http/messages.ts'
import { html, refuseStrangers, sendPage } from '../http/neighbours.ts'
import type { Page } from '../http/server.ts'
import type { Outbox } from './outbox.ts'

/** "/dev/mails" shows what a development server sent, with codes that open accounts; "/dev/mails.json" gives it to tests. */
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
    sendPage(response, 'Mails', articles)
    return true
  }
