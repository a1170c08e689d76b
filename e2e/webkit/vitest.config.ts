import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    include: ['e2e/webkit/*.walk.ts'],
    // One window at a time has the screen.
    maxWorkers: 1,
    // WebKitGTK's own process dies on some first pages.
    retry: 1,
    testTimeout: 240_000,
    hookTimeout: 60_000,
    expect: { poll: { timeout: 25_000 } },
  },
})
