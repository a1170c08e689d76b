import { Component, type ReactNode } from 'react'
import { useService } from '#ui/services.ts'
import { AppErrorScreen, BareErrorScreen } from './app-error-screen.tsx'
import { errorReporterProvider } from './error-reporter.ts'

interface BoundaryProps {
  readonly fallback: ReactNode
  readonly onError?: (error: unknown) => void
  readonly children: ReactNode
}

class Boundary extends Component<BoundaryProps, { failed: boolean }> {
  override state = { failed: false }

  static getDerivedStateFromError() {
    return { failed: true }
  }

  override componentDidCatch(error: unknown) {
    this.props.onError?.(error)
  }

  /** Opened once more, a page gets another try. */
  override componentDidUpdate({ children }: BoundaryProps) {
    if (this.state.failed && children !== this.props.children) this.setState({ failed: false })
  }

  override render() {
    return this.state.failed ? this.props.fallback : this.props.children
  }
}

/** What stands beside the pages fails alone: nothing shows in its place. */
export function QuietBoundary({ children }: { children: ReactNode }) {
  const reporter = useService(errorReporterProvider)
  return (
    <Boundary fallback={null} onError={(error) => void reporter.reportError(error, 'WIDGET_BOUNDARY')}>
      {children}
    </Boundary>
  )
}

/** Puts the error screen in the place of a view that cannot be drawn, and reports why. */
export function AppErrorBoundary({ children }: { children: ReactNode }) {
  const reporter = useService(errorReporterProvider)
  return (
    <Boundary
      onError={(error) => void reporter.reportError(error, 'WIDGET_BOUNDARY')}
      fallback={
        <Boundary fallback={<BareErrorScreen />}>
          <AppErrorScreen />
        </Boundary>
      }
    >
      {children}
    </Boundary>
  )
}
