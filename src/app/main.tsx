import '#ui/theme.css'
import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { Container } from '#core/container.ts'
import { AppRoot } from './root.tsx'
import { startApp } from './start.ts'

const container = new Container()
startApp(container, () =>
  createRoot(document.getElementById('root')!).render(
    <StrictMode>
      <AppRoot container={container} />
    </StrictMode>,
  ),
)
