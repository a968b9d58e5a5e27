import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'
import { bootGuard } from './scripts/bootGuard.js'
import { define } from './vite.shared.ts'

/** The page. */
export default defineConfig({
  root: 'src',
  base: './',
  define,
  plugins: [react(), bootGuard()],
  worker: { format: 'es' },
  build: {
    outDir: '../dist/page',
    emptyOutDir: true,
    target: 'chrome120',
    // The page's policy allows no data: scripts or workers, so nothing is written into the code.
    assetsInlineLimit: 0,
    chunkSizeWarningLimit: 8000,
  },
  server: { host: '127.0.0.1' },
})
