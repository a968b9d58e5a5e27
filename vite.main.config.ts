import { defineConfig } from 'vite'
import { define } from './vite.shared.ts'

/** Each mode is a build of its own, named by its folder in `dist/`. */
const ENTRIES = {
  main: { index: 'main/index.ts' },
  cli: { index: 'main/entries/cli/index.ts' },
  code: { thread: 'main/agent/code/index/thread.ts' },
} as const

/** The main half, with every package inside. `--mode cli` builds the command line, `--mode code` what runs beside both. */
export default defineConfig(({ mode }) => {
  const build = mode === 'cli' || mode === 'code' ? mode : 'main'
  return {
    define,
    ssr: { noExternal: true },
    build: {
      ssr: true,
      outDir: `dist/${build}`,
      emptyOutDir: true,
      target: 'node20',
      sourcemap: true,
      rolldownOptions: {
        input: ENTRIES[build],
        output: { entryFileNames: '[name].js', chunkFileNames: '[name].js' },
      },
    },
  }
})
