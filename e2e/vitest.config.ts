import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    include: ['e2e/**/*.test.ts'],
    // Each has a server, a database and a browser to itself.
    maxWorkers: 3,
    // A step that hangs ends after its own time; a journey may take as long as a busy machine needs for all its steps.
    testTimeout: 240_000,
    hookTimeout: 60_000,
    expect: { poll: { timeout: 25_000 } },
  },
})
