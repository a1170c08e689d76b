import '#ui/theme.css'
import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { Container } from '#core/container.ts'
import { reportKnownFault } from '#core/known-fault.ts'
import { AppRoot } from './root.tsx'
import { startApp } from './start.ts'

const container = new Container()

/** What no error screen stands in for: reports tell that it comes from a view. */
const tellOfView = (error: unknown) => reportKnownFault(error instanceof Error ? error : new Error(String(error)))

startApp(container, () =>
  createRoot(document.getElementById('root')!, {
    onUncaughtError: tellOfView,
    onRecoverableError: tellOfView,
  }).render(
    <StrictMode>
      <AppRoot container={container} />
    </StrictMode>,
  ),
)
