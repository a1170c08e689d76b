import { type ComponentType, lazy, memo, Suspense } from 'react'
import { AppErrorBoundary } from '../errors/error-boundary.tsx'
import { NotFoundPage, PlaceholderPage, UnreachablePage } from './stand-ins.tsx'
import type { Screen } from './table.ts'

type PageModule = { default: ComponentType<Readonly<Record<string, unknown>>> }

/** Every page of the app by its file: a feature adds one and its route opens it. */
const modules = import.meta.glob<PageModule>(['/src/features/**/*-page.tsx', '/src/app/**/*-page.tsx'])

function unreachable(error: unknown): PageModule {
  reportError(error)
  return { default: UnreachablePage }
}

const pages = new Map(
  Object.entries(modules).map(([file, load]) => [
    file.replace(/^\/src\/(features\/)?/, '').replace(/-page\.tsx$/, ''),
    lazy(() => load().catch(unreachable)),
  ]),
)

/** What a route opened, or what stands in for it. */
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
