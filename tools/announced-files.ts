import type { Plugin } from 'vite'

const signInPage = 'account/sign-in/sign-in-page.tsx'
const languages = /l10n\/messages\/(\w+)\.ts\?first$/

/**
 * Tells "look.js" the names of the files that a first visit needs next, so that they are on their way
 * before the app's own code has come and asks for them.
 */
export function announcedFiles(): Plugin {
  return {
    name: 'announced-files',
    apply: 'build',
    transformIndexHtml: {
      order: 'post',
      handler(html, { bundle = {} }) {
        const chunks = Object.values(bundle).filter((file) => file.type === 'chunk')
        const named = (end: string) => chunks.find(({ facadeModuleId }) => facadeModuleId?.endsWith(end))
        const page = named(signInPage)
        const main = named('index.html')
        // The developers' pages are built alone, to be measured.
        if (!main) return html
        if (!page) throw new Error('The page that a first visit sees was not built')
        const withImports = (name: string, found = new Set<string>()): Set<string> => {
          const chunk = bundle[name]
          if (chunk?.type !== 'chunk' || found.has(name)) return found
          found.add(name)
          for (const other of chunk.imports) withImports(other, found)
          return found
        }
        const known = withImports(main.fileName)
        const needed = (name: string) => [...withImports(name)].filter((other) => !known.has(other))
        const scripts = needed(page.fileName)
        const files = {
          scripts,
          styles: scripts.flatMap((name) => [...((bundle[name] as typeof page).viteMetadata?.importedCss ?? [])]),
          languages: Object.fromEntries(
            chunks.flatMap(({ facadeModuleId, fileName }) => {
              const name = facadeModuleId?.match(languages)?.[1]
              return name ? [[name, needed(fileName)]] : []
            }),
          ),
        }
        return html.replace('src="/look.js"', `src="/look.js" data-files='${JSON.stringify(files)}'`)
      },
    },
  }
}
