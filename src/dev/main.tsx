import '#ui/theme.css'
import { type ComponentType, lazy, StrictMode, Suspense } from 'react'
import { createRoot } from 'react-dom/client'
import { followKeys } from '#ui/kit/keys.ts'
import { followTaps } from '#ui/kit/taps.ts'

/** Pages for the people who build the app: each `<name>.page.tsx` here opens at "/dev.html?<name>". */
const pages = import.meta.glob<{ default: ComponentType }>('./*.page.tsx')

const name = location.search.slice(1).split('&')[0]
const load = pages[`./${name}.page.tsx`]

const Page = load && lazy(load)

followTaps(window)
followKeys(window)
createRoot(document.getElementById('root')!).render(
  <StrictMode>
    {Page ? (
      <Suspense>
        <Page />
      </Suspense>
    ) : (
      <ul>
        {Object.keys(pages).map((file) => {
          const page = file.slice(2, -'.page.tsx'.length)
          return (
            <li key={file}>
              <a href={`?${page}`}>{page}</a>
            </li>
          )
        })}
      </ul>
    )}
  </StrictMode>,
)
