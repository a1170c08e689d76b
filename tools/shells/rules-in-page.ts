import type { Plugin } from 'vite'
import { contentRules } from '../../server/http/content-rules.ts'
import { registrableDomain } from '../../src/core/net/hosts.ts'

/** Where the app may find a region: under the domain of the API that it was built for, or at home on another port. */
export function regionSources(apiOrigin: string): string[] {
  const { origin, protocol, hostname } = new URL(apiOrigin)
  return [origin, protocol === 'https:' ? `https://*.${registrableDomain(hostname)}` : `http://${hostname}:*`]
}

/** Puts the rules that a server would send as a header into the page. */
export function rulesInPage(): Plugin {
  return {
    name: 'rules-in-page',
    apply: 'build',
    transformIndexHtml(html) {
      const { VITE_API_ORIGIN } = process.env
      if (!VITE_API_ORIGIN) throw new Error('VITE_API_ORIGIN has to name the server that the app shall call')
      const rules = contentRules(regionSources(VITE_API_ORIGIN))
      const before = '<meta charset="utf-8" />'
      if (!html.includes(before)) throw new Error('The page has no place for its rules')
      return html.replace(before, `${before}\n    <meta http-equiv="Content-Security-Policy" content="${rules}" />`)
    },
  }
}
