import { use, useEffect, useState } from 'react'
import type { Get } from '#core/container.ts'
import { Services } from './services.ts'

interface Startable {
  start(): () => void
}

/** Starts what belongs to one page, and stops it together. */
export const startAll =
  (...parts: readonly (Startable | undefined)[]): Startable['start'] =>
  () => {
    const stops = parts.map((part) => part?.start())
    return () => {
      for (const stop of stops) stop?.()
    }
  }

/**
 * The controller of a page, made once with the app's services, started and stopped with the page; another `key` makes
 * another one in its place:
 *
 *     const form = useController((get) => new SignInForm(get(sessionControllerProvider), initialEmail))
 */
export function useController<T extends object>(
  make: (get: Get) => T & { start?: () => () => void },
  key?: string | number,
): T {
  const container = use(Services)
  if (!container) throw new Error('No services around this view')
  const [held, hold] = useState(() => ({ key, controller: make(container.get) }))
  let { controller } = held
  if (held.key !== key) {
    controller = make(container.get)
    hold({ key, controller })
  }
  useEffect(() => controller.start?.(), [controller])
  return controller
}
