import { createContext, use } from 'react'
import type { Container, Provider } from '#core/container.ts'

/** Puts the app's container around the views. */
export const Services = createContext<Container | null>(null)

/** What the whole app shares, made when first asked for. */
export function useService<T>(provider: Provider<T>): T {
  const container = use(Services)
  if (!container) throw new Error('No services around this view')
  return container.get(provider)
}
