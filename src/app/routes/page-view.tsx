import { type ComponentType, lazy, memo, Suspense } from 'react'
import { AppErrorBoundary } from '../errors/error-boundary.tsx'
import { NotFoundPage } from './not-found.tsx'
import { PlaceholderPage } from './placeholder.tsx'
import type { Screen } from './table.ts'

type PageModule = { default: ComponentType<Readonly<Record<string, unknown>>> }

/** Every page of the app by its file: a feature adds one and its route opens it. */
const modules = import.meta.glob<PageModule>(['/src/features/**/*-page.tsx', '/src/app/**/*-page.tsx'])

const pages = new Map(
  Object.entries(modules).map(([file, load]) => [
    file.replace(/^\/src\/(features\/)?/, '').replace(/-page\.tsx$/, ''),
    lazy(load),
  ]),
)

/** What a route opened, or what stands in for it: a page that is still to be built, an address that leads nowhere. */
export const PageView = memo(function PageView({ screen }: { screen: Screen | undefined }) {
  if (!screen) return <NotFoundPage />
  const Page = pages.get(screen.name)
  if (!Page) return <PlaceholderPage />
  return (
    <AppErrorBoundary>
      <Suspense>
        <Page {...screen.props} />
      </Suspense>
    </AppErrorBoundary>
  )
})
