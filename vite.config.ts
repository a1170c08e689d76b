import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vitest/config'
import { announcedFiles } from './tools/announced-files.ts'
import { firstTexts } from './tools/first-texts.ts'
import { offlineFiles } from './tools/offline-files.ts'
import { problemCounts } from './tools/problem-counts.ts'
import { rulesInPage } from './tools/shells/rules-in-page.ts'

export default defineConfig(({ mode }) => ({
  // The phone apps hold all files anyway, and no server sends them headers.
  plugins: [react(), tailwindcss(), firstTexts(), announcedFiles(), mode === 'shell' ? rulesInPage() : offlineFiles()],
  define: { problemCounts: JSON.stringify(problemCounts()) },
  worker: { format: 'es' },
  // "/assets" holds the app's pictures and sounds under their own names; what the build names by content is apart.
  build: {
    target: 'es2023',
    sourcemap: mode !== 'shell',
    assetsDir: 'static',
    rolldownOptions: {
      // Blockers of advertisements refuse files by their names, such as "report-sheet" or "share".
      output: { chunkFileNames: 'static/[hash].js', assetFileNames: 'static/[hash][extname]' },
    },
  },
  test: {
    // What a test has said is worth reading where it fails.
    silent: 'passed-only',
    // Every test cleans up after itself, so that files can share what they load.
    isolate: false,
    include: ['{src,engine,server,content,tools}/**/*.test.{ts,tsx}'],
    // A busy machine takes its time to start a database and to stretch passwords.
    hookTimeout: 60_000,
    testTimeout: 60_000,
    expect: { poll: { timeout: 30_000 } },
    // Else it would load a copy of graphql for itself, and not know our errors.
    server: { deps: { inline: ['graphql-ws'] } },
  },
}))
