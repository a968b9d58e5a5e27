import { defineConfig } from 'vite'
import { define } from './vite.shared.ts'

const ENTRIES = { index: 'main/index.ts', cli: 'main/entries/cli/index.ts' }

/** The main half, with every package inside. `--mode cli` builds the command line. */
export default defineConfig(({ mode }) => {
  const entry = mode === 'cli' ? 'cli' : 'index'
  return {
    define,
    ssr: { noExternal: true },
    build: {
      ssr: ENTRIES[entry],
      outDir: `dist/${entry === 'cli' ? 'cli' : 'main'}`,
      emptyOutDir: true,
      target: 'node20',
      sourcemap: true,
      rolldownOptions: { output: { entryFileNames: 'index.js', chunkFileNames: '[name].js' } },
    },
  }
})
