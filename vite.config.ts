import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vitest/config'

export default defineConfig({
  plugins: [react(), tailwindcss()],
  worker: { format: 'es' },
  build: { target: 'es2023', sourcemap: true },
  test: { include: ['{src,engine,server,content,tools}/**/*.test.{ts,tsx}'] },
})
